/*
 * Translates between the messages protocol and the neutral types of dialogue.ts. A body is first
 * read into a ModelRequest, and the Answer to it goes back either as one JSON message or as
 * server-sent events. The streamed form is cut from the same object as the whole one, so the two
 * have the same blocks, stop reason and token counts. Nothing is kept between requests: names of
 * tools are looked up in the history that the body itself carries.
 */
import {
  type Answer,
  inputTokens,
  type Message,
  type ModelRequest,
  outputTokens,
  type Protocol,
  pieces,
  Refusal,
  type Schema,
} from "./dialogue.ts";

/** The messages protocol: `/v1/messages`. */
export const anthropic: Protocol = { read, stream, whole, refusal };

interface Body {
  model: string;
  system?: string | Block[];
  messages: { role: "user" | "assistant" | "system"; content: string | Block[] }[];
  tools?: { name: string; input_schema?: Schema }[];
  output_config?: { format?: { schema?: Schema }; effort?: string };
  thinking?: { budget_tokens?: number };
  stream?: boolean;
}

/**
 * One loose shape for blocks of every type, so the type has to be checked before an optional field
 * is relied on. Content nests only for the results of tools.
 */
interface Block {
  type: string;
  text?: string;
  id?: string;
  name?: string;
  tool_use_id?: string;
  content?: string | Block[];
  is_error?: boolean;
}

const ERROR_TYPES: Record<number, string> = {
  400: "invalid_request_error",
  401: "authentication_error",
  403: "permission_error",
  404: "not_found_error",
  429: "rate_limit_error",
  529: "overloaded_error",
};

const SMALLEST_BUDGET = 1024;

/**
 * The budget is checked before anything else is read: 1023 ends in a Refusal with status 400, 1024
 * passes, and a body without a budget skips the check. A named effort wins over the budget where
 * both are given.
 */
function read(body: Body): ModelRequest {
  const budget = body.thinking?.budget_tokens;
  if (budget !== undefined && budget < SMALLEST_BUDGET)
    throw new Refusal(400, `thinking.budget_tokens: Input should be at least ${SMALLEST_BUDGET}`);
  // System messages among the others leave the conversation and follow the body's own system text,
  // one per line. Without that text the result starts with an empty line.
  const notes = body.messages.filter((message) => message.role === "system");
  return {
    model: body.model,
    system: [textOf(body.system), ...notes.map((note) => textOf(note.content))].join("\n"),
    messages: body.messages.filter((message) => message.role !== "system").flatMap(readMessage(body)),
    tools: (body.tools ?? []).map(({ name, input_schema }) => ({ name, schema: input_schema ?? {} })),
    answerSchema: body.output_config?.format?.schema,
    effort: body.output_config?.effort ?? budget,
    stream: body.stream ?? false,
  };
}

/**
 * A tool's result names only the id of its call, while the tool's name stands in an earlier
 * message. So the names are gathered from the entire body once, and the function returned here
 * uses them for each message. An id that no call has gives an empty name.
 */
function readMessage(body: Body) {
  const toolNames = new Map(
    body.messages.flatMap(({ content }) =>
      blocksOf(content)
        .filter((block) => block.type === "tool_use")
        .map((block) => [block.id, block.name ?? ""] as const),
    ),
  );
  return ({ role, content }: Body["messages"][number]): Message[] => {
    const blocks = blocksOf(content);
    const results = blocks
      .filter((block) => block.type === "tool_result")
      .map((block) => ({
        from: "tool" as const,
        tool: toolNames.get(block.tool_use_id) ?? "",
        text: textOf(block.content),
        failed: block.is_error ?? false,
      }));
    const pictures = blocks.filter((block) => block.type === "image" || block.type === "document").length;
    // One message can become several: its tool results come first, then its own text. A message
    // that holds nothing but a result still adds a user message with empty text, which is why
    // callFor looks past user messages to find the latest result.
    return [
      ...results,
      { from: role === "assistant" ? "assistant" : "user", text: textOf(blocks), pictures },
    ];
  };
}

