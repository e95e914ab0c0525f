/** What the bodies of set-up dialogs are made of. */
import { CircleCheck, Download, GraduationCap, RefreshCw, Terminal } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { PluginCapability } from "#service-api/plugins.ts";
import { Button, buttonLook } from "#ui/button.tsx";
import { IconTile } from "#ui/card.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { Switch } from "#ui/switch.tsx";

/** Shown as they are in every language. */
const CAPABILITY_NAMES: Record<PluginCapability, string> = {
  cli: "CLI",
  skill: "Skill",
  specialist: "Specialist",
  mcp: "MCP",
  model: "Model",
};

/**
 * One row of a component list. The texts are ready to show, already translated, and `key`
 * identifies the row for React.
 */
export interface WizardComponent {
  key: string;
  icon: IconSource;
  name: string;
  /** Its technical name. */
  slug?: string;
  description: string;
}

/** The program and the skill of a plug-in that drives an outside program, as its own texts name them. */
export function useConnectorComponents(pluginNs: string): Record<"cli" | "skill", WizardComponent> {
  // Looks in the plug-in's own namespace, which therefore has to hold six texts: `cliName`,
  // `cliSlug`, `cliDesc` and the same three for `skill`.
  const { t } = useTranslation(pluginNs);
  const component = (key: "cli" | "skill", icon: IconSource) => ({
    key,
    icon,
    name: t(`${key}Name`),
    slug: t(`${key}Slug`),
    description: t(`${key}Desc`),
  });
  return { cli: component("cli", Terminal), skill: component("skill", GraduationCap) };
}

/**
 * Lays out rows of components for both the install step and the connected view. What differs
 * between the two, buttons or a mark, comes in as `status`, so the list needs to know nothing
 * about the set-up.
 */
