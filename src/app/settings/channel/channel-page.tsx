/*
 * Shows and edits the settings of the chat bot, and starts or stops it. Edits from both forms
 * arrive at `change` as patches, are laid over the full settings, and go to the service through
 * the `save` of `useEditedSettings`. That hook keeps the edited copy on screen until the service
 * has accepted it and sends saves one at a time. Starting goes through the same `save` first, so
 * it waits for saves still under way. The badge and the page's description both report the first
 * adapter that has an error.
 */
import { ShieldAlert, ShieldCheck, TriangleAlert } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { ChannelSettings, ChannelState } from "#service-api/channel.ts";
import { failureText } from "#service-client/client/failure-text.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useChannel } from "#service-client/queries/channel.ts";
import { useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Icon } from "#ui/icon.tsx";
import { Select } from "#ui/select.tsx";
import { SettingRow, SettingSection } from "#ui/setting-row.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { Tooltip } from "#ui/tooltip.tsx";
import { LoadFailure } from "../../empty-list.tsx";
import { SettingsPage } from "../settings-page.tsx";
import { AdapterSettings } from "./adapter-settings.tsx";
import { CHANNEL_ADAPTERS } from "./adapters.ts";

/** Stands for no project and for no channel: a select has no empty value. */
const NO_WORKSPACE_VALUE = "__none__";

/**
 * `value` is what the settings store; `mode` only picks the label, which is shared with the
 * permission modes of the chat.
 */
const CHANNEL_POLICIES = [
  { value: "ask", mode: "default", icon: ShieldCheck },
  { value: "auto-approve", mode: "bypassPermissions", icon: ShieldAlert },
] as const;

/** The bot through which people reach the agents from a chat. */
export function ChannelPage() {
  const { t } = useTranslation("agent");
  const { state, query, updateSettings, start, stop, isStarting, isStopping } = useChannel();
  // The edited copy wins for as long as there is one; the default after `=` falls back to the
  // service's settings when it is undefined.
  const { settings = state?.settings, save } = useEditedSettings(updateSettings);
  // Before the settings are there, only the title shows, together with the failure if the first
  // load went wrong.
  if (!state || !settings) {
    return (
      <SettingsPage title={t("channel.title")}>
        {query.isLoadingError && <LoadFailure query={query} />}
      </SettingsPage>
    );
  }

  const { running } = state.status;
  const problem = state.status.adapters.find(({ error }) => error);

  // The merge is shallow: a patch with `adapters` replaces the whole object. That is why the
  // callers spread the present `feishu` settings into theirs.
  async function change(next: Partial<ChannelSettings>) {
    try {
      // The cast is needed because the check for undefined above doesn't narrow the type inside a
      // hoisted function.
      const { restartRequired } = await save({ ...(settings as ChannelSettings), ...next });
      if (restartRequired) toast.info(t("channel.restartRequired"));
    } catch (error) {
      toast.error(`${t("channel.saveFailed")}: ${getErrorMessage(error)}`);
    }
  }

  async function startOrStop() {
    try {
      // Without `await` a failed stop would leave the `try` block before it rejects, and no toast
      // would appear.
      if (running) return await stop();
      // Saves first, so that edits which could not be saved earlier are sent again before the
      // start. If this save fails, `start` is skipped. Its `restartRequired` is ignored, as the
      // start follows at once.
      await save(settings as ChannelSettings);
      await start();
    } catch (error) {
      toast.error(`${t("channel.startFailed")}: ${getErrorMessage(error)}`);
    }
  }

  return (
    <SettingsPage
      title={t("channel.title")}
      titleAfter={<ConnectionBadge {...state.status} isStarting={isStarting} />}
      description={problem && !isStarting ? failureText({ error: "", ...problem }) : undefined}
      actions={
        <Button
          variant={running ? "secondary" : "primary"}
          busy={isStarting || isStopping}
          disabled={isStarting || isStopping}
          onClick={startOrStop}
        >
          {t(running ? "channel.stop" : "channel.start")}
        </Button>
      }
    >
      <GeneralSettings settings={settings} onChange={change} />
      <AdapterSettings
        settings={settings.adapters.feishu}
        onChange={(feishu) => change({ adapters: { feishu: { ...settings.adapters.feishu, ...feishu } } })}
      />
    </SettingsPage>
  );
}

/**
 * What the user has changed shows at once, and stays when it can't be saved. One change is saved after the other: each
 * holds all settings.
 */
