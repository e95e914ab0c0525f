/**
 * An agent that does what its prompt says, for tests that need neither a model nor a key. It speaks the agent protocol
 * on its streams and really runs commands and edits files. Start it as `node test/stand-ins/agent.ts [switches]`.
 *
 * Every line of a prompt is one scene, played in order. `\n` in a text is a line break. A prompt without a scene is
 * answered "You said: …". An unknown scene fails the turn with its name. In last words and errors `$NAME` stands for one
 * of its variables.
 *
 * | Scene                        | What the agent does                                                              |
 * | ---------------------------- | -------------------------------------------------------------------------------- |
 * | say TEXT                     | answers in one piece                                                             |
 * | stream TEXT                  | answers word by word, 20 ms apart                                                |
 * | clock COUNT                  | says as many times what time it is, in nanoseconds, 20 ms apart                  |
 * | think TEXT                   | thinks aloud                                                                     |
 * | plan +DONE; >DOING; TODO     | shows a plan; the marks set the status                                           |
 * | run COMMAND                  | runs it in the session's folder, without asking, with its output as it comes     |
 * | ask-permission COMMAND       | asks first; runs it or says "Permission refused."                                |
 * | write FILE TEXT              | writes the file and shows the difference                                         |
 * | ask-write FILE TEXT          | asks first                                                                       |
 * | read FILE                    | reads the file and shows its text                                                |
 * | ask QUESTION / A / B         | asks with a form; says the answer                                                |
 * | tool SERVER TOOL {"a": 1}    | calls a tool of one of the session's tool servers; says the result               |
 * | subagent NAME TEXT           | lets a sub-agent say the text inside a tool call                                 |
 * | flood 100MB                  | answers with that much text, as fast as it is read                               |
 * | wait 3s                      | does nothing for a while                                                         |
 * | until FILE                   | does nothing until this file is in the session's folder                          |
 * | silence                      | does nothing until the turn is cancelled                                         |
 * | ignore-cancel                | from here on no cancel ends this turn                                            |
 * | late 500ms TEXT              | says the text that long after the turn has ended                                 |
 * | exit CODE LAST WORDS         | writes the words to its error output and exits in the middle of the turn         |
 * | child                        | leaves a process behind that ignores TERM; says its process id                   |
 * | fail TEXT                    | answers the prompt with an error, TEXT being what a model provider said          |
 * | fail-hidden TEXT             | the same, with the text only among the error's details                           |
 * | stop REASON                  | ends the turn with this stop reason                                              |
 * | usage USED SIZE              | reports how full its memory is                                                   |
 * | title TEXT                   | names the conversation                                                           |
 * | commands NAME NAME           | reports other slash commands                                                     |
 * | set OPTION VALUE             | changes one of its own options                                                   |
 * | update {"sessionUpdate": …}  | sends this update as it stands                                                   |
 * | raw TEXT                     | writes this line to its output, whatever it is                                   |
 * | huge-line 40MB               | writes one line of this length                                                   |
 * | call METHOD {"a": 1}         | asks its client for this method; says the answer or the error                    |
 * | show prompt                  | says the blocks of the prompt as JSON; likewise `options`, `servers`, `meta`,    |
 * |                              | `cwd`, `pid`, `client`, `memory` (all it was told earlier) and `env NAME`        |
 *
 * | Switch              | Effect                                                                                     |
 * | ------------------- | ------------------------------------------------------------------------------------------ |
 * | --slow-start 3s     | waits before it answers its first request                                                  |
 * | --slow-session 3s   | waits before it answers that a session is open                                             |
 * | --stuck-on SERVER   | never opens a session that has a tool server of this name                                  |
 * | --slow-options 3s   | waits before it answers a change of an option                                              |
 * | --options KIND      | "all" (model, mode, effort; the default), "modes" (only the older modes) or "none"         |
 * | --memory KIND       | "resume" (the default), "load" (repeats the history), "lost" (fails to resume) or "none"   |
 * | --no-http           | accepts no tool servers over HTTP                                                          |
 * | --no-steering       | hears nothing while it works; otherwise it plays what it is told after the present scene   |
 * | --needs-login       | refuses sessions until someone signs in in a terminal                                      |
 * | --login-in-browser  | can also be signed in by its client                                                        |
 * | --dies TEXT         | writes the text to its error output and exits with 1 at once                               |
 * | --stubborn          | ignores TERM and the end of its input                                                      |
 * | --reports-edits     | tells the service of its edits before and after, as OpenCode does                          |
 *
 * Sessions are kept in `.stand-in-agent` in its home folder, so that a new process can go on with them.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { parseArgs } from "node:util";
import * as acp from "@agentclientprotocol/sdk";
import { milliseconds } from "./agent-amounts.ts";
import { playScenes, type Session } from "./agent-scenes.ts";

const { values: switches } = parseArgs({
  options: {
    "slow-start": { type: "string", default: "0ms" },
    "slow-session": { type: "string", default: "0ms" },
    "slow-options": { type: "string", default: "0ms" },
    "stuck-on": { type: "string" },
    options: { type: "string", default: "all" },
    memory: { type: "string", default: "resume" },
    "no-http": { type: "boolean", default: false },
    "no-steering": { type: "boolean", default: false },
    "needs-login": { type: "boolean", default: false },
    "login-in-browser": { type: "boolean", default: false },
    dies: { type: "string" },
    stubborn: { type: "boolean", default: false },
    "reports-edits": { type: "boolean", default: false },
  },
});

if (switches.dies !== undefined) {
  process.stderr.write(`${switches.dies}\n`);
  process.exit(1);
}
if (switches.stubborn) {
  process.on("SIGTERM", () => {});
  setInterval(() => {}, 60_000);
}

const MODES = [
  { value: "auto", name: "Auto" },
  { value: "default", name: "Always ask" },
  { value: "plan", name: "Plan" },
  { value: "bypassPermissions", name: "Never ask" },
];
const OPTIONS: acp.SessionConfigOption[] = [
  {
    id: "model",
    name: "Model",
    category: "model",
    type: "select",
    currentValue: "stand-in/large",
    options: [
      { value: "stand-in/large", name: "Large" },
      { value: "stand-in/small", name: "Small" },
    ],
  },
  { id: "mode", name: "Mode", category: "mode", type: "select", currentValue: "auto", options: MODES },
  {
    id: "effort",
    name: "Effort",
    category: "thought_level",
    type: "select",
    currentValue: "medium",
    options: ["low", "medium", "high"].map((value) => ({ value, name: value })),
  },
];
const COMMANDS = ["review", "compact"];
const STEER_METHOD = "_orvek/steer";

const sessions = new Map<string, Session>();
let clientCapabilities: unknown;
let isSignedIn = !switches["needs-login"];

const app = acp
  .agent({ name: "stand-in" })
  .onRequest("initialize", async ({ params }) => {
    clientCapabilities = params.clientCapabilities;
    await pause(milliseconds(switches["slow-start"]));
    return {
      protocolVersion: 1,
      agentInfo: { name: "stand-in", title: "Stand-in", version: "1.0.0" },
      agentCapabilities: {
        loadSession: switches.memory === "load",
        promptCapabilities: { image: true },
        mcpCapabilities: { http: !switches["no-http"], sse: false },
        sessionCapabilities: {
          close: {},
          ...(["resume", "lost"].includes(switches.memory) && { resume: {} }),
        },
        ...(!switches["no-steering"] && { _meta: { piAcp: { steer: STEER_METHOD } } }),
      },
      authMethods: switches["needs-login"]
        ? [
            {
              type: "terminal",
              id: "login",
              name: "Sign in",
              description: "Run `stand-in login` in a terminal",
            },
            ...(switches["login-in-browser"] ? [{ id: "browser", name: "Sign in with a browser" }] : []),
          ]
        : [],
    };
  })
  .onRequest("authenticate", async () => {
    isSignedIn = true;
    return {};
  })
  .onRequest("session/new", ({ params, client }) =>
    opened(client, { ...emptySession(), ...opening(params) }, (session) => ({ sessionId: session.id })),
  )
  .onRequest("session/resume", ({ params, client }) =>
    opened(client, { ...remembered(params.sessionId), ...opening(params) }, () => ({})),
  )
  .onRequest("session/load", async ({ params, client }) => {
    const session = { ...remembered(params.sessionId), ...opening(params) };
    for (const { prompt, answer } of session.memory) {
      await repeat(client, session, "user_message_chunk", prompt);
      await repeat(client, session, "agent_message_chunk", answer);
    }
    return opened(client, session, () => ({}));
  })
  .onRequest("session/close", ({ params }) => {
    sessions.delete(params.sessionId);
    return {};
  })
  .onRequest("session/set_config_option", async ({ params }) => {
    await pause(milliseconds(switches["slow-options"]));
    const session = sessionOf(params.sessionId);
    const option = session.options.find((one) => one.id === params.configId);
    if (!option) throw acp.RequestError.invalidParams(undefined, `no option ${params.configId}`);
    option.currentValue = params.value;
    return { configOptions: session.options };
  })
  .onRequest("session/set_mode", ({ params }) => {
    modeOf(sessionOf(params.sessionId)).currentValue = params.modeId;
    return {};
  })
  .onRequest("session/prompt", async ({ params, client }) => {
    const session = sessionOf(params.sessionId);
    const cancelled = new AbortController();
    session.cancel = () => cancelled.abort();
    const { stopReason, answer, prompt } = await playScenes({
      session,
      client,
      blocks: params.prompt,
      cancelled: cancelled.signal,
      reportsEdits: switches["reports-edits"],
      clientCapabilities,
    }).finally(() => {
      session.hear = undefined;
    });
    session.memory.push({ prompt, answer });
    remember(session);
    return { stopReason };
  })
  .onRequest(
    STEER_METHOD,
    (params) => params as { sessionId: string; prompt: acp.ContentBlock[] },
    ({ params }) => {
      const { hear } = sessionOf(params.sessionId);
      if (!hear) throw acp.RequestError.invalidRequest(undefined, "there is nothing to steer");
      hear(params.prompt);
      return {};
    },
  )
  .onNotification("session/cancel", ({ params }) => sessions.get(params.sessionId)?.cancel?.());

const connection = app.connect(
  acp.ndJsonStream(
    Writable.toWeb(process.stdout) as WritableStream<Uint8Array>,
    Readable.toWeb(process.stdin) as ReadableStream<Uint8Array>,
  ),
);
void connection.closed.then(() => {
  if (!switches.stubborn) process.exit(0);
});

async function opened<Answer>(
  client: acp.AgentContext,
  session: Session,
  answer: (session: Session) => Answer,
) {
  if (!isSignedIn) throw acp.RequestError.authRequired();
  await pause(milliseconds(switches["slow-session"]));
  if (session.servers.some(({ name }) => name === switches["stuck-on"])) await new Promise(() => {});
  sessions.set(session.id, session);
  // Real agents don't wait for the answer to arrive either.
  void client.notify("session/update", {
    sessionId: session.id,
    update: {
      sessionUpdate: "available_commands_update",
      availableCommands: COMMANDS.map((name) => ({ name, description: `Runs /${name}` })),
    },
  });
  return {
    ...answer(session),
    ...(switches.options === "all" && { configOptions: session.options }),
    ...(switches.options === "modes" && {
      modes: {
        currentModeId: String(modeOf(session).currentValue),
        availableModes: MODES.map(({ value, name }) => ({ id: value, name })),
      },
    }),
  };
}

function emptySession(): Session {
  return {
    id: randomUUID(),
    cwd: "",
    servers: [],
    meta: undefined,
    options: structuredClone(OPTIONS),
    memory: [],
  };
}

function modeOf(session: Session): acp.SessionConfigOption {
  const mode = session.options.find(({ id }) => id === "mode");
  if (!mode) throw new Error("Every session has a mode");
  return mode;
}

function opening(params: acp.NewSessionRequest | acp.ResumeSessionRequest) {
  return { cwd: params.cwd, servers: params.mcpServers ?? [], meta: params._meta };
}

function sessionOf(id: string): Session {
  const session = sessions.get(id);
  if (!session) throw acp.RequestError.sessionNotFound(id);
  return session;
}

function repeat(
  client: acp.AgentContext,
  session: Session,
  sessionUpdate: "user_message_chunk" | "agent_message_chunk",
  text: string,
) {
  return client.notify("session/update", {
    sessionId: session.id,
    update: { sessionUpdate, content: { type: "text", text } },
  });
}

function memoryFile(id: string): string {
  return join(homedir(), ".stand-in-agent", `${id}.json`);
}

function remember({ id, memory }: Session): void {
  mkdirSync(join(homedir(), ".stand-in-agent"), { recursive: true });
  writeFileSync(memoryFile(id), JSON.stringify(memory));
}

function remembered(id: string): Session {
  if (switches.memory === "lost" || !existsSync(memoryFile(id))) throw acp.RequestError.sessionNotFound(id);
  return { ...emptySession(), id, memory: JSON.parse(readFileSync(memoryFile(id), "utf8")) };
}
