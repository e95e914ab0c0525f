import { createPdfiumEngine } from "@embedpdf/engines/pdfium-worker-engine";
import { FontCharset, type PdfEngine } from "@embedpdf/models";
import { useEffect, useState } from "react";
import { libraryFile } from "#rich-text/libraries/remote-library.ts";

/** Reads and draws PDF files in a worker, for as long as the component is there. */
export function usePdfEngine(assetPrefix?: string): PdfEngine | undefined {
  const [engine, setEngine] = useState<PdfEngine>();
  useEffect(() => {
    // The worker has no address of its own that these could be relative to.
    const address = (packageName: string, file: string) =>
      new URL(libraryFile(packageName, file, assetPrefix), document.baseURI).href;
    const created = createPdfiumEngine(address("@embedpdf/pdfium", "pdfium.wasm"), {
      // Unless it is told which, the engine looks for fonts on the internet; without any, Chinese text stays blank in
      // a file that has no font of its own.
      fontFallback: {
        fonts: { [FontCharset.GB2312]: address("@embedpdf/fonts-sc", "NotoSansHans-Regular.otf") },
      },
    });
    setEngine(created);
    return () => {
      const destroy = () => void created.destroy?.();
      created.closeAllDocuments().wait(destroy, destroy);
    };
  }, [assetPrefix]);
  return engine;
}
