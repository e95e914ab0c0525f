/*
 * Draws a molecule in an embedded page whose script loads it. After a check for WebGL 2 the
 * extension decides the way: an mvsj scene is read as text, gets its addresses rewritten and goes
 * into the script whole, while every other format hands over just a URL and a format name. Both
 * ways end in one line of script for Drawing, which shows a skeleton until that line exists.
 * Failures to load or parse appear in the same frame instead.
 */
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { pathName } from "#rich-text/path-name.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { fileExtension } from "../file-kinds.ts";
import { useFileSystem } from "../file-system.ts";
import { useFileText } from "../preview/file-text.ts";
import { PreviewFrame, PreviewLoadError } from "../preview/preview-frame.tsx";
import type { PreviewProps } from "../preview/preview-props.ts";
import { useStoredFile } from "../stored-file.ts";
import { type MolViewSpecScene, rewriteMolViewSpecUrls } from "./scene-addresses.ts";
import { StructureFrame } from "./structure-frame.tsx";
import { inScript, structureViewerPage } from "./structure-page.ts";

/** A larger one would need more memory than the page has. */
const MAX_STRUCTURE_BYTES = 200 * 2 ** 20;

/** The renderer's names of the formats. */
const STRUCTURE_FORMATS: Record<string, string> = {
  cif: "mmcif",
  mmcif: "mmcif",
  mcif: "mmcif",
  mol: "mol",
  sdf: "sdf",
  mol2: "mol2",
  xyz: "xyz",
  gro: "gro",
};

/** A molecule that can be turned. */
export function StructurePreview(props: PreviewProps) {
  const { t } = useTranslation("file");
  const extension = fileExtension(props.path).toLowerCase();
  // Without it the renderer starts all the same, and shows nothing.
  if (!hasWebGl()) return <Failure path={props.path} message={t("noWebGl")} />;
  return extension === "mvsj" ? <ScenePreview {...props} /> : <MoleculePreview {...props} />;
}

function MoleculePreview({ path }: PreviewProps) {
  const { url, failure, retry } = useStoredFile(path, MAX_STRUCTURE_BYTES);
  if (failure) return <Failure path={path} message={failure} onRetry={retry} />;
  // An extension without an entry counts as pdb, so "ent" gives "pdb" while "CIF" is lowered first
  // and gives "mmcif".
  const format = STRUCTURE_FORMATS[fileExtension(path).toLowerCase()] ?? "pdb";
  return (
    <Drawing
      path={path}
      load={url && `await viewer.loadStructureFromUrl(${inScript(url)}, ${inScript(format)}, false);`}
    />
  );
}

function ScenePreview({ path }: PreviewProps) {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const { text, failure, retry } = useFileText(path);
  // Undefined means that the text isn't there yet, null that it can't be parsed. The two must stay
  // apart, since one shows the skeleton and the other an error.
  const scene = useMemo(() => (text === undefined ? undefined : parseScene(text)), [text]);
  if (failure) return <Failure path={path} message={failure} onRetry={retry} />;
  // Has to come before the check for null: JSON.parse throws on an empty string, so an empty file
  // would be reported as one that can't be parsed.
  if (text === "") return <Failure path={path} message={t("empty")} />;
  if (scene === null) return <Failure path={path} message={t("mvsParseError")} />;
  const located = scene && JSON.stringify(rewriteMolViewSpecUrls(scene, path, files.rawUrl));
  return <Drawing path={path} load={located && `await viewer.loadMvsData(${inScript(located)}, "mvsj");`} />;
}

/**
 * Checks the syntax alone; JSON of another shape goes on, typed as a scene. A file that holds just
 * null ends up as a parse error too.
 */
function parseScene(text: string): MolViewSpecScene | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function Drawing({ path, load }: { path: string; load?: string }) {
  const { t } = useTranslation("file");
  const { assetPrefix } = useAppConfig();
  // The whole page is also the frame's key, so another URL or a changed scene mounts a new frame
  // rather than altering the running one.
  const page =
    load && structureViewerPage(load, { noRenderer: t("pdbError"), damaged: t("damaged") }, assetPrefix);
  return (
    <PreviewFrame path={path}>
      {page ? (
        <StructureFrame key={page} fileName={pathName(path)} srcDoc={page} />
      ) : (
        <SkeletonRows className="p-4" />
      )}
    </PreviewFrame>
  );
}

function Failure({ path, ...told }: { path: string; message: string; onRetry?(): void }) {
  return (
    <PreviewFrame path={path}>
      <PreviewLoadError {...told} />
    </PreviewFrame>
  );
}

/**
 * Undefined until the first question, then kept, so later previews create no further context.
 */
let webGl: boolean | undefined;

function hasWebGl(): boolean {
  if (webGl === undefined) {
    const context = document.createElement("canvas").getContext("webgl2");
    webGl = context !== null;
    // A page may have only a few of them.
    context?.getExtension("WEBGL_lose_context")?.loseContext();
  }
  return webGl;
}
