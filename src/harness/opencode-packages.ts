/**
 * Into each of its folders OpenCode installs the package that authors of plug-ins use, and once it has plug-ins, such as
 * ours, it opens no session before that is done. Ours don't need the package, and a registry that keeps silent would keep
 * the user waiting for ever, so OpenCode asks for it where the answer is no at once: at the service.
 */
const REGISTRY_ENV = "npm_config_@opencode-ai:registry";

export function refusePackages(serviceOrigin: string | undefined): Record<string, string> {
  return serviceOrigin ? { [REGISTRY_ENV]: serviceOrigin } : {};
}

/** What the agent runs for its user finds everything where it always lies: npm skips empty settings. */
export const USUAL_PACKAGES_PLUGIN_SOURCE = `// Written anew at every start of OpenCode; changes are lost.
export const OrvekUsualPackagesPlugin = async () => ({
  "shell.env": async (_shell, output) => {
    output.env["${REGISTRY_ENV}"] = "";
  },
});
`;
