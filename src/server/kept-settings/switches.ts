import { z } from "zod";
import type { KeptSettings } from "./kept-settings.ts";

export type SwitchStore = ReturnType<typeof createSwitchStore>;

const states = z.record(
  z.string(),
  z.looseObject({ enabled: z.boolean().catch(true) }).catch({ enabled: true }),
);

/** Which of the things under the key the user has switched off; the things themselves lie in a folder of their own. */
export function createSwitchStore(kept: KeptSettings, key: "skills" | "specialists") {
  const all = () => states.catch({}).parse(kept.read(key));
  return {
    isEnabled: (name: string) => all()[name]?.enabled ?? true,
    setEnabled: (name: string, enabled: boolean) => kept.write(key, { ...all(), [name]: { enabled } }),
    forget(name: string): void {
      const { [name]: _, ...others } = all();
      kept.write(key, others);
    },
  };
}
