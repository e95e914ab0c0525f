/*
 * Opens a cloud session and hands out its services, which share one executor and one context
 * object. `login` signs in by password, saves the credentials and goes on to `connect`. That makes
 * the credentials usable, opens the client together with its stored context, and then fills in
 * what the context lacks, unless the context is unconfirmed or the caller declined. The users
 * service at the end supplies the stable id under which a context is saved.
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
import { usableCredentials } from "../core/renewal.ts";
import { openWithRestoredContext } from "../core/restored-context.ts";
import type { PasswordSignIn } from "../core/sign-in.ts";
import { firstTenantOf } from "../core/token-owner.ts";
import { filledText, type Wire } from "../core/values.ts";
import { CLOUD_CONTEXT, type CloudField, VantrelContext } from "./context.ts";
import { CloudContextService } from "./context-service.ts";
import { CloudExecutor } from "./executor.ts";
import { CloudService } from "./service.ts";
import { CloudApiKeysService } from "./services/api-keys.ts";
import { CloudFilesService } from "./services/files.ts";
import { CloudHpcJobsService } from "./services/hpc-jobs.ts";
import { CloudImagesService } from "./services/images.ts";
import { CloudInferenceServingsService } from "./services/inference-servings.ts";
import { CloudManagedAgentInstancesService } from "./services/managed-agent-instances.ts";
import { CloudManagedAgentSessionsService } from "./services/managed-agent-sessions.ts";
import { CloudManagedAgentsService } from "./services/managed-agents.ts";
import { CloudMcpsService } from "./services/mcps.ts";
import { CloudModelsService } from "./services/models.ts";
import { CloudNotebooksService } from "./services/notebooks.ts";
import { CloudRayJobsService } from "./services/ray-jobs.ts";
import { CloudResourceSpecsService } from "./services/resource-specs.ts";
import { CloudResourcesService } from "./services/resources.ts";
import { CloudSkillsService } from "./services/skills.ts";
import { CloudThirdPartyLlmServicesService } from "./services/third-party-llm-services.ts";
import { CloudTrainService } from "./services/train.ts";
import { CloudWebAgentsService } from "./services/web-agents.ts";
import { CloudAuth } from "./sign-in.ts";

export interface CloudOpenOptions {
  /** A `VantrelContext` is kept and changed; a record is copied. */
  context?: VantrelContext | ContextValues<CloudField>;
  /**
   * Goes to the context store and, in `login`, to the credential store as well, so a caller who
   * signs in with a path of their own must pass the same one to a later `connect`.
   */
  credentialsPath?: string;
  /** Only false leaves an incomplete context as it is. */
  autoBuildContext?: boolean;
}

/** How signing in works, and the groups that the cloud's tools fall into. */
const CLOUD_CAPABILITIES: readonly string[] = [
  "auth.device_flow",
  "auth.password",
  "auth.refresh",
  "context",
  "api_keys",
  "files",
  "hpc_jobs",
  "images",
  "inference_servings",
  "managed_agents",
  "managed_agent_instances",
  "managed_agent_sessions",
  "mcps",
  "models",
  "notebooks",
  "ray_jobs",
  "resource_specs",
  "resources",
  "skills",
  "third_party_llm_services",
  "train",
  "web_agents",
];

/** The cloud edition as one signed-in user sees it. */
export class CloudVantrelClient {
  readonly edition = "cloud";
  readonly capabilities = CLOUD_CAPABILITIES;
  readonly backendBaseUrl: string;
  readonly credentialProvider: CredentialProvider;
  /**
   * The very object the services hold. `connect` and the context service change it in place;
   * putting another object here would leave the services with the old one.
   */
  readonly context: VantrelContext;
  readonly users: CloudUsersService;
  readonly contextService: CloudContextService;
  readonly apiKeys: CloudApiKeysService;
  readonly files: CloudFilesService;
  readonly skills: CloudSkillsService;
  readonly images: CloudImagesService;
  readonly resourceSpecs: CloudResourceSpecsService;
  readonly resources: CloudResourcesService;
  readonly hpcJobs: CloudHpcJobsService;
  readonly inferenceServings: CloudInferenceServingsService;
  readonly models: CloudModelsService;
  readonly notebooks: CloudNotebooksService;
  readonly rayJobs: CloudRayJobsService;
  readonly train: CloudTrainService;
  readonly managedAgents: CloudManagedAgentsService;
  readonly managedAgentInstances: CloudManagedAgentInstancesService;
  readonly managedAgentSessions: CloudManagedAgentSessionsService;
  readonly mcps: CloudMcpsService;
  readonly thirdPartyLlmServices: CloudThirdPartyLlmServicesService;
  readonly webAgents: CloudWebAgentsService;

