import { rm } from "node:fs/promises";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { SwitchStore } from "./switches.ts";

/** Switches and removes what the user has given to all agents. What comes with a plug-in goes with that. */
export function changesOfOwnThings({
  kind,
  store,
  isOwn,
  isOfPlugin,
  pathOf,
  place,
  changeEnvironment,
}: {
  kind: "skill" | "specialist";
  store: SwitchStore;
  isOwn(name: string): boolean;
  isOfPlugin(name: string): boolean;
  /** Where all of it lies. */
  pathOf(name: string): string;
  /** Puts what is switched on where agents find it. */
  place(): void;
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void | Promise<void>): Promise<unknown>;
}) {
  function requireOwn(name: string): void {
    if (isOwn(name)) return;
    throw isOfPlugin(name)
      ? new ServiceFailure(409, `This ${kind} belongs to a plug-in and is switched with it.`, {
          code: `${kind}_of_plugin`,
        })
      : new ServiceFailure(404, `This ${kind} no longer exists.`, { code: `${kind}_gone` });
  }

  return {
    async setEnabled(name: string, enabled: boolean): Promise<void> {
      requireOwn(name);
      await changeEnvironment(() => {
        store.setEnabled(name, enabled);
        place();
      });
    },

    async remove(name: string): Promise<void> {
      requireOwn(name);
      await changeEnvironment(async () => {
        await rm(pathOf(name), { recursive: true });
        store.forget(name);
        place();
      });
    },
  };
}
