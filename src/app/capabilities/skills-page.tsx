import { useNavigate } from "@tanstack/react-router";
import { GraduationCap, Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Skill } from "#service-api/skills.ts";
import { useAgents } from "#service-client/queries/agents.ts";
import { useSkills } from "#service-client/queries/skills.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { ClickableCard, IconTile } from "#ui/card.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { orSayWhy } from "../settings/or-say-why.ts";
import { CapabilityPage } from "./capability-page.tsx";
import { InstalledSkillDialog } from "./installed-skill-dialog.tsx";
import { isOfPlugin, useSkillProvider } from "./skill-source.ts";
import { SkillUploadDialog } from "./skill-upload-dialog.tsx";

/** What agents have been taught: by the user, and by plug-ins. */
export function SkillsPage() {
  const { t } = useTranslation("agent");
  const navigate = useNavigate();
  const { data: agents = [] } = useAgents();
  const { skills, isLoading, setEnabled, uploadSkill, deleteSkill } = useSkills();
  const [openedName, setOpenedName] = useState<string>();
  const [isUploading, setIsUploading] = useState(false);
  const opened = skills.find(({ name }) => name === openedName) ?? null;

  async function toggle({ name, enabled }: Skill) {
    if (await orSayWhy(() => setEnabled(name, !enabled)))
      toast.success(t(enabled ? "skill.disableSuccess" : "skill.enableSuccess"));
  }

  async function uninstall({ name }: Skill) {
    if (await orSayWhy(() => deleteSkill(name))) toast.success(t("skill.uninstallSuccess"));
  }

  async function upload(file: File) {
    if (!(await orSayWhy(() => uploadSkill(file)))) return;
    setIsUploading(false);
    toast.success(t("skill.installSuccess"));
  }

  function run({ name }: Skill) {
    setOpenedName(undefined);
    const agent = agents.find(({ active }) => active);
    void navigate({ to: "/", state: { welcomePrompt: skillCommand(agent?.backend, name) } });
  }

  return (
    <CapabilityPage
      path="/skills"
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setIsUploading(true)}>
          {t("skill.upload")}
        </Button>
      }
    >
      {isLoading && <Spinner size={20} label={t("common.loading")} className="mx-auto my-10" />}
      {!isLoading && skills.length === 0 && <EmptyState icon={GraduationCap} title={t("skillPage.empty")} />}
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
        onRun={run}
        onToggle={toggle}
        onUninstall={uninstall}
      />
      <SkillUploadDialog open={isUploading} onOpenChange={setIsUploading} onConfirm={upload} />
    </CapabilityPage>
  );
}

function SkillCard({ skill, onOpen, onToggle }: { skill: Skill; onOpen: () => void; onToggle: () => void }) {
  const { t } = useTranslation("agent");
  const { name, description, enabled, version } = skill;
  const provider = useSkillProvider(skill);
  return (
    <li className="flex min-w-0">
      <ClickableCard label={name} onClick={onOpen} className="flex min-w-0 flex-1 gap-3">
        <IconTile icon={GraduationCap} />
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
          <p className="line-clamp-3 text-pretty text-muted-foreground text-xs leading-[18px]">
            {description}
          </p>
          <p className="mt-auto text-muted-foreground text-xs">by {provider}</p>
        </div>
      </ClickableCard>
    </li>
  );
}

/** Agents have names of their own for the command that runs a skill. */
function skillCommand(backend: string | undefined, name: string): string {
  return backend === "pi" ? `/skill:${name}` : `/${name}`;
}
