/*
 * Translates between the responses protocol and the neutral types of dialogue.ts. The input is a
 * flat list of items in which messages, calls and outputs of calls stand side by side, and reading
 * sorts them into system text and messages. Tools grouped in a namespace are flattened to names
 * with a slash on the way in and split again on the way out. The stream announces each output
 * item, sends its text in pieces and ends with the full response.
 */
import { refusal } from "./chat-completions.ts";
import {
  type Answer,
  inputTokens,
  type Message,
  type ModelRequest,
  outputTokens,
  type Protocol,
  pieces,
  type Schema,
  type Tool,
} from "./dialogue.ts";

/** The responses protocol: `/v1/responses`. */
export const responses: Protocol = { read, stream, whole, refusal };

interface Body {
  model: string;
  instructions?: string;
  input: string | Item[];
  tools?: OfferedTool[];
  text?: { format?: { schema?: Schema } };
  stream?: boolean;
}

interface OfferedTool {
  type: string;
  name?: string;
  parameters?: Schema;
  /** Of a namespace. */
  tools?: OfferedTool[];
}

interface Item {
  type?: string;
  role?: string;
  content?: string | { type: string; text?: string }[];
  name?: string;
  call_id?: string;
  output?: unknown;
}

function read(body: Body): ModelRequest {
  // A bare string counts as one message from the user, so the rest deals with items only.
  const items: Item[] = typeof body.input === "string" ? [{ role: "user", content: body.input }] : body.input;
  const isInstruction = ({ role }: Item) => role === "developer" || role === "system";
  // A call and its output share a call_id, but only the call has a name. A Map keeps the last
  // entry for a key, so the list is reversed to let the earlier item win: a call named "shell"
  // followed by its output gives "shell", not the output's empty name.
  const toolNames = new Map(
    items.map((item) => [item.call_id, item.name ?? ""]).reverse() as [string, string][],
  );
  return {
    model: body.model,
    system: [body.instructions, ...items.filter(isInstruction).map(textOf)].join("\n"),
    messages: items.flatMap((item): Message[] => {
      if (item.type === "function_call_output") {
        // Output that isn't a string is passed on as its JSON. Failure is then searched for
        // anywhere in the text: "exited with code 1" counts, "exited with code 0" does not.
        const text = typeof item.output === "string" ? item.output : JSON.stringify(item.output);
        const failed = /rejected|exited with code [1-9]/i.test(text);
        return [{ from: "tool", tool: toolNames.get(item.call_id ?? "") ?? "", text, failed }];
      }
      // Items without a role, such as the calls themselves, have no place among the messages, and
      // instructions are already in the system text.
      if (!item.role || isInstruction(item)) return [];
      const parts = Array.isArray(item.content) ? item.content : [];
      // Types of text parts differ by who speaks, such as input_text and output_text, so the
      // ending is compared. An input_image counts as a picture.
      const pictures = parts.filter((part) => !part.type.endsWith("text")).length;
      return [{ from: item.role === "assistant" ? "assistant" : "user", text: textOf(item), pictures }];
    }),
    tools: readTools(body.tools ?? []),
    answerSchema: body.text?.format?.schema,
    stream: body.stream ?? false,
  };
}

/**
 * Works through nested groups by calling itself. A namespace "files" with a function "read" gives
 * "files/read"; an entry that is neither a function nor holds tools gives nothing.
 */
function readTools(tools: OfferedTool[]): Tool[] {
  return tools.flatMap(({ type, name = "", parameters = {}, tools = [] }) =>
    type === "function"
      ? { name, schema: parameters }
      : readTools(tools).map((tool) => ({ ...tool, name: `${name}/${tool.name}` })),
  );
}

/**
 * Unlike the other protocols' readers, this keeps an empty line for a part without text.
 */
function textOf({ content }: Item): string {
  if (!Array.isArray(content)) return content ?? "";
  return content.map((part) => part.text ?? "").join("\n");
}

