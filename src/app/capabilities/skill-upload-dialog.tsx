/*
 * Lets the user choose one skill file and hands it to the caller. The inner form holds the chosen
 * file and the dialog holds the sending flag: confirming passes the file up, sets the flag, waits
 * for the caller's promise and clears the flag again. In the meantime the dialog is locked, and
 * the drop area and cancel button are disabled. Success does not close the dialog here; the caller
 * does that by setting open to false.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { FileDropArea } from "#ui/file-chooser.tsx";

const SKILL_UPLOAD_ACCEPT = ".zip,.skill";

export function SkillUploadDialog({
  open,
  onOpenChange,
  onConfirm,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Settles when the service has answered; the file stays for as long as the screen leaves the dialog open. */
  onConfirm: (file: File) => Promise<void>;
}) {
  const { t } = useTranslation("agent");
  const [isSending, setIsSending] = useState(false);

  // Relies on onConfirm resolving after a failed upload too, since the flag that locks the dialog
  // is cleared only after the await.
  async function confirm(file: File) {
    setIsSending(true);
    await onConfirm(file);
    setIsSending(false);
  }

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      locked={isSending}
      title={t("skill.upload")}
      description={t("skill.uploadDesc")}
    >
      <UploadForm isSending={isSending} onConfirm={confirm} onCancel={() => onOpenChange(false)} />
    </Dialog>
  );
}

/** Forgets its file with the dialog. */
function UploadForm({
  isSending,
  onConfirm,
  onCancel,
}: {
  isSending: boolean;
  onConfirm: (file: File) => void;
  onCancel: () => void;
}) {
  const { t } = useTranslation("agent");
  // Undefined until a file has been chosen, which keeps the confirm button disabled. Of several
  // files only the first is kept, and a later choice replaces it.
  const [file, setFile] = useState<File>();
  return (
    <>
      <DialogBody>
        <FileDropArea
          accept={SKILL_UPLOAD_ACCEPT}
          onFiles={([first]) => setFile(first)}
          disabled={isSending}
          title={file?.name ?? t("skill.uploadDropTitle")}
          description={t("skill.uploadSupport")}
        />
        <ul className="list-disc pl-5 text-muted-foreground text-xs">
          <li>{t("skill.uploadHintFile")}</li>
          <li>{t("skill.uploadHintHead")}</li>
        </ul>
      </DialogBody>
      <DialogFooter>
        <Button disabled={isSending} onClick={onCancel}>
          {t("common.cancel")}
        </Button>
        <Button variant="primary" disabled={!file} busy={isSending} onClick={() => file && onConfirm(file)}>
          {t("skill.confirm")}
        </Button>
      </DialogFooter>
    </>
  );
}
