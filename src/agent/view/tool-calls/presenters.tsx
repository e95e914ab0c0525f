/** Which icon, line and body stand for a tool call. Agents name their tools differently; the rules go from sure to vague. */
import {
  BookOpen,
  Bot,
  Brain,
  FilePenLine,
  FolderInput,
  Globe,
  ListTodo,
  Search,
  SquareTerminal,
  Terminal,
  Trash2,
  Wrench,
} from "lucide-react";
import type { ComponentType } from "react";
import { useTranslation } from "react-i18next";
import { countDiffLines } from "#rich-text/diff/diff-rows.ts";
import { DiffStat } from "#rich-text/diff/diff-stat.tsx";
import { pathName } from "#rich-text/path-name.ts";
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
import { readTodos } from "#transcript/tool-calls/todos.ts";
import { parseWebSearchResults } from "#transcript/tool-calls/web-search.ts";
import type { IconSource } from "#ui/icon.tsx";
import { ASK_QUESTIONS_PRESENTER } from "./ask-questions.tsx";
import {
  contentEntriesBody,
  KIND_BODIES,
  searchTerminalBody,
  type ToolCallBody,
  terminalOutputBody,
} from "./bodies.tsx";
import { ClickableText, FileLink, ToolCallLabel } from "./labels.tsx";
import { pluginPresenter } from "./plugin-presenters.tsx";
import { usePresentation } from "./presentation.tsx";
import { SKILL_PRESENTER, skillPresenter } from "./skill-presenters.tsx";
import { titlePresenter } from "./title-presenters.tsx";

type ToolCallPart = ComponentType<{ view: ToolCallView }>;

export interface ToolPresenter {
  Icon: IconSource;
  /** One line. */
  Label: ToolCallPart;
  /** Absent where the line says it all. */
  body?: ToolCallBody;
  /** The presenter keeps its own card even when the call holds a sub-agent's work. */
  ownsCard?: boolean;
}

/** Either who draws the call, or that a sub-agent works inside it. */
export type ToolPresentation = { presenter: ToolPresenter } | { subAgent: true };

/** The first rule that answers wins. A call that tells its tool's name is never judged by its title. */
const RULES: ((view: ToolCallView) => ToolPresentation | undefined)[] = [
  byPlugin,
  (view) => asPresentation(skillPresenter(view)),
  byToolName,
  (view) => asPresentation(titlePresenter(view)),
  byTerminalOutput,
  (view) => (readTodos(view.rawInput, view.content) ? { presenter: TODO_PRESENTER } : undefined),
];

function asPresentation(presenter?: ToolPresenter): ToolPresentation | undefined {
  return presenter && { presenter };
}

export function resolveToolPresenter(view: ToolCallView): ToolPresentation {
  for (const rule of RULES) {
    const answer = rule(view);
    if (answer) return answer;
  }
  return { presenter: kindPresenter(view.kind) };
}

const AGENT = "agent";

/** The tools of agents that name them. */
const TOOL_NAME_KINDS: Record<string, string> = {
  Read: "read",
  Edit: "edit",
  Write: "edit",
  MultiEdit: "edit",
  NotebookEdit: "edit",
  Bash: "execute",
  Grep: "searchTerminal",
  Glob: "searchTerminal",
  LS: "search",
  WebSearch: "search",
  WebFetch: "fetch",
  Task: AGENT,
  TodoWrite: "todo",
  Skill: "skill",
  AskUserQuestion: "askQuestions",
};

function byPlugin(view: ToolCallView): ToolPresentation | undefined {
  const presenter = pluginPresenter(view);
  return presenter && { presenter };
}

function byToolName(view: ToolCallView): ToolPresentation | undefined {
  const kind =
    view.toolName && Object.hasOwn(TOOL_NAME_KINDS, view.toolName) && TOOL_NAME_KINDS[view.toolName];
  if (!kind) return undefined;
  return kind === AGENT ? { subAgent: true } : { presenter: SPECIAL_PRESENTERS[kind] ?? kindPresenter(kind) };
}

