/*
 * Holds the transcripts of conversations in memory by conversation id and folds into them what the
 * user sends, what the agent reports and what the service asks. Edits run through `change`, which
 * hands the current list to a function and stores the answer only if it is another array, so a
 * list's identity tells subscribers whether something happened. How an update or the end of a turn
 * alters the messages is left to the transcript functions; the store supplies the list, the turn
 * id and the clock. `touchConversation` works on the whole record instead and keeps it from
 * growing with every conversation that is opened.
 */
import { create } from "zustand";
import type { PromptResponse } from "#service-api/events.ts";
import type {
  ConversationMessage,
  EditedFile,
  ElicitationCreatePayload,
  MessageAttachment,
  PermissionRequestPayload,
  UserMessage,
} from "#service-api/messages.ts";
import { parseAskUserQuestions } from "#transcript/ask-user.ts";
import { createMessageState, freeMessageId } from "#transcript/message-state.ts";
import { applySessionUpdate } from "#transcript/session-update.ts";
import {
  failTurn,
  findTurnAnswer,
  finishTurn,
  interruptTurn,
  type TurnFailure,
} from "#transcript/turn-end.ts";

/**
 * The conversation just opened counts among these, so opening a 21st different one pushes the one
 * opened longest ago off the list.
 */
export const RECENT_CONVERSATION_LIMIT = 20;

/** Stands for every transcript that isn't held, so that reading it twice doesn't look like a change. */
export const EMPTY_MESSAGES: ConversationMessage[] = [];

export interface SessionNotification {
  sessionId: string;
  update: unknown;
}

interface MessageState {
  messagesByConversation: Record<string, ConversationMessage[]>;
  /** Most recently opened first. */
  recentConversationIds: string[];

  getMessages(id: string): ConversationMessage[];
  /**
   * Notes that the conversation is opened and lets go of transcripts that were opened long ago, except those in `keep`
   * and those with an open question. Returns the ids of those let go.
   */
  touchConversation(id: string, keep?: readonly string[]): string[];
  /**
   * The message starts as "sending"; `markUserMessageSent` or `markUserMessageFailed` later finds
   * it by the same id, so the caller has to keep that id.
   */
  addOptimisticUserMessage(
    id: string,
    message: Pick<UserMessage, "id" | "content" | "createdAt" | "attachments">,
  ): void;
  addUserMessage(id: string, message: UserMessage): void;
  applySessionNotification(notification: SessionNotification): void;
  applyPermissionRequest(payload: PermissionRequestPayload): void;
  removePermission(id: string, requestId: string): void;
  applyElicitationCreate(payload: ElicitationCreatePayload): void;
  removeElicitation(id: string, requestId: string): void;
  removeUserMessage(id: string, messageId: string): void;
  markUserMessageSent(id: string, messageId: string): void;
  markUserMessageFailed(id: string, messageId: string): void;
  setUserMessageAttachments(id: string, messageId: string, attachments: MessageAttachment[]): void;
  addErrorMessage(id: string, text: string): void;
  /** Leaves the transcript as it stays after a turn whose updates were folded into it. */
  applyPromptResponse(id: string, response: PromptResponse): void;
  markAssistantInterrupted(id: string): void;
  markAssistantFailed(id: string, failure: TurnFailure): void;
  setMessages(id: string, messages: ConversationMessage[]): void;
  applyTurnEditedFiles(id: string, editedFiles: EditedFile[]): void;
}

