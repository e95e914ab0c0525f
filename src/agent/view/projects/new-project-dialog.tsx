/*
 * Shows a dialog with a form for a project's name and folder path, and passes both, trimmed, to
 * `onCreate`. What is typed lives in the inner form, while the caller decides whether the dialog
 * is open. An answer of true closes it through `onOpenChange`; false leaves it open for another
 * try.
 */
import { useId, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Workspace } from "#service-api/conversations.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { TextInput } from "#ui/text-input.tsx";

type Folder = Pick<Workspace, "name" | "path">;

/** Makes a project of a folder whose place the user types. */
export function NewProjectDialog({
  open,
  onOpenChange,
  initialName = "",
  onCreate,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  /**
   * Fills the name field at first; the path starts empty.
   */
  initialName?: string;
  /** Answers whether it has worked; after a failure the dialog stays with what was typed. */
  onCreate(folder: Folder): Promise<boolean>;
}) {
  const { t } = useTranslation("agent");
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={t("project.newProject")}>
      <FolderForm initialName={initialName} onCreate={onCreate} onClose={() => onOpenChange(false)} />
    </Dialog>
  );
}

/**
 * Apart from the dialog, so that the typed text is state of the content and not of the frame
 * around it.
 */
function FolderForm({
  initialName,
  onCreate,
  onClose,
}: {
  initialName: string;
  onCreate(folder: Folder): Promise<boolean>;
  onClose(): void;
}) {
  const { t } = useTranslation("agent");
  // `initialName` is read only when the form mounts; a later change of the prop doesn't overwrite
  // what was typed.
  const [folder, setFolder] = useState<Folder>({ name: initialName, path: "" });
  const [busy, setBusy] = useState(false);
  // The submit button stands in the footer, outside the form element, and is tied to it by this
  // id.
  const form = useId();
  // Trimmed for the check and for `onCreate`, while the fields keep the raw text so that spaces
  // can be typed. A name of blanks only counts as empty and disables the button.
  const name = folder.name.trim();
  const path = folder.path.trim();

  async function create() {
    setBusy(true);
    // Waits for the answer before closing, so that a refused folder can be corrected in place.
    if (await onCreate({ name, path })) onClose();
    setBusy(false);
  }

  return (
    <>
      <DialogBody>
        <form
          id={form}
          className="contents"
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the page anew.
            event.preventDefault();
            void create();
          }}
        >
          <Field label={t("workspace.name")}>
            <TextInput
              value={folder.name}
              placeholder={t("project.namePlaceholder")}
              onValueChange={(value) => setFolder({ ...folder, name: value })}
            />
          </Field>
          <Field label={t("workspace.path")}>
            <TextInput
              value={folder.path}
              placeholder="/path/to/workspace"
              onValueChange={(value) => setFolder({ ...folder, path: value })}
            />
          </Field>
        </form>
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t("common.cancel")}</Button>
        <Button variant="primary" type="submit" form={form} busy={busy} disabled={!name || !path}>
          {t("common.create")}
        </Button>
      </DialogFooter>
    </>
  );
}