/** A command that the call names only in its title. */
function byTerminalOutput(view: ToolCallView): ToolPresentation | undefined {
  if (view.kind !== "execute" || pickCommand(view.rawInput)) return undefined;
  const hasTerminal = view.terminalOutput || view.content?.some((entry) => entry.type === "terminal");
  return hasTerminal ? { presenter: TERMINAL_OUTPUT_PRESENTER } : undefined;
}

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
  const path = pickPath(view.rawInput, view.locations) ?? diffs[0]?.path;
  if (!path) return <ToolCallLabel verb={t("toolCall.edit.verb")} />;
  const failed = view.status === "failed";
  if (diffs.length === 0) {
    const link = <FileLink path={path} name={pathName(path)} toolCallId={view.toolCallId} failed={failed} />;
    return <ToolCallLabel verb={t("toolCall.edit.verb")} name={link} />;
  }
  const creates = diffs.every((diff) => diff.oldText === null || diff.oldText === undefined);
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

/** Which command it is, as long as the card doesn't show it in full. */
function CommandHint({ command }: { command: string }) {
  return <span className="font-mono text-xs group-data-open/step:hidden">{command}</span>;
}

function SearchLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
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
  const kind = PLAIN_LABEL_KINDS.includes(view.kind) ? view.kind : "other";
  if (kind === "other" && view.title) return <ToolCallLabel verb={view.title} />;
  const path = pickPath(view.rawInput, view.locations);
  return (
    <ToolCallLabel
      verb={t(`toolCall.${kind}.${view.streaming ? "streaming" : "finished"}`)}
      name={kind === "delete" && path && pathName(path)}
    />
  );
}

const KIND_PRESENTERS: Record<string, Pick<ToolPresenter, "Icon" | "Label">> = {
  read: { Icon: BookOpen, Label: ReadLabel },
  edit: { Icon: FilePenLine, Label: EditLabel },
  delete: { Icon: Trash2, Label: PlainLabel },
  move: { Icon: FolderInput, Label: PlainLabel },
  search: { Icon: Search, Label: SearchLabel },
  execute: { Icon: Terminal, Label: ExecuteLabel },
  think: { Icon: Brain, Label: PlainLabel },
  fetch: { Icon: Globe, Label: FetchLabel },
  other: { Icon: Wrench, Label: PlainLabel },
};

function kindPresenter(kind: string): ToolPresenter {
  const look = KIND_PRESENTERS[kind] ?? KIND_PRESENTERS.other;
  return { ...(look as ToolPresenter), body: KIND_BODIES[kind] ?? contentEntriesBody };
}

function TodoLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const running = readTodos(view.rawInput, view.content)?.find((todo) => todo.status === "in_progress");
  const update = view.streaming || !running;
  return (
    <ToolCallLabel
      verb={update ? t("toolCall.updateTodos") : t("toolCall.todoRunning", { task: running.content })}
    />
  );
}

/** The list itself stands in the side panel. */
const TODO_PRESENTER: ToolPresenter = { Icon: ListTodo, Label: TodoLabel };

function SearchTerminalLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const title = view.title?.replace("Find", t("toolCall.find"));
  return <ToolCallLabel verb={title ?? t("toolCall.search.verb")} />;
}

function TerminalOutputLabel({ view }: { view: ToolCallView }) {
  const t = useToolTexts();
  const hint = view.title && <CommandHint command={view.title} />;
  return <ToolCallLabel verb={t("toolCall.execute.verb")} detail={hint} />;
}

const TERMINAL_OUTPUT_PRESENTER: ToolPresenter = {
  Icon: SquareTerminal,
  Label: TerminalOutputLabel,
  body: terminalOutputBody,
};

const SPECIAL_PRESENTERS: Record<string, ToolPresenter> = {
  skill: SKILL_PRESENTER,
  todo: TODO_PRESENTER,
  askQuestions: ASK_QUESTIONS_PRESENTER,
  searchTerminal: { Icon: Search, Label: SearchTerminalLabel, body: searchTerminalBody },
};

export const SUB_AGENT_ICON = Bot;
