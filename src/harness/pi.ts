/*
 * Builds the record by which the host starts Pi: a Node command that runs the adapter script, with
 * an environment that tells it where Pi's own script and extensions lie. The server default and
 * the desktop probe take the same path: check the Node version, locate the files, then hand them
 * to buildPiAgent. They differ in where files are looked for and which runtime becomes the
 * command. Either gives undefined when a needed part is missing, so Pi is left out of the list
 * without an error; the build source throws instead.
 */
import { existsSync } from "node:fs";
import { createRequire } from "node:module";
import { delimiter, dirname, join } from "node:path";
import type { AgentDescriptor, AgentHarness, ServerDefaultContext } from "#harness-contract/agents.ts";
import { probePaths, resolvePackageFile } from "./agent-files.ts";
import { orvekPaths, resolveOrvekDir } from "./data-folder.ts";
import { consoleHarnessLogger } from "./logger.ts";
import { DEPS_EXTENSIONS_DIR, DEPS_PI_ACP_DIR, DEPS_PI_DIR, preparePi } from "./packaging/pi-runtime.ts";
import { PI_ENV_STRATEGY, piEnvStrategy } from "./pi-config.ts";
import { PI_ACP_SOURCE, PI_EXTENSIONS, PI_PACKAGE, type PiExtension } from "./pi-parts.ts";

export const PI_AGENT_ID = "pi";
/**
 * Major, minor, patch. The warning in buildPiServerDefault spells the same number out by hand, so
 * change both together.
 */
export const PI_NODE_FLOOR = [22, 19, 0];

const PI_MCP_CACHE_FILE = "mcp-cache.json";
/**
 * The conversation id and the session proof travel in headers that begin so, and the proof of one
 * conversation differs after each start of the service.
 */
const ORVEK_ROUTING_HEADER_PREFIX = "x-orvek-";
const ORVEK_PI_MCP_OAUTH_SERVICE = "orvek-pi-mcp-adapter.oauth";

/** Where the parts of Pi lie. */
interface PiFiles {
  cli: string;
  adapter: string;
  /** By their ids; all but the permission rules may be missing. */
  extensions: Partial<Record<PiExtension["id"], string>>;
}

export const piHarness: AgentHarness = {
  id: PI_AGENT_ID,
  displayName: "Pi",
  buildServerDefault: buildPiServerDefault,
  probeDesktopBuiltin(context) {
    if (!satisfiesPiNodeFloor(process.versions.node)) return undefined;
    const files = context.packaged
      ? packagedFiles(context.runtimeDepsDir)
      : resolvePiFiles(context.requireBase);
    if (!files) return undefined;
    // packagedFiles joins paths without looking at the disk, so here is where they are tested.
    // Both sources fill in the permission folder; the empty fallback just satisfies the optional
    // type.
    const found = probePaths(context, [
      [files.cli, "readable"],
      [files.adapter, "readable"],
      [join(files.extensions.permission ?? "", "package.json"), "readable"],
    ]);
    if (!found) return undefined;
    const { path: runtime, switchVariable } = context.scriptRuntime;
    return buildPiAgent(runtime, orvekPaths(resolveOrvekDir()).piConfigDir, files, { [switchVariable]: "1" });
  },
  // Without a strategy of its own the record would fall to the registry's default one, which is
  // not Pi's.
  backfill: (record) => (record.envStrategy ? record : { ...record, envStrategy: PI_ENV_STRATEGY }),
  envStrategy: piEnvStrategy,
  specialists: {
    folder: (orvekDir) => orvekPaths(orvekDir).defaultAgentAgentsDir,
    headOf: ({ name, description, tools }) => ({ name, description, ...(tools && { tools }) }),
    ownNames: ["general-purpose"],
  },
  folderSettings: { places: ["settings.json", "mcp.json", "extensions"].map((name) => `.pi/${name}`) },
  binary: {
    resolveBuildSource() {
      const cli = resolvePiCliEntry();
      if (!cli) throw new Error("pi coding agent package not resolvable");
      return cli;
    },
    prepareExtras: preparePi,
  },
};

export function buildPiServerDefault({
  orvekDir,
  logger = consoleHarnessLogger,
}: ServerDefaultContext): AgentDescriptor | undefined {
  const { node } = process.versions;
  if (!satisfiesPiNodeFloor(node)) {
    logger.warn({ node }, "[agents] pi requires node >= 22.19.0; skipping pi agent");
    return undefined;
  }
  const files = resolvePiFiles();
  return files && buildPiAgent(process.execPath, orvekPaths(orvekDir).piConfigDir, files);
}

