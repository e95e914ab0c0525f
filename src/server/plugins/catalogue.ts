import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { cronPlugin } from "#plugins/cron/plugin.ts";
import { monitorPlugin } from "#plugins/monitor/plugin.ts";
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

/** All that the service hosts: also what belongs to it like a part of its own, and is no plug-in to anybody else. */
export const hostedPlugins: HarnessPlugin<PluginPorts>[] = [...builtinHarnessPlugins, monitorPlugin];
