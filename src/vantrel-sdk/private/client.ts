/*
 * Assembles the private edition's client and opens it for a signed-in user. The constructor wires
 * one transport, one access policy and one context object into all services, so a change to the
 * context reaches each of them. `login` signs in with a password, saves the credentials and goes
 * on through `connect`, which obtains usable credentials, restores the context and only then
 * completes it if asked. A client built by the constructor alone skips these steps, and without a
 * provider its credential lookups are refused.
 */
import type { ContextValues } from "../core/context.ts";
import { ContextStore } from "../core/context-store.ts";
import {
  type CredentialProvider,
  CredentialStore,
  StoredCredentialProvider,
  type StoredCredentials,
} from "../core/credentials.ts";
import { VantrelError } from "../core/errors.ts";
import { fetchWithSslVerification } from "../core/http.ts";
import { usableCredentials } from "../core/renewal.ts";
import { openWithRestoredContext } from "../core/restored-context.ts";
import type { PasswordSignIn } from "../core/sign-in.ts";
import { privateApi, TransportPrivateApi } from "./api.ts";
import { PRIVATE_CONTEXT, type PrivateField, PrivateVantrelContext } from "./context.ts";
import { PrivateContextService } from "./context-service.ts";
import { bindPrivateDiscovery, loadPrivateDiscovery, PrivateDiscoveryClient } from "./discovery.ts";
import { PrivateApiKeysService } from "./services/api-keys.ts";
import { PrivateHpcJobsService } from "./services/hpc-jobs.ts";
import { PrivateImagesService } from "./services/images.ts";
import { PrivateInferenceServingsService } from "./services/inference-servings.ts";
import { PrivateModelHubService } from "./services/model-hub.ts";
import { PrivateNotebooksService } from "./services/notebooks.ts";
import { PrivateResourceSpecsService } from "./services/resource-specs.ts";
import { PrivateTrainService } from "./services/train.ts";
import { PrivateAuth } from "./sign-in.ts";
import {
  AllowAllPrivateApiAccessPolicy,
  CLIENT_SOURCE_HEADERS,
  DiscoveryPrivateApiAccessPolicy,
  PrivateV2Transport,
  readUseFullPrivateApi,
} from "./transport.ts";

export interface PrivateOpenOptions {
  /** A `PrivateVantrelContext` is kept and changed; a record is copied. */
  context?: PrivateVantrelContext | ContextValues<PrivateField>;
  /**
   * Used for the context store as well as for the credentials, so both follow the same setting.
   */
  credentialsPath?: string;
  /** Only true completes the context. */
  autoBuildContext?: boolean;
}

/** What a backend can do beside that is told by its discovery. */
const PRIVATE_CAPABILITIES: readonly string[] = ["auth.device_flow", "auth.password", "auth.refresh"];

/** The private edition as one signed-in user sees it. */
export class PrivateVantrelClient {
  readonly edition = "private";
  readonly capabilities = PRIVATE_CAPABILITIES;
  readonly backendBaseUrl: string;
  readonly api: TransportPrivateApi;
  /**
   * The very object that the services hold, and with `connect` also the caller's own if a
   * `PrivateVantrelContext` was given.
   */
  readonly context: PrivateVantrelContext;
  readonly contextService: PrivateContextService;
  readonly apiKeys: PrivateApiKeysService;
  readonly images: PrivateImagesService;
  readonly modelHub: PrivateModelHubService;
  readonly notebooks: PrivateNotebooksService;
  readonly resourceSpecs: PrivateResourceSpecsService;
  readonly hpcJobs: PrivateHpcJobsService;
  readonly inferenceServings: PrivateInferenceServingsService;
  readonly train: PrivateTrainService;
  /**
   * Read once at construction and kept, so the access policy and `refreshCapabilities` go by the
   * same answer for the client's whole life.
   */
  readonly useFullPrivateApi: boolean;

