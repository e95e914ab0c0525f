/** How each kind of step reads, whichever agent takes it. */
import {
  ArrowRightLeft,
  BookOpen,
  Brain,
  FilePenLine,
  FolderInput,
  Globe,
  Search,
  Terminal,
  Trash2,
  Wrench,
} from "lucide-react";
import { useTranslation } from "react-i18next";
import { findArtifactUriHandler } from "#plugin-ui/look-ups.ts";
import { countDiffLines } from "#rich-text/diff/diff-rows.ts";
import { DiffStat } from "#rich-text/diff/diff-stat.tsx";
import { pathName } from "#rich-text/path-name.ts";
import { toolNameInWords } from "#transcript/agent-tools.ts";
import { extractArtifacts } from "#transcript/tool-calls/artifacts.ts";
import {
  ADDRESS_KEYS,
  contentText,
  diffsOf,
  pickCommand,
  pickPath,
  pickString,
  SEARCH_KEYS,
  type ToolCallView,
} from "#transcript/tool-calls/readers.ts";
import { parseWebSearchResults } from "#transcript/tool-calls/web-search.ts";
import { ArtifactsGrid } from "./artifacts-grid.tsx";
import { contentEntriesBody, KIND_BODIES } from "./bodies.tsx";
import { ClickableText, CommandHint, FileLink, ToolCallLabel } from "./labels.tsx";
import { usePresentation } from "./presentation.tsx";
import type { ToolPresenter } from "./presenters.tsx";

/**
 * Gives each kind of tool call its icon, its one-line label and its body. kindPresenter joins the
 * look from KIND_PRESENTERS with the body from KIND_BODIES and adds a grid of artifacts below that
 * body when the content holds some. The labels keep no state: they read path, command, address or
 * diffs from the view at each draw, so a line can fill up while the call streams.
 * resolveToolPresenter ends here when none of its rules answers, and pluginPresenter borrows
 * labels and bodies from here for servers that bring none.
 */
function useToolTexts() {
  return useTranslation("harness-presentation").t;
}

function ReadLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const path = pickPath(view.rawInput, view.locations);
  return (
    <ToolCallLabel
      verb={t("toolCall.read.verb")}
      name={path && <FileLink path={path} name={pathName(path)} />}
    />
  );
}

function EditLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const diffs = diffsOf(view.content);
  // Chosen as in editBody, so that the line and the opened card speak of the same file.
  const path = pickPath(view.rawInput, view.locations) ?? diffs[0]?.path;
  if (!path) return <ToolCallLabel verb={t("toolCall.edit.verb")} />;
  const failed = view.status === "failed";
  // With no diff there is nothing to count, and the link passes the call's id along to openFile.
  // The link further down leaves it out.
  if (diffs.length === 0) {
    const link = <FileLink path={path} name={pathName(path)} toolCallId={view.toolCallId} failed={failed} />;
    return <ToolCallLabel verb={t("toolCall.edit.verb")} name={link} />;
  }
  // A creation means that no diff has an old text. An empty string is still an old text, so
  // filling an empty file reads as an edit. The list isn't empty here, so every() can't be true
  // for want of diffs.
  const creates = diffs.every((diff) => diff.oldText === null || diff.oldText === undefined);
  // A missing side is compared as empty text. The counts are then summed over all diffs: 3 added
  // in one and 2 in another show as 5. For a creation the removed lines are left out altogether.
  const counts = diffs.map((diff) => countDiffLines(diff.oldText ?? "", diff.newText ?? ""));
  return (
    <ToolCallLabel
      verb={t(creates ? "toolCall.edit.createVerb" : "toolCall.edit.verb")}
      name={<FileLink path={path} name={pathName(path)} failed={failed} />}
      result={
        <DiffStat
          additions={counts.reduce((sum, each) => sum + each.added, 0)}
          deletions={creates ? undefined : counts.reduce((sum, each) => sum + each.removed, 0)}
        />
      }
    />
  );
}

function ExecuteLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const command = pickCommand(view.rawInput);
  return (
    <ToolCallLabel verb={t("toolCall.execute.verb")} detail={command && <CommandHint command={command} />} />
  );
}

function SearchLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  // Parsed from the same content as in searchBody, so the count agrees with the list in the card.
  // At zero the result is false and no count is shown.
  const found = parseWebSearchResults(view.content).length;
  return (
    <ToolCallLabel
      verb={t("toolCall.search.verb")}
      detail={pickString(view.rawInput, ["pattern", ...SEARCH_KEYS])}
      result={found > 0 && t("toolCall.search.count", { n: found })}
    />
  );
}

function FetchLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const { openWebPage } = usePresentation();
  const url = pickString(view.rawInput, ADDRESS_KEYS);
  // Needs a screen that can open pages, a call that hasn't failed and an http or https address.
  // Otherwise ClickableText gets no handler and draws the address as plain text.
  const opens = openWebPage && url && view.status !== "failed" && /^https?:/i.test(url);
  return (
    <ToolCallLabel
      verb={t("toolCall.fetch.verb")}
      detail={
        url && (
          <ClickableText onClick={opens ? () => openWebPage(url, contentText(view.content)) : undefined}>
            {url}
          </ClickableText>
        )
      }
    />
  );
}

/** Kinds whose line says only that it happens, or has happened. */
const PLAIN_LABEL_KINDS = ["delete", "move", "think", "switch_mode", "other"];

function PlainLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  // The kind becomes part of a translation key below, so one that isn't listed is read as "other".
  const kind = PLAIN_LABEL_KINDS.includes(view.kind) ? view.kind : "other";
  // Only here does the title replace the translated words; a delete or a move keeps its own
  // wording even when it has a title.
  if (kind === "other" && view.title) return <ToolCallLabel verb={toolNameInWords(view.title)} />;
  const path = pickPath(view.rawInput, view.locations);
  return (
    <ToolCallLabel
      verb={t(`toolCall.${kind}.${view.streaming ? "streaming" : "finished"}`)}
      name={kind === "delete" && path && pathName(path)}
    />
  );
}

/**
 * A kind added here needs its body in KIND_BODIES as well, or it gets the general one. The entry
 * "other" must stay, since kindPresenter falls back to it.
 */
const KIND_PRESENTERS: Record<string, Pick<ToolPresenter, "Icon" | "Label">> = {
  read: { Icon: BookOpen, Label: ReadLabel },
  edit: { Icon: FilePenLine, Label: EditLabel },
  delete: { Icon: Trash2, Label: PlainLabel },
  move: { Icon: FolderInput, Label: PlainLabel },
  search: { Icon: Search, Label: SearchLabel },
  execute: { Icon: Terminal, Label: ExecuteLabel },
  think: { Icon: Brain, Label: PlainLabel },
  fetch: { Icon: Globe, Label: FetchLabel },
  switch_mode: { Icon: ArrowRightLeft, Label: PlainLabel },
  other: { Icon: Wrench, Label: PlainLabel },
};

export function kindPresenter(kind: string): ToolPresenter {
  const look = KIND_PRESENTERS[kind] ?? KIND_PRESENTERS.other;
  const body = KIND_BODIES[kind] ?? contentEntriesBody;
  return {
    ...(look as ToolPresenter),
    body(view) {
      const artifacts = extractArtifacts(view.content);
      const shown = body(view);
      // Passed on without a wrapper, so that a null body stays null and the card stays closed.
      // With artifacts the fragment is returned even around a null body, and the card can then be
      // opened for the grid alone.
      if (artifacts.length === 0) return shown;
      return (
        <>
          {shown}
          <ArtifactsGrid artifacts={artifacts} findHandler={findArtifactUriHandler} />
        </>
      );
    },
  };
}
