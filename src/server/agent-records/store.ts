/*
 * Keeps the user's own agents and the id of the chosen one under two keys of the kept settings.
 * Each call reads them anew, so nothing is remembered here between calls. Changes start from the
 * raw records, while own() answers only those that pass the schema.
 */
import { z } from "zod";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { plainText } from "../http/input.ts";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type AgentRecordStore = ReturnType<typeof createAgentRecordStore>;

const ACTIVE_KEY = "activeAgent";
const OWN_KEY = "agents";

/** What an agent of the user's own is started with. */
export const agentInput = z.object({
  name: plainText.trim().min(1, "The agent needs a name."),
  command: plainText.trim().min(1, "The agent needs a command that starts it."),
  args: z.array(plainText),
  env: z.record(z.string().regex(/^[^=\0]+$/, "This can't be the name of a variable."), plainText),
  appendSystemPrompt: z.string().optional(),
});
/**
 * The id is not part of the input: createAgentRecords makes it for a new agent and takes it from
 * the path for a change.
 */
const agentRecord = agentInput.extend({ id: z.string().min(1) });

export function createAgentRecordStore(kept: KeptSettings) {
  function records(): { id?: unknown }[] {
    const stored = kept.read(OWN_KEY);
    return Array.isArray(stored) ? stored.filter((one) => typeof one === "object" && one) : [];
  }

  return {
    // May name an agent that has been removed since; createAgentRecords then falls back to a
    // default or the first available one.
    activeId(): string | undefined {
      const id = kept.read(ACTIVE_KEY);
      return typeof id === "string" ? id : undefined;
    },
    setActiveId: (id: string) => kept.write(ACTIVE_KEY, id),

    /** The user may have changed the file by hand: what can't be started is left out here, but stays in the file. */
    own: () =>
      records().flatMap(
        (record) => (agentRecord.safeParse(record).data as AgentDescriptor | undefined) ?? [],
      ),
    add: (agent: AgentDescriptor) => kept.write(OWN_KEY, [...records(), agent]),
    replace: (agent: AgentDescriptor) =>
      kept.write(
        OWN_KEY,
        records().map((one) => (one.id === agent.id ? agent : one)),
      ),
    // Filters the raw records, not own(): removing "a" from a, an invalid b and c writes b and c
    // back.
    remove: (id: string) =>
      kept.write(
        OWN_KEY,
        records().filter((one) => one.id !== id),
      ),
  };
}
