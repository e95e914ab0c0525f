/*
 * Puts the side panel together from sections that each arrive as a flat array of rows with a
 * header first. All of them share one section maker, which holds what the user has folded. Empty
 * sections are dropped, separators go between the rest, and the joined rows are handed to
 * VirtualRows as a single list. Row keys must therefore be unique across the whole panel, not just
 * within a section, which is why they carry prefixes.
 */
import { FileText } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { findArtifactUriHandler } from "#plugin-ui/look-ups.ts";
import { isSubAgentActive } from "#transcript/sub-agent-fleet.ts";
import { classNames } from "#ui/class-names.ts";
import { Separator } from "#ui/separator.tsx";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { SUB_AGENT_ICON } from "../tool-calls/presenters.tsx";
import type { OutputItem } from "../transcript/outputs.ts";
import { useConversationLists, useSubAgentFleet } from "./conversation-lists.ts";
import { useEnvironmentRows } from "./environment-rows.tsx";
import { FileEntry } from "./file-entry.tsx";
import { emptyRow, PanelButton, type PanelRow, type PanelSection, usePanelSections } from "./panel-rows.tsx";
import { useReferenceRows } from "./reference-rows.tsx";
import { useTodoRows } from "./todo-rows.tsx";

/**
 * Equals the h-7 class of the entry rows: 7 × 4 px at the default root font size. Change both
 * together.
 */
const ROW_HEIGHT_PX = 28;

/** What a conversation is about, beside it: where it works, what is to do, what came out, and what it learned from. */
export function WorkspaceSidePanel({
  conversationId,
  cwd,
  className,
}: {
  conversationId: string;
  /** The project's folder. */
  cwd?: string;
  className?: string;
}) {
  const { t } = useTranslation("agent");
  const section = usePanelSections();
  const lists = useConversationLists(conversationId);
  // The hooks are called right inside the array, so all of them run on each render, in this order.
  // The environment and the sub-agents may give no rows at all; the other sections have at least a
  // header.
  const sections = [
    useEnvironmentRows(conversationId, cwd, section),
    useSubAgentRows(conversationId, section),
    useTodoRows(conversationId, lists.todos, section),
    section(
      { key: "outputs", label: t("workspace.outputs") },
      lists.outputs.length > 0
        ? lists.outputs.map(outputRow)
        : [emptyRow("outputs", t("workspace.outputsEmpty"), t("workspace.outputsEmptyDesc"))],
      { foldedAtFirst: lists.outputs.length === 0 },
    ),
    useReferenceRows(conversationId, lists, section),
  ].filter((rows) => rows.length > 0);
  // The separator stands before each section but the first: three sections get "separator:1" and
  // "separator:2". This has to come after the filter, or a dropped section would leave a stray
  // line.
  const rows = sections.flatMap((rows, index) =>
    index === 0 ? rows : [{ key: `separator:${index}`, content: <Separator className="my-2" /> }, ...rows],
  );
  return (
    <aside aria-label={t("workspace.panel")} className={classNames("w-72 shrink-0", className)}>
      <VirtualRows
        rows={rows}
        rowKey={(row) => row.key}
        rowHeight={ROW_HEIGHT_PX}
        fade
        className="px-3 py-2.5"
      >
        {(row) => row.content}
      </VirtualRows>
    </aside>
  );
}

function useSubAgentRows(conversationId: string, section: PanelSection): PanelRow[] {
  const { t } = useTranslation("agent");
  const fleet = useSubAgentFleet(conversationId);
  // Stands after the hooks, so that their order holds while the fleet goes from empty to filled.
  if (fleet.length === 0) return [];
  const active = fleet.filter(isSubAgentActive).length;
  const content = (
    <PanelButton
      icon={SUB_AGENT_ICON}
      label={t("file.subAgentRunningCount", { count: active })}
      end={t("file.subAgentDoneCount", { count: fleet.length - active })}
      onClick={() => useFileViewerStore.getState().openSubAgentFleet()}
    />
  );
  return section({ key: "subAgents", label: t("file.subAgentTitle") }, [{ key: "subAgents:all", content }]);
}

/**
 * The path or address serves as the key, so outputs must not repeat one. An artifact with an empty
 * name is labelled with its address.
 */
function outputRow(output: OutputItem): PanelRow {
  if (output.kind === "file")
    return { key: `outputs:${output.path}`, content: <FileEntry path={output.path} /> };
  const { uri, name } = output;
  return {
    key: `outputs:${uri}`,
    content: (
      <PanelButton
        icon={findArtifactUriHandler(uri)?.Icon ?? FileText}
        label={name || uri}
        onClick={() => useFileViewerStore.getState().openPluginUri(uri, name)}
      />
    ),
  };
}
