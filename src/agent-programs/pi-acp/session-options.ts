/** What the user can choose for a session: who answers, how long it thinks, and whether it asks. */
import { RequestError, type SessionConfigOption } from "@agentclientprotocol/sdk";
import type { AgentSession } from "@earendil-works/pi-coding-agent";
import type { PermissionDesk } from "./permission-desk.ts";

/**
 * The type is left out here because the last step of `sessionOptions` adds the same one to every
 * choice.
 */
type Choice = Omit<Extract<SessionConfigOption, { type: "select" }>, "type">;

const MODES = [
  { value: "default", name: "Default" },
  { value: "bypassPermissions", name: "Trusted access" },
];

/**
 * Built afresh from the session and the desk at each call, so the current values are those of this
 * moment.
 */
export async function sessionOptions(
  session: AgentSession,
  desk: PermissionDesk,
): Promise<SessionConfigOption[]> {
  const models = await session.modelRuntime.getAvailable();
  const levels = session.getAvailableThinkingLevels();
  const choices: Choice[] = [
    {
      id: "model",
      name: "Model",
      category: "model",
      currentValue: session.model ? modelValue(session.model) : "",
      options: models.map((model) => ({ value: modelValue(model), name: model.name })),
    },
    {
      id: "thought_level",
      name: "Thinking",
      category: "thought_level",
      currentValue: session.thinkingLevel,
      options: levels.map((level) => ({ value: level, name: level })),
    },
    {
      id: "mode",
      name: "Mode",
      category: "mode",
      currentValue: desk.isTrusting ? "bypassPermissions" : "default",
      options: MODES,
    },
  ];
  // With one possibility there is nothing to choose, but who answers is worth knowing.
  return choices
    .filter(({ id, options }) => options.length > (id === "model" ? 0 : 1))
    .map((choice) => ({ type: "select", ...choice }));
}

/**
 * Checks against the options as they would be offered now. One that is hidden can't be chosen
 * either: with a single thinking level, "thought_level" is refused even for that level.
 */
export async function chooseOption(
  session: AgentSession,
  desk: PermissionDesk,
  id: string,
  value: unknown,
): Promise<void> {
  const options = await sessionOptions(session, desk);
  const option = options.find((one) => one.id === id);
  // The protocol also allows groups of options, which have no value of their own; the "value" test
  // passes over them.
  if (option?.type !== "select" || !option.options.some((one) => "value" in one && one.value === value)) {
    throw RequestError.invalidParams(undefined, `There is no "${value}" to choose as ${option?.name ?? id}.`);
  }
  // The desk reads this at each new question; one that is already before the user still waits for
  // its answer.
  if (id === "mode") desk.isTrusting = value === "bypassPermissions";
  // The check above has matched the value with one of the session's levels, which is what makes
  // the cast hold.
  if (id === "thought_level")
    session.setThinkingLevel(value as AgentSession["thinkingLevel"], { persist: false });
  if (id === "model") {
    const models = await session.modelRuntime.getAvailable();
    // Values are compared whole and never split, because a model's id may have a slash itself:
    // provider "a" with id "b/c" gives "a/b/c".
    const model = models.find((one) => modelValue(one) === value);
    if (model) await session.setModel(model, { persist: false });
  }
}

function modelValue({ provider, id }: { provider: string; id: string }): string {
  return `${provider}/${id}`;
}
