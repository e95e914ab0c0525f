/**
 * A small model provider on loopback, for agents to run on. It speaks the messages, the chat-completions and the
 * responses protocol, and always gives the same answer to the same prompt:
 *
 * - "Add a hello.txt that greets me", "Create notes.md with "Milk"" writes the file with the agent's own tool
 * - "Change hello to goodbye in hello.txt" reads the file, then edits it
 * - "What is in hello.txt?" reads it
 * - "Run ls -la" calls the shell
 * - "Make a plan" keeps a to-do list, "Ask me which colour" puts a question, where the agent has tools for it
 * - "Call tool_name {"some": "input"}" calls any tool that the agent offers
 * - "…, then …" does several of these, one after the other
 * - "Think about …" reasons first; "slowly" anywhere makes the answer trickle
 * - "300 words about …" answers at that length
 * - "What did I say?" tells what the conversation holds
 * - "Fail with 529" answers with that error
 * - anything else gets a friendly answer in Markdown, with a table, code, a diagram, a formula, a link or a quote
 *   when the prompt names one
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { setImmediate, setTimeout } from "node:timers/promises";
import { parseArgs } from "node:util";
import type { ModelProtocol, ModelSettings } from "#service-api/models.ts";
import { answer, currentTurn } from "./model/answers.ts";
import { anthropic } from "./model/anthropic.ts";
import { chatCompletions } from "./model/chat-completions.ts";
import { inputTokens, type ModelRequest, type Protocol, Refusal } from "./model/dialogue.ts";
import { responses } from "./model/responses.ts";

export interface ModelOptions {
  port?: number;
  /** The only key that is let in; absent, any key is. */
  key?: string;
  /** What it lists instead of its own; it answers as any model. */
  models?: readonly string[];
  /** Before the first piece of an answer. */
  latencyMs?: number;
  /** Absent means as fast as it goes. */
  tokensPerSecond?: number;
}

export interface LoggedRequest {
  path: string;
  model: string;
  /** The key's last letters. */
  key: string;
  tools: string[];
  /** How hard it was to think: a level, or the most tokens. */
  effort?: string | number;
  /** What the user said last, with the notes and files that the program and the agent put around it. */
  prompt: string;
  system: string;
  status: number;
}

export interface StandInModel {
  /** What agents take as the provider's address. */
  url: string;
  requests: LoggedRequest[];
  /** May be changed at any time, also in the middle of an answer. */
  options: ModelOptions;
  close(): Promise<void>;
}

export const MODEL_IDS = ["practice-large", "practice-small"];
const KEPT_REQUESTS = 1000;

const PROTOCOLS: Record<string, Protocol> = {
  "/v1/messages": anthropic,
  "/v1/chat/completions": chatCompletions,
  "/v1/responses": responses,
};

/** The settings of a user whose only provider this is. */
export function settingsFor(url: string, protocol: ModelProtocol = "anthropic"): ModelSettings {
  const [large = "", small = ""] = MODEL_IDS;
  const provider = { id: "practice", name: "Practice", baseUrl: url, apiKey: "practice-key", protocol };
  return {
    enabled: [provider.id],
    providers: { [provider.id]: { ...provider, models: MODEL_IDS } },
    defaultModel: { providerId: provider.id, model: large },
    smallModel: { providerId: provider.id, model: small },
  };
}

export async function startModel(options: ModelOptions = {}): Promise<StandInModel> {
  const requests: LoggedRequest[] = [];
  const server = createServer((request, response) => {
    serve(request, response, options, requests).catch((error) => {
      console.error(error);
      response.destroy();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(options.port ?? 0, "127.0.0.1", resolve);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    options,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

async function serve(
  request: IncomingMessage,
  response: ServerResponse,
  options: ModelOptions,
  requests: LoggedRequest[],
): Promise<void> {
  const path = new URL(request.url ?? "/", "http://localhost").pathname;
  if (path === "/log") return json(response, 200, requests);
  // Agents look whether anybody is there.
  if (request.method === "HEAD") return void response.end();

  const protocol = PROTOCOLS[path] ?? (request.headers["anthropic-version"] ? anthropic : chatCompletions);
  const sent = await text(request);
  const key = keyOf(request);
  const entry: LoggedRequest = {
    path,
    model: "",
    key: key.slice(-4),
    tools: [],
    prompt: "",
    system: "",
    status: 200,
  };
  requests.push(entry);
  if (requests.length > KEPT_REQUESTS) requests.shift();

  try {
    if (!key || (options.key && key !== options.key))
      throw new Refusal(401, key ? `The key ending in "${key.slice(-4)}" is not valid.` : "No key was sent.");
    const body = readBody(sent);
    entry.model = body.model ?? "";
    if (path === "/v1/models") return json(response, 200, modelList(options.models));
    if (path === "/v1/messages/count_tokens")
      return json(response, 200, { input_tokens: inputTokens(anthropic.read(body as never)) });
    if (!PROTOCOLS[path]) throw new Refusal(404, `There is nothing at ${path}.`);

    const asked = protocol.read(body as never);
    entry.tools = asked.tools.map((tool) => tool.name);
    entry.prompt = currentTurn(asked.messages).sent;
    entry.system = asked.system;
    entry.effort = asked.effort;
    await speak(protocol, asked, response, options);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    entry.status = error.status;
    // Without it some agents try again for minutes.
    response.setHeader("x-should-retry", String(error.status === 429 || error.status >= 500));
    json(response, error.status, protocol.refusal(error));
  }
}

function readBody(sent: string): { model?: string } {
  try {
    return JSON.parse(sent || "{}");
  } catch {
    throw new Refusal(400, "The request holds no valid JSON.");
  }
}

async function speak(
  protocol: Protocol,
  asked: ModelRequest,
  response: ServerResponse,
  options: ModelOptions,
) {
  const reply = answer(asked);
  if (options.latencyMs) await setTimeout(options.latencyMs);
  if (!asked.stream) return json(response, 200, protocol.whole(reply, asked));

  response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-cache" });
  const start = performance.now();
  let sent = 0;
  for (const event of protocol.stream(reply, asked)) {
    if (response.destroyed) return;
    response.write(event);
    sent++;
    const tokensPerSecond = reply.tokensPerSecond ?? options.tokensPerSecond;
    // Without a pace, still one packet for each piece.
    if (tokensPerSecond) await setTimeout(start + (sent * 1000) / tokensPerSecond - performance.now());
    else await setImmediate();
  }
  response.end();
}

function keyOf({ headers }: IncomingMessage): string {
  return String(headers["x-api-key"] ?? headers.authorization?.replace(/^Bearer /, "") ?? "");
}

/** One list that the readers of both protocols understand. */
function modelList(ids: readonly string[] = MODEL_IDS) {
  const data = ids.map((id) => ({
    id,
    object: "model",
    created: 1_767_225_600,
    owned_by: "practice",
    type: "model",
    display_name: id,
    created_at: "2026-01-01T00:00:00Z",
  }));
  return { object: "list", data, has_more: false, first_id: ids[0], last_id: ids.at(-1) };
}

function json(response: ServerResponse, status: number, value: unknown): void {
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(value));
}

if (import.meta.main) {
  const { values } = parseArgs({
    options: {
      port: { type: "string", default: "0" },
      key: { type: "string" },
      latency: { type: "string" },
      "tokens-per-second": { type: "string" },
    },
  });
  const model = await startModel({
    port: Number(values.port),
    key: values.key,
    latencyMs: Number(values.latency ?? 0),
    tokensPerSecond: Number(values["tokens-per-second"] ?? 0),
  });
  console.log(JSON.stringify({ url: model.url }));
}
