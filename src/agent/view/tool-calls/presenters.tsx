/** Which icon, line and body stand for a tool call. Agents name their tools differently; the rules go from sure to vague. */
import { Bot, ListTodo, Search, SquareTerminal } from "lucide-react";
import type { ComponentType } from "react";
import { useTranslation } from "react-i18next";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { pickCommand, pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { readTodos } from "#transcript/tool-calls/todos.ts";
import type { IconSource } from "#ui/icon.tsx";
import { ASK_QUESTIONS_PRESENTER } from "./ask-questions.tsx";
import { searchTerminalBody, type ToolCallBody, terminalOutputBody } from "./bodies.tsx";
import { kindPresenter } from "./kind-presenters.tsx";
import { CommandHint, ToolCallLabel } from "./labels.tsx";
import { fromPlugin, pluginPresenter } from "./plugin-presenters.tsx";
import { SKILL_PRESENTER, skillPresenter } from "./skill-presenters.tsx";
import { titlePresenter } from "./title-presenters.tsx";

type ToolCallPart = ComponentType<{ view: ToolCallView }>;

export interface ToolPresenter {
  Icon: IconSource;
  /** One line. */
  Label: ToolCallPart;
  /** Absent where the line says it all. */
  body?: ToolCallBody;
  /** Open from the start, for what is there to be looked at. */
  stayOpen?: boolean;
  /** The presenter keeps its own card even when the call holds a sub-agent's work. */
  ownsCard?: boolean;
}

/** Either who draws the call, or that a sub-agent works inside it. */
export type ToolPresentation = { presenter: ToolPresenter } | { subAgent: true };

/** The first rule that answers wins. A call that tells its tool's name is never judged by its title. */
const RULES: ((view: ToolCallView) => ToolPresentation | undefined)[] = [
  (view) => asPresentation(pluginPresenter(view)),
  (view) => asPresentation(skillPresenter(view)),
  byToolName,
  (view) => asPresentation(titlePresenter(view)),
  byTerminalOutput,
  (view) => (readTodos(view.rawInput, view.content) ? { presenter: TODO_PRESENTER } : undefined),
  (view) => {
    const sniffer = pluginUiRegistry.list("toolSniffer").find(({ match }) => match(view));
    return sniffer && { presenter: fromPlugin(sniffer.presenter) };
  },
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
  Agent: AGENT,
  TodoWrite: "todo",
  Skill: "skill",
  AskUserQuestion: "askQuestions",
};

function byToolName(view: ToolCallView): ToolPresentation | undefined {
  // OpenCode tells no name, but which sub-agent it calls.
  if (view.kind === "think" && pickString(view.rawInput, ["subagent_type"])) return { subAgent: true };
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

function TodoLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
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
  const { t } = useTranslation("harness-presentation");
  const title = view.title?.replace("Find", t("toolCall.find"));
  return <ToolCallLabel verb={title ?? t("toolCall.search.verb")} />;
}

function TerminalOutputLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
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
