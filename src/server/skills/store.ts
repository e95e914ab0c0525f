import { z } from "zod";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type SkillStore = ReturnType<typeof createSkillStore>;

const KEY = "skills";
const states = z.record(
  z.string(),
  z.looseObject({ enabled: z.boolean().catch(true) }).catch({ enabled: true }),
);

/** What the user has chosen; the skills themselves lie in a folder of their own. */
export function createSkillStore(kept: KeptSettings) {
  const all = () => states.catch({}).parse(kept.read(KEY));
  return {
    isEnabled: (name: string) => all()[name]?.enabled ?? true,
    setEnabled: (name: string, enabled: boolean) => kept.write(KEY, { ...all(), [name]: { enabled } }),
    forget(name: string): void {
      const { [name]: _, ...others } = all();
      kept.write(KEY, others);
    },
  };
}
