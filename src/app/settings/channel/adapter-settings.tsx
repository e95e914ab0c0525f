/*
 * Renders the form for the chat bot: its credentials, its domain and a folded part with further
 * switches and the list of allowed users. No settings are held in state here: values come in
 * through `settings`, and an edit leaves through `onChange` as a patch that holds just the changed
 * field. `MoreSettings` gets the same two props and answers in the same way. The caller has to lay
 * the patch over the full settings and pass the result back in.
 */
import { useTranslation } from "react-i18next";
import type { FeishuSettings } from "#service-api/channel.ts";
import { Card } from "#ui/card.tsx";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { DraftInput } from "#ui/draft-input.tsx";
import { Select } from "#ui/select.tsx";
import { SettingRow } from "#ui/setting-row.tsx";
import { Switch } from "#ui/switch.tsx";
import { TabList, TabPanel, Tabs } from "#ui/tabs.tsx";
import { CHANNEL_ADAPTERS } from "./adapters.ts";

/**
 * A name here is used three times: as the key in the settings, as the translation key
 * `channel.<name>` for the title, and as `channel.<name>Desc` for the description. A further entry
 * thus needs a boolean setting and both texts. The rows appear in this order.
 */
const CHANNEL_SWITCHES = ["dmEnabled", "groupEnabled", "requireMention", "streamEnabled"] as const;

/** With which bot, and who may talk to it. */
export function AdapterSettings({
  settings,
  onChange,
}: {
  settings: FeishuSettings;
  /**
   * Gets only what changed, such as `{ appId }`. Whoever passes it must merge, or the other
   * settings are lost.
   */
  onChange: (change: Partial<FeishuSettings>) => void;
}) {
  const { t } = useTranslation("agent");
  return (
    <Card className="px-4 pt-1">
      <Tabs defaultValue="feishu">
        <TabList
          aria-label={t("channel.channels")}
          className="-mx-4 px-4"
          tabs={CHANNEL_ADAPTERS.map((adapter) => ({ ...adapter, label: t(adapter.label) }))}
        />
        <TabPanel value="feishu" className="-mx-4 divide-y">
          <section className="px-4 py-3">
            <h3 className="font-medium">{t("channel.feishuGuideTitle")}</h3>
            <p className="mt-1 whitespace-pre-line text-muted-foreground text-xs leading-5">
              {t("channel.feishuGuide")}
            </p>
          </section>
          <SettingRow title={t("channel.appId")} description={t("channel.appIdDesc")}>
            <DraftInput
              className="w-1/2 max-w-72"
              value={settings.appId}
              onSave={(appId) => onChange({ appId })}
            />
          </SettingRow>
          <SettingRow title={t("channel.appSecret")} description={t("channel.appSecretDesc")}>
            <DraftInput
              className="w-1/2 max-w-72"
              type="password"
              autoComplete="off"
              value={settings.appSecret}
              onSave={(appSecret) => onChange({ appSecret })}
            />
          </SettingRow>
          <SettingRow title={t("channel.domain")} description={t("channel.domainDesc")}>
            <Select
              className="w-1/2 max-w-72"
              options={[
                { value: "feishu", label: t("channel.domainFeishu") },
                { value: "lark", label: t("channel.domainLark") },
              ]}
              value={settings.domain}
              onValueChange={(domain) => onChange({ domain })}
            />
          </SettingRow>
          <MoreSettings settings={settings} onChange={onChange} />
        </TabPanel>
      </Tabs>
    </Card>
  );
}

/**
 * The props type is taken from `AdapterSettings`, so a change to its props applies here too.
 */
function MoreSettings({ settings, onChange }: Parameters<typeof AdapterSettings>[0]) {
  const { t } = useTranslation("agent");
  return (
    <Disclosure>
      <div className="flex min-h-14 items-center gap-6 px-4 py-2.5">
        <div className="min-w-0 flex-1">
          <div className="font-medium">{t("channel.moreSettings")}</div>
          <div className="text-muted-foreground text-xs leading-[18px]">{t("channel.moreSettingsDesc")}</div>
        </div>
        <DisclosureTrigger chevron className="rounded-sm px-2 py-1 font-medium hover:bg-tint/5">
          {t("channel.moreSettings")}
        </DisclosureTrigger>
      </div>
      <DisclosurePanel className="divide-y border-t">
        {CHANNEL_SWITCHES.map((name) => (
          <SettingRow key={name} title={t(`channel.${name}`)} description={t(`channel.${name}Desc`)}>
            <Switch checked={settings[name]} onCheckedChange={(on) => onChange({ [name]: on })} />
          </SettingRow>
        ))}
        <SettingRow title={t("channel.allowedUsers")} description={t("channel.allowedUsersDesc")}>
          <DraftInput
            className="w-1/2 max-w-72"
            value={settings.allowedUsers.join(", ")}
            onSave={(text) => onChange({ allowedUsers: splitAllowedUsers(text) })}
          />
        </SettingRow>
      </DisclosurePanel>
    </Disclosure>
  );
}

/**
 * Reverses the `join(", ")` that fills the input. "ann, ,bob," splits into four parts, is trimmed,
 * and becomes ["ann", "bob"], since `filter(Boolean)` drops the empty ones. Without that filter an
 * emptied input would give [""] instead of []. Duplicates are kept, and an entry can't contain a
 * comma.
 */
function splitAllowedUsers(text: string): string[] {
  return text
    .split(",")
    .map((user) => user.trim())
    .filter(Boolean);
}
