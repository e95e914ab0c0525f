/*
 * Picks the cloud or the private client for a caller who knows only that there is a backend.
 * `connect` takes the edition from the stored credentials, while `login` has none yet and asks the
 * backend through `resolveVantrelEdition` before any password is used. Both then narrow the shared
 * options with `cloudOptions` or `privateOptions`, which refuse a context object of the other
 * edition, and hand over to the chosen client's own `connect` or `login`. No state is kept here:
 * what lasts between calls lies in the credential store.
 */
import { type CloudOpenOptions, CloudVantrelClient } from "./cloud/client.ts";
import { VantrelContext } from "./cloud/context.ts";
import { CloudAuth } from "./cloud/sign-in.ts";
import type { WorkingContext } from "./core/context.ts";
import {
  CredentialStore,
  NOT_SIGNED_IN,
  StoredCredentialProvider,
  type VantrelEdition,
} from "./core/credentials.ts";
import { isForeignAnswer, messageOf, VantrelError } from "./core/errors.ts";
import { askPlatformInfo } from "./core/platform-info.ts";
import type { PasswordSignIn, SignIn } from "./core/sign-in.ts";
import { type PrivateOpenOptions, PrivateVantrelClient } from "./private/client.ts";
import { PrivateVantrelContext } from "./private/context.ts";
import { PrivateAuth } from "./private/sign-in.ts";

/**
 * The `Record` over `VantrelEdition` makes the compiler demand a sign-in for each edition. The
 * choices in `VantrelClient` have no such check: they send whatever isn't "private" to the cloud,
 * so a third edition would need a branch there too.
 */
export const SIGN_INS: Readonly<Record<VantrelEdition, SignIn>> = { cloud: CloudAuth, private: PrivateAuth };

/**
 * One shape for both editions, since the caller can't know which will answer. The compiler
 * therefore can't tell whether `context` fits; that is checked at run time, once the edition is
 * known.
 */
export interface OpenOptions {
  credentialsPath?: string;
  /** Of the edition that answers; a plain record fits both. */
  context?: CloudOpenOptions["context"] | PrivateOpenOptions["context"];
  autoBuildContext?: boolean;
}

/**
 * `notice` comes only with "private_fallback"; with "platform_info" the backend named its edition
 * itself.
 */
export interface EditionResolution {
  edition: VantrelEdition;
  source: "platform_info" | "private_fallback";
  /** Why the edition had to be assumed. */
  notice?: string;
}

/** For whoever doesn't know in advance which edition the backend runs. */
export const VantrelClient = {
  // Asks the backend nothing about its edition: the stored credentials already name it. Without
  // stored credentials it rejects with `NOT_SIGNED_IN` before a client is made.
  async connect(options: OpenOptions = {}): Promise<CloudVantrelClient | PrivateVantrelClient> {
    const store = new CredentialStore(options.credentialsPath);
    const credentials = await store.load();
    if (!credentials) throw new Error(NOT_SIGNED_IN);
    // Built on the same store that was just read, so the client's provider and the loaded
    // credentials share one path.
    const provider = new StoredCredentialProvider(store);
    return credentials.edition === "private"
      ? PrivateVantrelClient.connect(credentials, provider, privateOptions(options))
      : CloudVantrelClient.connect(credentials, provider, cloudOptions(options));
  },

  async login(options: PasswordSignIn & OpenOptions): Promise<CloudVantrelClient | PrivateVantrelClient> {
    // Comes first because the edition decides which sign-in gets the password; if it throws, no
    // sign-in is tried.
    const { edition } = await resolveVantrelEdition(options);
    // The narrowed options are spread last, so their three fields replace those of `options`,
    // while the address and the sign-in fields pass through unchanged.
    return edition === "private"
      ? PrivateVantrelClient.login({ ...options, ...privateOptions(options) })
      : CloudVantrelClient.login({ ...options, ...cloudOptions(options) });
  },
};

/**
 * Backends without the question are private ones of an earlier release. One that is out of reach, or of an edition that
 * nobody here speaks, is a failure: a sign-in could only fail later, with less to say.
 */
export async function resolveVantrelEdition({
  backendBaseUrl,
  verifySsl = true,
}: {
  backendBaseUrl: string;
  verifySsl?: boolean;
}): Promise<EditionResolution> {
  try {
    const { edition } = await askPlatformInfo(backendBaseUrl, verifySsl);
    return { edition, source: "platform_info" };
  } catch (error) {
    // Only an answer that `isForeignAnswer` recognises leads to the private fallback. Every other
    // error goes on to the caller unchanged, so a failed request isn't taken for a private
    // backend.
    if (!isForeignAnswer(error)) throw error;
    return {
      edition: "private",
      source: "private_fallback",
      notice: `无法识别 Backend 的平台类型，按 Private 处理：${messageOf(error)}`,
    };
  }
}

function cloudOptions({ autoBuildContext, context, credentialsPath }: OpenOptions): CloudOpenOptions {
  // Catches only an instance of the other edition's class. A plain record or no context at all
  // passes, and the cast below rests on this check.
  if (context instanceof PrivateVantrelContext)
    throw new VantrelError("CONFIGURATION_ERROR", "Cloud Client 不能使用 PrivateVantrelContext");
  return { autoBuildContext, context: context as CloudOpenOptions["context"], credentialsPath };
}

function privateOptions({ autoBuildContext, context, credentialsPath }: OpenOptions): PrivateOpenOptions {
  // The cast to `WorkingContext<never>` is for the type checker alone; `instanceof` still tests
  // the very object that the caller gave.
  if ((context as WorkingContext<never> | undefined) instanceof VantrelContext)
    throw new VantrelError("CONFIGURATION_ERROR", "Private Client 不能使用 Cloud VantrelContext");
  return { autoBuildContext, context: context as PrivateOpenOptions["context"], credentialsPath };
}
