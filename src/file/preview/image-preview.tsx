import { useState } from "react";
import { pathName } from "#rich-text/path-name.ts";
import { useFileSystem } from "../file-system.ts";
import { PreviewFrame, PreviewLoadError } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";

export function ImagePreview({ path }: PreviewProps) {
  const files = useFileSystem();
  const [isDamaged, setDamaged] = useState(false);
  return (
    <PreviewFrame path={path}>
      {isDamaged ? (
        <PreviewLoadError />
      ) : (
        <div className="flex flex-1 overflow-auto p-4">
          <img
            src={files.rawUrl(path)}
            alt={pathName(path)}
            onError={() => setDamaged(true)}
            className="m-auto max-w-full"
          />
        </div>
      )}
    </PreviewFrame>
  );
}
