/** What was fixed when this program was built, and where its parts lie. */
import { dirname, join } from "node:path";
import manifest from "../../package.json" with { type: "json" };
import profile from "../../release-profile.json" with { type: "json" };

declare const __PACKAGED__: boolean | undefined;
declare const __BUILD_COMMIT__: string | undefined;

/** Installed, in one folder of its own; otherwise it runs from its sources. */
export const PACKAGED = typeof __PACKAGED__ !== "undefined";
export const BUILD_COMMIT = typeof __BUILD_COMMIT__ === "undefined" ? "0".repeat(40) : __BUILD_COMMIT__;
export const APP_NAME = "Zodivu";
export const APP_VERSION = manifest.version;
export const RELEASE_PROFILE = profile.id;
export const BUILD_UPDATE_FEED_URL = profile.feedUrl;
/** Where users get the program by hand; empty where there is no such page. */
export const DOWNLOAD_PAGE_URL = profile.downloadPageUrl;
export const SKILL_MARKET_URL = profile.skillMarketUrl;
export const ENTERPRISE_BACKEND_BASE_URL = profile.features.enterprise.backendBaseUrl;

/** Makes the shipped runtime run a script; the service and the agents that are scripts are started with it. */
export const RUN_AS_SCRIPT_VARIABLE = "ORVEK_RUN_AS_NODE";

/** The page server of a run from source. */
export const DEV_SERVER_URL = PACKAGED ? undefined : process.env.ORVEK_DEV_SERVER_URL;

const programDir = dirname(dirname(import.meta.dirname));

/** Packaged: the folder of this version. From source: the repository. */
export const PATHS = PACKAGED
  ? {
      // The link beside the versions: after an update it starts the new one.
      executable: join(dirname(programDir), "zodivu"),
      version: programDir,
      resources: join(programDir, "resources"),
      updateConfig: join(programDir, "resources", "app-update.yml"),
      renderer: join(programDir, "app", "renderer"),
      integrityManifest: join(programDir, "app", "out", "integrity", "resource-integrity.json"),
      serviceEntry: join(programDir, "resources", "server", "index.js"),
      nativeBinding: join(programDir, "resources", "native", "better_sqlite3.node"),
      runtimeDeps: join(programDir, "resources", "runtime-deps"),
    }
  : {
      executable: process.execPath,
      version: programDir,
      resources: programDir,
      updateConfig: "",
      renderer: join(programDir, "dist", "renderer"),
      integrityManifest: "",
      serviceEntry: join(programDir, "src", "server", "index.ts"),
      nativeBinding: undefined,
      runtimeDeps: join(programDir, "runtime-deps"),
    };

/** The script of a thread or a helping process, by its path in this room. */
export function threadScript(path: string): URL {
  return new URL(`./${path}.${PACKAGED ? "js" : "ts"}`, import.meta.url);
}
