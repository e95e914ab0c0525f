import type { HarnessPlugin, PluginAuthStatus } from "#harness-contract/plugins.ts";
import { describeError, type Log } from "../process/log.ts";
import type { PluginStore } from "./store.ts";

export interface SignInsOptions {
  orvekDir: string;
  store: PluginStore;
  binaryPath(id: string): string | null;
  /** The state is another than the one that was answered last. */
  onChanged(id: string): void;
  log: Log;
}

/** Shorter than a user needs to sign in elsewhere and come back. */
const KEPT_MS = 30_000;
const SIGNED_IN: PluginAuthStatus = { configured: true, authorized: true };
const SIGNED_OUT: PluginAuthStatus = { configured: false, authorized: false };

/**
 * Whether the user is signed in with each plug-in. To know it some start an outside program, which may be slow or hang, so
 * the last answer counts until the next has come.
 */
export function createSignIns({ orvekDir, store, binaryPath, onChanged, log }: SignInsOptions) {
  const askedAt = new Map<string, number>();

  function note(id: string, state: PluginAuthStatus): void {
    const { configured, authorized } = state;
    const known = store.all()[id]?.signIn;
    if (known?.configured === configured && known.authorized === authorized) return;
    store.change(id, { signIn: { configured, authorized } });
    onChanged(id);
  }

  return {
    read({ id, manage }: HarnessPlugin<never>): PluginAuthStatus {
      if (!manage?.requiresAuth || !manage.queryAuthStatus) return SIGNED_IN;
      if (Date.now() - (askedAt.get(id) ?? 0) > KEPT_MS) {
        // One question at a time, however long it takes.
        askedAt.set(id, Number.POSITIVE_INFINITY);
        manage
          .queryAuthStatus(binaryPath(id), { orvekDir })
          .then(
            (state) => note(id, state),
            (error) => log.warn({ plugin: id, error: describeError(error) }, "plugin.signInUnknown"),
          )
          .finally(() => askedAt.set(id, Date.now()));
      }
      return store.all()[id]?.signIn ?? SIGNED_OUT;
    },

    observe(id: string, authorized: boolean): void {
      askedAt.set(id, Date.now());
      note(id, { configured: authorized || (store.all()[id]?.signIn?.configured ?? false), authorized });
    },
  };
}