function useEditedSettings(
  updateSettings: (settings: ChannelSettings) => Promise<{ restartRequired: boolean }>,
) {
  // Undefined means that no edit waits to be saved and none has failed.
  const [settings, setSettings] = useState<ChannelSettings>();
  // The end of the queue of saves. It is a ref because all renders must share it and a change to
  // it needs no new render.
  const saving = useRef<Promise<unknown>>(Promise.resolve());

  async function save(next: ChannelSettings) {
    // Set before any waiting, so that the controls show the change at once.
    setSettings(next);
    // Turn on two switches quickly and the second save begins only when the first has settled. As
    // each sends all settings, the later one must arrive last, or it would be overwritten by the
    // older state.
    const saved = saving.current.then(() => updateSettings(next));
    // The queue itself must never reject, or `then` would skip every later save. The caller still
    // learns of the failure through `saved`.
    saving.current = saved.catch(() => {});
    const answer = await saved;
    // Drops the edited copy only if it is still the one just saved. If save A is answered while B
    // waits, the latest is B and stays on screen. A failed save throws in the line above, so its
    // edit stays too.
    setSettings((latest) => (latest === next ? undefined : latest));
    return answer;
  }
  return { settings, save };
}

/**
 * The order of the checks decides: a start under way hides an earlier error, and an error outranks
 * `running`. A bot that runs with one failing adapter is thus shown as failed.
 */
function ConnectionBadge({
  running,
  adapters,
  isStarting,
}: ChannelState["status"] & { isStarting: boolean }) {
  const { t } = useTranslation("agent");
  const problem = adapters.find(({ error }) => error);
  if (isStarting) return <Badge tone="info">{t("channel.connConnecting")}</Badge>;
  if (problem) {
    // The empty `error` has to stand before the spread, so that the adapter's own text replaces
    // it.
    return (
      <Tooltip content={failureText({ error: "", ...problem })}>
        <Badge tone="destructive">{t("channel.connFailed")}</Badge>
      </Tooltip>
    );
  }
  if (running) return <Badge tone="success">{t("channel.connConnected")}</Badge>;
  return <Badge>{t("channel.connDisconnected")}</Badge>;
}

/**
 * Selects need a value for "nothing", so `NO_WORKSPACE_VALUE` is translated both ways: an empty
 * `defaultWorkspaceId` is shown as that entry, and choosing the entry stores "" again. For the
 * channel, the entry stands for `enabled: false`, and any other choice enables `feishu`.
 */
function GeneralSettings({
  settings,
  onChange,
}: {
  settings: ChannelSettings;
  onChange: (change: Partial<ChannelSettings>) => void;
}) {
  const { t } = useTranslation("agent");
  // Until the projects have loaded, the list is empty and only the entry for no project is
  // offered.
  const { data: projects = [] } = useWorkspaceList();
  const { feishu } = settings.adapters;
  // Replaces the usual description of the policy with a warning.
  const isOpenToAll = settings.permissionPolicy === "auto-approve";
  return (
    <SettingSection title={t("channel.generalTitle")}>
      <SettingRow title={t("channel.enabledChannel")} description={t("channel.enabledChannelDesc")}>
        <Select
          className="w-44"
          options={[
            { value: NO_WORKSPACE_VALUE, label: t("channel.noEnabledChannel") },
            ...CHANNEL_ADAPTERS.map((adapter) => ({ ...adapter, label: t(adapter.label) })),
          ]}
          value={feishu.enabled ? "feishu" : NO_WORKSPACE_VALUE}
          onValueChange={(chosen) =>
            onChange({ adapters: { feishu: { ...feishu, enabled: chosen !== NO_WORKSPACE_VALUE } } })
          }
        />
      </SettingRow>
      <SettingRow title={t("channel.autoStart")} description={t("channel.autoStartDesc")}>
        <Switch checked={settings.autoStart} onCheckedChange={(autoStart) => onChange({ autoStart })} />
      </SettingRow>
      <SettingRow title={t("channel.defaultWorkspace")} description={t("channel.defaultWorkspaceDesc")}>
        <Select
          className="w-44"
          options={[
            { value: NO_WORKSPACE_VALUE, label: t("channel.noProject") },
            ...projects.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={settings.defaultWorkspaceId || NO_WORKSPACE_VALUE}
          onValueChange={(id) => onChange({ defaultWorkspaceId: id === NO_WORKSPACE_VALUE ? "" : id })}
        />
      </SettingRow>
      <SettingRow
        title={t("channel.permissionPolicy")}
        description={
          isOpenToAll ? (
            <span className="flex gap-1.5">
              <Icon of={TriangleAlert} size={14} className="mt-0.5 text-warning" />
              {t("channel.autoApproveWarning")}
            </span>
          ) : (
            t("chat.permissionModes.default.desc")
          )
        }
      >
        <Select
          className="w-44"
          options={CHANNEL_POLICIES.map(({ value, mode, icon }) => ({
            value,
            icon,
            label: t(`chat.permissionModes.${mode}.label`),
          }))}
          value={settings.permissionPolicy}
          onValueChange={(permissionPolicy) => onChange({ permissionPolicy })}
        />
      </SettingRow>
    </SettingSection>
  );
}
