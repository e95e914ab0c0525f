/** What a model is asked and what it answers, whichever protocol carries it. */
export interface ModelRequest {
  model: string;
  system: string;
  messages: Message[];
  tools: Tool[];
  /** The answer must be JSON of this form. */
  answerSchema?: Schema;
  /** How hard it is to think: a level, or the most tokens. */
  effort?: string | number;
  stream: boolean;
}

export type Message =
  | { from: "user" | "assistant"; text: string; pictures: number }
  | { from: "tool"; tool: string; text: string; failed: boolean };

export interface Tool {
  name: string;
  schema: Schema;
}

export interface Schema {
  type?: string | string[];
  properties?: Record<string, Schema>;
  required?: string[];
  items?: Schema;
  enum?: unknown[];
  anyOf?: Schema[];
}

export interface Answer {
  thinking?: string;
  text?: string;
  call?: { tool: string; input: unknown };
  /** How fast the answer comes, where the prompt asks for a pace of its own. */
  tokensPerSecond?: number;
}

/** Ends a request as a provider does that can't or won't answer. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** How one provider's protocol is read and spoken. */
export interface Protocol {
  read(body: never): ModelRequest;
  /** The events of a streamed answer, one for each piece of text. */
  stream(answer: Answer, request: ModelRequest): Iterable<string>;
  whole(answer: Answer, request: ModelRequest): unknown;
  refusal(refusal: Refusal): unknown;
}

/** Words with the space before them: about as long as a model's tokens. */
export function pieces(text: string): string[] {
  return text.match(/\s*\S+(\s+$)?/g) ?? [];
}

export function tokenCount(...texts: string[]): number {
  return Math.ceil(texts.join("").length / 4);
}

export function inputTokens(request: ModelRequest): number {
  return tokenCount(request.system, ...request.messages.map((message) => message.text));
}

export function outputTokens(answer: Answer): number {
  return tokenCount(answer.thinking ?? "", answer.text ?? "", answer.call ? JSON.stringify(answer.call) : "");
}
