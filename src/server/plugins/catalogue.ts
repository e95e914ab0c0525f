import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { cronPlugin } from "#plugins/cron/plugin.ts";
import { questionPlugin } from "#plugins/question/plugin.ts";
import { toolUniversePlugin } from "#plugins/tooluniverse/plugin.ts";
import { vantrelPlugin } from "#plugins/vantrel/plugin.ts";
import type { PluginPorts } from "./ports.ts";

/** Every plug-in, in the order in which they are offered. */
export const builtinHarnessPlugins: HarnessPlugin<PluginPorts>[] = [
  cronPlugin,
  questionPlugin,
  vantrelPlugin,
  toolUniversePlugin,
];
