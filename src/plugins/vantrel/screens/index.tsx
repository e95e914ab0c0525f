/*
 * Gives the plug-in host this plug-in's id, icons and setup dialog, whose code is loaded only when
 * it is first rendered, with nothing shown in its place until then.
 */
import { ServerCog } from "lucide-react";
import { lazy, Suspense } from "react";
import type { PluginUi, SetupDialogProps } from "#plugin-ui/plugin-ui.ts";
import { VantrelApiClientProvider } from "#vantrel-web/connection/connection-context.tsx";
import { VANTREL_PLUGIN_ID } from "#vantrel-web/connection/plugin-client.ts";

/**
 * `lazy` needs a module with a `default`, so the named export is wrapped.
 */
const SetupDialog = lazy(async () => ({
  default: (await import("./setup/setup-dialog.tsx")).VantrelSetupDialog,
}));

export const vantrelUi: PluginUi = {
  id: VANTREL_PLUGIN_ID,
  Icon: ServerCog,
  toolUi: { serverPresenter: { server: "vantrel", Icon: ServerCog } },
  setupUi: { SetupDialog: VantrelSetup, Provider: VantrelApiClientProvider },
};

function VantrelSetup(props: SetupDialogProps) {
  return (
    <Suspense>
      <SetupDialog {...props} />
    </Suspense>
  );
}
