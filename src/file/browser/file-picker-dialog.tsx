/*
 * Puts the file browser into a dialog. A file that is opened goes to `onPick`, after which the
 * dialog asks to be closed; a click on a folder stays within the browser and picks nothing.
 */
import { useTranslation } from "react-i18next";
import { Dialog, DialogBody } from "#ui/dialog.tsx";
import { FileBrowser } from "./file-browser.tsx";

/** Lets the user choose one of the files in scope. */
export function FilePickerDialog({
  open,
  onOpenChange,
  onPick,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  onPick(path: string): void;
}) {
  const { t } = useTranslation("file");
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={t("pickFileTitle")} size="md">
      <DialogBody className="h-[min(32rem,70vh)]">
        <FileBrowser
          onSelectFile={(path) => {
            onPick(path);
            onOpenChange(false);
          }}
        />
      </DialogBody>
    </Dialog>
  );
}
