import {
  type ContextValues,
  contextFromEnvironment,
  mergeContextSources,
  type WorkingContext,
} from "./context.ts";
import type { ContextStore } from "./context-store.ts";
import type { StoredCredentials } from "./credentials.ts";
import { ownerOf } from "./token-owner.ts";

/**
 * Opens a client on the choice that the user made last, below what the environment and the caller say. The saved choice
 * counts only once the platform has said whose token this is.
 */
export async function openWithRestoredContext<Field extends string, Client>({
  store,
  credentials,
  context,
  explicit,
  open,
  askUserId,
}: {
  store: ContextStore<Field>;
  credentials: StoredCredentials;
  context: WorkingContext<Field>;
  explicit: ContextValues<Field>;
  open: () => Client;
  askUserId: (client: Client) => Promise<string>;
}): Promise<Client> {
  const stored = await store.loadForBackend(credentials.backend_base_url);
  const environment = contextFromEnvironment(store.shape);
  const apply = (saved: ContextValues<Field> = {}) =>
    context.replace(mergeContextSources(store.shape, saved, environment, explicit));

  context.unconfirmed = undefined;
  apply(stored?.context);
  const client = open();
  if (!stored) return client;
  let userId: string;
  try {
    userId = await ownerOf(credentials.access_token, () => askUserId(client));
  } catch (error) {
    apply();
    context.unconfirmed = error;
    return client;
  }
  apply(await store.acceptUser(stored, userId));
  return client;
}
