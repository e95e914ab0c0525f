/*
 * Decides whether a tool call may run. Trusting and an earlier "always" for the same scope answer
 * at once; otherwise the question goes to the user through the function given at construction, and
 * the call waits for the answer.
 */
import type { RequestPermissionRequest, RequestPermissionResponse, ToolCall } from "@agentclientprotocol/sdk";

export interface PermissionQuestion {
  toolCall: ToolCall;
  /** What "always" covers. */
  scope: string;
  /** The sub-agent that wants it. */
  requester?: string;
}

const OPTIONS: RequestPermissionRequest["options"] = [
  { optionId: "allow_once", name: "Allow once", kind: "allow_once" },
  { optionId: "allow_always", name: "Always allow in this conversation", kind: "allow_always" },
  { optionId: "reject_once", name: "Reject", kind: "reject_once" },
];

/** Where the session and all its sub-agents ask the user. */
export class PermissionDesk {
  /** Whether everything that the rules leave to the user is allowed. */
  isTrusting = false;
  /**
   * Scopes are compared as whole strings and kept in memory only, so "always" ends with this desk.
   */
  readonly #always = new Set<string>();
  readonly #ask: (request: Omit<RequestPermissionRequest, "sessionId">) => Promise<RequestPermissionResponse>;

  constructor(
    ask: (request: Omit<RequestPermissionRequest, "sessionId">) => Promise<RequestPermissionResponse>,
  ) {
    this.#ask = ask;
  }

  async isAllowed({ toolCall, scope, requester }: PermissionQuestion): Promise<boolean> {
    if (this.isTrusting || this.#always.has(scope)) return true;
    // The sub-agent's name travels in a copy of the input, so the caller's tool call stays as it
    // was.
    const rawInput = requester
      ? { ...(toolCall.rawInput as object), forwarded: true, requesterAgentName: requester }
      : toolCall.rawInput;
    const { outcome } = await this.#ask({ toolCall: { ...toolCall, rawInput }, options: OPTIONS });
    // A question that ends without a choice, as when the turn is cancelled, counts as a refusal.
    if (outcome.outcome !== "selected") return false;
    if (outcome.optionId === "allow_always") this.#always.add(scope);
    return outcome.optionId !== "reject_once";
  }
}
