import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import {
  CredentialStore,
  isAccessTokenExpired,
  isRefreshTokenExpired,
  isVantrelEdition,
  type StoredCredentials,
} from "#vantrel-sdk/core/credentials.ts";
import { isForeignAnswer, messageOf, VantrelError } from "#vantrel-sdk/core/errors.ts";
import type { EditionResolution } from "#vantrel-sdk/edition.ts";
import type {
  LoginOptions,
  LoginStatus,
  ToolClientOptions,
  ToolClientProvider,
} from "#vantrel-sdk/tool-client-provider.ts";
import type { DeviceLoginProgress, DeviceLoginView } from "../records.ts";

/** Hears of every sign-in and sign-out, one after the other. The next answer about the sign-in waits for it. */
export type SignInListener = (isSignedIn: boolean) => Promise<void>;

export type VantrelSignIn = ReturnType<typeof createVantrelSignIn>;

interface Flow {
  id: string;
  provider: ToolClientProvider;
  userCode?: unknown;
  /** Over when everybody who listens knows how it has ended. */
  end?: Promise<void>;
  /** From then on agents hear of what is stored, which other programs may change. */
  isEndTold?: boolean;
}

const LONGEST_SILENCE_MS = 30_000;

const KNOWN_STATUSES: readonly string[] = [
  "authenticated",
  "refreshable",
  "authorization_pending",
  "expired",
  "failed",
  "unauthenticated",
];

/**
 * The one way in and out, for the pages and for the tools of agents. There is at most one sign-in at a time, and it goes on
 * after the request that has begun it, whoever asks for it next.
 */
export function createVantrelSignIn(options: Pick<ToolClientOptions, "credentialsPath"> = {}) {
  /** The client is large: who never uses the platform doesn't wait for it when the service starts. */
  async function createProvider(): Promise<ToolClientProvider> {
    const client = await import("#vantrel-sdk/tool-client-provider.ts");
    return new client.ToolClientProvider(options);
  }
  const listeners = new Set<SignInListener>();
  let current: Flow | undefined;
  let announcements: Promise<unknown> = Promise.resolve();

  function announce(isSignedIn: boolean): Promise<unknown> {
    announcements = announcements.then(() =>
      Promise.allSettled([...listeners].map((listener) => listener(isSignedIn))),
    );
    return announcements;
  }

  /** The user may approve the sign-in while nobody asks for it. */
  async function follow(flow: Flow, answer: LoginStatus): Promise<void> {
    flow.userCode = answer.user_code;
    flow.end = flow.provider.deviceLoginEnd().then(async () => {
      if (current === flow && isSignedIn(await flow.provider.loginStatus())) await announce(true);
    });
    // Whoever asks next meets the same failure.
    flow.end.catch(() => {});
    if (isSignedIn(answer)) await flow.end;
  }

  async function statusOf(flow: Flow): Promise<LoginStatus> {
    const answer = await flow.provider.loginStatus();
    if (isSignedIn(answer)) await flow.end;
    flow.isEndTold = answer.status !== "authorization_pending";
    return answer;
  }

  const providerForAgents = () => (current && !current.isEndTold ? current.provider : createProvider());

  return {
    /** Answers what ends the listening. */
    onChange(listener: SignInListener): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    /** For the pages: a new sign-in, in the place of any other. */
    async start(backendBaseUrl: string): Promise<DeviceLoginView> {
      const flow: Flow = { id: randomUUID(), provider: await createProvider() };
      const previous = current;
      current = flow;
      await previous?.provider.logout().catch(() => {});
      const answer = await Promise.race([flow.provider.login({ backendBaseUrl }), silence()]).catch(
        (cause) => {
          const isKnown = flow.provider.lastEditionResolution?.source !== "private_fallback";
          if (isKnown || !isForeignAnswer(cause)) throw cause;
          throw new VantrelError("NO_PLATFORM", messageOf(cause), { cause });
        },
      );
      await follow(flow, answer);
      const { verification_uri: verificationUri, user_code: userCode, interval, edition } = answer;
      return {
        flowId: flow.id,
        ...progressOf(answer),
        ...(isFilledText(verificationUri) && { verificationUri }),
        ...(isFilledText(userCode) && { userCode }),
        ...(typeof interval === "number" && { interval }),
        ...(isVantrelEdition(edition) && { edition }),
      };
    },

    /** Which edition the last sign-in was for, and how that is known. */
    editionResolution: (): EditionResolution | undefined => current?.provider.lastEditionResolution,

    async poll(flowId: string): Promise<DeviceLoginProgress> {
      if (current?.id !== flowId) return { status: "superseded" };
      return progressOf(await statusOf(current));
    },

    /** For agents: a sign-in that is pending or stored goes on. */
    async login(options: LoginOptions = {}): Promise<LoginStatus> {
      const provider = await providerForAgents();
      const before = await accountOf(provider);
      const answer = await provider.login(options);
      const isSame = isSignedIn(answer)
        ? before !== undefined && before === (await accountOf(provider))
        : current?.provider === provider && current.userCode === answer.user_code;
      if (isSame) return answer;
      current = { id: randomUUID(), provider };
      await follow(current, answer);
      return answer;
    },

    async loginStatus(): Promise<LoginStatus> {
      return current && !current.isEndTold ? statusOf(current) : (await createProvider()).loginStatus();
    },

    /** The sign-in on the disk, which other programs may change, and whether it still serves. */
    async stored(): Promise<{ credentials?: StoredCredentials; authorized: boolean }> {
      const credentials = await new CredentialStore(options.credentialsPath).loadIfReadable();
      if (!credentials) return { authorized: false };
      return {
        credentials,
        authorized: !isAccessTokenExpired(credentials) || !isRefreshTokenExpired(credentials),
      };
    },

    async logout(): Promise<LoginStatus> {
      const provider = current?.provider ?? (await createProvider());
      current = undefined;
      const answer = await provider.logout();
      await announce(false);
      return answer;
    },
  };
}

export function isSignedIn({ status }: { status: string }): boolean {
  return status === "authenticated" || status === "refreshable";
}

/** A platform may take the connection and never answer, while somebody looks at a spinner. */
async function silence(): Promise<never> {
  await pause(LONGEST_SILENCE_MS, undefined, { ref: false });
  throw new VantrelError("ETIMEDOUT", "岚序长时间没有响应");
}

function progressOf({ status, message }: LoginStatus): DeviceLoginProgress {
  return {
    status: KNOWN_STATUSES.includes(status) ? status : "failed",
    ...(isFilledText(message) && { message }),
  };
}

/** Whose sign-in is stored, as far as that is known without the platform. */
async function accountOf(provider: ToolClientProvider): Promise<string | undefined> {
  if (!isSignedIn(await provider.loginStatus())) return undefined;
  const saved = await provider.store.loadIfReadable();
  return saved && [saved.edition, saved.backend_base_url, saved.username].join("|");
}

function isFilledText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