export const useMessageStore = create<MessageState>()((set, get) => {
  // An edit must leave the given list untouched and return it as it is when there is nothing to
  // do. A list altered in place would be taken for unchanged, and for a conversation that isn't
  // held it would be the shared `EMPTY_MESSAGES`, so the alteration would show up in other
  // conversations too.
  function change(id: string, edit: (messages: ConversationMessage[]) => ConversationMessage[]) {
    const before = get().getMessages(id);
    const after = edit(before);
    // Besides sparing subscribers a needless call, this keeps an edit without effect from creating
    // an entry for a conversation that isn't held.
    if (after === before) return;
    set((state) => ({ messagesByConversation: { ...state.messagesByConversation, [id]: after } }));
  }
  // For the end of a turn, which may be reported for a transcript that was let go: it must not
  // bring back an entry with nothing but the ending in it. An empty list counts as held, since
  // only a missing entry fails the test.
  const changeIfHeld: typeof change = (id, edit) => {
    if (get().messagesByConversation[id]) change(id, edit);
  };
  // `filter` makes a new array even when it removes nothing, which `change` would take for an
  // edit; hence the look with `some` first.
  const remove = (id: string, test: (message: ConversationMessage) => boolean) =>
    change(id, (messages) => (messages.some(test) ? messages.filter((message) => !test(message)) : messages));
  // Only the matching user message becomes a new object. The others keep their identity, so
  // whatever compares messages one by one sees a single change.
  const patchUserMessage = (id: string, messageId: string, patch: Partial<UserMessage>) =>
    change(id, (messages) =>
      messages.map((message) =>
        message.type === "user" && message.id === messageId ? { ...message, ...patch } : message,
      ),
    );
  // Turns have no id of their own here: the conversation's id stands for whichever turn is going
  // on. The clock is passed as a function, so the time is read when a transcript function needs
  // it.
  const turn = (id: string) => ({ turnId: id, now: Date.now });

  return {
    messagesByConversation: {},
    recentConversationIds: [],

    getMessages: (id) => get().messagesByConversation[id] ?? EMPTY_MESSAGES,
    touchConversation(id, keep = []) {
      const { recentConversationIds, messagesByConversation } = get();
      // The id is taken out before it is put in front, so that it can't stand there twice: with
      // [b, a], opening a gives [a, b].
      const recent = [id, ...recentConversationIds.filter((other) => other !== id)].slice(
        0,
        RECENT_CONVERSATION_LIMIT,
      );
      // The candidates are the transcripts that are held, not the ids that fell off the list, so
      // one that was filled without ever being opened goes too. `keep` counts for this call alone
      // and has to be passed again the next time. A transcript spared for its open question can go
      // at a later call, once the question is answered.
      const dropped = Object.keys(messagesByConversation).filter(
        (other) =>
          !recent.includes(other) &&
          !keep.includes(other) &&
          !messagesByConversation[other]?.some(awaitsUser),
      );
      // Both fields change in one step, so no subscriber sees the new order beside the old
      // transcripts. Lists that stay are carried over as the same arrays.
      set({
        recentConversationIds: recent,
        messagesByConversation: Object.fromEntries(
          Object.entries(messagesByConversation).filter(([other]) => !dropped.includes(other)),
        ),
      });
      return dropped;
    },
    addOptimisticUserMessage: (id, message) =>
      get().addUserMessage(id, {
        ...message,
        type: "user",
        status: "sending",
        turnId: id,
        updatedAt: message.createdAt,
      }),
    // The message goes to the end without a look for its id, so the caller must not add the same
    // one twice.
    addUserMessage: (id, message) => change(id, (messages) => [...messages, message]),
    // The working state is built afresh from the messages for each update and only its messages
    // are kept, so whatever the next update needs to know must be found in the transcript itself.
    applySessionNotification: ({ sessionId, update }) =>
      change(
        sessionId,
        (messages) =>
          applySessionUpdate(createMessageState(messages), update, turn(sessionId)).state.messages,
      ),
    // A request that is reported again leaves the first entry as it is, since `requestId` decides
    // whether it is known. Without a tool call, the request's own id serves as `callId`.
    applyPermissionRequest({ sessionId, requestId, toolCall, options }) {
      change(sessionId, (messages) =>
        messages.some((message) => message.type === "permission" && message.requestId === requestId)
          ? messages
          : [
              ...messages,
              {
                id: `permission-${requestId}`,
                type: "permission",
                requestId,
                callId: toolCall?.toolCallId ?? String(requestId),
                title: toolCall?.title,
                toolKind: toolCall?.kind,
                rawInput: toolCall?.rawInput,
                locations: toolCall?.locations,
                content: toolCall?.content,
                options,
                raw: { sessionId, options },
                createdAt: Date.now(),
              },
            ],
      );
    },
    removePermission: (id, requestId) =>
      remove(id, (message) => message.type === "permission" && message.requestId === requestId),
    // Known requests are skipped as with permissions. The questions are parsed once on arrival,
    // and the whole payload stays beside them in `raw`.
    applyElicitationCreate(payload) {
      const { sessionId, requestId, message: text, requestedSchema } = payload;
      change(sessionId, (messages) =>
        messages.some((message) => message.type === "elicitation" && message.requestId === requestId)
          ? messages
          : [
              ...messages,
              {
                id: `elicitation-${requestId}`,
                type: "elicitation",
                requestId,
                message: text,
                questions: parseAskUserQuestions(requestedSchema, text),
                raw: payload,
                createdAt: Date.now(),
              },
            ],
      );
    },
    removeElicitation: (id, requestId) =>
      remove(id, (message) => message.type === "elicitation" && message.requestId === requestId),
    removeUserMessage: (id, messageId) =>
      remove(id, (message) => message.type === "user" && message.id === messageId),
    markUserMessageSent: (id, messageId) => patchUserMessage(id, messageId, { status: "sent" }),
    markUserMessageFailed: (id, messageId) => patchUserMessage(id, messageId, { status: "error" }),
    setUserMessageAttachments: (id, messageId, attachments) =>
      patchUserMessage(id, messageId, { attachments }),
    // The time alone wouldn't tell two errors of the same millisecond apart, so the id also goes
    // through `freeMessageId` along with the messages that are there.
    addErrorMessage(id, text) {
      const now = Date.now();
      change(id, (messages) => [
        ...messages,
        {
          id: freeMessageId(messages, `error-${now}`),
          type: "error",
          content: text,
          turnId: id,
          createdAt: now,
          updatedAt: now,
        },
      ]);
    },
    applyPromptResponse: (id, { stopReason }) =>
      changeIfHeld(id, (messages) => finishTurn(messages, stopReason, turn(id))),
    markAssistantInterrupted: (id) => changeIfHeld(id, (messages) => interruptTurn(messages, turn(id))),
    markAssistantFailed: (id, failure) =>
      changeIfHeld(id, (messages) => failTurn(messages, failure, turn(id))),
    // Replaces the whole list: an open question that isn't in the new one is gone, so a caller who
    // wants to keep it must put it in.
    setMessages: (id, messages) => change(id, () => messages),
    applyTurnEditedFiles: (id, editedFiles) =>
      change(id, (messages) => {
        // This is a position in the list, negative when there is no answer to attach the files to.
        // `with` copies the list and swaps that one entry: at position 4 of 6, the other five
        // messages stay the same objects.
        const answer = findTurnAnswer(messages);
        return answer < 0 ? messages : messages.with(answer, { ...messages[answer], editedFiles } as never);
      }),
  };
});

/** Such an entry exists only here: the transcript that the service keeps doesn't have it. */
export function awaitsUser(
  message: ConversationMessage,
): message is ConversationMessage & { type: "permission" | "elicitation" } {
  return message.type === "permission" || message.type === "elicitation";
}
