/*
 * Keeps the state of the plug-ins as one record under a single settings key. Damaged parts are
 * dropped while reading, so one bad field costs neither its neighbours nor the start.
 */
import { z } from "zod";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type PluginStore = ReturnType<typeof createPluginStore>;

const KEY = "plugins";

const flag = z.boolean().optional().catch(undefined);
/**
 * Loose, so that keys unknown here survive being read and written back.
 */
const state = z.looseObject({
  /** What the user has chosen. */
  enabled: flag,
  /** As the plug-in has told it last. */
  signIn: z.object({ configured: z.boolean(), authorized: z.boolean() }).optional().catch(undefined),
  /** The skills and specialists that are in place. */
  assets: z
    .object({ fingerprint: z.string().nullable(), variant: z.string().nullable(), installedAt: z.number() })
    .optional()
    .catch(undefined),
});
const states = z.record(z.string(), state.catch({})).catch({});

export type PluginState = z.infer<typeof state>;

export function createPluginStore(kept: KeptSettings) {
  const all = (): Record<string, PluginState> => states.parse(kept.read(KEY));
  return {
    all,
    change(id: string, patch: Partial<PluginState>): void {
      // Merges one level deep: { enabled: false } leaves signIn alone, but a patch with assets
      // replaces them whole.
      const present = all();
      kept.write(KEY, { ...present, [id]: { ...present[id], ...patch } });
    },
  };
}
