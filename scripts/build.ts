/**
 * Builds the program as its users get it: one folder that holds everything it needs and runs wherever it is moved.
 * Each version lies in a folder of its own, and a link names the one that starts: an update only has to switch it.
 * What hasn't changed since the last build is left alone; the tools are loaded only when something has, since every
 * start of the program comes through here.
 */
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { constants, existsSync, globSync, statSync } from "node:fs";
import { chmod, copyFile, mkdir, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";
import type { BuildOptions } from "esbuild";
import project from "../package.json" with { type: "json" };
import profile from "../release-profile.json" with { type: "json" };

const ROOT = join(import.meta.dirname, "..");

/** Where the built program lies, and where in it each part goes. */
export const PROGRAM_DIR = join(ROOT, "dist", "zodivu");
export const PROGRAM = join(PROGRAM_DIR, "zodivu");
export const VERSION = project.version;
const VERSION_DIR = join(PROGRAM_DIR, VERSION);
const LAUNCHER = join(VERSION_DIR, "zodivu");
const RUNTIME = join(VERSION_DIR, "node");
const HOST = join(VERSION_DIR, "app", "main");
export const PAGES = join(VERSION_DIR, "app", "renderer");
const MANIFEST = join(VERSION_DIR, "app", "out", "integrity", "resource-integrity.json");
const RESOURCES = join(VERSION_DIR, "resources");
/** Names the feed from which the program updates itself. */
export const UPDATE_CONFIG = join(RESOURCES, "app-update.yml");
export const SERVICE = join(RESOURCES, "server");
export const NATIVE_MODULE = join(RESOURCES, "native", "better_sqlite3.node");
/** As its package brings it. */
export const PACKAGED_NATIVE_MODULE = join(
  ROOT,
  `node_modules/better-sqlite3/prebuilds/${process.platform}-${process.arch}.node`,
);
const AGENTS = join(RESOURCES, "runtime-deps");
const STAMPS = join("dist", "built");

/** What the service needs only now and then lies in files of their own, and costs its start nothing. */
export const SERVICE_BUNDLE: BuildOptions = { splitting: true };

interface Part {
  name: string;
  /** Files and folders from which the part is made. */
  from: string[];
  to: string;
  make(): Promise<unknown>;
}

/** Scripts that the host runs beside itself. */
const HOST_HELPERS = ["integrity/hash-worker", "workspace-files/disk-worker", "updater/load-update"];

const PARTS: Part[] = [
  {
    name: "pages",
    from: ["src", "vite.config.ts", "release-profile.json"],
    to: PAGES,
    make: async () =>
      (await import("vite")).build({
        configFile: join(ROOT, "vite.config.ts"),
        logLevel: "warn",
        build: { outDir: PAGES, emptyOutDir: true },
      }),
  },
  {
    name: "host",
    from: ["src", "release-profile.json"],
    to: HOST,
    make: () => bundleScripts("src/main", ["index", ...HOST_HELPERS], HOST),
  },
  {
    name: "service",
    from: ["src"],
    to: SERVICE,
    make: async () => {
      await rm(SERVICE, { recursive: true, force: true });
      await bundleScripts("src/server", ["index"], SERVICE, SERVICE_BUNDLE);
      (await import("./bundle.ts")).placePluginAssets(SERVICE);
    },
  },
  {
    name: "native",
    from: ["node_modules/better-sqlite3/package.json"],
    to: NATIVE_MODULE,
    make: () => place(PACKAGED_NATIVE_MODULE, NATIVE_MODULE),
  },
  { name: "runtime", from: ["node_modules/node/package.json"], to: RUNTIME, make: placeRuntime },
  {
    name: "agents",
    from: [
      "src/harness",
      "src/agent-programs",
      "scripts/package-agents.ts",
      "scripts/bundle.ts",
      process.env.KELVORA_VCR_REPLAY ?? "",
    ].filter(Boolean),
    to: AGENTS,
    make: async () => (await import("./package-agents.ts")).packageAgents(AGENTS),
  },
  { name: "feed", from: ["release-profile.json"], to: UPDATE_CONFIG, make: nameFeed },
  { name: "launcher", from: ["scripts/launcher.sh"], to: PROGRAM, make: placeLauncher },
];

/** Tells of the finished parts that the program checks before it uses them. */
const INTEGRITY: Part = {
  name: "integrity",
  from: ["service", "native", "agents"].map((part) => join(STAMPS, part)),
  to: MANIFEST,
  make: async () => (await import("./integrity-manifest.ts")).writeIntegrityManifest(RESOURCES, MANIFEST),
};

export async function buildProgram(): Promise<void> {
  await removeOtherVersions();
  await Promise.all(PARTS.map(makeIfChanged));
  await makeIfChanged(INTEGRITY);
}

async function makeIfChanged(part: Part): Promise<void> {
  const stamp = join(ROOT, STAMPS, part.name);
  const inputs = fingerprint([...part.from, "package-lock.json", "scripts/build.ts"]);
  if (existsSync(part.to) && (await readFile(stamp, "utf8").catch(() => "")) === inputs) return;
  await rm(stamp, { force: true });
  const start = performance.now();
  await part.make();
  await mkdir(join(stamp, ".."), { recursive: true });
  await writeFile(stamp, inputs);
  console.log(`Built ${part.name} in ${((performance.now() - start) / 1000).toFixed(1)} s`);
}

/** Sizes and times stand for contents: reading every file would cost more than the start may take. */
function fingerprint(places: string[]): string {
  const hash = createHash("sha256");
  for (const place of places) {
    for (const path of globSync([place, `${place}/**`], { cwd: ROOT }).sort()) {
      const file = statSync(join(ROOT, path));
      if (file.isFile()) hash.update(`${path}\0${file.size}\0${file.mtimeMs}\n`);
    }
  }
  return hash.digest("hex");
}

async function bundleScripts(
  room: string,
  scripts: string[],
  folder: string,
  options: BuildOptions = {},
): Promise<void> {
  const commit = spawnSync("git", ["rev-parse", "HEAD"], { cwd: ROOT, encoding: "utf8" }).stdout?.trim();
  const { bundle } = await import("./bundle.ts");
  await bundle({
    entryPoints: scripts.map((script) => join(ROOT, room, `${script}.ts`)),
    outbase: join(ROOT, room),
    outdir: folder,
    ...options,
    define: { __PACKAGED__: "true", __BUILD_COMMIT__: JSON.stringify(commit || "0".repeat(40)) },
  });
  await writeFile(join(folder, "package.json"), '{ "type": "module" }\n');
}

/** Copied, never linked: what happens to the built program must not reach the sources. */
async function place(from: string, to: string): Promise<void> {
  await mkdir(join(to, ".."), { recursive: true });
  await rm(to, { force: true });
  await copyFile(from, to, constants.COPYFILE_FICLONE);
}

async function placeRuntime(): Promise<void> {
  await place(process.execPath, RUNTIME);
  await chmod(RUNTIME, 0o755);
}

async function nameFeed(): Promise<void> {
  await mkdir(RESOURCES, { recursive: true });
  await writeFile(UPDATE_CONFIG, `provider: generic\nurl: ${profile.feedUrl}\n`);
}

async function placeLauncher(): Promise<void> {
  await place(join(ROOT, "scripts", "launcher.sh"), LAUNCHER);
  await chmod(LAUNCHER, 0o755);
  await rm(PROGRAM, { force: true });
  await symlink(relative(PROGRAM_DIR, LAUNCHER), PROGRAM);
}

/** The folder goes to users whole, and an old version weighs a gigabyte. */
async function removeOtherVersions(): Promise<void> {
  const present = await readdir(PROGRAM_DIR).catch(() => []);
  const old = present.filter((name) => ![VERSION, "zodivu"].includes(name));
  await Promise.all(old.map((name) => rm(join(PROGRAM_DIR, name), { recursive: true, force: true })));
}

if (import.meta.main) await buildProgram();
