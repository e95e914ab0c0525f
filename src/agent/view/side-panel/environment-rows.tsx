import { useTranslation } from "react-i18next";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { useGitStatus } from "#service-client/queries/git.ts";
import { BranchPicker } from "./branch-picker.tsx";
import type { PanelRow, PanelSection } from "./panel-rows.tsx";

/** Where the conversation works: its branch, and what plug-ins add. */
export function useEnvironmentRows(
  conversationId: string,
  cwd: string | undefined,
  section: PanelSection,
): PanelRow[] {
  const { t } = useTranslation("agent");
  const { data: status } = useGitStatus(cwd);
  const place = { conversationId, cwd: cwd ?? "" };
  const rows: PanelRow[] =
    cwd && status?.isRepository ? [{ key: "env:branch", content: <BranchPicker cwd={cwd} /> }] : [];
  for (const { pluginId, useRow } of pluginUiRegistry.list("envRow")) {
    // biome-ignore lint/correctness/useHookAtTopLevel: the registry never changes, so each render calls the same hooks
    const Row = useRow(place);
    if (Row) rows.push({ key: `env:${pluginId}`, content: <Row {...place} /> });
  }
  return rows.length > 0 ? section({ key: "env", label: t("workspace.env") }, rows) : [];
}
