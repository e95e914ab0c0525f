import { openAgent } from "../../test/plugins/vantrel-agent.ts";
import { type Figure, median } from "./figure.ts";

const LISTS = 50;
const CALLS = 200;
const LIST_LIMIT_MS = 30;
const CALL_ALLOWANCE_MS = 5;

/** What the platform's tools cost the service, which runs all conversations. */
export async function platformTools(): Promise<Figure[]> {
  const { client, get, call, signIn, platform, end } = await openAgent();
  try {
    await signIn("cloud");
    const measured = await processorTimeOf(LISTS, () => client.listTools());
    const list = { what: "Processor time of a list of 96 tools", measured, limit: LIST_LIMIT_MS, unit: "ms" };

    await get("users_get_current");
    const times: Record<"bare" | "tool", number[]> = { bare: [], tool: [] };
    const { authorization = "" } = platform.calls.at(-1)?.headers ?? {};
    const headers = { authorization, "vantrel-api": "true" };
    for (let round = 0; round < CALLS; round++) {
      const start = performance.now();
      await (await fetch(`${platform.cloudUrl}/api/v1/user/detail`, { headers })).json();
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

async function processorTimeOf(rounds: number, work: () => Promise<unknown>): Promise<number> {
  await work();
  const before = process.cpuUsage();
  for (let round = 0; round < rounds; round++) await work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000 / rounds;
}
