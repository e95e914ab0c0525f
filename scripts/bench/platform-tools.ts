/*
 * Measures what the platform's tools cost in processor time, in delay per call and in waiting when
 * the platform is silent. The first part talks to an agent's tool client and sets a tool call
 * beside a bare request for the same user detail. The second part starts a service for each agent,
 * learns how long a greeting usually takes, then silences the platform and greets once more. Each
 * limit on a delay is the usual time plus an allowance.
 */
import { join } from "node:path";
import { ToolClientProvider } from "../../src/vantrel-sdk/tool-client-provider.ts";
import { openConversation, startServiceWithAgents } from "../../test/fixtures/agents-service.ts";
import { openAgent } from "../../test/plugins/vantrel-agent.ts";
import { startPlatform } from "../../test/stand-ins/platform.ts";
import { type Figure, median, medianOf } from "./figure.ts";

const LISTS = 50;
const CALLS = 200;
const LIST_LIMIT_MS = 30;
const CALL_ALLOWANCE_MS = 5;
const HELLOS = 3;
const SILENCE_ALLOWANCE_MS = 2000;
const MANY = 100;

/** What the platform's tools cost the service, which runs all conversations. */
export async function platformTools(): Promise<Figure[]> {
  return [...(await callsOfTools()), ...(await answersWithoutPlatform())];
}

/** Conversations that have nothing to do with the platform, while it takes every connection and never answers. */
async function answersWithoutPlatform(): Promise<Figure[]> {
  const platform = await startPlatform();
  const figures: Figure[] = [];
  try {
    for (const backend of ["claude-code", "opencode", "pi"]) {
      // A new service for each agent, so that none inherits a plug-in that was enabled for the one
      // before.
      const { service, stop } = await startServiceWithAgents();
      const credentialsPath = join(service.home, ".vantrel", "config.json");
      // Opening the conversation is timed together with its first answer.
      const sayHello = async () => {
        const start = performance.now();
        await (await openConversation(service, backend)).say("Hello");
        return performance.now() - start;
      };
      // Signing in comes while the platform still answers, and puts the credentials into the
      // service's home.
      await new ToolClientProvider({ credentialsPath }).login({
        backendBaseUrl: platform.privateUrl,
        username: "practice",
        password: "practice",
      });
      // The first start fills the caches.
      await sayHello();
      const usual = await medianOf(HELLOS, sayHello);
      // Set up before the plug-in is enabled, so that its first question already meets silence.
      for (let ask = 0; ask < MANY; ask++) platform.failNext("/discovery", { silent: true });
      await service.call("POST", "/api/plugins/vantrel/enable");
      // A single greeting, not a median. If the usual time is 1500 ms, it may take 3500 ms.
      const measured = await sayHello();
      const what = `"Hello" to ${backend} while the platform is silent`;
      figures.push({ what, measured, limit: usual + SILENCE_ALLOWANCE_MS, unit: "ms" });
      await stop();
    }
    return figures;
  } finally {
    await platform.close();
  }
}

async function callsOfTools(): Promise<Figure[]> {
  const { client, get, call, signIn, platform, end } = await openAgent();
  try {
    await signIn("cloud");
    const measured = await processorTimeOf(LISTS, () => client.listTools());
    const list = { what: "Processor time of a list of 96 tools", measured, limit: LIST_LIMIT_MS, unit: "ms" };

    // Makes the platform record a call, whose authorization header the bare requests below then
    // reuse.
    await get("users_get_current");
    const times: Record<"bare" | "tool", number[]> = { bare: [], tool: [] };
    const { authorization = "" } = platform.calls.at(-1)?.headers ?? {};
    const headers = { authorization, "vantrel-api": "true" };
    for (let round = 0; round < CALLS; round++) {
      const start = performance.now();
      await (await fetch(`${platform.cloudUrl}/api/v1/user/detail`, { headers })).json();
      // One reading ends the bare request and begins the tool call, so both are timed back to back
      // in each round.
      const middle = performance.now();
      await call("users_get_current");
      times.bare.push(middle - start);
      times.tool.push(performance.now() - middle);
    }
    const limit = median(times.bare) + CALL_ALLOWANCE_MS;
    return [list, { what: "A tool call to the platform", measured: median(times.tool), limit, unit: "ms" }];
  } finally {
    await end();
  }
}

/**
 * Counts the whole process, user and system time together, but not idle waiting. The first run is
 * left out. The counter is in microseconds: 600,000 over 50 rounds give 12 ms each.
 */
async function processorTimeOf(rounds: number, work: () => Promise<unknown>): Promise<number> {
  await work();
  const before = process.cpuUsage();
  for (let round = 0; round < rounds; round++) await work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000 / rounds;
}
