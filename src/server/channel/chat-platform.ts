import type { FailureWords } from "#service-api/failures.ts";
import type { Log } from "../process/log.ts";

/** What the service needs of a chat platform. Each has a folder of its own that fulfils it. */
export type ConnectToChats<Access> = (access: Access, events: ChatEvents, log: Log) => ChatConnection;

/** Stays connected until it is closed, or refused. What it is given arrives in the same order. */
export interface ChatConnection {
  /** Shows that somebody has begun to work on it. */
  acknowledge(messageId: string): void;
  /** Shows below the message what the agent says in answer to it. */
  answer(messageId: string): ChatAnswer;
  /** Says below the message what the service itself has to say. */
  tell(messageId: string, words: ChatWords): Promise<void>;
  /** Asks below the message; whoever presses an option is named to `onChoice`. */
  ask(messageId: string, request: ChatRequest): void;
  /** The request is no longer open, whoever has answered it. */
  settle(requestId: string, outcome: ChatOutcome): void;
  /** Undefined where the platform doesn't tell it. */
  groupName(chatId: string): Promise<string | undefined>;
  /** What is on its way still gets a moment to arrive. */
  close(): Promise<void>;
}

export interface ChatAnswer {
  /** All of the text so far. */
  show(text: string): void;
  /** Done when the chat has it. */
  finish(text: string): Promise<void>;
}

export interface ChatEvents {
  /** Comes again until this has returned once, and sometimes even then. */
  onMessage(message: ChatMessage): void;
  /** Answers whether the sender has a say. */
  onChoice(choice: ChatChoice): boolean;
  onState(state: ConnectionState): void;
}

export interface ChatMessage {
  id: string;
  chatId: string;
  /** What belongs together: the chat, or one topic of it. */
  place: string;
  isGroup: boolean;
  mentionsBot: boolean;
  sender: string;
  /** Undefined for pictures, recordings and the like. */
  text: string | undefined;
}

export interface ChatRequest {
  requestId: string;
  heading: ChatWords;
  /** They stay as they are, also where they look like something else. */
  words: string[];
  hint?: ChatWords;
  options: { id: string; label: ChatWords; isProposed: boolean }[];
}

/** What a request shows in the end instead of its options. */
export interface ChatOutcome {
  heading: ChatWords;
  tone: "good" | "bad" | "neutral";
  words?: string;
}

export interface ChatChoice {
  requestId: string;
  optionId: string;
  sender: string;
}

export type ConnectionState =
  | { isConnected: true }
  /** Without `isFinal` the connection is tried again. */
  | { isConnected: false; isFinal: boolean; problem: FailureWords };

/** Each reader sees them in the language of his chat program. */
export type ChatWords = Record<"en" | "zh", string>;
