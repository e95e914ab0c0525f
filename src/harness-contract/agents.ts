import type { ModelSettings } from "#service-api/models.ts";

/** How one agent is started. */
export interface AgentDescriptor {
  id: string;
  name: string;
  /** Absolute path of the program. */
  command: string;
  args: string[];
  env: Record<string, string>;
  skillDirs?: string[];
  /** Absent means "anthropic-env". */
  envStrategy?: string;
  appendSystemPrompt?: string;
  tools?: string[];
  /** Where Claude Code may take settings from: "user", "project", "local". Absent means everywhere. */
  settingSources?: string[];
}

export interface HarnessLogger {
  info(fields: Record<string, unknown>, message?: string): void;
  warn(fields: Record<string, unknown>, message?: string): void;
  error(fields: Record<string, unknown>, message?: string): void;
}

export interface ServerDefaultContext {
  orvekDir: string;
  logger?: HarnessLogger;
}

/** What the host knows when it looks for the agents that ship with it. */
export interface ProbeContext {
  packaged: boolean;
  runtimeDepsDir: string;
  /** From where a run from source resolves the agents' packages. */
  requireBase: string;
  /** The program that runs scripts, and the variable that makes it do so. */
  scriptRuntime: ScriptRuntime;
  log?: (event: string, fields: Record<string, unknown>) => void;
}

export interface ScriptRuntime {
  path: string;
  /** Set to "1" for every script that runs on it. */
  switchVariable: string;
}

export interface AgentAssets {
  skillsDir: string;
  agentsDir?: string;
}

export interface EnvBuildContext {
  orvekDir: string;
  agentAssetsList?: AgentAssets[];
  /** The service's address as the agent reaches it. */
  serviceOrigin?: string;
}

/** Turns the model settings into an agent's variables and configuration files. */
export interface EnvStrategy {
  id: string;
  build(
    agentEnv: Record<string, string> | undefined,
    settings: ModelSettings,
    context: EnvBuildContext,
  ): Record<string, string>;
  /** Changes exactly when a change of the settings reaches the agent. */
  modelFingerprint(settings: ModelSettings): string;
}

export interface SessionMeta {
  _meta?: Record<string, unknown>;
}

export interface AgentBinary {
  fileName?: string;
  resolveBuildSource(): string;
  prepareExtras?(
    destination: string,
    options: { stripSourceArtifacts?: boolean; bundle: BundleScript },
  ): void | Promise<void>;
}

/** Makes one script of a source file and all that it imports, but for the packages that it gets from elsewhere. */
export type BundleScript = (request: {
  entry: string;
  outfile: string;
  external?: string[];
}) => Promise<void>;

/** Settings that an agent takes from the folder that it works in, and with which it starts programs or works unasked. */
export interface FolderSettingsPart {
  /** Files and whole folders, as they lie in a project. */
  places: string[];
  /** The agent itself writes down there what its user permits for good. */
  keepsPermissions?: true;
}

/** A helper that agents can hand a part of their work to. */
export interface SpecialistDefinition {
  name: string;
  /** Tells agents what it is good for. */
  description: string;
  instructions: string;
  model?: string;
  /** By the names that Claude Code has for them; absent means all. */
  tools?: string[];
}

/** How one kind of agent learns of specialists: by a Markdown file for each, with a head of the agent's own form. */
export interface SpecialistsPart {
  folder(orvekDir: string): string;
  headOf(specialist: SpecialistDefinition): Record<string, unknown>;
  /** Its own helpers and modes, which a specialist of the same name would change. */
  ownNames: string[];
  /** It doesn't find those of plug-ins by itself. */
  needsThoseOfPlugins?: true;
}

/** One kind of agent. A missing part means that the agent doesn't have the feature. */
export interface AgentHarness {
  id: string;
  displayName: string;
  buildServerDefault(context: ServerDefaultContext): AgentDescriptor | undefined;
  probeDesktopBuiltin(context: ProbeContext): AgentDescriptor | undefined;
  backfill(record: AgentDescriptor): AgentDescriptor;
  envStrategy?: EnvStrategy;
  buildSessionMeta?(
    agent: AgentDescriptor,
    settingsPath: string | undefined,
    pluginDirs: string[],
  ): SessionMeta;
  folderSettings?: FolderSettingsPart;
  specialists?: SpecialistsPart;
  /** Whole pieces of an answer that the program puts there about itself. They are no words of the model. */
  asides?: RegExp;
  /** It knows a command only at the very beginning of a prompt; others look for it at the end. */
  takesCommandsFirst?: true;
  binary?: AgentBinary;
}
