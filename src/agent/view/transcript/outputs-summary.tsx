/*
 * Lays out a turn's outputs as a grid of cards, one for each item. What a plug-in made takes its
 * icon from the handler of its address, while a file takes it from its path and shows its name and
 * extension apart. Where the presentation gives no way to open an item, its card gets no click
 * handler.
 */
import { FileBox } from "lucide-react";
import { useTranslation } from "react-i18next";
import { fileIconFor } from "#file/file-kinds.ts";
import { findArtifactUriHandler } from "#plugin-ui/look-ups.ts";
import { PieceCard, PieceGrid } from "../tool-calls/piece-card.tsx";
import { usePresentation } from "../tool-calls/presentation.tsx";
import type { OutputItem } from "./outputs.ts";

/** What a turn has made, under its answer. */
export function OutputsSummary({ outputs }: { outputs: OutputItem[] }) {
  const { t } = useTranslation("agent");
  const { openFile, canOpenFile, openPluginUri } = usePresentation();
  return (
    <PieceGrid title={t("chat.outputsSummary")}>
      {outputs.map((output) => {
        if (output.kind === "pluginUri") {
          const { uri, name, description } = output;
          return (
            <PieceCard
              key={uri}
              icon={findArtifactUriHandler(uri)?.Icon ?? FileBox}
              name={name}
              detail={description}
              onClick={openPluginUri && (() => openPluginUri(uri, name))}
            />
          );
        }
        // Only files get here. A missing `canOpenFile` counts as yes; just an explicit `false`
        // takes the click away.
        const { path, name } = output;
        const { title, subtitle } = splitFileName(name);
        return (
          <PieceCard
            key={path}
            icon={fileIconFor(path)}
            name={title}
            detail={subtitle}
            label={name}
            tooltip={path}
            onClick={openFile && canOpenFile?.(path) !== false ? () => openFile(path) : undefined}
          />
        );
      })}
    </PieceGrid>
  );
}

/** The kind of a file is its last extension; a name that begins with its only dot has none. */
export function splitFileName(name: string): { title: string; subtitle: string } {
  const dot = name.lastIndexOf(".");
  // `dot` is -1 without a dot and 0 for ".env", and both keep the whole name as title.
  // "archive.tar.gz" becomes "archive.tar" and "GZ".
  if (dot <= 0) return { title: name, subtitle: "" };
  return { title: name.slice(0, dot), subtitle: name.slice(dot + 1).toUpperCase() };
}
