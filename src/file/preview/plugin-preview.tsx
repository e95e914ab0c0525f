/*
 * Hands a file to the viewer that a plug-in brought, provided that the plug-in is available, and
 * otherwise says that it isn't.
 */
import { useTranslation } from "react-i18next";
import { pluginNamespace } from "#plugin-ui/look-ups.ts";
import { usePluginAvailability } from "#plugin-ui/plugins.ts";
import type { PluginUiEntry } from "#plugin-ui/registry.ts";
import { pathName } from "#rich-text/path-name.ts";
import { SkeletonRows } from "#ui/skeleton.tsx";

/** A file that only a plug-in can show, for as long as that is on. */
export function PluginPreview({ viewer, path }: { viewer: PluginUiEntry<"fileViewer">; path: string }) {
  // The plug-in's own texts, so `viewerUnavailable` is looked up there and not among those for
  // files.
  const { t } = useTranslation(pluginNamespace(viewer.pluginId));
  const { isLoading, isAvailable } = usePluginAvailability();
  // Until availability is known, neither the viewer nor the notice would be right.
  if (isLoading) return <SkeletonRows count={8} className="p-4" />;
  if (isAvailable(viewer.pluginId)) return <viewer.Component path={path} fileName={pathName(path)} />;
  return <p className="m-auto p-4 text-center text-muted-foreground">{t("viewerUnavailable")}</p>;
}
