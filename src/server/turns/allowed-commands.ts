import type { PermissionToolCall } from "#service-api/messages.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { isPlainObject } from "#transcript/values.ts";
import type { RequestContent } from "./open-requests.ts";

type PermissionRequest = RequestContent<"permission">;

/**
 * Who always allows a watched command means that command. Most agents would take it for the tool, and with it for every
 * command to come, so they are told of each time alone.
 */
export class AllowedCommands {
  readonly #always = new Set<string>();

  /** Answers the chosen option; `ask` asks the user. */
  async decide(
    request: PermissionRequest,
    ask: (request: PermissionRequest) => Promise<string | undefined>,
  ): Promise<string | undefined> {
    const command = watchedCommand(request.toolCall);
    const once = request.options.find(({ kind }) => kind === "allow_once");
    if (command === undefined || !once) return ask(request);
    if (this.#always.has(command)) return once.optionId;
    // The agent's own words tell what it would have made of it.
    const options = request.options.map((option) =>
      option.kind === "allow_always" ? { ...option, name: "" } : option,
    );
    const chosen = await ask({ ...request, options });
    if (options.find(({ optionId }) => optionId === chosen)?.kind !== "allow_always") return chosen;
    this.#always.add(command);
    return once.optionId;
  }
}

/** By its fields, since each agent names the tool differently. */
function watchedCommand(toolCall: PermissionToolCall | undefined): string | undefined {
  const { rawInput } = toToolCallView(toolCall ?? {});
  if (!isPlainObject(rawInput) || !("done_pattern" in rawInput)) return undefined;
  return typeof rawInput.command === "string" ? rawInput.command : undefined;
}
