/*
 * Lists the specialists as cards and lets the user upload, switch and delete them. The page owns
 * these actions: each one runs through orSayWhy, and a message of success follows only if that
 * answers truthy. Opening a card stores the specialist's name, by which the one for the dialog is
 * found in the current list; card and dialog share one toggle handler. Those brought by a plug-in
 * stand among the others, but can be neither switched nor deleted here.
 */
import { Plus, UserRound } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Specialist } from "#service-api/specialists.ts";
import { useSpecialists } from "#service-client/queries/specialists.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { ClickableCard, IconTile } from "#ui/card.tsx";
import { FileChooser } from "#ui/file-chooser.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { EmptyList } from "../empty-list.tsx";
import { orSayWhy } from "../settings/or-say-why.ts";
import { CapabilityPage } from "./capability-page.tsx";
import { SpecialistDialog } from "./specialist-dialog.tsx";
import { useSpecialistSource } from "./specialist-source.ts";

/** Helpers that agents can hand a part of their work to: the user's own, and those of plug-ins. */
export function SpecialistsPage() {
  const { t } = useTranslation("agent");
  const { specialists, query, setEnabled, upload, remove } = useSpecialists();
  // A name and not the specialist itself, so the dialog shows the entry as it stands in the latest
  // list, for example after a toggle.
  const [openedName, setOpenedName] = useState<string>();
  // The upload button opens the file chooser by a click on this input, so the chooser has to stay
  // mounted and pass the ref on.
  const fileChooser = useRef<HTMLInputElement>(null);
  const opened = specialists.find(({ name }) => name === openedName) ?? null;

  // Takes the first file only. An empty choice leaves it undefined, and then nothing is uploaded
  // and nothing is said.
  async function add([file]: File[]) {
    if (file && (await orSayWhy(() => upload(file)))) toast.success(t("specialistPage.uploadSuccess"));
  }

  // Here enabled is the value from before the change: for true, setEnabled is given false and the
  // message says that the specialist was disabled.
  async function toggle({ name, enabled }: Specialist) {
    if (await orSayWhy(() => setEnabled(name, !enabled)))
      toast.success(t(enabled ? "specialistPage.disabled" : "specialistPage.enabled"));
  }

  // Leaves openedName alone: when the list no longer has the name, opened becomes null and the
  // dialog closes. As long as the specialist is still listed, the dialog stays open.
  async function discard({ name }: Specialist) {
    if (await orSayWhy(() => remove(name))) toast.success(t("specialistPage.deleted"));
  }

  return (
    <CapabilityPage
      path="/specialists"
      actions={
        <>
          <FileChooser inputRef={fileChooser} accept=".md" onFiles={add} />
          <Button variant="primary" icon={Plus} onClick={() => fileChooser.current?.click()}>
            {t("specialistPage.upload")}
          </Button>
        </>
      }
    >
      {query.isLoading && <Spinner size={20} label={t("common.loading")} className="mx-auto my-10" />}
      {specialists.length === 0 && (
        <EmptyList query={query} icon={UserRound} title={t("specialistPage.empty")} />
      )}
      <ul className="grid grid-cols-1 gap-3 md:grid-cols-2">
        {specialists.map((specialist) => (
          <SpecialistCard
            key={`${specialist.pluginId ?? ""}/${specialist.name}`}
            specialist={specialist}
            onOpen={() => setOpenedName(specialist.name)}
            onToggle={() => toggle(specialist)}
          />
        ))}
      </ul>
      <SpecialistDialog
        specialist={opened}
        onClose={() => setOpenedName(undefined)}
        onToggle={toggle}
        onDelete={discard}
      />
    </CapabilityPage>
  );
}

function SpecialistCard({
  specialist,
  onOpen,
  onToggle,
}: {
  specialist: Specialist;
  onOpen: () => void;
  /**
   * The new value from the switch is not used; the page derives it from the specialist that the
   * card was drawn with.
   */
  onToggle: () => void;
}) {
  const { t } = useTranslation("agent");
  // Description, model and tools can each be missing: a substitute text stands in for the first,
  // and the badge is left out without a model. The last line joins what there is, so source "A"
  // with tools "Read" gives "A · Read", and without tools just "A", with no separator. Any
  // pluginId but undefined disables the switch and gives the reason.
  const { name, description, model, tools, enabled, pluginId } = specialist;
  const source = useSpecialistSource(specialist);
  return (
    <li className="flex min-w-0">
      <ClickableCard label={name} onClick={onOpen} className="flex min-w-0 flex-1 gap-3">
        <IconTile icon={UserRound} />
        <div className="flex min-w-0 flex-1 flex-col gap-1">
          <div className="flex items-center gap-2">
            <TruncatedText className="font-medium">{name}</TruncatedText>
            {model && <Badge>{model}</Badge>}
            <Switch
              className="ml-auto"
              aria-label={`${t(enabled ? "specialistPage.disable" : "specialistPage.enable")}: ${name}`}
              checked={enabled}
              disabledReason={pluginId !== undefined && t("specialistPage.pluginOwned")}
              onCheckedChange={onToggle}
            />
          </div>
          <p className="line-clamp-3 text-pretty text-muted-foreground text-xs leading-[18px]">
            {description ?? t("specialistPage.noDescription")}
          </p>
          <TruncatedText className="mt-auto text-muted-foreground text-xs">
            {[source, tools].filter(Boolean).join(" · ")}
          </TruncatedText>
        </div>
      </ClickableCard>
    </li>
  );
}
