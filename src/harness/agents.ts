/** All agents that the program knows, in the order in which it offers them. */
import type { AgentHarness } from "#harness-contract/agents.ts";
import { claudeCodeHarness } from "./claude-code.ts";
import { codexHarness } from "./codex.ts";
import { kelvoraHarness } from "./kelvora.ts";
import { opencodeHarness } from "./opencode.ts";
import { piHarness } from "./pi.ts";

export const ALL_AGENT_HARNESSES: AgentHarness[] = [
  claudeCodeHarness,
  codexHarness,
  opencodeHarness,
  kelvoraHarness,
  piHarness,
];

export const KNOWN_AGENT_IDS = ALL_AGENT_HARNESSES.map((harness) => harness.id);
export const AGENT_ORDER_FALLBACK = [...KNOWN_AGENT_IDS];

/** The one that a new user starts with. */
export const DEFAULT_AGENT_IDS = [opencodeHarness.id];
/** For those who look for them; they are offered last. */
export const OPT_IN_AGENT_IDS = [kelvoraHarness.id, piHarness.id];

/** The name of each agent's program inside the runtime folder. */
export const AGENT_BINARY_NAME: Record<string, string> = Object.fromEntries(
  ALL_AGENT_HARNESSES.flatMap(({ id, binary }) => (binary?.fileName ? [[id, binary.fileName]] : [])),
);

/** Reads the packaged order file; a missing or damaged one means every agent. */
export function parseAgentManifest(text: string | undefined): string[] {
  const ids = knownIds(text);
  return ids.length > 0 ? ids : [...AGENT_ORDER_FALLBACK];
}

function knownIds(text: string | undefined): string[] {
  if (text === undefined) return [];
  try {
    const entries: unknown = JSON.parse(text);
    return Array.isArray(entries) ? entries.filter((entry) => KNOWN_AGENT_IDS.includes(entry)) : [];
  } catch {
    return [];
  }
}