export function satisfiesPiNodeFloor(version: string): boolean {
  // A part that doesn't begin with digits counts as 0, and "0-rc" reads as 0, so a prerelease of
  // the floor passes.
  const parts = version.split(".").map((part) => Number.parseInt(part, 10) || 0);
  // The first part that differs decides. 22.5.1 gives 0, -14, 1, so -14 refuses it; 24.0.0 gives 2
  // and passes whatever follows; 22.19.0 gives no difference and counts as 0.
  const difference = PI_NODE_FLOOR.map((floor, index) => (parts[index] ?? 0) - floor).find(Boolean);
  return (difference ?? 0) >= 0;
}

/** The package tells nobody where its program lies, so it is looked for in the plain folders. */
function resolvePiCliEntry(base: string = import.meta.url): string | undefined {
  // The node_modules folders from the base upwards, nearest first. Node answers null for its
  // built-in modules, hence the fallback.
  const folders = createRequire(base).resolve.paths(PI_PACKAGE) ?? [];
  const home = folders
    .map((folder) => join(folder, PI_PACKAGE))
    .find((folder) => existsSync(join(folder, "package.json")));
  // The nearest installed package settles it: if that one lacks dist/cli.js, the search doesn't go
  // on to folders further up.
  const entry = home && join(home, "dist", "cli.js");
  return entry && existsSync(entry) ? entry : undefined;
}

function resolvePiFiles(base?: string): PiFiles | undefined {
  const cli = resolvePiCliEntry(base);
  const adapter = resolvePackageFile(PI_ACP_SOURCE, base);
  const extensions = Object.fromEntries(
    PI_EXTENSIONS.flatMap(({ id, source }) => {
      // An extension that can't be resolved adds no entry, so the others still load; the check
      // below makes the permission rules the exception.
      const manifest = resolvePackageFile(`${source}/package.json`, base);
      return manifest ? [[id, dirname(manifest)]] : [];
    }),
  );
  return cli && adapter && extensions.permission ? { cli, adapter, extensions } : undefined;
}

/**
 * Takes the folder names of the packaged layout rather than the sources, and lists every extension
 * whether or not it is there.
 */
function packagedFiles(runtimeDepsDir: string): PiFiles {
  return {
    cli: join(runtimeDepsDir, DEPS_PI_DIR, "dist", "cli.js"),
    adapter: join(runtimeDepsDir, DEPS_PI_ACP_DIR, "dist", "index.js"),
    extensions: Object.fromEntries(
      PI_EXTENSIONS.map(({ id, folder }) => [id, join(runtimeDepsDir, DEPS_EXTENSIONS_DIR, folder)]),
    ),
  };
}

function buildPiAgent(
  command: string,
  configDir: string,
  { cli, adapter, extensions }: PiFiles,
  extraEnv: Record<string, string> = {},
): AgentDescriptor {
  // Keeps the order of the ids, which is the loading order, and drops missing ones so that no
  // empty entry stands between delimiters.
  const joined = (ids: PiExtension["id"][]) =>
    ids
      .map((id) => extensions[id])
      .filter(Boolean)
      .join(delimiter);
  // The same command runs the adapter and is passed on for starting Pi. The extra variables come
  // last and so win over those of the same name.
  return {
    id: PI_AGENT_ID,
    name: "Pi",
    command,
    args: [adapter],
    env: {
      PI_CODING_AGENT_DIR: configDir,
      PI_ACP_PI_COMMAND: command,
      ORVEK_PI_CLI_ENTRY: cli,
      ORVEK_PI_EXTENSION_DIRS: joined(PI_EXTENSIONS.map(({ id }) => id)),
      PI_MCP_ADAPTER_METADATA_CACHE_FILE: join(configDir, PI_MCP_CACHE_FILE),
      PI_MCP_ADAPTER_CACHE_IGNORE_HEADER_PREFIXES: ORVEK_ROUTING_HEADER_PREFIX,
      PI_MCP_ADAPTER_OAUTH_SERVICE: ORVEK_PI_MCP_OAUTH_SERVICE,
      PI_OFFLINE: "1",
      PI_SKIP_VERSION_CHECK: "1",
      PI_SUBAGENTS_STATE_WIDGET: "1",
      PI_TASKS_STATE_WIDGET: "1",
      PI_SUBAGENTS_FORCE_NO_WORKTREE: "1",
      PI_SUBAGENTS_EXTENSION_PATHS: joined(["permission", "toolServers"]),
      PI_SUBAGENTS_STOP_ON_ABORT: "1",
      ...extraEnv,
    },
    envStrategy: PI_ENV_STRATEGY,
  };
}
