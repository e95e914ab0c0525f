import { dirname } from "node:path";
import { connectorRoutes } from "#harness/connector-routes.ts";
import { packagedAssets } from "#harness/plugin-assets.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";

const ID = "tooluniverse";

/** Some thousand scientific tools behind a few that find them, in a program that the user installs. */
export const toolUniversePlugin: HarnessPlugin = {
  id: ID,
  manage: {
    categoryKey: "science",
    requiresAuth: false,
    togglable: true,
    defaultEnabled: false,
    routes: (context) => ({ app: connectorRoutes(context, { pluginId: ID }) }),
  },
  buildEnv: (binaryPath) => ({ pathPrependDir: dirname(binaryPath) }),
  // Without arguments it is a tool server.
  buildMcp: (command) => [{ name: ID, command, args: [], env: { PYTHONIOENCODING: "utf-8" } }],
  agentAssets: { fingerprint: () => "tooluniverse-skill@1", install: packagedAssets(ID) },
};
