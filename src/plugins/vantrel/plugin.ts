/*
 * Joins the platform's pages, agent tools, model listing and packaged skills into one plugin. The
 * auth status and the model listing both read the stored sign-in afresh when asked, so a later
 * sign-in counts without a restart.
 */
import { packagedAssets, packagedAssetsFingerprint } from "#harness/plugin-assets.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { VANTREL_SDK_VERSION } from "#vantrel-sdk/operations/vocabulary.ts";
import type { VantrelNeeds } from "./needs.ts";
import { vantrelRoutes } from "./routes.ts";
import { editionOfSkills } from "./sign-in/active-edition.ts";
import { createVantrelSignIn } from "./sign-in/sign-in.ts";
import { vantrelToolServer } from "./tool-server.ts";

const ID = "vantrel";

/** Pages and agents share it. */
const signIn = createVantrelSignIn();

/** The compute platform that users rent machines on: its pages, its tools for agents, its models. */
export const vantrelPlugin: HarnessPlugin<VantrelNeeds> = {
  id: ID,
  manage: {
    categoryKey: "platform",
    requiresAuth: true,
    togglable: true,
    defaultEnabled: false,
    // Signing in is all the setup there is to report, so configured simply repeats authorized.
    async queryAuthStatus() {
      const { authorized } = await signIn.stored();
      return { authorized, configured: authorized };
    },
    routes: (context) => vantrelRoutes(context, signIn),
  },
  modelProvider: {
    async listModels({ warn }) {
      const { credentials } = await signIn.stored();
      if (!credentials) return { status: "unsupported", reasonKey: "pluginModels.reason.unauthorized" };
      // Loaded only once somebody is signed in, which keeps models.ts and its imports out of the
      // plugin's start.
      const { listVantrelModels } = await import("./models.ts");
      return listVantrelModels(credentials, warn);
    },
  },
  toolMcp: vantrelToolServer(signIn),
  agentAssets: {
    // Changes with either the SDK's version or the packaged skills.
    fingerprint: () => `vantrel-sdk@${VANTREL_SDK_VERSION}+skills@${packagedAssetsFingerprint(ID)}`,
    install: packagedAssets(ID),
    activeVariant: editionOfSkills,
  },
};
