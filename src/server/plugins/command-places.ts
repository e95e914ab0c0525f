import type { CommandPlace } from "#plugins/monitor/needs.ts";
import { ProcessFamily } from "../agents/process-family.ts";

export interface CommandPlacesOptions {
  folderOf(conversationId: string): string | undefined;
  /** What commands that work for agents are started with. */
  variables(): NodeJS.ProcessEnv;
  /** Names the processes, so that the next start finds what this one could not end. */
  orvekDir: string;
}

export type CommandPlaces = (conversationId: string) => CommandPlace | undefined;

const END_GRACE_MS = 1000;

/** Where plug-ins run commands for a conversation's agent. */
export function createCommandPlaces({ folderOf, variables, orvekDir }: CommandPlacesOptions): CommandPlaces {
  return (conversationId) => {
    const cwd = folderOf(conversationId);
    if (!cwd) return undefined;
    const family = new ProcessFamily(orvekDir).branch();
    return {
      cwd,
      env: { ...variables(), ...family.variables },
      endLeftovers: () => family.end(END_GRACE_MS),
    };
  };
}
