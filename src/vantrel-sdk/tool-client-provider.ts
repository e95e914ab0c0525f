/*
 * Keeps one saved sign-in for the tools of agents and turns it into clients. A login settles the
 * address, then the edition, then tries the saved credentials, and only after that starts a device
 * sign-in or uses the password. What touches the credential file goes through one promise queue,
 * while a device sign-in is polled in the background. The two meet in the current session object:
 * replacing or dropping it is how a login or logout tells the poller to stop.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { CloudVantrelClient } from "./cloud/client.ts";
import { VantrelContext } from "./cloud/context.ts";
import {
  CredentialStore,
  isAccessTokenExpired,
  isRefreshTokenExpired,
  NOT_SIGNED_IN,
  type StoredCredentials,
  type VantrelEdition,
} from "./core/credentials.ts";
import { codeOf, messageOf, VantrelApiError } from "./core/errors.ts";
import type { DeviceAuthorization } from "./core/sign-in.ts";
import { normalizeBackendBaseUrl } from "./core/values.ts";
import {
  type EditionResolution,
  type OpenOptions,
  resolveVantrelEdition,
  SIGN_INS,
  VantrelClient,
} from "./edition.ts";
import { PrivateVantrelClient } from "./private/client.ts";
import { PrivateVantrelContext } from "./private/context.ts";

/** Nobody answers there: a sign-in must never go to an address that the user hasn't named. */
export const DEFAULT_BACKEND_BASE_URL = "https://vantrel.invalid/";

/**
 * Added at each `slow_down` answer: an interval of 5 becomes 10, then 15.
 */
const SLOWER_SECONDS = 5;
const EXPIRED_FLOW = "Device Flow 已过期，请重新调用 vantrel_login";

/**
 * Changed in place by the poller and by `loginStatus`, and compared by identity, so a copy would
 * count as another sign-in.
 */
interface DeviceLoginSession {
  authorization: DeviceAuthorization;
  backendBaseUrl: string;
  edition: VantrelEdition;
  /**
   * In milliseconds, to be compared with `Date.now()`.
   */
  expiresAt: number;
  status: "authorization_pending" | "authenticated" | "failed" | "expired";
  message: string;
  verifySsl: boolean;
}

/** Agents read it as it is. */
export type LoginStatus = { status: string } & Record<string, unknown>;

export interface LoginOptions {
  backendBaseUrl?: string;
  username?: string;
  password?: string;
  verifySsl?: boolean;
}

export interface ToolClientOptions {
  credentialsPath?: string;
  context?: ConstructorParameters<typeof VantrelContext>[0] | VantrelContext;
  privateContext?: ConstructorParameters<typeof PrivateVantrelContext>[0] | PrivateVantrelContext;
}

/**
 * Who is signed in, for the tools of agents: signs in and out, tells how that stands, and opens a new client for each
 * call, so that whatever another program has done to the sign-in counts at once.
 */
export class ToolClientProvider {
  readonly store: CredentialStore;
  /**
   * Built once, so all clients opened for an edition get the same context object; undefined where
   * none was given.
   */
  readonly #contexts: Readonly<Record<VantrelEdition, OpenOptions["context"]>>;
  /** Changes to the credential file, one after another. */
  #mutations: Promise<unknown> = Promise.resolve();
  /**
   * Stays after the sign-in has ended, so that `loginStatus` can still tell a failure or an
   * expiry; a logout or a password sign-in drops it.
   */
  #deviceLogin: DeviceLoginSession | undefined;
  #polling: Promise<void> = Promise.resolve();
  #editionResolution: EditionResolution | undefined;

