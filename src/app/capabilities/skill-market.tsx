/*
 * Shows the market's skills as cards under tabs, one per tag, narrowed by a search text that the
 * caller holds. The skills pass through the text filter first and the grouping second, so
 * categories vanish as the search empties them. Opening a card stores the skill's id, from which
 * the dialog gets its skill; card and dialog take their button from the same helper, so installing
 * and running work alike in both. Whether a skill can be run is read from the list of installed
 * skills, not from the market.
 */
import { Download, GraduationCap, Play } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { MarketSkill } from "#service-api/skills.ts";
import { pickLocalizedText } from "#service-client/client/skills-client.ts";
import { useSkillMarket } from "#service-client/queries/skill-market.ts";
import { useSkills } from "#service-client/queries/skills.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { ClickableCard, IconTile } from "#ui/card.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TabList, TabPanel, Tabs } from "#ui/tabs.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { orSayWhy } from "../settings/or-say-why.ts";
import { MarketSkillDialog } from "./market-skill-dialog.tsx";
import { categoriesOf, filterMarketSkills } from "./market-skills.ts";
import { resolveSkillLogo } from "./skill-logo.ts";
import { SourceLink } from "./source-link.tsx";

/**
 * Stands for the category without a tag and is where the view starts. No tag id may equal it,
 * since the tabs are told apart by these values.
 */
const ALL_CATEGORY_TAB = "__all__";

/** Skills to be had, by what they are for. */
export function SkillMarketView({ search, onRun }: { search: string; onRun: (name: string) => void }) {
  const { t, i18n } = useTranslation("agent");
  const { skills, tags, isLoading, isError, installingId, install } = useSkillMarket();
  const { skills: installed } = useSkills();
  // May name a tab that the search has emptied. The choice is kept all the same: the tabs fall
  // back to the one for all, and return to the chosen one when its category has matches again.
  const [chosen, setChosen] = useState(ALL_CATEGORY_TAB);
  const [openedId, setOpenedId] = useState<string>();

  // The hooks stand above these early returns so that each render runs them in the same order.
  // Loading and failure are dealt with before the filter, so that neither is shown as a search
  // without results.
  if (isLoading) return <Spinner size={20} label={t("common.loading")} className="mx-auto my-10" />;
  if (isError) return <EmptyState icon={GraduationCap} title={t("skill.marketError")} />;
  const found = filterMarketSkills(skills, search);
  if (found.length === 0) return <EmptyState icon={GraduationCap} title={t("skill.emptyResult")} />;

  // The success message depends on what orSayWhy answers, so nothing is announced when the answer
  // is falsy.
  async function get(id: string) {
    if (await orSayWhy(() => install(id))) toast.success(t("skill.installSuccess"));
  }
  // An installed skill is matched by its name against the market id, and it has to be enabled as
  // well. That is why the id is also what is handed on as the name to run.
  const actionOf = (skill: MarketSkill, withLabel: boolean) => (
    <MarketAction
      withLabel={withLabel}
      skill={skill}
      isInstalling={installingId === skill.id}
      isEnabled={installed.some(({ name, enabled }) => enabled && name === skill.id)}
      onInstall={() => void get(skill.id)}
      onRun={() => {
        // Closes the dialog first, for when the run button was pressed in there; with no dialog
        // open it changes nothing.
        setOpenedId(undefined);
        onRun(skill.id);
      }}
    />
  );
  // Takes the tag out of each category and puts a tab value and label in its place. The skills
  // stay on the group, so one array feeds both the tab list and the panels.
  const groups = categoriesOf(found, tags).map(({ tag, ...group }) => ({
    ...group,
    value: tag?.id ?? ALL_CATEGORY_TAB,
    label: tag ? pickLocalizedText(tag, i18n.language) : t("skill.categoryAll"),
  }));
  // Looks through all skills and not just the found ones, so an open dialog keeps its skill when
  // the filter leaves that one out but still finds others.
  const opened = skills.find(({ id }) => id === openedId) ?? null;
  return (
    <Tabs
      value={groups.some(({ value }) => value === chosen) ? chosen : ALL_CATEGORY_TAB}
      onValueChange={setChosen}
    >
      <TabList look="pill" tabs={groups} className="max-w-full overflow-x-auto" />
      {groups.map((group) => (
        <TabPanel key={group.value} value={group.value}>
          <ul className="grid grid-cols-1 gap-3 pt-4 md:grid-cols-2">
            {group.skills.map((skill) => (
              <MarketSkillCard
                key={skill.id}
                skill={skill}
                onOpen={() => setOpenedId(skill.id)}
                action={actionOf(skill, false)}
              />
            ))}
          </ul>
        </TabPanel>
      ))}
      <MarketSkillDialog
        skill={opened}
        onClose={() => setOpenedId(undefined)}
        actionOf={(skill) => actionOf(skill, true)}
      />
    </Tabs>
  );
}

function MarketSkillCard({
  skill,
  onOpen,
  action,
}: {
  skill: MarketSkill;
  onOpen: () => void;
  action: ReactNode;
}) {
  const { t, i18n } = useTranslation("agent");
  const { name, version, description, source, isInstalled } = skill;
  return (
    <li className="flex min-w-0">
      <ClickableCard label={name} onClick={onOpen} className="flex min-w-0 flex-1 gap-3">
        <IconTile icon={GraduationCap} alt={source.author ?? source.from} {...resolveSkillLogo(source)} />
        <div className="flex min-w-0 flex-1 flex-col gap-1">
          <div className="flex min-h-7 items-center gap-2">
            <TruncatedText className="font-medium">{name}</TruncatedText>
            <Badge>v{version}</Badge>
            {isInstalled && <Badge tone="success">{t("skill.installed")}</Badge>}
            <span className="ml-auto">{action}</span>
          </div>
          <p className="line-clamp-3 text-pretty text-muted-foreground text-xs leading-[18px]">
            {pickLocalizedText(description, i18n.language)}
          </p>
          <p className="mt-auto flex gap-2 text-muted-foreground text-xs">
            {source.author && (
              <span className="truncate">{t("skill.byAuthor", { author: source.author })}</span>
            )}
            <SourceLink {...source} />
          </p>
        </div>
      </ClickableCard>
    </li>
  );
}

interface MarketActionProps {
  skill: MarketSkill;
  /**
   * True for the skill whose id the market hook reports as being installed; the hook reports one
   * id at a time.
   */
  isInstalling: boolean;
  /**
   * Matters only for an installed skill, since the install button does not look at it.
   */
  isEnabled: boolean;
  onInstall: () => void;
  onRun: () => void;
  /** Where there is room, the button says what it does. */
  withLabel: boolean;
}

function MarketAction({ skill, isInstalling, isEnabled, onInstall, onRun, withLabel }: MarketActionProps) {
  const { t } = useTranslation("agent");
  // The props for both buttons are built each time, and skill.isInstalled picks the set to use.
  const install = { icon: Download, busy: isInstalling, onClick: onInstall };
  // The reason is false for an enabled skill and the hint text for a disabled one, so an installed
  // skill that is switched off still shows the run button, along with why it can't be used.
  const run = { icon: Play, disabledReason: !isEnabled && t("skill.runDisabledHint"), onClick: onRun };
  // Being installed wins over the other two labels; before that, the label changes from install to
  // installing while the work goes on.
  const label = t(skill.isInstalled ? "skill.run" : isInstalling ? "skill.installing" : "skill.install");
  const action = skill.isInstalled ? run : install;
  return withLabel ? (
    <Button variant="primary" {...action}>
      {label}
    </Button>
  ) : (
    <IconButton label={label} {...action} />
  );
}
