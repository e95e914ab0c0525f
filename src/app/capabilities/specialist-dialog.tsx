/*
 * Shows one specialist in a dialog: its description, its tools and the text that defines it. The
 * outer component holds on to a specialist during closing and draws the inner one only when it has
 * one, so the inner hooks can count on a specialist being there. The definition is queried by name
 * in a component of its own. Switching and deleting are left to the caller, and their buttons
 * appear only for specialists that no plug-in has brought.
 */
import { UserRound } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { Specialist } from "#service-api/specialists.ts";
import { useSpecialistContent } from "#service-client/queries/specialists.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { useSpecialistSource } from "./specialist-source.ts";

interface SpecialistActions {
  /**
   * Receives the specialist as it is before the change, so the handler has to turn enabled round
   * itself.
   */
  onToggle: (specialist: Specialist) => void;
  /**
   * The dialog does not close by itself after this. It closes when the caller passes null, as the
   * specialists page does once the name is gone from its list.
   */
  onDelete: (specialist: Specialist) => void;
}

export function SpecialistDialog({
  specialist,
  onClose,
  ...actions
}: SpecialistActions & {
  /** Closed while there is none. */
  specialist: Specialist | null;
  onClose: () => void;
}) {
  // While the dialog closes, specialist is already null and sets open to false, but the content
  // still needs something to show.
  const shown = useWhileClosing(specialist);
  return shown && <DialogOf specialist={shown} open={specialist !== null} onClose={onClose} {...actions} />;
}

function DialogOf({
  specialist,
  open,
  onClose,
  onToggle,
  onDelete,
}: SpecialistActions & { specialist: Specialist; open: boolean; onClose: () => void }) {
  const { t } = useTranslation("agent");
  const { name, description, model, tools, enabled, pluginId } = specialist;
  const source = useSpecialistSource(specialist);
  return (
    <Dialog
      open={open}
      onOpenChange={(next) => !next && onClose()}
      title={name}
      titleAfter={model && <Badge>{model}</Badge>}
      description={source}
      icon={UserRound}
      size="lg"
    >
      <DialogBody>
        <p className="whitespace-pre-line wrap-anywhere">
          {description ?? t("specialistPage.noDescription")}
        </p>
        {tools && (
          <p className="text-muted-foreground wrap-anywhere">
            {t("specialistPage.toolsLabel")}: {tools}
          </p>
        )}
        <section className="flex flex-col gap-1.5">
          <h3 className="font-medium">{t("specialistPage.definition")}</h3>
          <Definition name={name} />
        </section>
      </DialogBody>
      {!pluginId && (
        <DialogFooter>
          <Button variant="destructive" className="mr-auto" onClick={() => onDelete(specialist)}>
            {t("specialistPage.delete")}
          </Button>
          <Button variant={enabled ? "secondary" : "primary"} onClick={() => onToggle(specialist)}>
            {t(enabled ? "specialistPage.disable" : "specialistPage.enable")}
          </Button>
        </DialogFooter>
      )}
    </Dialog>
  );
}

/**
 * Having its own component lets the rest of the dialog show at once, while only this part waits
 * for the text.
 */
function Definition({ name }: { name: string }) {
  const { t } = useTranslation("agent");
  const { data, isError } = useSpecialistContent(name);
  // Shown only as long as there is no content. An empty definition counts as content, since ??
  // gives way to null and undefined alone, and text that is already there is preferred even when
  // isError is set.
  const substitute = t(isError ? "specialistPage.contentUnavailable" : "specialistPage.loading");
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: The keyboard scrolls it.
      tabIndex={0}
      className="max-h-80 overflow-y-auto whitespace-pre-wrap rounded-lg bg-code p-3 font-mono text-xs leading-5 wrap-anywhere"
    >
      {data?.content ?? substitute}
    </pre>
  );
}
