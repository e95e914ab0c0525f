import type { PluginUi } from "#plugin-ui/plugin-ui.ts";
import { cronUi } from "#plugins/cron/screens/index.tsx";
import { monitorUi } from "#plugins/monitor/screens/index.tsx";
import { questionUi } from "#plugins/question/screens/index.tsx";
import { toolUniverseUi } from "#plugins/tooluniverse/screens/index.tsx";
import { vantrelUi } from "#plugins/vantrel/screens/index.tsx";

/** What the plug-ins add to the pages. The order decides that of menus and rows. */
export const pluginUis: PluginUi[] = [monitorUi, questionUi, vantrelUi, toolUniverseUi, cronUi];