  constructor(
    backendBaseUrl: string,
    provider: CredentialProvider,
    context: VantrelContext,
    contextStore: ContextStore<CloudField>,
  ) {
    this.backendBaseUrl = backendBaseUrl;
    this.credentialProvider = provider;
    this.context = context;
    // Makes an executor for whichever context is asked about, with the same provider and address.
    // The context service needs this to send requests for a candidate while the shared context
    // stays untouched.
    const executorFor = (asked: VantrelContext) => new CloudExecutor(provider, asked, backendBaseUrl);
    // `as const` makes this a tuple; a plain array couldn't be spread into constructors with fixed
    // parameters.
    const shared = [executorFor(context), context] as const;
    this.users = new CloudUsersService(...shared);
    this.contextService = new CloudContextService(...shared, {
      backendBaseUrl,
      contextStore,
      executorFor,
      // A users service of its own for the candidate, so the answer doesn't land in the cache of
      // `this.users`.
      currentUserId: (asked) => new CloudUsersService(executorFor(asked), asked).stableId(),
    });
    this.apiKeys = new CloudApiKeysService(...shared);
    this.files = new CloudFilesService(...shared);
    // Takes the files service as an argument, so `this.files` has to be assigned above.
    this.skills = new CloudSkillsService(...shared, this.files);
    this.images = new CloudImagesService(...shared);
    this.resourceSpecs = new CloudResourceSpecsService(...shared);
    this.resources = new CloudResourcesService(...shared);
    this.hpcJobs = new CloudHpcJobsService(...shared);
    this.inferenceServings = new CloudInferenceServingsService(...shared);
    this.models = new CloudModelsService(...shared);
    this.notebooks = new CloudNotebooksService(...shared);
    this.rayJobs = new CloudRayJobsService(...shared);
    this.train = new CloudTrainService(...shared);
    this.managedAgents = new CloudManagedAgentsService(...shared);
    this.managedAgentInstances = new CloudManagedAgentInstancesService(...shared);
    // Needs `managedAgentInstances` assigned first, for the same reason as skills and files.
    this.managedAgentSessions = new CloudManagedAgentSessionsService(...shared, this.managedAgentInstances);
    this.mcps = new CloudMcpsService(...shared);
    this.thirdPartyLlmServices = new CloudThirdPartyLlmServicesService(...shared);
    this.webAgents = new CloudWebAgentsService(...shared);
  }

  hasCapability(name: string): boolean {
    return this.capabilities.includes(name);
  }

  static async connect(
    credentials: StoredCredentials,
    provider: CredentialProvider,
    options: CloudOpenOptions = {},
  ): Promise<CloudVantrelClient> {
    // From here on `current` counts, not the credentials passed in: the address, the token and the
    // stored context are all taken from it.
    const current = await usableCredentials(credentials, provider, CloudAuth);
    const given = options.context;
    // A copy of what the caller chose, taken before anything is restored, so that the two can be
    // told apart. Without a given context it is an empty record.
    const explicit = given instanceof VantrelContext ? given.values : { ...given };
    const context = given instanceof VantrelContext ? given : new VantrelContext();
    const store = new ContextStore(CLOUD_CONTEXT, options.credentialsPath);
    const client = await openWithRestoredContext({
      store,
      credentials: current,
      context,
      explicit,
      open: () => new CloudVantrelClient(current.backend_base_url, provider, context, store),
      // Asked through the client that `open` has just made, since the user's id takes a signed-in
      // request.
      askUserId: ({ users }) => users.stableId(),
    });
    // `build` would throw this very value, so the client is returned with its context unfinished
    // and the caller can still look into it.
    if (context.unconfirmed) return client;
    // A missing option counts as yes. With tenant, workspace, project and group all set, nothing
    // is built and no choice is checked again.
    if (options.autoBuildContext !== false && !hasCompleteContext(context))
      await client.contextService.build();
    else if (!context.tenantId) {
      // Reached only with `autoBuildContext` false, because a context without a tenant is never
      // complete. Just the tenant is filled in; workspace, project and group stay open.
      const ask = async () => (await client.contextService.ensureTenant()) ?? "";
      // An empty answer becomes undefined, so the context holds either a real tenant id or none.
      context.tenantId = (await firstTenantOf(current.access_token, ask)) || undefined;
    }
    return client;
  }

  static async login(options: PasswordSignIn & CloudOpenOptions): Promise<CloudVantrelClient> {
    const credentials = await CloudAuth.loginWithPassword(options);
    const provider = new StoredCredentialProvider(new CredentialStore(options.credentialsPath));
    // Saved before connecting: if `connect` fails afterwards, the sign-in is still stored and
    // needn't be repeated.
    await provider.save(credentials);
    const client = await CloudVantrelClient.connect(credentials, provider, options);
    // Fills the user cache with a fresh answer. If this request fails, `login` rejects although
    // the credentials are already saved.
    await client.users.getCurrent({ refresh: true });
    return client;
  }
}

function hasCompleteContext(context: VantrelContext): boolean {
  return Boolean(context.tenantId && context.workspaceId && context.projectId && context.logicComputeGroupId);
}

export class CloudUsersService extends CloudService {
  /**
   * The last user answer, kept per service object. It is replaced only after a request succeeds,
   * so a failed refresh leaves the earlier one in place.
   */
  #cached: Wire | undefined;

  async getCurrent({ refresh = false } = {}): Promise<Wire> {
    // Only a finished answer is shared: two calls made before the first one returns send two
    // requests.
    if (this.#cached && !refresh) return this.#cached;
    const user = await this.executor.execute("usersGetCurrent");
    this.#cached = user;
    return user;
  }

  clearCache(): void {
    this.#cached = undefined;
  }

  /** The id by which a saved context knows its user. */
  async stableId(): Promise<string> {
    // Goes past the cache, since a context saved under an earlier user's id would belong to the
    // wrong person. The fresh answer also replaces the cached one.
    const id = filledText((await this.getCurrent({ refresh: true }))?.id);
    if (!id) throw new VantrelError("CONFIGURATION_ERROR", "Cloud 当前用户响应缺少稳定用户 ID");
    return id;
  }
}