export function WizardComponentList({
  title,
  hint,
  items,
}: {
  title: string;
  hint?: string;
  /**
   * Any node will do for `status`; it stands at the right end of the row and wraps below the text
   * when there is too little room.
   */
  items: (WizardComponent & { status: ReactNode })[];
}) {
  return (
    <section>
      <h3 className="font-medium">{title}</h3>
      {hint && <p className="mt-0.5 text-pretty text-muted-foreground text-xs">{hint}</p>}
      <ul className="mt-3 divide-y border-y">
        {items.map(({ key, icon, name, slug, description, status }) => (
          <li key={key} className="flex flex-wrap items-center gap-x-3 gap-y-2 py-3">
            <IconTile icon={icon} />
            <div className="min-w-48 flex-1">
              <p className="flex items-baseline gap-2">
                <span className="truncate font-medium">{name}</span>
                {slug && <code className="truncate text-muted-foreground text-xs">{slug}</code>}
              </p>
              <p className="text-pretty text-muted-foreground text-xs">{description}</p>
            </div>
            <div className="ml-auto flex shrink-0 items-center gap-2">{status}</div>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Says that something is there without naming a version; the install step uses it for both rows,
 * the connected view where no version is known.
 */
export function InstalledMark() {
  const { t } = useTranslation("harness-presentation");
  return (
    <span className="flex items-center gap-1.5 text-success text-xs">
      <Icon of={CircleCheck} size={14} />
      {t("plugin.wizard.install.installed")}
    </span>
  );
}

/** What is wrong, in the dialog itself. */
export function WizardError({ children }: { children: ReactNode }) {
  // Callers place this without a check of their own: for `undefined` or an empty string nothing is
  // drawn, not even an empty alert.
  if (!children) return null;
  return (
    <p role="alert" className="mt-3 whitespace-pre-line text-destructive">
      {children}
    </p>
  );
}

/** The step in which the user gets the program and the service installs its skill. */
export function WizardInstallStep({
  pluginNs,
  installUrl,
  description,
  installed,
  cliMissing,
  bundleInstalled,
  loadingStatus,
  statusError,
  versionTooOld,
  currentVersion = "?",
  minVersion = "",
  redetecting,
  onRedetect,
  onRetryStatus,
  error,
}: {
  /**
   * Serves twice: for the names of program and skill, and for the plug-in's own messages about a
   * failed status or an old version.
   */
  pluginNs: string;
  /** Where the user finds the program. */
  installUrl: string;
  /**
   * Becomes the hint under the title of the list; without it there is no hint.
   */
  description?: string;
  installed: boolean;
  /**
   * Can be true although `installed` is true, namely when the program was found but its version
   * couldn't be read.
   */
  cliMissing: boolean;
  bundleInstalled: boolean;
  loadingStatus: boolean;
  statusError: boolean;
  versionTooOld: boolean;
  /**
   * Used only in the text about an old version. An unknown current version appears there as "?",
   * an unknown minimum as nothing.
   */
  currentVersion?: string;
  minVersion?: string;
  redetecting: boolean;
  onRedetect(): void;
  onRetryStatus(): void;
  error?: ReactNode;
}) {
  // The hook is bound to one namespace, but a prefix before a colon picks another for a single
  // text, as in `agent:common.loading` or `${pluginNs}:statusFailed`.
  const { t } = useTranslation("harness-presentation");
  const { cli, skill } = useConnectorComponents(pluginNs);
  // The three views that fill the whole body each require `installed`. Without the program its
  // status means nothing, and the user has to reach the list with the download link.
  if (installed && loadingStatus) {
    return (
      <div role="status" className="grid h-full place-items-center">
        <Spinner size={20} label={t("agent:common.loading")} />
      </div>
    );
  }
  // Comes before the version check because a failed request says nothing reliable about the
  // version. The button asks for the status again, not for a new detection.
  if (installed && statusError) {
    return (
      <div className="flex h-full flex-col items-center justify-center gap-3 text-center">
        <p className="text-destructive">{t(`${pluginNs}:statusFailed`)}</p>
        <Button onClick={onRetryStatus}>{t("plugin.wizard.retry")}</Button>
      </div>
    );
  }
  // Replaces the list, so neither download nor install is offered here; the user just reads which
  // version was found and which is needed.
  if (installed && versionTooOld) {
    return (
      <div className="flex h-full flex-col items-center justify-center gap-1 text-center">
        <p>{t(`${pluginNs}:versionTooOld`)}</p>
        <p className="text-muted-foreground">
          {t(`${pluginNs}:versionDetail`, { current: currentVersion, min: minVersion })}
        </p>
      </div>
    );
  }
  // The link opens a new tab, so the dialog stays where it is. Fetching the program happens
  // outside the app, which is why a button to look for it again stands next to the link.
  const getProgram = (
    <>
      <a href={installUrl} target="_blank" rel="noreferrer" className={buttonLook("link", "sm")}>
        <Icon of={Download} size={14} />
        {t("plugin.wizard.install.download")}
      </a>
      <Button size="sm" icon={RefreshCw} busy={redetecting} onClick={onRedetect}>
        {t("plugin.wizard.install.recheck")}
      </Button>
    </>
  );
  // The skill has no button of its own in this row; installing it is left to whoever draws the
  // footer.
  const pending = <span className="text-muted-foreground text-xs">{t("plugin.wizard.install.pending")}</span>;
  // The rows are independent of each other. With the bundle in place but a failed version probe,
  // the first offers the download while the second shows the installed mark.
  return (
    <>
      <WizardComponentList
        title={t("plugin.wizard.install.title")}
        hint={description}
        items={[
          { ...cli, status: cliMissing ? getProgram : <InstalledMark /> },
          { ...skill, status: bundleInstalled ? <InstalledMark /> : pending },
        ]}
      />
      <WizardError>{error}</WizardError>
    </>
  );
}

/** What a connected plug-in consists of. */
export function WizardInstalledComponents({
  capabilities,
  components,
}: {
  capabilities: PluginCapability[];
  /**
   * A component with version "1.4.0" shows "v1.4.0"; one without a version, or with an empty one,
   * shows the installed mark instead.
   */
  components: (WizardComponent & { version?: string })[];
}) {
  const { t, i18n } = useTranslation("harness-presentation");
  // Each capability brings its own clause, so a new one needs a text under
  // `plugin.wizard.connected.clause`. For `cli` and `skill` two clauses are joined, with " and "
  // in English and with a full-width comma in any other language.
  const clauses = capabilities.map((capability) => t(`plugin.wizard.connected.clause.${capability}`));
  return (
    <WizardComponentList
      title={t("plugin.wizard.install.title")}
      hint={t("plugin.wizard.connected.hint", {
        clauses: clauses.join(i18n.resolvedLanguage === "en" ? " and " : "，"),
      })}
      items={components.map(({ version, ...component }) => ({
        ...component,
        status: version ? <span className="text-success text-xs">v{version}</span> : <InstalledMark />,
      }))}
    />
  );
}

/** Stands where the steps were once the plug-in is connected. */
export function WizardConnectedSummary({
  capabilities,
  enabled = false,
  onToggleEnabled,
  user = "",
}: {
  capabilities: PluginCapability[];
  enabled?: boolean;
  /** Absent means that there is nothing to switch. */
  onToggleEnabled?(enabled: boolean): void;
  /**
   * Blanks alone count as no user, and then the summary without a name is used.
   */
  user?: string;
}) {
  const { t, i18n } = useTranslation("harness-presentation");
  // `["cli", "skill"]` becomes "CLI and Skill" in English. Other languages get the same names with
  // the Chinese conjunction between them, since the names themselves aren't translated.
  const names = capabilities.map((capability) => CAPABILITY_NAMES[capability]);
  const caps = names.join(i18n.resolvedLanguage === "en" ? " and " : " 与 ");
  const summary = user.trim()
    ? t("plugin.wizard.connected.summaryWithUser", { user: user.trim(), caps })
    : t("plugin.wizard.connected.summary", { caps });
  // The summary also labels the switch for screen readers, as the switch has no visible text of
  // its own.
  return (
    <div className="flex items-center gap-2 border-b px-5 py-3">
      <Icon of={CircleCheck} className="text-success" />
      <p className="min-w-0 flex-1">{summary}</p>
      {onToggleEnabled && <Switch aria-label={summary} checked={enabled} onCheckedChange={onToggleEnabled} />}
    </div>
  );
}
