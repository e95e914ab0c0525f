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
import { filledText, type Wire } from "../core/values.ts";
import { CLOUD_CONTEXT, type CloudField, VantrelContext } from "./context.ts";
import { CloudContextService } from "./context-service.ts";
import { CloudExecutor } from "./executor.ts";
import { CloudService } from "./service.ts";
import { CloudResourceSpecsService } from "./services/resource-specs.ts";
import { CloudTrainService } from "./services/train.ts";
import { CloudAuth } from "./sign-in.ts";

export interface CloudOpenOptions {
  /** A `VantrelContext` is kept and changed; a record is copied. */
  context?: VantrelContext | ContextValues<CloudField>;
  credentialsPath?: string;
  /** Only false leaves an incomplete context as it is. */
  autoBuildContext?: boolean;
}

/** The cloud edition as one signed-in user sees it. */
export class CloudVantrelClient {
  readonly edition = "cloud";
  readonly backendBaseUrl: string;
  readonly credentialProvider: CredentialProvider;
  readonly context: VantrelContext;
  readonly users: CloudUsersService;
  readonly contextService: CloudContextService;
  readonly resourceSpecs: CloudResourceSpecsService;
  readonly train: CloudTrainService;

  constructor(
    backendBaseUrl: string,
    provider: CredentialProvider,
    context: VantrelContext,
    contextStore: ContextStore<CloudField>,
  ) {
    this.backendBaseUrl = backendBaseUrl;
    this.credentialProvider = provider;
    this.context = context;
    const executorFor = (asked: VantrelContext) => new CloudExecutor(provider, asked, backendBaseUrl);
    const shared = [executorFor(context), context] as const;
    this.users = new CloudUsersService(...shared);
    this.contextService = new CloudContextService(...shared, {
      backendBaseUrl,
      contextStore,
      executorFor,
      currentUserId: (asked) => new CloudUsersService(executorFor(asked), asked).stableId(),
    });
    this.resourceSpecs = new CloudResourceSpecsService(...shared);
    this.train = new CloudTrainService(...shared);
  }

  static async connect(
    credentials: StoredCredentials,
    provider: CredentialProvider,
    options: CloudOpenOptions = {},
  ): Promise<CloudVantrelClient> {
    const current = await usableCredentials(credentials, provider, CloudAuth);
    const given = options.context;
    const explicit = given instanceof VantrelContext ? given.values : { ...given };
    const context = given instanceof VantrelContext ? given : new VantrelContext();
    const store = new ContextStore(CLOUD_CONTEXT, options.credentialsPath);
    const client = await openWithRestoredContext({
      store,
      credentials: current,
      context,
      explicit,
      open: () => new CloudVantrelClient(current.backend_base_url, provider, context, store),
      askUserId: ({ users }) => users.stableId(),
    });
    if (context.unconfirmed) return client;
    if (options.autoBuildContext === false || hasCompleteContext(context))
      await client.contextService.ensureTenant();
    else await client.contextService.build();
    return client;
  }

  static async login(options: PasswordSignIn & CloudOpenOptions): Promise<CloudVantrelClient> {
    const credentials = await CloudAuth.loginWithPassword(options);
    const provider = new StoredCredentialProvider(new CredentialStore(options.credentialsPath));
    await provider.save(credentials);
    const client = await CloudVantrelClient.connect(credentials, provider, options);
    await client.users.getCurrent({ refresh: true });
    return client;
  }
}

function hasCompleteContext(context: VantrelContext): boolean {
  return Boolean(context.tenantId && context.workspaceId && context.projectId && context.logicComputeGroupId);
}

export class CloudUsersService extends CloudService {
  #cached: Wire | undefined;

  async getCurrent({ refresh = false } = {}): Promise<Wire> {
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
    const id = filledText((await this.getCurrent({ refresh: true }))?.id);
    if (!id) throw new VantrelError("CONFIGURATION_ERROR", "Cloud 当前用户响应缺少稳定用户 ID");
    return id;
  }
}
