/** What a plug-in tells the service about itself. A part that its record lacks is a thing that it doesn't do. */
import type { Hono } from "hono";
import type { McpTool } from "#service-api/mcp.ts";
import type { ModelProtocol } from "#service-api/models.ts";
import type {
  PluginModelChange,
  PluginModelService,
  PluginModelSnapshot,
  SkippedSkill,
} from "#service-api/plugins.ts";

/** `Needs` is what the plug-in asks of the service; the service fulfils the needs of all. */
export interface HarnessPlugin<Needs = unknown> {
  id: string;
  /** What the user sees and switches. */
  manage?: ManagePart<Needs>;
  /** How agents find the program that the plug-in drives. Which one that is stands in the table of programs. */
  buildEnv?(binaryPath: string): PluginVariables;
  /** Tool servers that agents start themselves. */
  buildMcp?(binaryPath: string): StdioMcpServerEntry[];
  agentAssets?: AgentAssetsPart;
  /** Models for agents that the plug-in finds on its platform. */
  modelProvider?: PluginModelProvider;
  toolMcp?: ToolServerPart<Needs>;
  /** What the agent has to know before the next prompt. */
  promptContext?(conversation: { conversationId: string; ports: Needs }): string | null;
  /** The conversation is being deleted, and with it all that the plug-in does for it. */
  endConversation?(conversationId: string): void;
  /** Runs as long as the service; the answer ends it. */
  daemon?: { start(ports: Needs): () => void };
}

export interface ManagePart<Needs> {
  /** The heading in the list: "platform", "science", "developer", "office" or "collaboration". */
  categoryKey: string;
  requiresAuth: boolean;
  /** Whether the user switches it; the others are always on. */
  togglable: boolean;
  /** Until the user has chosen. */
  defaultEnabled?: boolean;
  /** False keeps it out of the list. */
  listed?: boolean;
  /** May take its time: nobody waits for it twice in a row. */
  queryAuthStatus?(binaryPath: string | null, context: { orvekDir: string }): Promise<PluginAuthStatus>;
  /** Answers at /api/plugins/<id>, also while the plug-in is off. */
  routes?(context: PluginRouteContext<Needs>): PluginRouteApp;
}

export interface PluginAuthStatus {
  configured: boolean;
  authorized: boolean;
}

export interface PluginRouteContext<Needs> {
  ports: Needs;
  /** Where the plug-in's program is now. */
  binaryPath(): string | null;
  bundleInstalled(): Promise<boolean>;
  orvekDir: string;
  warn(message: string, detail?: unknown): void;
  hooks: PluginHooks;
  models: PluginModels;
}

/** What the plug-in's model provider has found last, as pages may see it. */
export interface PluginModels {
  read(): PluginModelSnapshot;
  /** Whoever asks while a listing is on its way gets its answer. */
  refresh(): Promise<PluginModelChange>;
  /** Listens to no listing that was begun for somebody else. */
  refreshForNewUser(): Promise<PluginModelChange>;
  setEnabled(serviceId: string, enabled: boolean): Promise<PluginModelChange>;
  /** Forgets all, with the keys. */
  purge(): Promise<void>;
}

/** What a plug-in's routes tell the service. */
export interface PluginHooks {
  /** The user has signed in: the plug-in is switched on and its assets are installed. */
  onAuthorized(): Promise<{ skipped: SkippedSkill[] }>;
  onAuthObserved(authorized: boolean): Promise<void>;
  installBundle(): Promise<{ ok: boolean; skipped: SkippedSkill[] }>;
  removeBundle(): Promise<void>;
  disableSelf(): Promise<void>;
}

export interface PluginRouteApp {
  app: Hono;
  dispose?(): void | Promise<void>;
}

export interface PluginVariables {
  env?: Record<string, string>;
  /** Stands first on the agents' PATH. */
  pathPrependDir?: string;
}

export interface StdioMcpServerEntry {
  name: string;
  command: string;
  args: string[];
  env: Record<string, string>;
}

/** Skills and specialists that agents get while the plug-in is on. */
export interface AgentAssetsPart {
  /** Another text means that what is installed is out of date. */
  fingerprint?(orvekDir: string): string;
  /** Fills the folders "skills" and "agents" of `bundleRoot`, which replaces what is installed once it is whole. */
  install(place: {
    binaryPath: string | null;
    bundleRoot: string;
    orvekDir: string;
    variant: string | null;
  }): Promise<SkillInstallResult>;
  /** Which of several editions is wanted now. */
  activeVariant?(orvekDir: string): string | null;
  /** Its "agents" are specialists that the user sees, too. */
  specialists?: true;
}

/** Names of skills. */
export interface SkillInstallResult {
  written: string[];
  failed: string[];
  skipped: { name: string; reason?: string }[];
}

export interface PluginModelProvider {
  listModels(context: {
    orvekDir: string;
    warn(message: string, detail?: unknown): void;
  }): Promise<PluginModelListing>;
}

/** The keys are translated by the pages. The owner is whose services these are. */
export type PluginModelListing =
  | {
      status: "complete";
      ownerKey: string;
      /** The places that were asked, and whether they have told all. */
      scopes: { id: string; complete: boolean }[];
      services: FoundModelService[];
    }
  | { status: "unsupported"; ownerKey?: string; reasonKey: string }
  | { status: "failed"; ownerKey: string; errorKey: string };

export interface FoundModelService extends Omit<PluginModelService, "enabled"> {
  protocol: ModelProtocol;
  apiKey: string;
}

/** Tools for agents that run inside the service. */
export interface ToolServerPart<Needs> {
  /** As agents see it. */
  name: string;
  /** The server's address is /plugins/<segment>/mcp. */
  mountSegment: string;
  /** Fails when the service doesn't fulfil a need. */
  createRoute(ports: Needs): Hono;
  /** How an agent is told of it, asked whenever a session opens. */
  inject(context: McpInjectContext): HttpMcpServerEntry[];
  /** The text of the settings page that tells what it does; without it, `mcpDesc` of the plug-in's own. */
  descriptionKey?: string;
  /** What the settings page lists. */
  tools?: McpTool[];
}

export interface McpInjectContext {
  /** The service's address as agents reach it. */
  origin: string;
  conversationId: string;
  httpSupported: boolean;
  warn(message: string): void;
  /** What the conversation was made with, such as its agent under `backend`. */
  extra: Record<string, unknown>;
}

export interface HttpMcpServerEntry {
  type: "http";
  name: string;
  url: string;
  headers: { name: string; value: string }[];
  _meta?: Record<string, unknown>;
}
