/*
 * Shows a notice when the agent does without some settings files of the folder, and offers a
 * button that allows exactly the files listed. It draws nothing as long as the query has no files
 * to report.
 */
import { ShieldAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useAgents } from "#service-client/queries/agents.ts";
import { useAllowSettings, useWithheldSettings } from "#service-client/queries/folder-settings.ts";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { toast } from "#ui/toast.tsx";

/** Tells which of the project's settings the agent does without, and lets the user allow them. */
export function FolderSettingsNotice({
  agentId,
  folder,
  className,
}: {
  agentId?: string;
  folder?: string;
  className?: string;
}) {
  const { t } = useTranslation("web");
  const { data: files = [] } = useWithheldSettings(agentId, folder);
  const { data: agents } = useAgents();
  const { mutate: allow, isPending } = useAllowSettings();
  if (files.length === 0) return null;
  // The id stands in until the list of agents has loaded, or if the agent isn't in it.
  const agent = agents?.find(({ id }) => id === agentId)?.name ?? agentId;
  // With the folder "/work/app", "/work/app/a/b.json" is shown as "a/b.json". The added slash
  // keeps a path such as "/work/app2/b.json" whole, as it does not lie in the folder.
  const names = files.map(({ path }) =>
    path.startsWith(`${folder}/`) ? path.slice(`${folder}/`.length) : path,
  );
  return (
    <section role="status" className={classNames("flex items-start gap-2.5 px-4", className)}>
      <Icon of={ShieldAlert} className="mt-0.5 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <h2>{t("folderSettings.title", { agent })}</h2>
        <p className="line-clamp-3 text-muted-foreground text-xs [overflow-wrap:anywhere]">
          {t("folderSettings.hint", { files: names.join(", ") })}
        </p>
      </div>
      <Button
        size="sm"
        busy={isPending}
        onClick={() => allow(files, { onError: () => toast.error(t("folderSettings.failed")) })}
      >
        {t("folderSettings.allow")}
      </Button>
    </section>
  );
}
