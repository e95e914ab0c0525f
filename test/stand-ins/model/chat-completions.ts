/*
 * Translates between the chat-completions protocol and the neutral types of dialogue.ts.
 * Instructions are lifted out of the messages into one system text, and results of tools get back
 * the names of their tools. An Answer becomes a completion with a single choice, and the stream
 * takes that completion apart into chunks. The form of a refusal is exported because the responses
 * protocol uses it too.
 */
import {
  type Answer,
  inputTokens,
  type Message,
  type ModelRequest,
  outputTokens,
  type Protocol,
  pieces,
  type Refusal,
  type Schema,
} from "./dialogue.ts";

/** The chat-completions protocol: `/v1/chat/completions`. */
export const chatCompletions: Protocol = { read, stream, whole, refusal };

interface Body {
  model: string;
  messages: ChatMessage[];
  tools?: { function: { name: string; parameters?: Schema } }[];
  response_format?: { json_schema?: { schema?: Schema } };
  reasoning_effort?: string;
  stream?: boolean;
}

/**
 * Content may be a string, a list of parts, null or absent; textOf and the count of pictures each
 * have to cope with all four.
 */
interface ChatMessage {
  role: "system" | "developer" | "user" | "assistant" | "tool";
  content?: string | { type: string; text?: string }[] | null;
  tool_calls?: { id: string; function: { name: string } }[];
  tool_call_id?: string;
}

function read(body: Body): ModelRequest {
  const isInstruction = ({ role }: ChatMessage) => role === "system" || role === "developer";
  // A tool message carries only the id of its call, so the name comes from the assistant message
  // that made the call.
  const toolNames = new Map(
    body.messages.flatMap(({ tool_calls = [] }) => tool_calls.map((call) => [call.id, call.function.name])),
  );
  return {
    model: body.model,
    system: body.messages.filter(isInstruction).map(textOf).join("\n"),
    messages: body.messages
      .filter((message) => !isInstruction(message))
      .map((message): Message => {
        const text = textOf(message);
        // Failure is judged by how the trimmed text begins, in any case of letters. "Error: no
        // such file" counts as failed; "errors: 0" and "Found an error" do not.
        if (message.role === "tool")
          return {
            from: "tool",
            tool: toolNames.get(message.tool_call_id ?? "") ?? "",
            text,
            // The protocol has no mark for it.
            failed: /^(error\b|the user (rejected|dismissed|has specified a rule))/i.test(text.trim()),
          };
        // Plain string content has no parts and so no pictures. In a list, every part that isn't
        // text counts as one.
        const parts = Array.isArray(message.content) ? message.content : [];
        return {
          from: message.role === "assistant" ? "assistant" : "user",
          text,
          pictures: parts.filter((part) => part.type !== "text").length,
        };
      }),
    effort: body.reasoning_effort,
    tools: (body.tools ?? []).map(({ function: tool }) => ({
      name: tool.name,
      schema: tool.parameters ?? {},
    })),
    answerSchema: body.response_format?.json_schema?.schema,
    stream: body.stream ?? false,
  };
}

/**
 * Null and absent content become an empty string, and parts of other types are left out without
 * leaving a line.
 */
function textOf({ content }: ChatMessage): string {
  if (!Array.isArray(content)) return content ?? "";
  return content
    .filter((part) => part.type === "text")
    .map((part) => part.text)
    .join("\n");
}

function* stream(answer: Answer, request: ModelRequest): Iterable<string> {
  const { choices, usage, ...completion } = whole(answer, request);
  // The object name stands after the spread so that it replaces the one from the whole completion.
  // Id, time and model stay, which makes all chunks of a stream agree.
  const chunk = (choices: unknown[], more = {}) =>
    `data: ${JSON.stringify({ ...completion, object: "chat.completion.chunk", choices, ...more })}\n\n`;
  const delta = (delta: unknown) => chunk([{ index: 0, delta, finish_reason: null }]);

  // The role comes once, in the first chunk; later deltas carry only what is new.
  yield delta({ role: "assistant", content: "" });
  for (const reasoning_content of pieces(answer.thinking ?? "")) yield delta({ reasoning_content });
  for (const content of pieces(answer.text ?? "")) yield delta({ content });
  // The call is taken from the completion, not from the answer, because its id and the JSON text
  // of its arguments are made there. The first delta gives id and name with empty arguments, and
  // the following ones refer to it by index alone.
  for (const { function: tool, ...call } of choices[0].message.tool_calls ?? []) {
    yield delta({ tool_calls: [{ index: 0, ...call, function: { name: tool.name, arguments: "" } }] });
    for (const part of pieces(tool.arguments))
      yield delta({ tool_calls: [{ index: 0, function: { arguments: part } }] });
  }
  // The finish reason waits until all deltas are out. After it comes a chunk with usage and no
  // choices, so a reader can't count on a first choice in each chunk. The closing marker is not
  // JSON.
  yield chunk([{ index: 0, delta: {}, finish_reason: choices[0].finish_reason }]);
  yield chunk([], { usage });
  yield "data: [DONE]\n\n";
}

function whole({ thinking, text, call, ...answer }: Answer, request: ModelRequest) {
  const id = crypto.randomUUID();
  const input = inputTokens(request);
  const output = outputTokens({ thinking, text, call, ...answer });
  // Content is null when the answer has no text, as with a bare call. Spreading an absent part
  // adds no key, so reasoning and calls appear only where there are some.
  const message = {
    role: "assistant",
    content: text ?? null,
    ...(thinking && { reasoning_content: thinking }),
    ...(call && {
      tool_calls: [
        {
          id: `call_${id}`,
          type: "function",
          function: { name: call.tool, arguments: JSON.stringify(call.input) },
        },
      ],
    }),
  };
  return {
    id: `chatcmpl-${id}`,
    object: "chat.completion",
    created: Math.floor(Date.now() / 1000),
    model: request.model,
    choices: [{ index: 0, message, finish_reason: call ? "tool_calls" : "stop" }] as const,
    usage: { prompt_tokens: input, completion_tokens: output, total_tokens: input + output },
  };
}

/** Both protocols of the family refuse alike. */
export function refusal({ status, message }: Refusal) {
  const kinds: Record<number, [type: string, code: string]> = {
    401: ["invalid_request_error", "invalid_api_key"],
    404: ["invalid_request_error", "model_not_found"],
    429: ["requests", "rate_limit_exceeded"],
  };
  // Statuses without an entry are sorted by range and get a null code: 400 gives
  // invalid_request_error, 529 gives server_error.
  const [type, code] = kinds[status] ?? [status < 500 ? "invalid_request_error" : "server_error", null];
  return { error: { message, type, param: null, code } };
}
