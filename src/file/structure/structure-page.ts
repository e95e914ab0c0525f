/** The page inside the frame that draws a molecule. It tells its parent when there is something to see. */
import { libraryFile } from "#rich-text/libraries/remote-library.ts";

export const STRUCTURE_READY = "pdb-viewer:ready";

export interface StructurePageTexts {
  /** When the renderer itself isn't there. */
  noRenderer: string;
  /** When the file holds nothing that it could draw. */
  damaged: string;
}

/** `load` is a statement that brings something into `viewer`. */
export function structureViewerPage(load: string, texts: StructurePageTexts, assetPrefix?: string): string {
  const file = (name: string) =>
    escapeAttribute(new URL(libraryFile("molstar", name, assetPrefix), document.baseURI).href);
  return `<!doctype html>
<html>
  <head>
    <meta charset="utf-8">
    <link rel="stylesheet" href="${file("molstar.css")}">
    <style>
      html, body, #viewer { margin: 0; width: 100%; height: 100%; background: white; }
      .msp-plugin .msp-layout-standard { border: 0; }
      #error { position: fixed; inset: 0; display: grid; place-content: center; padding: 2rem; background: white;
        color: #666; font: 13px/20px system-ui, sans-serif; text-align: center; }
      #error[hidden] { display: none; }
    </style>
  </head>
  <body>
    <div id="viewer"></div>
    <div id="error" role="alert" hidden></div>
    <script src="${file("molstar.js")}"></script>
    <script>
      const fail = (text) => {
        const error = document.getElementById("error");
        error.textContent = text;
        error.hidden = false;
      };
      const draw = async () => {
        const viewer = await molstar.Viewer.create("viewer", {
          layoutIsExpanded: false,
          layoutShowControls: false,
          layoutShowLeftPanel: false,
          layoutShowSequence: false,
          layoutShowLog: false,
          layoutShowRemoteState: false,
          viewportShowAnimation: false,
          // Slow is better than nothing.
          allowMajorPerformanceCaveat: true,
        });
        ${load}
        // It logs what it can't read, and goes on with an empty scene.
        if (viewer.plugin.managers.structure.hierarchy.current.structures.length === 0) throw new Error("empty");
      };
      (window.molstar ? draw().catch(() => fail(${inScript(texts.damaged)})) : Promise.resolve(fail(${inScript(texts.noRenderer)})))
        .then(() => parent.postMessage(${inScript(STRUCTURE_READY)}, "*"));
    </script>
  </body>
</html>`;
}

/** As a value in a script that stands inside a page, where a text could otherwise end the script. */
export function inScript(value: unknown): string {
  return JSON.stringify(value).replace(
    /[<>&\u2028\u2029]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}

function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;");
}
