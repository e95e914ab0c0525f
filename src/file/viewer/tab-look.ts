/*
 * Chooses the title and the icon of a tab from its target alone. Both functions switch over the
 * target's kind and keep no state, so equal targets look alike as long as the translations and
 * plug-in look-ups answer the same.
 */
import { Bot, FileText, GitCommitHorizontal, Globe } from "lucide-react";
import { appEntryIcon, artifactUriHandlerOf, pluginIdFromAppRoute } from "#plugin-ui/look-ups.ts";
import { pathName } from "#rich-text/path-name.ts";
import type { IconSource } from "#ui/icon.tsx";
import { fileIconFor } from "../file-kinds.ts";
import { shortSha } from "./short-sha.ts";
import type { FileViewerTarget } from "./viewer-target.ts";

type Translate = (key: string) => string;

/** `t` is that of the namespace "agent". */
export function fileViewerTabTitle(target: FileViewerTarget, t: Translate): string {
  switch (target.kind) {
    case "subAgent":
      return t("file.subAgentTitle");
    case "web":
      // `||` also passes over empty strings: a page with the title "" goes by its address, and one
      // without either gets the translated blank title.
      return target.title || target.url || t("file.browserBlankTitle");
    case "content":
    case "pluginUri":
      return target.title;
    case "commit":
      return shortSha(target.sha);
    case "diff":
      return pathName(target.selectedPath);
    case "file":
    case "gitDiff":
      return pathName(target.path);
  }
}

export function viewerTabIcon(target: FileViewerTarget): IconSource {
  switch (target.kind) {
    case "subAgent":
      return Bot;
    case "web":
      return Globe;
    case "content":
      return FileText;
    case "pluginUri":
      // The icon of the plug-in's artifact handler goes first, then that of the app entry, then
      // the plain file icon.
      return (
        artifactUriHandlerOf(pluginIdFromAppRoute(target.url))?.Icon ?? appEntryIcon(target.url) ?? FileText
      );
    case "commit":
      return GitCommitHorizontal;
    case "diff":
      return fileIconFor(target.selectedPath);
    case "file":
    case "gitDiff":
      return fileIconFor(target.path);
  }
}