/**
 * Brings the three forms of content to one: a string becomes a single text block, and absent
 * content an empty list.
 */
function blocksOf(content: string | Block[] | undefined): Block[] {
  return typeof content === "string" ? [{ type: "text", text: content }] : (content ?? []);
}

function textOf(content: string | Block[] | undefined): string {
  return blocksOf(content)
    .filter((block) => block.type === "text")
    .map((block) => block.text)
    .join("\n");
}

function* stream(answer: Answer, request: ModelRequest): Iterable<string> {
  const { content, stop_reason, usage, ...message } = whole(answer, request);
  // The opening event shows a message that has only begun: no content, no stop reason and a
  // placeholder count of output tokens. The real values were taken out above and follow in
  // message_delta.
  yield event("message_start", {
    message: { ...message, content: [], stop_reason: null, usage: { ...usage, output_tokens: 1 } },
  });
  for (const [index, block] of content.entries()) {
    const { start, deltas } = streamed(block);
    yield event("content_block_start", { index, content_block: start });
    for (const delta of deltas) yield event("content_block_delta", { index, delta });
    yield event("content_block_stop", { index });
  }
  yield event("message_delta", { delta: { stop_reason, stop_sequence: null }, usage });
  yield event("message_stop", {});
}

type AnswerBlock =
  | { type: "thinking"; thinking: string; signature: string }
  | { type: "text"; text: string }
  | { type: "tool_use"; id: string; name: string; input: unknown };

/**
 * Splits a block into an emptied copy, which opens it, and the deltas that fill it again. Joined
 * in order, the deltas give the full value.
 */
function streamed(block: AnswerBlock): { start: AnswerBlock; deltas: unknown[] } {
  switch (block.type) {
    case "thinking":
      // The signature goes out in one piece, after the last piece of the thinking that it belongs
      // to.
      return {
        start: { ...block, thinking: "", signature: "" },
        deltas: [
          ...pieces(block.thinking).map((thinking) => ({ type: "thinking_delta", thinking })),
          { type: "signature_delta", signature: block.signature },
        ],
      };
    case "text":
      return {
        start: { ...block, text: "" },
        deltas: pieces(block.text).map((text) => ({ type: "text_delta", text })),
      };
    case "tool_use":
      // The input opens as an empty object but arrives as JSON text. A piece need not parse by
      // itself: {"q":"a b"} is sent as {"q":"a and then b"} with its leading space.
      return {
        start: { ...block, input: {} },
        deltas: pieces(JSON.stringify(block.input)).map((partial_json) => ({
          type: "input_json_delta",
          partial_json,
        })),
      };
  }
}

function event(type: string, data: object): string {
  return `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`;
}

/**
 * Blocks stand in the order thinking, text, call, and an empty or absent part gets none. The ids
 * and the signature share one random id that is new on each call, so a stream must call this just
 * once.
 */
function whole(answer: Answer, request: ModelRequest) {
  const id = crypto.randomUUID();
  const content: AnswerBlock[] = [];
  if (answer.thinking)
    content.push({ type: "thinking", thinking: answer.thinking, signature: btoa(`signed ${id}`) });
  if (answer.text) content.push({ type: "text", text: answer.text });
  if (answer.call)
    content.push({ type: "tool_use", id: `toolu_${id}`, name: answer.call.tool, input: answer.call.input });
  return {
    id: `msg_${id}`,
    type: "message",
    role: "assistant",
    model: request.model,
    content,
    stop_reason: answer.call ? "tool_use" : "end_turn",
    stop_sequence: null,
    usage: { input_tokens: inputTokens(request), output_tokens: outputTokens(answer) },
  };
}

/**
 * A status without an entry in the table, such as 500, is reported as api_error.
 */
function refusal({ status, message }: Refusal) {
  return { type: "error", error: { type: ERROR_TYPES[status] ?? "api_error", message } };
}
