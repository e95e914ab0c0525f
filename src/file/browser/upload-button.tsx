/*
 * Opens a file chooser from an icon button and passes what was chosen to `upload`, showing the
 * button as busy meanwhile.
 */
import { Upload } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { FileChooser } from "#ui/file-chooser.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { useFileSystem } from "../file-system.ts";
import { useFileChanges } from "../queries.ts";

/** Absent where the files take none from elsewhere. */
export function UploadButton() {
  const { t } = useTranslation("file");
  const files = useFileSystem();
  const { upload } = useFileChanges();
  const chooser = useRef<HTMLInputElement>(null);
  const [isBusy, setBusy] = useState(false);
  // Has to come after the hooks above: React needs the same ones called in the same order on each
  // render.
  if (!files.upload) return null;
  return (
    <>
      <IconButton icon={Upload} label={t("upload")} busy={isBusy} onClick={() => chooser.current?.click()} />
      <FileChooser
        inputRef={chooser}
        multiple
        onFiles={async (chosen) => {
          setBusy(true);
          await upload(chosen);
          setBusy(false);
        }}
      />
    </>
  );
}
