/** Fills the folder from which the built program starts its agents, so that it needs nothing else of this machine. */
import { constants } from "node:fs";
import { chmod, copyFile, mkdir, rm, stat, utimes, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { executableFileName } from "#harness/agent-files.ts";
import { ALL_AGENT_HARNESSES, DEFAULT_AGENT_IDS, OPT_IN_AGENT_IDS } from "#harness/agents.ts";
import { kelvoraHarness, resolveVcrReplayExecutable } from "#harness/kelvora.ts";
import type { AgentHarness, BundleScript } from "#harness-contract/agents.ts";
import { bundle } from "./bundle.ts";

/** In the order in which users see them. The one that plays recordings ships only with a program that does it. */
const SHIPPED_AGENTS = ALL_AGENT_HARNESSES.filter(
  (harness) => harness !== kelvoraHarness || resolveVcrReplayExecutable(),
).toSorted((a, b) => rank(a) - rank(b));

function rank({ id }: AgentHarness): number {
  return Number(OPT_IN_AGENT_IDS.includes(id)) - Number(DEFAULT_AGENT_IDS.includes(id));
}

export async function packageAgents(
  destination: string,
  harnesses: AgentHarness[] = SHIPPED_AGENTS,
): Promise<void> {
  await mkdir(destination, { recursive: true });
  await Promise.all(harnesses.map((harness) => placeProgram(harness, destination)));
  for (const { binary } of harnesses)
    await binary?.prepareExtras?.(destination, { stripSourceArtifacts: true, bundle: bundleScript });
  await writeFile(join(destination, "agents.json"), `${JSON.stringify(harnesses.map(({ id }) => id))}\n`);
}

const bundleScript: BundleScript = ({ entry, ...request }) => bundle({ entryPoints: [entry], ...request });

/** Copied times lose their last digits. */
const SAME_TIME_MS = 1;

async function placeProgram({ binary }: AgentHarness, destination: string): Promise<void> {
  if (!binary?.fileName) return;
  const source = binary.resolveBuildSource();
  const program = join(destination, executableFileName(binary.fileName));
  const wanted = await stat(source);
  const present = await stat(program).catch(() => undefined);
  if (present?.size === wanted.size && Math.abs(present.mtimeMs - wanted.mtimeMs) < SAME_TIME_MS) return;
  // An agent that runs from the old file keeps it.
  await rm(program, { force: true });
  await copyFile(source, program, constants.COPYFILE_FICLONE);
  await chmod(program, 0o755);
  await utimes(program, wanted.atimeMs / 1000, wanted.mtimeMs / 1000);
}

if (import.meta.main) {
  const [destination] = process.argv.slice(2);
  if (!destination) throw new Error("Name the folder to fill: node scripts/package-agents.ts FOLDER");
  await packageAgents(resolve(destination));
}
