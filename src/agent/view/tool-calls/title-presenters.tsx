/** Tools of which agents tell no name, but a title that is always the same. */
import { Bot, FolderOpen, ListChecks } from "lucide-react";
import { useTranslation } from "react-i18next";
import { PI_TOOL_NAMES, SUBAGENT_TOOL_NAMES, TASK_TOOL_NAMES } from "#transcript/agent-tools.ts";
import { pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { isPlainObject } from "#transcript/values.ts";
import { contentEntriesBody, KIND_BODIES } from "./bodies.tsx";
import { ClickableText, ToolCallLabel } from "./labels.tsx";
import { usePresentation } from "./presentation.tsx";
import type { ToolPresenter } from "./presenters.tsx";

/**
 * The keys under which a call may name its task.
 */
const TASK_ID_KEYS = ["taskId", "task_id", "shell_id"];
const taskId = ({ rawInput }: ToolCallView) => pickString(rawInput, TASK_ID_KEYS);

/** What a task's new status makes of the update. */
const UPDATE_VERBS: Record<string, string> = {
  in_progress: "start",
  completed: "finish",
  pending: "reset",
  deleted: "delete",
};

/**
 * A known status gives its own verb, so "completed" leads to "finish". A missing or unknown one
 * gives "update". The own-property test keeps a status such as "constructor" from finding what
 * every object inherits.
 */
function updateVerb({ rawInput }: ToolCallView): string {
  const status = pickString(rawInput, ["status"]) ?? "";
  return (Object.hasOwn(UPDATE_VERBS, status) && UPDATE_VERBS[status]) || "update";
}

/**
 * Joins the ids that are non-empty strings: ["1", "", 2, "3"] gives "1, 3". If none is left, the
 * empty text becomes undefined and the label shows the verb alone.
 */
function startedTasks({ rawInput }: ToolCallView): string | undefined {
  const ids = isPlainObject(rawInput) && Array.isArray(rawInput.task_ids) ? rawInput.task_ids : [];
  return ids.filter((id) => typeof id === "string" && id !== "").join(", ") || undefined;
}

/**
 * Built once when the module loads. It can call task and labelOf, which stand further down,
 * because function declarations are hoisted; as const arrows they would throw here. For the same
 * reason taskId, which is a const, has to stay above.
 */
const PRESENTERS: Record<string, ToolPresenter> = {
  [SUBAGENT_TOOL_NAMES.agent]: { Icon: Bot, Label: DelegateLabel, ownsCard: true },
  [SUBAGENT_TOOL_NAMES.getResult]: {
    Icon: Bot,
    Label: labelOf("piSubagents.getResult", ({ rawInput }) => pickString(rawInput, ["agent_id"])),
    body: contentEntriesBody,
  },
  [SUBAGENT_TOOL_NAMES.steer]: {
    Icon: Bot,
    Label: labelOf("piSubagents.steer", ({ rawInput }) => pickString(rawInput, ["agent_id"])),
    body: contentEntriesBody,
  },
  [PI_TOOL_NAMES.ls]: {
    Icon: FolderOpen,
    Label: labelOf("piLs.verb", ({ rawInput }) => pickString(rawInput, ["path"])),
    body: KIND_BODIES.search,
  },
  [TASK_TOOL_NAMES.create]: task("create", ({ rawInput }) => pickString(rawInput, ["subject"])),
  [TASK_TOOL_NAMES.list]: task("list"),
  [TASK_TOOL_NAMES.get]: task("get", taskId),
  [TASK_TOOL_NAMES.update]: task(updateVerb, taskId),
  [TASK_TOOL_NAMES.output]: { ...task("output", taskId), body: contentEntriesBody },
  [TASK_TOOL_NAMES.stop]: task("stop", taskId),
  [TASK_TOOL_NAMES.execute]: task("execute", startedTasks),
};

/**
 * The title must match a key exactly, and inherited names such as "toString" don't count.
 * Undefined leaves the call to the caller's other choices.
 */
export function titlePresenter({ title = "" }: ToolCallView): ToolPresenter | undefined {
  return Object.hasOwn(PRESENTERS, title) ? PRESENTERS[title] : undefined;
}

type Told = (view: ToolCallView) => string | undefined;

function task(verb: string | ((view: ToolCallView) => string), value?: Told): ToolPresenter {
  // A verb given as a function is worked out from the view at each rendering, since the status of
  // an update is known only from its input.
  const key = (view: ToolCallView) => `piTasks.${typeof verb === "string" ? verb : verb(view)}`;
  return { Icon: ListChecks, Label: labelOf(key, value) };
}

/**
 * Makes a component, so it belongs at module level. Called while rendering, it would give React a
 * new component type each time, and the label would be mounted anew.
 */
function labelOf(key: string | ((view: ToolCallView) => string), value?: Told): ToolPresenter["Label"] {
  return ({ view }) => (
    <TitleLine textKey={typeof key === "string" ? key : key(view)} value={value?.(view)} />
  );
}

function TitleLine({ textKey, value }: { textKey: string; value?: string }) {
  const { t } = useTranslation("harness-presentation");
  return <ToolCallLabel verb={t(`toolCall.${textKey}`)} name={value} />;
}

function DelegateLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
  const { openSubAgent } = usePresentation();
  const type = pickString(view.rawInput, ["subagent_type"]);
  // Only the first letter is raised: "explore" becomes "Explore". Without a type the name stays
  // empty and the verb stands alone.
  const name = type && type.charAt(0).toUpperCase() + type.slice(1);
  // Opening needs both a handler from the presentation and a call id. toToolCallView writes "" for
  // a missing id, which counts as none here.
  const open = openSubAgent && view.toolCallId ? () => openSubAgent(view.toolCallId) : undefined;
  return (
    <ToolCallLabel
      verb={<ClickableText onClick={open}>{t("toolCall.piSubagents.delegate")}</ClickableText>}
      name={name && <ClickableText onClick={open}>{name}</ClickableText>}
    />
  );
}