type OutputItem =
  | { type: "reasoning"; id: string; summary: { type: "summary_text"; text: string }[] }
  | {
      type: "message";
      id: string;
      role: "assistant";
      content: { type: "output_text"; text: string; annotations: [] }[];
    }
  | {
      type: "function_call";
      id: string;
      call_id: string;
      name: string;
      namespace?: string;
      arguments: string;
    };

function* stream(answer: Answer, request: ModelRequest): Iterable<string> {
  const response = whole(answer, request);
  // The response opens with its final id but no output. Calling whole once keeps that id, and
  // those of the items, equal up to response.completed.
  yield event("response.created", { response: { ...response, status: "in_progress", output: [] } });
  for (const [output_index, item] of response.output.entries()) {
    const { start, type, text, place } = streamed(item);
    yield event("response.output_item.added", { output_index, item: start });
    // The reasoning item opens with an empty summary, so its part 0 is announced before the deltas
    // that refer to it by summary_index.
    if (item.type === "reasoning")
      yield event("response.reasoning_summary_part.added", {
        item_id: item.id,
        output_index,
        summary_index: 0,
      });
    // The index of the part is spread in from the item's kind; arguments of a call have no parts
    // and add none.
    for (const delta of pieces(text)) yield event(type, { item_id: item.id, output_index, ...place, delta });
    yield event("response.output_item.done", { output_index, item });
  }
  yield event("response.completed", { response });
}

/**
 * Gives for each kind of item what the stream needs: an emptied copy to open with, the name of its
 * delta event, the text to cut up and the part that the text belongs to.
 */
function streamed(item: OutputItem) {
  switch (item.type) {
    case "reasoning":
      return {
        start: { ...item, summary: [] },
        type: "response.reasoning_summary_text.delta",
        text: item.summary.map((part) => part.text).join(""),
        place: { summary_index: 0 },
      };
    case "message":
      return {
        start: { ...item, content: [] },
        type: "response.output_text.delta",
        text: item.content.map((part) => part.text).join(""),
        place: { content_index: 0 },
      };
    case "function_call":
      return {
        start: { ...item, arguments: "" },
        type: "response.function_call_arguments.delta",
        text: item.arguments,
        place: {},
      };
  }
}

function event(type: string, data: object): string {
  return `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`;
}

/**
 * Items stand in the order reasoning, message, call, with none for an empty or absent part. They
 * share one random id and differ by prefix; a call has two ids, and call_id is the one that its
 * output will refer to.
 */
function whole(answer: Answer, request: ModelRequest) {
  const id = crypto.randomUUID();
  const input = inputTokens(request);
  const output = outputTokens(answer);
  const items: OutputItem[] = [];
  if (answer.thinking)
    items.push({
      type: "reasoning",
      id: `rs_${id}`,
      summary: [{ type: "summary_text", text: answer.thinking }],
    });
  if (answer.text) {
    const content = [{ type: "output_text" as const, text: answer.text, annotations: [] as [] }];
    items.push({ type: "message", id: `msg_${id}`, role: "assistant", content });
  }
  if (answer.call) {
    // Undoes the joining of readTools: "files/read" gives the name "read" and the namespace
    // "files". A plain "shell" leaves the namespace undefined, and JSON then omits it.
    const [name = "", namespace] = answer.call.tool.split("/").reverse();
    const call = { name, namespace, arguments: JSON.stringify(answer.call.input) };
    items.push({ type: "function_call", id: `fc_${id}`, call_id: `call_${id}`, ...call });
  }
  return {
    id: `resp_${id}`,
    object: "response",
    created_at: Math.floor(Date.now() / 1000),
    status: "completed",
    model: request.model,
    output: items,
    usage: {
      input_tokens: input,
      input_tokens_details: { cached_tokens: 0 },
      output_tokens: output,
      output_tokens_details: { reasoning_tokens: 0 },
      total_tokens: input + output,
    },
  };
}
