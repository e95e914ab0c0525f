/** Runs agents for tests, each test in a home of its own, and writes down what they say. */
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { AgentSession, AgentSessionEvents, OpenSessionRequest } from "#server/agents/port.ts";
import { type AgentRunnerOptions, createAgentRunner } from "#server/agents/runner.ts";
import type { SessionUpdate } from "#service-api/messages.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { COMPILE_CACHE } from "../fixtures/bundled-programs.ts";
import { standInAgent } from "../fixtures/service.ts";

const SILENT_LOG = { info() {}, warn() {}, error() {} };

export interface Heard {
  updates: SessionUpdate[];
  permissions: Parameters<AgentSessionEvents["onPermission"]>[0][];
  forms: Parameters<AgentSessionEvents["onElicitation"]>[0][];
  titles: string[];
  /** Everything that was said to the user, in one piece. */
  readonly text: string;
}

/**
 * The given options are spread last into the runner's and so replace its defaults. modelSettings
 * is taken out of them because it feeds the environment instead.
 */
export function createBench({
  modelSettings = () => ({ enabled: [], providers: {} }),
  ...options
}: Partial<AgentRunnerOptions> & { modelSettings?(): ModelSettings } = {}) {
  const home = mkdtempSync(join(tmpdir(), "agents-"));
  const orvekDir = join(home, ".orvek");
  const folder = join(home, "project");
  mkdirSync(folder);
  const runner = createAgentRunner({
    harnesses: createHarnessRegistry(ALL_AGENT_HARNESSES),
    orvekDir: options.orvekDir ?? orvekDir,
    version: "1.2.3",
    // A function, so the model settings are read again whenever the runner asks for the
    // environment.
    environment: () => ({
      models: modelSettings(),
      plugins: [],
      skills: [],
      specialists: "",
      toolServers: [],
    }),
    environmentOf: (agent) => JSON.stringify(agent),
    origin: () => "http://127.0.0.1:4321",
    log: SILENT_LOG,
    ...options,
  });

  return {
    home,
    orvekDir: options.orvekDir ?? orvekDir,
    folder,
    runner,

    // HOME lies in the bench's own folder, so that what the agent writes to its home is removed
    // along with it.
    standIn: (...switches: string[]): AgentDescriptor => ({
      ...standInAgent(...switches),
      env: { HOME: home, NODE_COMPILE_CACHE: COMPILE_CACHE },
      appendSystemPrompt: "Be brief.",
    }),

    // Opens a session in the project folder unless the request names another cwd. Handlers passed
    // in events replace the recording ones, so what they handle no longer appears in heard.
    async open(
      agent: AgentDescriptor,
      { events, ...request }: Partial<OpenSessionRequest> & { events?: Partial<AgentSessionEvents> } = {},
    ): Promise<{ session: AgentSession; heard: Heard }> {
      const heard = listen();
      const session = await runner.open(
        { agent, conversationId: "conversation-1", cwd: folder, ...request },
        { ...heard.events, ...events },
      );
      return { session, heard };
    },

    async close() {
      // The agents must have ended before their home is deleted, or they could go on writing to
      // it.
      await runner.endAll();
      rmSync(home, { recursive: true, force: true });
    },
  };
}

/**
 * The scenes become the lines of one prompt; the promise settles with the turn.
 */
export function say(session: AgentSession, ...scenes: string[]) {
  return session.prompt({ reminders: [], text: scenes.join("\n"), files: [] });
}

export function isRunning(pid: number): boolean {
  try {
    // A process that has ended but hasn't been collected by its parent still has a stat file, with
    // the state Z after the name, as in "42 (node) Z 1". It counts as not running, and so does one
    // whose file can't be read.
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, "utf8"));
  } catch {
    return false;
  }
}

function listen(): Heard & { events: AgentSessionEvents } {
  const heard = {
    updates: [] as SessionUpdate[],
    permissions: [] as Heard["permissions"],
    forms: [] as Heard["forms"],
    titles: [] as string[],
    // Computed at each reading, so a test can watch the text grow during a turn. Thoughts and tool
    // calls are left out.
    get text() {
      return heard.updates
        .filter(({ sessionUpdate }) => sessionUpdate === "agent_message_chunk")
        .map(({ content }) => (content as { text: string }).text)
        .join("");
    },
  };
  const events: AgentSessionEvents = {
    onUpdate: (update) => heard.updates.push(update),
    async onPermission(request) {
      heard.permissions.push(request);
      // Takes the first option unless a test passes a handler of its own.
      return { optionId: request.options[0]?.optionId };
    },
    async onElicitation(request) {
      heard.forms.push(request);
      return { action: "accept", content: { question_0: "Red" } };
    },
    onActivity() {},
    onInfo() {},
    onTitle: (title) => heard.titles.push(title),
  };
  // heard has to be the target here: copied into a new object, the getter would be read once and
  // text would stay empty.
  return Object.assign(heard, { events });
}
