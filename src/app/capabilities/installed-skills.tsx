/*
 * Lists the installed skills as cards and opens one of them in a dialog. Cards and dialog share
 * the same toggle, which goes through `useSkills` and reports success in a toast. The only state
 * held here is the name of the opened skill; the skill itself is looked up in the list on each
 * render. Running is left to the caller, who gets the name.
 */
import { GraduationCap } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Skill } from "#service-api/skills.ts";
import { useSkills } from "#service-client/queries/skills.ts";
import { Badge } from "#ui/badge.tsx";
import { ClickableCard, IconTile } from "#ui/card.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { EmptyList } from "../empty-list.tsx";
import { orSayWhy } from "../settings/or-say-why.ts";
import { InstalledSkillDialog } from "./installed-skill-dialog.tsx";
import { isOfPlugin, useSkillView } from "./skill-view.ts";

/** What agents have been taught: by the user, and by plug-ins. */
export function InstalledSkills({ onRun }: { onRun: (name: string) => void }) {
  const { t } = useTranslation("agent");
  const { skills, query, setEnabled, deleteSkill } = useSkills();
  // The name is kept rather than the skill, because a kept object would go stale when the list
  // changes.
  const [openedName, setOpenedName] = useState<string>();
  // After a toggle the dialog thus shows the list's new value. When the name is no longer in the
  // list, this turns null and the dialog closes.
  const opened = skills.find(({ name }) => name === openedName) ?? null;

  // `enabled` is the value before the switch: for an enabled skill this asks for `false` and then
  // says that it was disabled.
  async function toggle({ name, enabled }: Skill) {
    if (await orSayWhy(() => setEnabled(name, !enabled)))
      toast.success(t(enabled ? "skill.disableSuccess" : "skill.enableSuccess"));
  }

  // Doesn't touch `openedName`; the dialog goes once the list no longer holds the skill. The toast
  // waits for the deletion to succeed.
  async function uninstall({ name }: Skill) {
    if (await orSayWhy(() => deleteSkill(name))) toast.success(t("skill.uninstallSuccess"));
  }

  return (
    <>
      {skills.length === 0 && <EmptyList query={query} icon={GraduationCap} title={t("skillPage.empty")} />}
      <ul className="grid grid-cols-1 gap-3 md:grid-cols-2">
        {skills.map((skill) => (
          <SkillCard
            key={skill.source + skill.name}
            skill={skill}
            onOpen={() => setOpenedName(skill.name)}
            onToggle={() => toggle(skill)}
          />
        ))}
      </ul>
      <InstalledSkillDialog
        skill={opened}
        onClose={() => setOpenedName(undefined)}
        onRun={({ name }) => {
          // The dialog is told to close before the caller takes over, as running may lead away
          // from this list.
          setOpenedName(undefined);
          onRun(name);
        }}
        onToggle={toggle}
        onUninstall={uninstall}
      />
    </>
  );
}

/**
 * The card opens the dialog and its switch toggles in place. For a plug-in's skill the switch
 * stays visible but carries the reason why it can't be used, whereas the dialog leaves its button
 * out.
 */
function SkillCard({ skill, onOpen, onToggle }: { skill: Skill; onOpen: () => void; onToggle: () => void }) {
  const { t } = useTranslation("agent");
  const { name, enabled } = skill;
  const { provider, summary, version, logo } = useSkillView(skill);
  return (
    <li className="flex min-w-0">
      <ClickableCard label={name} onClick={onOpen} className="flex min-w-0 flex-1 gap-3">
        <IconTile icon={GraduationCap} {...logo} />
        <div className="flex min-w-0 flex-1 flex-col gap-1">
          <div className="flex items-center gap-2">
            <TruncatedText className="font-medium">{name}</TruncatedText>
            {version && <Badge>v{version}</Badge>}
            <Switch
              className="ml-auto"
              aria-label={`${t(enabled ? "skill.disableSkill" : "skill.enableSkill")}: ${name}`}
              checked={enabled}
              disabledReason={isOfPlugin(skill) && t("specialistPage.pluginOwned")}
              onCheckedChange={onToggle}
            />
          </div>
          <p className="line-clamp-3 text-pretty text-muted-foreground text-xs leading-[18px]">{summary}</p>
          <p className="mt-auto text-muted-foreground text-xs">by {provider}</p>
        </div>
      </ClickableCard>
    </li>
  );
}
