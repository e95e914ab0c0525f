/** Lets the stand-in agent use the tool servers of its session, as a real agent does. */
import type { McpServer } from "@agentclientprotocol/sdk";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";

/** Longer than any tool of the program takes by itself. */
const TOOL_TIMEOUT_MS = 300_000;

/**
 * Connects anew for each call and closes again, so no tool server's state is carried over by a
 * connection. Failures to connect, timeouts and cancels come back as text with `failed` set
 * instead of being thrown.
 */
export async function callTool(
  servers: McpServer[],
  serverName: string,
  name: string,
  args: Record<string, unknown>,
  signal: AbortSignal,
): Promise<{ failed: boolean; text: string }> {
  // The first server of this name wins if the session has two.
  const server = servers.find((one) => one.name === serverName);
  if (!server) return { failed: true, text: `There is no tool server "${serverName}"` };
  const client = new Client({ name: "stand-in", version: "1.0.0" });
  try {
    await client.connect(transport(server));
    const result = await client.callTool({ name, arguments: args }, undefined, {
      timeout: TOOL_TIMEOUT_MS,
      signal,
    });
    const content = result.content as { type: string; text?: string }[];
    // A part without text is named by its type, so a text "done" followed by an image reads "done"
    // and, on the next line, "image".
    return {
      failed: result.isError === true,
      text: content.map((part) => part.text ?? part.type).join("\n"),
    };
  } catch (error) {
    return { failed: true, text: (error as Error).message };
  } finally {
    // Runs after a failed connection too, so that a server already started over stdio doesn't stay
    // behind.
    await client.close();
  }
}

function transport(server: McpServer) {
  // Only a server started as a process has a command; the others are reached by address, with
  // their headers on each request.
  if ("command" in server) {
    const env = Object.fromEntries(server.env.map(({ name, value }) => [name, value]));
    return new StdioClientTransport({ command: server.command, args: server.args, env });
  }
  const headers = Object.fromEntries(server.headers.map(({ name, value }) => [name, value]));
  return new StreamableHTTPClientTransport(new URL(server.url), { requestInit: { headers } });
}
