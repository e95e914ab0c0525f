import { homedir } from "node:os";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { SSEClientTransport } from "@modelcontextprotocol/sdk/client/sse.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { CodedFailure } from "#harness-contract/failures.ts";
import type { McpServerInput, McpTool } from "#service-api/mcp.ts";
import { AgentProcess } from "../agents/agent-process.ts";
import type { ProcessFamily } from "../agents/process-family.ts";

export interface CheckOptions {
  /** What agents start their programs with. */
  env: NodeJS.ProcessEnv;
  /** Ends with the service, whatever becomes of the check. */
  family: ProcessFamily;
  version: string;
  limitMs?: number;
}

const TIME_LIMIT_MS = 30_000;

/** Asks a server for its tools as an agent would. Fails with a text for the user. */
export async function findTools(server: McpServerInput, options: CheckOptions): Promise<McpTool[]> {
  if (server.transport === "stdio") return findToolsOfProgram(server, options);
  const url = new URL(server.url);
  const requestInit = { headers: server.headers ?? {} };
  if (server.transport === "sse") return askForTools(new SSEClientTransport(url, { requestInit }), options);
  const transport = new StreamableHTTPClientTransport(url, { requestInit });
  return askForTools(transport, options, () => transport.terminateSession());
}

/** The library's own way to start programs leaves their children running and swallows what they complain about. */
async function findToolsOfProgram(
  { name, command, args = [], env }: Extract<McpServerInput, { transport: "stdio" }>,
  options: CheckOptions,
): Promise<McpTool[]> {
  const program = await AgentProcess.start({
    name,
    command,
    args,
    cwd: homedir(),
    env: { ...options.env, ...env },
    family: options.family.branch(),
  });
  const ended = program.exited.then(({ code, signal }) => {
    throw new CodedFailure(`The server has ended (${code ?? signal}).`, {
      code: "tool_server_ended",
      values: { reason: String(code ?? signal) },
    });
  });
  try {
    // Both ends of a pipe speak alike, and this one takes any pair of streams.
    const transport = new StdioServerTransport(program.output, program.input);
    const tools = await Promise.race([askForTools(transport, options), ended]);
    void program.end();
    return tools;
  } catch (error) {
    await program.end();
    const words = (await program.exited).stderr.trim();
    if (!words || !(error instanceof CodedFailure)) throw error;
    throw new CodedFailure(`${error.message}\n${words}`, {
      code: `${error.code}_saying`,
      values: { ...error.values, words },
      cause: error,
    });
  }
}

async function askForTools(
  transport: Transport,
  { version, limitMs = TIME_LIMIT_MS }: CheckOptions,
  sayGoodbye?: () => Promise<void>,
): Promise<McpTool[]> {
  const client = new Client({ name: "orvek", version });
  const limit = AbortSignal.timeout(limitMs);
  const tooLate = new Promise<never>((_, reject) => {
    limit.addEventListener("abort", () => {
      const seconds = Math.round(limitMs / 1000);
      reject(
        new CodedFailure(`The server has not answered within ${seconds} s.`, {
          code: "tool_server_silent",
          values: { seconds },
        }),
      );
    });
  });
  try {
    return await Promise.race([listTools(client, transport, limit), tooLate]);
  } catch (error) {
    throw error instanceof CodedFailure ? error : refusal(error as Error);
  } finally {
    // Nobody has to wait for it, and a server that doesn't listen is left alone.
    void Promise.race([sayGoodbye?.(), tooLate])
      .catch(() => {})
      .then(() => client.close());
  }
}

async function listTools(client: Client, transport: Transport, signal: AbortSignal): Promise<McpTool[]> {
  await client.connect(transport, { signal });
  if (!client.getServerCapabilities()?.tools) return [];
  const found: McpTool[] = [];
  let cursor: string | undefined;
  do {
    const { tools, nextCursor } = await client.listTools({ ...(cursor && { cursor }) }, { signal });
    for (const { name, description, inputSchema } of tools)
      found.push({ name, ...(description && { description }), inputSchema });
    cursor = nextCursor;
  } while (cursor);
  return found;
}

/** What helps often stands only in the cause, "fetch failed" says nothing, or in the status of an answer without words. */
function refusal(error: Error): CodedFailure {
  const { code, message } = (error.cause ?? error) as Error & { code?: string | number };
  const status = typeof code === "number" && code >= 400 ? `HTTP ${code}. ` : "";
  const words = status + (message || String(code ?? error.message));
  return new CodedFailure(`The server could not be used: ${words}`, {
    code: "tool_server_refused",
    values: { words },
    cause: error,
  });
}
