/*
 * Gives the plugin its icon and its setup dialog, which is the shared program dialog with this
 * program's install page filled in, loaded only once it is first rendered.
 */
import { Orbit } from "lucide-react";
import { lazy, Suspense } from "react";
import type { PluginUi, SetupDialogProps } from "#plugin-ui/plugin-ui.ts";

const HOME_PAGE = "https://github.com/mims-harvard/ToolUniverse";

const ProgramSetupDialog = lazy(async () => ({
  default: (await import("#plugin-ui/wizard/program-setup-dialog.tsx")).ProgramSetupDialog,
}));

export const toolUniverseUi: PluginUi = {
  id: "tooluniverse",
  Icon: Orbit,
  setupUi: { SetupDialog: ToolUniverseSetupDialog },
};

function ToolUniverseSetupDialog(props: SetupDialogProps) {
  return (
    <Suspense>
      <ProgramSetupDialog {...props} installUrl={HOME_PAGE} />
    </Suspense>
  );
}