  constructor({ credentialsPath, context, privateContext }: ToolClientOptions = {}) {
    this.store = new CredentialStore(credentialsPath);
    this.#contexts = {
      cloud: context && (context instanceof VantrelContext ? context : new VantrelContext(context)),
      private:
        privateContext &&
        (privateContext instanceof PrivateVantrelContext
          ? privateContext
          : new PrivateVantrelContext(privateContext)),
    };
  }

  /**
   * Undefined until a login has resolved an edition; a later resolution that throws leaves the
   * former result.
   */
  get lastEditionResolution(): EditionResolution | undefined {
    return this.#editionResolution;
  }

  /**
   * Waits in the queue, so the file is read only after earlier saves and removals are through.
   */
  getClient(): Promise<CloudVantrelClient | PrivateVantrelClient> {
    return this.#mutate(async () => {
      const saved = await this.store.load();
      if (!saved) throw new Error(NOT_SIGNED_IN);
      // Only the saved record tells the edition, and with it which context fits.
      const options = this.#openOptions(saved.edition);
      try {
        return await VantrelClient.connect(options);
      } catch (error) {
        if (codeOf(error) !== "CONTEXT_SELECTION_REQUIRED") throw error;
        // Choosing a context needs a client, too; what needs none works anyway.
        return VantrelClient.connect({ ...options, autoBuildContext: false });
      }
    });
  }

  async getCloudClient(): Promise<CloudVantrelClient> {
    const client = await this.getClient();
    if (client instanceof CloudVantrelClient) return client;
    throw new Error(`当前凭证 edition 是 ${client.edition}，不能调用 Cloud Tool`);
  }

  async getPrivateClient(): Promise<PrivateVantrelClient> {
    const client = await this.getClient();
    if (client instanceof PrivateVantrelClient) return client;
    throw new Error(`当前凭证 edition 是 ${client.edition}，不能调用 Private Tool`);
  }

  async login(options: LoginOptions = {}): Promise<LoginStatus> {
    const { username, password } = options;
    // A username alone passes here, because a saved sign-in of that user may still do; without
    // one, the check further down throws.
    if (password && !username) throw new Error("用户名和密码需要同时提供；均不提供时使用 Device Flow");
    const saved = await this.store.loadIfReadable();
    // The nearest source wins: with a sign-in waiting at A and the environment naming B, a call
    // without an address goes to A.
    const backendBaseUrl = normalizeBackendBaseUrl(
      options.backendBaseUrl ??
        this.#pendingBackend() ??
        process.env.VANTREL_BACKEND_BASE_URL ??
        saved?.backend_base_url ??
        DEFAULT_BACKEND_BASE_URL,
    );
    const verifySsl = options.verifySsl ?? saved?.verify_ssl ?? true;
    // Must come before the check for reuse, which compares the edition as well.
    this.#editionResolution = await resolveVantrelEdition({ backendBaseUrl, verifySsl });
    const { edition } = this.#editionResolution;

    // Without a username, whoever is saved for this address and edition will do; with one, it has
    // to be the same user.
    const isReusable =
      saved?.edition === edition &&
      saved.backend_base_url === backendBaseUrl &&
      (!username || saved.username === username);
    if (isReusable && (await this.#reuse(saved, verifySsl))) return this.loginStatus();
    if (!username) return this.#startDeviceLogin({ backendBaseUrl, edition, verifySsl });
    if (!password) throw new Error("用户名和密码需要同时提供；未找到可复用的登录凭证");
    // Makes a waiting poller outdated, so it can't save its record over the one this sign-in is
    // about to bring.
    this.#deviceLogin = undefined;
    const signIn = { backendBaseUrl, username, password, verifySsl, autoBuildContext: false };
    const { credentialsPath, context } = this.#openOptions(edition);
    await this.#mutate(async () =>
      edition === "private"
        ? PrivateVantrelClient.login({
            ...signIn,
            credentialsPath,
            context: context as PrivateVantrelContext,
          })
        : CloudVantrelClient.login({ ...signIn, credentialsPath, context: context as VantrelContext }),
    );
    // Again, because a device sign-in may have begun during the wait, and its status would hide
    // the new credentials from `loginStatus`.
    this.#deviceLogin = undefined;
    return this.loginStatus();
  }

  async loginStatus(): Promise<LoginStatus> {
    const flow = this.#deviceLogin;
    // The poller may be asleep when the time runs out, so expiry is settled here too; the changed
    // status then ends the poller when it wakes.
    if (flow?.status === "authorization_pending" && flow.expiresAt <= Date.now())
      Object.assign(flow, { status: "expired", message: EXPIRED_FLOW });
    // A waiting, failed or expired device sign-in is told before any saved credentials.
    if (flow && flow.status !== "authenticated") return deviceStatus(flow);
    const saved = await this.store.loadIfReadable();
    if (!saved) {
      return flow
        ? deviceStatus(flow)
        : { status: "unauthenticated", message: "尚未登录岚序，请调用 vantrel_login" };
    }
    const { edition, backend_base_url, username, expires_at, refresh_expires_at } = saved;
    // The access token decides first: while it is valid, an expired refresh token doesn't matter.
    if (!isAccessTokenExpired(saved))
      return { status: "authenticated", edition, backend_base_url, username, expires_at };
    if (!isRefreshTokenExpired(saved))
      return { status: "refreshable", edition, backend_base_url, expires_at };
    if (flow) return deviceStatus(flow);
    return {
      status: "expired",
      edition,
      backend_base_url,
      username,
      expires_at,
      refresh_expires_at,
      recommended_action: { tool: "vantrel_login", arguments: {} },
      message: "登录凭证已过期；直接无参数调用 vantrel_login 可沿用已保存环境重新登录",
    };
  }

  /** Resolves when the browser's part of a sign-in is over, however it has ended; at once where there is none. */
  deviceLoginEnd(): Promise<void> {
    return this.#polling;
  }

  /**
   * The session goes before the removal is queued: a save still waiting then finds itself
   * outdated, and one under way takes its record back before the removal runs.
   */
  async logout(): Promise<LoginStatus> {
    this.#deviceLogin = undefined;
    const removed = await this.#mutate(() => this.store.remove());
    return { status: "unauthenticated", credentials_removed: removed };
  }

  /** Whether the saved sign-in still serves; it is renewed where it must be. */
  async #reuse(saved: StoredCredentials, verifySsl: boolean): Promise<boolean> {
    const isFresh = !isAccessTokenExpired(saved);
    // False only when both tokens have expired; a renewal that fails throws instead.
    if (!isFresh && isRefreshTokenExpired(saved)) return false;
    await this.#mutate(async () => {
      // Read again inside the queue, since the file may have changed after `login` read it.
      const current = await this.store.load();
      // Saved before connecting, because `connect` gets the file's path but no SSL setting.
      if (current && current.verify_ssl !== verifySsl)
        await this.store.save({ ...current, verify_ssl: verifySsl });
      // Opened only for the renewal; the client itself is dropped.
      if (!isFresh)
        await VantrelClient.connect({ ...this.#openOptions(saved.edition), autoBuildContext: false });
    });
    return true;
  }

  async #startDeviceLogin(
    target: Pick<DeviceLoginSession, "backendBaseUrl" | "edition" | "verifySsl">,
  ): Promise<LoginStatus> {
    const { backendBaseUrl, edition, verifySsl } = target;
    const current = this.#deviceLogin;
    const isSame = current?.backendBaseUrl === backendBaseUrl && current.edition === edition;
    // A repeated call gets the same user code, so the page that the user may have open stays
    // valid.
    if (current && isSame && this.#isCurrent(current) && current.expiresAt > Date.now())
      return deviceStatus(current);
    // Until this answers, the former session stays in place, and a failed request leaves it
    // running.
    const authorization = await SIGN_INS[edition].requestDeviceAuthorization(backendBaseUrl, verifySsl);
    // The lifetime comes in seconds: 600 puts the end 600,000 ms from now.
    const flow: DeviceLoginSession = {
      ...target,
      authorization,
      expiresAt: Date.now() + authorization.expiresIn * 1000,
      status: "authorization_pending",
      message: "请在浏览器完成授权，成功后重试原 Tool",
    };
    // Must be set before polling starts: the poller checks at once, before its first wait, and
    // would return if the session weren't current.
    this.#deviceLogin = flow;
    // Not awaited, so the caller gets the code to show while the poller waits for the user.
    this.#polling = this.#pollDeviceLogin(flow);
    return deviceStatus(flow);
  }

  /** Runs beside everything else, and writes only while nobody has signed in, out or anew since. */
  async #pollDeviceLogin(flow: DeviceLoginSession): Promise<void> {
    const { authorization, backendBaseUrl, edition, verifySsl } = flow;
    while (this.#isCurrent(flow) && Date.now() < flow.expiresAt) {
      // Waits before the first question, too. With `ref: false` the timer alone doesn't keep the
      // process alive.
      await sleep(authorization.interval * 1000, undefined, { ref: false });
      // Both conditions are checked again, as either may have changed during the sleep.
      if (!this.#isCurrent(flow)) return;
      if (Date.now() >= flow.expiresAt) break;
      try {
        const { deviceCode } = authorization;
        const record = await SIGN_INS[edition].exchangeDeviceCode(backendBaseUrl, deviceCode, verifySsl);
        const isSaved = await this.#mutate(() => this.#saveWhileCurrent(flow, record));
        // Told only after the record is in the file, where `loginStatus` looks next.
        if (isSaved && this.#isCurrent(flow))
          Object.assign(flow, { status: "authenticated", message: "岚序登录成功，可以重试原 Tool" });
        return;
      } catch (error) {
        const signal = pendingSignal(error);
        // Any error but the two waiting signals ends the sign-in, a failed save included.
        if (!signal) {
          if (this.#isCurrent(flow)) Object.assign(flow, { status: "failed", message: messageOf(error) });
          return;
        }
        // Changes the session's own authorization, so `deviceStatus` reports the longer interval
        // as well.
        if (signal === "slow_down") authorization.interval += SLOWER_SECONDS;
      }
    }
    // The loop also ends when the session is replaced or already marked; those keep their status.
    if (this.#isCurrent(flow)) Object.assign(flow, { status: "expired", message: EXPIRED_FLOW });
  }

  /**
   * Has to run inside `#mutate`. The session is checked on both sides of the save, because a
   * logout or another login can drop it while the file is being written; the record just saved is
   * then taken back.
   */
  async #saveWhileCurrent(flow: DeviceLoginSession, record: StoredCredentials): Promise<boolean> {
    if (!this.#isCurrent(flow)) return false;
    await this.store.save(record);
    if (this.#isCurrent(flow)) return true;
    await this.store.removeIfMatches(record);
    return false;
  }

  /** Whoever signs in again without naming an address means the sign-in that waits for its user. */
  #pendingBackend(): string | undefined {
    const flow = this.#deviceLogin;
    return flow && this.#isCurrent(flow) ? flow.backendBaseUrl : undefined;
  }

  /**
   * Both parts count: a finished session is still held in the field, and a replaced one may still
   * say it is pending.
   */
  #isCurrent(flow: DeviceLoginSession): boolean {
    return this.#deviceLogin === flow && flow.status === "authorization_pending";
  }

  #openOptions(edition: VantrelEdition): OpenOptions {
    return { credentialsPath: this.store.path, context: this.#contexts[edition] };
  }

  /**
   * The caller gets the operation's own result or error, while the queue goes on from a copy that
   * swallows errors, so one failure doesn't block the next operation. An operation must not await
   * another `#mutate`: the inner one would wait for the outer to end, and neither would.
   */
  #mutate<T>(operation: () => Promise<T>): Promise<T> {
    const outcome = this.#mutations.then(operation);
    this.#mutations = outcome.catch(() => {});
    return outcome;
  }
}

/**
 * Takes the authorization apart, so that the user code gets out but the device code stays inside.
 */
function deviceStatus({ authorization, ...flow }: DeviceLoginSession): LoginStatus {
  return {
    status: flow.status,
    edition: flow.edition,
    backend_base_url: flow.backendBaseUrl,
    user_code: authorization.userCode,
    verification_uri: authorization.verificationUri,
    expires_at: new Date(flow.expiresAt).toISOString(),
    interval: authorization.interval,
    message: flow.message,
  };
}

/** Platforms put the word into the code, the body or the message. */
function pendingSignal(error: unknown): "slow_down" | "authorization_pending" | undefined {
  if (!(error instanceof VantrelApiError)) return undefined;
  // The message is named explicitly because `JSON.stringify` skips an error's own `message`.
  const { apiCode: code, details, message } = error;
  const told = JSON.stringify({ code, details, message }).toLowerCase();
  // `slow_down` is looked for first, so an answer holding both words also lengthens the interval.
  return (["slow_down", "authorization_pending"] as const).find((signal) => told.includes(signal));
}