  /**
   * Defaults are evaluated at each call, so every client gets a fresh context and store, and
   * `UnauthenticatedCredentialProvider` may be declared further down in the module.
   */
  constructor(
    backendBaseUrl: string,
    context = new PrivateVantrelContext(),
    provider: CredentialProvider = new UnauthenticatedCredentialProvider(),
    contextStore = new ContextStore(PRIVATE_CONTEXT),
  ) {
    this.backendBaseUrl = backendBaseUrl;
    this.context = context;
    this.useFullPrivateApi = readUseFullPrivateApi();
    // Only hands over a way to fetch; the provider isn't asked until discovery makes a request. A
    // client without credentials can thus be built, and fails when it first needs them.
    const discovery = new PrivateDiscoveryClient(backendBaseUrl, async (address, request) => {
      // Asked anew for each request, so a changed `verify_ssl` takes effect without a new client.
      const { verify_ssl: verifySsl } = await provider.get();
      // The client's source headers come last and win over any of the same name. No access token
      // is added here.
      const headers = { ...(request?.headers as Record<string, string>), ...CLIENT_SOURCE_HEADERS };
      return fetchWithSslVerification(verifySsl)(address, { ...request, headers });
    });
    // `refreshCapabilities` later passes just the client to `loadPrivateDiscovery`, so the
    // discovery has to be bound to it here.
    bindPrivateDiscovery(this, discovery);
    // With the full API no discovery goes into the policy; otherwise the policy gets the same
    // discovery object that was bound to the client.
    const policy = this.useFullPrivateApi
      ? new AllowAllPrivateApiAccessPolicy()
      : new DiscoveryPrivateApiAccessPolicy(discovery);
    const transport = new PrivateV2Transport(provider, policy);
    this.api = new TransportPrivateApi(transport);
    // The `as const` makes this a tuple of two, which the compiler needs to accept the spreads
    // into the constructors below.
    const shared = [privateApi(transport), context] as const;
    this.contextService = new PrivateContextService(...shared, { backendBaseUrl, contextStore });
    this.apiKeys = new PrivateApiKeysService(...shared);
    this.images = new PrivateImagesService(...shared);
    this.modelHub = new PrivateModelHubService(...shared);
    this.notebooks = new PrivateNotebooksService(...shared);
    this.resourceSpecs = new PrivateResourceSpecsService(...shared);
    // Gets `resourceSpecs` as a finished service, as the inference servings do, so that one must
    // be created before both.
    this.hpcJobs = new PrivateHpcJobsService(...shared, this.resourceSpecs);
    this.inferenceServings = new PrivateInferenceServingsService(...shared, this.resourceSpecs);
    this.train = new PrivateTrainService(...shared);
  }

  /**
   * Wants the exact name: "auth.password" gives true, "auth" gives false.
   */
  hasCapability(name: string): boolean {
    return this.capabilities.includes(name);
  }

  /**
   * Does nothing with the full API, whose policy doesn't use discovery. Otherwise `force` asks for
   * a new load, and its failure reaches the caller.
   */
  async refreshCapabilities(): Promise<void> {
    if (!this.useFullPrivateApi) await loadPrivateDiscovery(this, { force: true });
  }

  static async connect(
    credentials: StoredCredentials,
    provider: CredentialProvider,
    options: PrivateOpenOptions = {},
  ): Promise<PrivateVantrelClient> {
    // Comes before all else, because the address and the context lookup below use the credentials
    // it returns, not those passed in.
    const current = await usableCredentials(credentials, provider, PrivateAuth);
    const given = options.context;
    // Sets apart what the caller chose from what may be restored. Without a context this is an
    // empty record, since spreading undefined adds nothing.
    const explicit = given instanceof PrivateVantrelContext ? given.values : { ...given };
    // A given instance is used as it is. For a record the client starts with an empty context, and
    // the values travel only through `explicit`.
    const context = given instanceof PrivateVantrelContext ? given : new PrivateVantrelContext();
    const store = new ContextStore(PRIVATE_CONTEXT, options.credentialsPath);
    const client = await openWithRestoredContext({
      store,
      credentials: current,
      context,
      explicit,
      // Passed as a function so that the helper decides when the client is made. It closes over
      // the same context and store that the helper receives, so both work on one state.
      open: () => new PrivateVantrelClient(current.backend_base_url, context, provider, store),
      askUserId: ({ contextService }) => contextService.currentUserId(),
    });
    // Runs after the restoring, so it completes a context that already holds the chosen values. A
    // failure here rejects the whole `connect`.
    if (options.autoBuildContext === true) await client.contextService.build();
    return client;
  }

  /**
   * The credentials are saved before the client is opened: a failed save ends the login without a
   * client, while a later failure in `connect` comes after the save, and the sign-in need not be
   * repeated.
   */
  static async login(options: PasswordSignIn & PrivateOpenOptions): Promise<PrivateVantrelClient> {
    const credentials = await PrivateAuth.loginWithPassword(options);
    const provider = new StoredCredentialProvider(new CredentialStore(options.credentialsPath));
    await provider.save(credentials);
    return PrivateVantrelClient.connect(credentials, provider, options);
  }
}

/** For a client that only knows where a backend is. */
class UnauthenticatedCredentialProvider implements CredentialProvider {
  /**
   * Being async, it rejects instead of throwing at the call, so callers meet the error where they
   * await the credentials.
   */
  async get(): Promise<never> {
    throw new VantrelError("AUTHENTICATION_REQUIRED", "Private 业务 API 需要已登录的 Client");
  }

  /**
   * Refuses with the same error as `get`, as there is no store behind this provider to write to.
   */
  save(): Promise<never> {
    return this.get();
  }
}
