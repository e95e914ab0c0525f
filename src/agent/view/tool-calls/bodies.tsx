/**
 * What an opened tool call shows, by the kind of call. Each answers null where there is nothing to show; its card then
 * can't be opened.
 */
import { ArrowRight, FilePenLine, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { CodeCard } from "#rich-text/code/code-card.tsx";
import { drawableOutput } from "#rich-text/code/code-view.tsx";
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import {
  ADDRESS_KEYS,
  contentText,
  diffsOf,
  firstLineOf,
  formatInput,
  isPending,
  pickCommand,
  pickPath,
  pickString,
  SEARCH_KEYS,
  TEXT_FIELD_KEYS,
  type ToolCallContent,
  type ToolCallView,
} from "#transcript/tool-calls/readers.ts";
import { parseWebSearchResults } from "#transcript/tool-calls/web-search.ts";
import { classNames } from "#ui/class-names.ts";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { usePresentation } from "./presentation.tsx";
import { TerminalBlock } from "./terminal-block.tsx";
import { WebSearchResultList } from "./web-search-results.tsx";

/**
 * Turns a tool call into what its opened card shows, with one function for each kind in
 * KIND_BODIES. The functions read the raw input, the content and the terminal output through the
 * shared readers, then hand the result to a code card, a diff card, a terminal block or a plain
 * row. Where the fields they need are missing, many of them fall back to contentEntriesBody, which
 * draws the content whatever the kind. They are called as plain functions and not as components,
 * so hooks belong in the components that they return, such as ContentEntry or FetchFailure.
 */
export type ToolCallBody = (view: ToolCallView) => ReactNode;

/**
 * The keys match those of KIND_PRESENTERS, which gives the icon and line of the same kinds.
 * kindPresenter uses contentEntriesBody for a kind that has no entry here.
 */
export const KIND_BODIES: Record<string, ToolCallBody> = {
  read: readBody,
  edit: editBody,
  delete: deleteBody,
  move: moveBody,
  search: searchBody,
  execute: executeBody,
  think: thinkBody,
  fetch: fetchBody,
  switch_mode: switchModeBody,
  other: contentEntriesBody,
};

function readBody(view: ToolCallView): ReactNode {
  const path = pickPath(view.rawInput, view.locations);
  // Decided by the ending alone, before any text is looked at: for "shot.PNG" the card stays
  // closed even if the call carries text.
  if (path && PICTURES_AND_DOCUMENTS.test(path)) return null;
  const text = contentText(view.content) ?? view.terminalOutput;
  if (path && text) {
    return (
      <CodeCard
        language={extensionLanguage(path)}
        code={withoutLineNumbers(text)}
        size="compact"
        textGrowing={view.streaming}
      />
    );
  }
  // Reached when the path or the text is missing, so the call shows what it was given and what
  // came back.
  const input = formatInput(view.rawInput);
  // The fallback is returned bare because it may be null. The wrapper below is an element even
  // when it has nothing inside, and would make an empty card look as if it could be opened.
  if (!input && !text) return contentEntriesBody(view);
  return (
    <div className="flex flex-col gap-2">
      {input && <LabeledBlock label="toolCall.input" value={input} />}
      {text ? <LabeledBlock label="toolCall.output" value={text} /> : contentEntriesBody(view)}
    </div>
  );
}

const PICTURES_AND_DOCUMENTS =
  /\.(png|jpe?g|gif|webp|bmp|ico|pdf|docx?|xlsx?|pptx?|odt|ods|odp|zip|gz|tar|mp[34]|mov|wav|webm)$/i;

/** Agents number the lines that they read ("  12\u2192text"); the view numbers them itself. */
function withoutLineNumbers(text: string): string {
  // The fence has to go first, since its own lines carry no number and would make the check below
  // fail.
  const unfenced = /^```\w*\n([\s\S]*?)\n```\s*$/.exec(text)?.[1] ?? text;
  const lines = unfenced.split("\n");
  // One line with text but no number is enough to keep the whole text as it is. Empty lines are
  // let through, so lines numbered 1 and 2 with a blank between them still lose their numbers.
  const numbered = lines.every((line) => line === "" || /^\s*\d+[\u2192\t]/.test(line));
  return numbered ? lines.map((line) => line.replace(/^\s*\d+[\u2192\t]/, "")).join("\n") : unfenced;
}

function editBody(view: ToolCallView): ReactNode {
  const diffs = diffsOf(view.content);
  // The path of the first diff stands in when neither the input nor the locations name one. It
  // also serves below for each diff that has no path of its own.
  const path = pickPath(view.rawInput, view.locations) ?? diffs[0]?.path;
  if (!path) return contentEntriesBody(view);
  if (diffs.length > 0) {
    return (
      <div className="flex flex-col gap-2">
        {diffs.map((diff, index) => (
          <DiffCard
            // biome-ignore lint/suspicious/noArrayIndexKey: one call may change a file in several places
            key={index}
            path={diff.path ?? path}
            oldText={diff.oldText}
            newText={diff.newText}
            firstLine={firstLineOf(diff, view)}
            textGrowing={view.streaming}
            bare={diffs.length === 1}
          />
        ))}
        <FailureWords view={view} />
      </div>
    );
  }
  // Without a diff, the text that the input carries is shown, and it may still be growing while
  // the call streams.
  const text = pickString(view.rawInput, TEXT_FIELD_KEYS);
  if (text) {
    return (
      <div className="flex flex-col gap-2">
        <CodeCard
          language={extensionLanguage(path)}
          code={text}
          size="compact"
          textGrowing={view.streaming}
        />
        <FailureWords view={view} />
      </div>
    );
  }
  // Neither a diff nor a text is known here, so the path is named above whatever the content
  // holds.
  return (
    <div className="flex flex-col gap-2">
      <PathRow icon={FilePenLine} value={path} />
      {contentEntriesBody(view)}
    </div>
  );
}

function deleteBody(view: ToolCallView): ReactNode {
  const path = pickPath(view.rawInput, view.locations);
  if (!path) return contentEntriesBody(view);
  return (
    <div className="flex flex-col gap-2">
      <PathRow icon={Trash2} value={path} destructive />
      <FailureWords view={view} />
    </div>
  );
}

/** Why a step has failed, where its body doesn't show what the tool has answered. */
export function FailureWords({ view }: { view: ToolCallView }) {
  // False unless the call has failed, and without a value when the failure brought no text; both
  // draw nothing.
  const words = view.status === "failed" && contentText(view.content);
  return words ? <p className="whitespace-pre-wrap text-destructive wrap-anywhere">{words}</p> : null;
}

function moveBody(view: ToolCallView): ReactNode {
  const from = pickString(view.rawInput, ["source", "from", "old_path", "oldPath"]);
  const to = pickString(view.rawInput, ["destination", "to", "new_path", "newPath"]);
  // A move needs both ends. With just one of them known, the content is shown instead of half a
  // row.
  if (!from || !to) return contentEntriesBody(view);
  return (
    <div className="flex min-w-0 items-center gap-2 font-mono text-muted-foreground text-xs">
      <span className="truncate">{from}</span>
      <Icon of={ArrowRight} size={14} />
      <span className="truncate">{to}</span>
    </div>
  );
}

function searchBody(view: ToolCallView): ReactNode {
  const results = parseWebSearchResults(view.content);
  if (results.length > 0) return <WebSearchResultList results={results} />;
  // Files and lines that were found, one below the other.
  const text = contentText(view.content);
  // A failed search goes to the general body even when it has text. So does one without text,
  // which lets the running line appear while the call is pending.
  return text && view.status !== "failed" ? <OutputBlock text={text} /> : contentEntriesBody(view);
}

function executeBody(view: ToolCallView): ReactNode {
  return terminalBody(view, pickCommand(view.rawInput), contentText(view.content) ?? view.terminalOutput);
}

/**
 * For a command that stands in the title and not in the input; byTerminalOutput picks it for such
 * calls.
 */
export function terminalOutputBody(view: ToolCallView): ReactNode {
  return terminalBody(view, view.title, view.terminalOutput);
}

export function searchTerminalBody(view: ToolCallView): ReactNode {
  const pattern = pickString(view.rawInput, ["pattern", ...SEARCH_KEYS]);
  const text = contentText(view.content);
  // Checked here because terminalBody would draw an empty block for a pending call, where
  // contentEntriesBody has a running line.
  return pattern || text ? terminalBody(view, pattern, text) : contentEntriesBody(view);
}

function terminalBody(view: ToolCallView, command?: string, output?: string): ReactNode {
  const pending = isPending(view);
  // A pending call gets its block even before it has a command or output. A finished one with
  // neither has nothing to open.
  if (!command && !output && !pending) return null;
  return <TerminalBlock command={command} output={output && withoutFence(output)} pending={pending} />;
}

/** Some agents wrap what a command printed as a code block. */
function withoutFence(output: string): string {
  // The match runs from the first fence to one at the very end, so fences inside the output stay.
  // An empty block gives an empty string, which ?? keeps; || would bring the fence marks back.
  return /^```\w*\n([\s\S]*?)\n?```\s*$/.exec(output)?.[1] ?? output;
}

function thinkBody(view: ToolCallView): ReactNode {
  const text = contentText(view.content);
  if (!text) return contentEntriesBody(view);
  return <p className="whitespace-pre-wrap text-muted-foreground italic">{text}</p>;
}

/** The label leads to the page; only a failure has more to say. */
function fetchBody(view: ToolCallView): ReactNode {
  const url = pickString(view.rawInput, ADDRESS_KEYS);
  if (!url) return contentEntriesBody(view);
  // Null keeps the card closed for a fetch that is running or has succeeded.
  return view.status === "failed" ? <FetchFailure url={url} text={contentText(view.content)} /> : null;
}

function FetchFailure({ url, text }: { url: string; text?: string }) {
  const { t } = useTranslation("harness-presentation");
  return <p className="text-destructive wrap-anywhere">{text ?? t("toolCall.fetchFailed", { url })}</p>;
}

function switchModeBody(view: ToolCallView): ReactNode {
  const mode = pickString(view.rawInput, ["mode", "mode_id", "modeId", "name"]);
  return mode ? <PathRow icon={ArrowRight} value={mode} /> : contentEntriesBody(view);
}

/** What any call has answered, entry by entry. */
export function contentEntriesBody(view: ToolCallView): ReactNode {
  const shown = (view.content ?? []).filter(isShownEntry);
  // The running line needs a pending call with no entries at all. If there are entries but none
  // can be drawn, the answer is null.
  if (shown.length === 0) return !view.content?.length && isPending(view) ? <RunningLine /> : null;
  return (
    <div className="flex flex-col gap-2">
      {shown.map((entry, index) => (
        <ContentEntry
          // biome-ignore lint/suspicious/noArrayIndexKey: entries have no identity beyond their place
          key={index}
          entry={entry}
          firstLine={entry.type === "diff" ? firstLineOf(entry, view) : null}
          streaming={view.streaming}
        />
      ))}
    </div>
  );
}

function isShownEntry(entry: ToolCallContent): boolean {
  // A diff counts even without text; any other entry needs some text, or it would leave an empty
  // gap in the column.
  return entry.type === "diff" || Boolean(contentText([entry]));
}

function ContentEntry({
  entry,
  firstLine,
  streaming,
}: {
  entry: ToolCallContent;
  /** Of a change, in its file. */
  firstLine: number | null;
  streaming?: boolean;
}) {
  const { renderMarkdown, onLineComment } = usePresentation();
  if (entry.type === "diff") {
    return (
      <DiffCard
        path={entry.path}
        oldText={entry.oldText}
        newText={entry.newText}
        firstLine={firstLine}
        textGrowing={streaming}
        onLineComment={onLineComment}
      />
    );
  }
  const text = contentText([entry]) ?? "";
  if (isJson(text)) return <CodeCard language="json" code={text} size="compact" />;
  return <div className="max-h-80 overflow-y-auto">{renderMarkdown(text)}</div>;
}

/** Most tools of servers answer with a record. As Markdown it would lose its lines. */
function isJson(text: string): boolean {
  // Only arrays and objects go on to the parser. An answer such as 42 is valid JSON too, but is
  // left to Markdown. So is a record that is still incomplete, because parsing it throws.
  if (!/^\s*[[{]/.test(text)) return false;
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function RunningLine() {
  const { t } = useTranslation("harness-presentation");
  return <span className="shimmer w-fit">{t("toolCall.running")}</span>;
}

function PathRow({ icon, value, destructive }: { icon: IconSource; value: string; destructive?: boolean }) {
  return (
    <div
      className={classNames(
        "flex min-w-0 items-center gap-2 font-mono text-xs",
        destructive ? "text-destructive" : "text-muted-foreground",
      )}
    >
      <Icon of={icon} size={14} />
      <span className="truncate">{value}</span>
    </div>
  );
}

/**
 * Takes a translation key as its label, not the words themselves.
 */
function LabeledBlock({ label, value }: { label: string; value: string }) {
  const { t } = useTranslation("harness-presentation");
  return (
    <div>
      <p className="mb-1 text-muted-foreground text-xs">{t(label)}</p>
      <OutputBlock text={value} />
    </div>
  );
}

function OutputBlock({ text }: { text: string }) {
  return (
    <pre className="max-h-60 overflow-auto whitespace-pre-wrap rounded-lg border bg-code px-3 py-2 font-mono text-xs leading-5 [overflow-wrap:anywhere]">
      {drawableOutput(text)}
    </pre>
  );
}

function extensionLanguage(path: string): string {
  // Slashes are shut out of the ending, so a dot in a folder name doesn't count: "src/App.TSX"
  // gives "tsx", while "v1.2/Makefile" gives "plaintext".
  return /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? "plaintext";
}
