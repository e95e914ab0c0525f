/*
 * Draws the artifacts of a tool call as a grid of cards. The address of each decides its icon and
 * what a click does, while the surrounding presentation supplies the functions that open things.
 * Where one of these is not supplied, the card gets no click handler.
 */
import { File, Globe } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { ArtifactUriHandler } from "#plugin-ui/plugin-ui.ts";
import { type Artifact, pathOfFileAddress } from "#transcript/tool-calls/artifacts.ts";
import { PieceCard, PieceGrid } from "./piece-card.tsx";
import { type Presentation, usePresentation } from "./presentation.tsx";

type FindHandler = (uri: string) => ArtifactUriHandler | undefined;

/** What a call hands to the user. */
export function ArtifactsGrid({
  artifacts,
  findHandler = () => undefined,
}: {
  artifacts: Artifact[];
  /** The plug-in whose page shows an address. */
  findHandler?: FindHandler;
}) {
  const { t } = useTranslation("harness-presentation");
  const presentation = usePresentation();
  return (
    <PieceGrid title={t("toolCall.artifacts.title")}>
      {artifacts.map((artifact) => {
        // A handler's icon wins even for a web address, although a click on such an address opens
        // the web page.
        const handler = findHandler(artifact.uri);
        return (
          <PieceCard
            key={artifact.uri}
            icon={handler?.Icon ?? (isWebAddress(artifact.uri) ? Globe : File)}
            name={artifact.name}
            detail={artifact.description ?? artifact.mimeType}
            tooltip={artifact.uri}
            onClick={opening(artifact, presentation, handler)}
          />
        );
      })}
    </PieceGrid>
  );
}

const isWebAddress = (uri: string) => /^https?:/i.test(uri);

/** Undefined for what nothing here can show. */
function opening(
  { uri, name }: Artifact,
  { openFile, canOpenFile, openWebPage, openPluginUri }: Presentation,
  handler?: ArtifactUriHandler,
): (() => void) | undefined {
  const path = pathOfFileAddress(uri);
  // Only an explicit false from canOpenFile blocks a file; without that function, openFile alone
  // decides. A file address ends here and is never passed on to a plug-in.
  if (path) return openFile && canOpenFile?.(path) !== false ? () => openFile(path) : undefined;
  if (isWebAddress(uri)) return openWebPage && (() => openWebPage(uri));
  return handler?.toRoute(uri) && openPluginUri ? () => openPluginUri(uri, name) : undefined;
}
