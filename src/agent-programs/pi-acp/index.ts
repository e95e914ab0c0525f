/**
 * Lets the Pi coding agent speak the agent protocol on its standard streams. Pi runs inside this process.
 *
 * One method goes beyond the protocol: `_orvek/steer` with `{ sessionId, prompt }`, the prompt being content blocks as
 * in `session/prompt`. It says something to Pi in the middle of a running turn. Pi hears it after the tools that run at
 * the moment, and goes on with the same turn. The answer is `{}`; without a running turn it is an error, and nothing
 * has been said. `agentCapabilities._meta.piAcp.steer` tells that the method is there.
 */
import http from "node:http";
import { Readable, Writable } from "node:stream";
import * as acp from "@agentclientprotocol/sdk";
import type { PiRequest } from "./open-pi.ts";
import { loadPi } from "./pi.ts";
import { PiSession } from "./session.ts";

const STEER_METHOD = "_orvek/steer";

// The standard output belongs to the protocol.
console.log = console.info = console.debug = console.error;
http.setGlobalProxyFromEnv();
// Programs that Pi starts can tell by them who has started them.
process.env.PI_CODING_AGENT = "true";
process.env.AI_AGENT = "pi";

const sessions = new Map<string, PiSession>();

const app = acp
  .agent({ name: "pi" })
  .onRequest("initialize", () => {
    // A session will follow this answer. If Pi can't be loaded, that is told then.
    setImmediate(() => loadPi().catch(() => {}));
    return {
      protocolVersion: 1,
      agentInfo: { name: "pi", title: "Pi", version: "1.0.0" },
      agentCapabilities: {
        loadSession: true,
        promptCapabilities: { image: true },
        mcpCapabilities: { http: true, sse: false },
        sessionCapabilities: { resume: {}, close: {} },
        _meta: { piAcp: { steer: STEER_METHOD } },
      },
      authMethods: [],
    };
  })
  .onRequest("session/new", async ({ params, client }) => {
    const session = await open({ cwd: params.cwd, servers: params.mcpServers }, client);
    return { sessionId: session.id, configOptions: await session.options() };
  })
  .onRequest("session/resume", async ({ params, client }) => {
    const { cwd, mcpServers: servers = [], sessionId: resume } = params;
    const session = await open({ cwd, servers, resume }, client);
    return { configOptions: await session.options() };
  })
  .onRequest("session/load", async ({ params, client }) => {
    const { cwd, mcpServers: servers, sessionId: resume } = params;
    const session = await open({ cwd, servers, resume }, client);
    session.repeat();
    return { configOptions: await session.options() };
  })
  .onRequest("session/close", async ({ params }) => {
    await sessionOf(params.sessionId).close();
    sessions.delete(params.sessionId);
    return {};
  })
  .onRequest("session/set_config_option", async ({ params }) => ({
    configOptions: await sessionOf(params.sessionId).choose(params.configId, params.value),
  }))
  .onRequest("session/prompt", ({ params }) => sessionOf(params.sessionId).prompt(params.prompt))
  .onRequest(STEER_METHOD, readSteering, async ({ params }) => {
    await sessionOf(params.sessionId).steer(params.prompt);
    return {};
  })
  .onNotification("session/cancel", ({ params }) => sessions.get(params.sessionId)?.cancel());

const connection = app.connect(
  acp.ndJsonStream(
    Writable.toWeb(process.stdout) as WritableStream<Uint8Array>,
    Readable.toWeb(process.stdin) as ReadableStream<Uint8Array>,
  ),
);
await connection.closed;
await Promise.allSettled([...sessions.values()].map((session) => session.close()));
process.exit(0);

async function open(request: PiRequest, client: acp.AgentContext): Promise<PiSession> {
  const session = await PiSession.open(request, client);
  sessions.set(session.id, session);
  session.announceCommands();
  return session;
}

function sessionOf(id: string): PiSession {
  const session = sessions.get(id);
  if (!session) throw acp.RequestError.sessionNotFound(id);
  return session;
}

function readSteering(params: unknown): acp.PromptRequest {
  const { sessionId, prompt } = (params ?? {}) as Partial<acp.PromptRequest>;
  if (typeof sessionId !== "string" || !Array.isArray(prompt)) throw acp.RequestError.invalidParams();
  return { sessionId, prompt };
}
