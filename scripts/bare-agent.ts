/**
 * Measures an agent without the program around it: as fast as the program could be at best.
 *
 *   node scripts/bare-agent.ts [opencode|claude-code] [PROMPT ...]
 */
import { spawn } from "node:child_process";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import { client, methods, ndJsonStream } from "@agentclientprotocol/sdk";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { settingsFor, startModel } from "../test/stand-ins/model.ts";

export interface BareAgentTimes {
  /** From the start of the process until a session is open. */
  sessionMs: number;
  /** For each prompt, from sending it until the first text of the answer. */
  firstTextMs: number[];
}

/**
 * The agent gets an empty folder as its home and working directory, so settings in the user's own
 * home don't count. The await on measureIn matters: without it the folder would be removed while
 * the agent still works there.
 */
export async function measureBareAgent(
  agentId: string,
  settings: ModelSettings,
  prompts: string[],
): Promise<BareAgentTimes> {
  const home = await mkdtemp(join(tmpdir(), "bare-agent-"));
  try {
    return await measureIn(home, agentId, settings, prompts);
  } finally {
    await rm(home, { recursive: true, maxRetries: 5 });
  }
}

async function measureIn(home: string, agentId: string, settings: ModelSettings, prompts: string[]) {
  const registry = createHarnessRegistry(ALL_AGENT_HARNESSES);
  const agent = registry.agents.find(({ id }) => id === agentId)?.buildServerDefault({ orvekDir: home });
  if (!agent) throw new Error(`The agent "${agentId}" can't be started here.`);
  const env = registry.buildEnv(agent, settings, { orvekDir: home });

  const start = performance.now();
  // The environment is put together from PATH, HOME and the registry's entries instead of being
  // inherited. A registry entry of the same name wins, as it is spread last.
  const child = spawn(agent.command, agent.args, {
    cwd: home,
    env: { PATH: process.env.PATH, HOME: home, ...env },
    stdio: ["pipe", "pipe", "ignore"],
  });
  // Listens from the start, so that an early exit is noticed too and the wait at the end doesn't
  // hang.
  const gone = new Promise((resolve) => child.once("exit", resolve));
  let firstTextAt: number | undefined;
  const program = client()
    .onNotification(methods.client.session.update, ({ params: { update } }) => {
      // Keeps the time of the first piece: with pieces at 1400 and 1450 ms it stays 1400.
      if (update.sessionUpdate === "agent_message_chunk") firstTextAt ??= performance.now();
    })
    .onRequest(methods.client.session.requestPermission, ({ params: { options } }) => ({
      outcome: { outcome: "selected", optionId: options[0]?.optionId ?? "" },
    }));

  try {
    const streams = ndJsonStream(
      Writable.toWeb(child.stdin),
      Readable.toWeb(child.stdout) as ReadableStream<Uint8Array>,
    );
    return await program.connectWith(streams, async (connection) => {
      await connection.request(methods.agent.initialize, { protocolVersion: 1, clientCapabilities: {} });
      const { sessionId } = await connection.request(methods.agent.session.new, {
        cwd: home,
        mcpServers: [],
        ...registry.buildSessionMeta(agent, undefined),
      });
      const sessionMs = performance.now() - start;
      const firstTextMs: number[] = [];
      for (const text of prompts) {
        // Cleared for each prompt, since ??= would otherwise keep the time of an earlier answer
        // and the difference would be negative.
        firstTextAt = undefined;
        const sent = performance.now();
        // Answered when the turn is over, so the prompts follow one another in the same session.
        await connection.request(methods.agent.session.prompt, {
          sessionId,
          prompt: [{ type: "text", text }],
        });
        // Thoughts and tool calls don't count as text, so a turn made of these alone ends here
        // instead of yielding a figure.
        if (firstTextAt === undefined) throw new Error(`The agent gave no answer to "${text}".`);
        firstTextMs.push(firstTextAt - sent);
      }
      return { sessionMs, firstTextMs };
    });
  } finally {
    child.kill();
    // Waits for the exit, since the caller removes the folder next and the agent could still be
    // writing there.
    await gone;
  }
}

// Skipped when another module imports measureBareAgent.
if (import.meta.main) {
  const [agentId = "opencode", ...prompts] = process.argv.slice(2);
  const model = await startModel();
  const asked = prompts.length ? prompts : ["Hello", "Hello again"];
  const times = await measureBareAgent(agentId, settingsFor(model.url), asked);
  console.log(`Session open after ${times.sessionMs.toFixed()} ms`);
  for (const [index, ms] of times.firstTextMs.entries())
    console.log(`First text ${ms.toFixed()} ms after "${asked[index]}"`);
  await model.close();
}
