import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { HttpMcpServerEntry } from "#harness-contract/plugins.ts";
import { CONVERSATION_HEADER } from "./entry.ts";
import { StatelessMcpHttpError } from "./stateless.ts";

/**
 * Only the agent of a conversation may use a tool server in its name. The key is drawn anew at every start of the service,
 * and so is every session.
 */
export class McpSessionProof {
  readonly header: string;
  readonly #key = randomBytes(32);

  /** The word stands in the header's name. */
  constructor(word: string) {
    this.header = `x-orvek-${word}-proof`;
  }

  /** For the entry that the agent gets. */
  headers(conversationId: string): HttpMcpServerEntry["headers"] {
    return [
      { name: CONVERSATION_HEADER, value: conversationId },
      { name: this.header, value: this.#proofOf(conversationId) },
    ];
  }

  /** The conversation that the request comes from; without a proof it is refused. */
  conversationOf({ headers }: Pick<Request, "headers">): string {
    const conversationId = headers.get(CONVERSATION_HEADER) ?? "";
    const given = Buffer.from(headers.get(this.header) ?? "");
    const right = Buffer.from(this.#proofOf(conversationId));
    if (!conversationId || given.length !== right.length || !timingSafeEqual(given, right))
      throw new StatelessMcpHttpError(401, "missing or invalid session proof");
    return conversationId;
  }

  #proofOf(conversationId: string): string {
    return createHmac("sha256", this.#key).update(conversationId).digest("base64url");
  }
}
