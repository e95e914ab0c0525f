/*
 * Lists the model services that one plug-in reports and lets the user switch them on or off or
 * fetch the list again. The rows come from the snapshot of usePluginModels; switching and
 * refreshing are mutations of the same hook, and their failures go through orSayWhy. While the
 * snapshot loads, placeholder rows show; after that comes either an empty state or the table. Only
 * a service that is available and has models can be switched.
 */
import { Boxes, RefreshCw } from "lucide-react";
import { useTranslation } from "react-i18next";
import { PluginIcon } from "#plugin-ui/plugin-icon.tsx";
import { usePluginModels } from "#plugin-ui/plugin-models.ts";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import type { PluginModelService } from "#service-api/plugins.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { SkeletonRows } from "#ui/skeleton.tsx";
import { StatusDot } from "#ui/status-dot.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { orSayWhy } from "../or-say-why.ts";

/** The model services of a plug-in's platform, each to be switched on or off for agents. */
export function PluginModelsTable({ pluginId }: { pluginId: string }) {
  const { t } = useTranslation("agent");
  const { name } = usePluginWords(pluginId);
  const { snapshot, refresh, setEnabled } = usePluginModels(pluginId);
  // Before the first data arrives, each of these is undefined and services is an empty list. An
  // error or a note on partial scopes stands above the list and doesn't replace it, so services
  // already known stay in view.
  const { fetchedAt, lastError, partialScopes, services = [] } = snapshot.data ?? {};
  // The header counts what agents can really use: with three services enabled, one of them without
  // models, it says two.
  const used = services.filter((service) => service.enabled && isHarnessUsable(service));

  // mutateAsync rejects on failure, which is what lets orSayWhy see the error; plain mutate would
  // return at once.
  const switchTo = (serviceId: string, enabled: boolean) =>
    orSayWhy(async () => {
      const { busyAgents } = await setEnabled.mutateAsync({ serviceId, enabled });
      // Only a delayed effect is announced. When no agent is busy, the moved switch is the whole
      // answer.
      if (busyAgents.length > 0) toast.success(t("model.enableDeferred"));
    });

  return (
    <section aria-label={name} className="flex flex-col gap-4">
      <header className="flex items-center gap-3">
        <PluginIcon id={pluginId} />
        <div className="min-w-0 flex-1">
          <h2 className="font-medium">{name}</h2>
          <p className="text-muted-foreground text-xs">
            {[
              t("pluginModels.hosted"),
              t("pluginModels.selectedCount", { count: used.length }),
              fetchedAt
                ? t("pluginModels.syncedAt", { time: shortTime(fetchedAt) })
                : t("pluginModels.neverSynced"),
            ].join(" · ")}
          </p>
        </div>
        <Button
          icon={RefreshCw}
          busy={refresh.isPending}
          onClick={() => void orSayWhy(() => refresh.mutateAsync())}
        >
          {t("pluginModels.refresh")}
        </Button>
      </header>
      {lastError && (
        <p role="status" className="text-destructive">
          {t(lastError.messageKey)}
        </p>
      )}
      {partialScopes && (
        <p role="status" className="text-warning">
          {t("pluginModels.partialScopes", partialScopes)}
        </p>
      )}
      {snapshot.isLoading ? (
        <SkeletonRows count={3} />
      ) : services.length === 0 ? (
        <EmptyState
          icon={Boxes}
          title={t("pluginModels.empty")}
          description={t("pluginModels.emptyDesc")}
          className="rounded-lg border py-10"
        />
      ) : (
        <table className="w-full table-fixed text-left">
          <thead className="border-b text-muted-foreground text-xs">
            <tr className={classNames(CELLS, "*:h-8 *:font-normal")}>
              <th>{t("pluginModels.columnServiceModel")}</th>
              <th className="w-32">{t("pluginModels.columnStatus")}</th>
              <th className="w-40 max-md:hidden">{t("pluginModels.columnProject")}</th>
              <th className="w-16 text-right">{t("pluginModels.columnActions")}</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {services.map((service) => (
              <ServiceRow
                key={service.id}
                service={service}
                isChanging={setEnabled.isPending}
                onSwitch={(enabled) => void switchTo(service.id, enabled)}
              />
            ))}
          </tbody>
        </table>
      )}
    </section>
  );
}

/** The outer ones stand at the table's edges. */
const CELLS = "*:px-2 [&>:first-child]:pl-0 [&>:last-child]:pr-0";

function ServiceRow({
  service,
  isChanging,
  onSwitch,
}: {
  service: PluginModelService;
  /**
   * One mutation serves the whole table, so a change in one row disables the switches of all rows
   * until it is done.
   */
  isChanging: boolean;
  /**
   * Receives the wanted state, not a toggle; the table adds the service id.
   */
  onSwitch(enabled: boolean): void;
}) {
  const { t } = useTranslation("agent");
  // reasonKey is a translation key, shown as a badge whatever the status is.
  const { name, models, projectName, reasonKey, enabled } = service;
  // Decides the grey text, the dot, the status words and whether the switch works. A service that
  // is enabled but not usable still shows its switch as on, though it can't be moved.
  const isUsable = isHarnessUsable(service);
  return (
    <tr className={classNames(CELLS, "*:py-2.5", !isUsable && "text-muted-foreground")}>
      <td>
        <span className="flex items-center gap-2">
          <TruncatedText className="font-medium">{name}</TruncatedText>
          {reasonKey && <Badge>{t(reasonKey)}</Badge>}
        </span>
        {models.length > 0 && (
          <TruncatedText className="block text-muted-foreground text-xs">{models.join(" · ")}</TruncatedText>
        )}
      </td>
      <td>
        <span className="flex items-center gap-2">
          <StatusDot tone={isUsable ? "success" : "muted"} />
          {t(isUsable ? "pluginModels.statusAvailable" : "pluginModels.statusNoLlm")}
        </span>
      </td>
      <td className="max-md:hidden">
        <TruncatedText className="block">{projectName}</TruncatedText>
      </td>
      <td>
        <div className="flex justify-end">
          <Switch
            aria-label={name}
            checked={enabled}
            disabled={!isUsable || isChanging}
            onCheckedChange={onSwitch}
          />
        </div>
      </td>
    </tr>
  );
}

/**
 * Being available is not enough: a service with an empty model list has nothing an agent could
 * run.
 */
function isHarnessUsable({ status, models }: PluginModelService): boolean {
  return status === "available" && models.length > 0;
}

/**
 * Follows the language set on the html element, not that of the browser, and leaves out the year.
 * It reads the element at each call, so a redraw after a language change gives the new format.
 */
function shortTime(time: number): string {
  // Without as const the values would widen to string and no longer fit the options of
  // toLocaleString.
  const parts = { month: "numeric", day: "numeric", hour: "2-digit", minute: "2-digit" } as const;
  return new Date(time).toLocaleString(document.documentElement.lang, parts);
}
