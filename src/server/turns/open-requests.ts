import { randomUUID } from "node:crypto";
import type { ConversationStatus } from "#service-api/conversations.ts";
import type { ConversationFrame } from "#service-api/events.ts";
import type { ElicitationCreatePayload, PermissionRequestPayload } from "#service-api/messages.ts";

interface RequestKinds {
  permission: { payload: PermissionRequestPayload; answer: { optionId: string } };
  elicitation: {
    payload: ElicitationCreatePayload;
    answer: { action: "accept" | "cancel"; content?: Record<string, unknown> };
  };
}

export type RequestKind = keyof RequestKinds;
export type RequestAnswer<Kind extends RequestKind> = RequestKinds[Kind]["answer"];
export type RequestContent<Kind extends RequestKind> = Omit<
  RequestKinds[Kind]["payload"],
  "sessionId" | "requestId"
>;

/** The request as pages ask for it when they have missed its event. */
export type PendingRequest = { kind: RequestKind } & (PermissionRequestPayload | ElicitationCreatePayload);

interface OpenRequest {
  kind: RequestKind;
  frame: ConversationFrame;
  settle(answer: unknown): void;
}

const FRAME_NAMES = {
  permission: { opened: "session/request_permission", resolved: "session/request_permission_resolved" },
  elicitation: { opened: "session/elicitation_create", resolved: "session/elicitation_create_resolved" },
} as const;

export interface OpenRequestsOptions {
  conversationId: string;
  send(frame: ConversationFrame): void;
  /** Both are kept beyond this process, for windows that didn't hear how a request ended. */
  onOpened(requestId: string, kind: RequestKind): void;
  onResolved(requestId: string): void;
}

export function resolvedFrame(
  kind: RequestKind,
  requestId: string,
  answer?: RequestAnswer<RequestKind>,
): ConversationFrame {
  const option = answer && "optionId" in answer ? answer : {};
  return { name: FRAME_NAMES[kind].resolved, payload: { requestId, ...option } };
}

/** What agents and tools are asking the user in one conversation, the oldest first. */
export class OpenRequests {
  readonly #options: OpenRequestsOptions;
  readonly #open = new Map<string, OpenRequest>();

  constructor(options: OpenRequestsOptions) {
    this.#options = options;
  }

  get isEmpty(): boolean {
    return this.#open.size === 0;
  }

  /** What the conversation waits for, if anything. */
  get status(): ConversationStatus | undefined {
    const kinds = [...this.#open.values()].map(({ kind }) => kind);
    if (kinds.includes("permission")) return "waiting_approval";
    return kinds.length > 0 ? "waiting_reply" : undefined;
  }

  get frames(): ConversationFrame[] {
    return [...this.#open.values()].map(({ frame }) => frame);
  }

  get oldest(): PendingRequest | undefined {
    const [first] = this.#open.values();
    return first && ({ ...first.frame.payload, kind: first.kind } as PendingRequest);
  }

  /** Undefined is the answer to a request that was withdrawn. */
  add<Kind extends RequestKind>(
    kind: Kind,
    content: RequestContent<Kind>,
  ): { requestId: string; answer: Promise<RequestAnswer<Kind> | undefined> } {
    // Pages keep unanswered requests beyond our own end, so an id must never come twice.
    const requestId = randomUUID();
    const { promise: answer, resolve } = Promise.withResolvers<RequestAnswer<Kind> | undefined>();
    const payload = { ...content, sessionId: this.#options.conversationId, requestId };
    const frame = { name: FRAME_NAMES[kind].opened, payload } as ConversationFrame;
    this.#open.set(requestId, { kind, frame, settle: resolve as OpenRequest["settle"] });
    this.#options.onOpened(requestId, kind);
    this.#options.send(frame);
    return { requestId, answer };
  }

  /** Does nothing for a request that is gone: another window was faster, or the agent has ended. */
  answer<Kind extends RequestKind>(
    kind: Kind,
    requestId: string,
    answer: RequestAnswer<Kind> | undefined,
  ): void {
    const request = this.#open.get(requestId);
    if (request?.kind !== kind) return;
    this.#open.delete(requestId);
    this.#options.onResolved(requestId);
    this.#options.send(resolvedFrame(kind, requestId, answer));
    request.settle(answer);
  }

  withdrawAll(): void {
    for (const [requestId, { kind }] of this.#open) this.answer(kind, requestId, undefined);
  }
}
