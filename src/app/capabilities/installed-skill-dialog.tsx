/*
 * Shows one installed skill in a dialog and offers to run it, switch it on or off, or uninstall
 * it. The outer component decides whether there is anything to show, and the inner one draws it.
 * Neither changes a skill: the buttons hand it to the caller's functions, and the caller closes
 * the dialog by passing null.
 */
import { GraduationCap, Play } from "lucide-react";
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import type { Skill } from "#service-api/skills.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { IconTile } from "#ui/card.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { isOfPlugin, useSkillView } from "./skill-view.ts";

/**
 * Each gets the skill as it is shown, so in `onToggle` its `enabled` is still the value before the
 * switch.
 */
interface SkillActions {
  onRun: (skill: Skill) => void;
  onToggle: (skill: Skill) => void;
  onUninstall: (skill: Skill) => void;
}

export function InstalledSkillDialog({
  skill,
  onClose,
  ...actions
}: SkillActions & {
  /** Closed while there is none. */
  skill: Skill | null;
  onClose: () => void;
}) {
  // `skill` alone says whether the dialog is open; `shown` fills it, so that the content needn't
  // vanish the moment `skill` turns null.
  const shown = useWhileClosing(skill);
  // The inner component exists so that its hooks run only with a skill at hand; hooks can't be
  // called behind a condition.
  return shown && <DialogOf skill={shown} open={skill !== null} onClose={onClose} {...actions} />;
}

function DialogOf({
  skill,
  open,
  onClose,
  onRun,
  onToggle,
  onUninstall,
}: SkillActions & { skill: Skill; open: boolean; onClose: () => void }) {
  const { t } = useTranslation("agent");
  // The state moves the emphasis: an enabled skill has Run as its primary button, a disabled one
  // has Enable, and Run then gives the reason why it can't be used. A plug-in's skill has neither
  // the switch nor the uninstall button.
  const { name, enabled } = skill;
  const { provider, summary, version, logo } = useSkillView(skill);
  // The first button uninstalls, and whoever has opened the dialog with Enter may press it twice.
  const run = useRef<HTMLButtonElement>(null);
  return (
    <Dialog
      open={open}
      onOpenChange={(next) => !next && onClose()}
      title={name}
      titleAfter={version && <Badge>v{version}</Badge>}
      description={`by ${provider}`}
      tile={<IconTile icon={GraduationCap} size="lg" {...logo} />}
      initialFocus={run}
    >
      <DialogBody>
        <p className="whitespace-pre-line wrap-anywhere">{summary}</p>
      </DialogBody>
      <DialogFooter>
        {!isOfPlugin(skill) && (
          <>
            <Button variant="destructive" className="mr-auto" onClick={() => onUninstall(skill)}>
              {t("skill.uninstall")}
            </Button>
            <Button variant={enabled ? "secondary" : "primary"} onClick={() => onToggle(skill)}>
              {t(enabled ? "skill.disable" : "skill.enable")}
            </Button>
          </>
        )}
        <Button
          ref={run}
          variant={enabled ? "primary" : "secondary"}
          icon={Play}
          disabledReason={!enabled && t("skill.runDisabledHint")}
          onClick={() => onRun(skill)}
        >
          {t("skill.run")}
        </Button>
      </DialogFooter>
    </Dialog>
  );
}
