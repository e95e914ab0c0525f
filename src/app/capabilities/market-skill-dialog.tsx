/*
 * Shows a skill from the market in a dialog, with its description in the user's language and a
 * link to its source. It knows nothing of installing: the caller supplies the action for the
 * footer and closes the dialog by passing null.
 */
import { GraduationCap } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { MarketSkill } from "#service-api/skills.ts";
import { pickLocalizedText } from "#service-client/client/skills-client.ts";
import { Badge } from "#ui/badge.tsx";
import { IconTile } from "#ui/card.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { resolveSkillLogo } from "./skill-logo.ts";
import { SourceLink } from "./source-link.tsx";

export function MarketSkillDialog({
  skill,
  onClose,
  actionOf,
}: {
  /** Closed while there is none. */
  skill: MarketSkill | null;
  onClose: () => void;
  /**
   * Called with the skill on show, never with null, so the action keeps its place even while the
   * dialog closes.
   */
  actionOf: (skill: MarketSkill) => ReactNode;
}) {
  const { t, i18n } = useTranslation("agent");
  const shown = useWhileClosing(skill);
  // Stands after the hooks, which have to run in the same order on each render.
  if (!shown) return null;
  // `source.author` may be missing: the line under the title then stays out, and the logo's text
  // falls back to `source.from`.
  const { name, version, description, source } = shown;
  return (
    <Dialog
      open={skill !== null}
      onOpenChange={(next) => !next && onClose()}
      title={name}
      titleAfter={<Badge>v{version}</Badge>}
      description={source.author && t("skill.byAuthor", { author: source.author })}
      tile={
        <IconTile
          icon={GraduationCap}
          size="lg"
          alt={source.author ?? source.from}
          {...resolveSkillLogo(source)}
        />
      }
    >
      <DialogBody>
        <p className="whitespace-pre-line wrap-anywhere">{pickLocalizedText(description, i18n.language)}</p>
      </DialogBody>
      <DialogFooter>
        <span className="mr-auto text-muted-foreground">
          <SourceLink {...source} />
        </span>
        {actionOf(shown)}
      </DialogFooter>
    </Dialog>
  );
}
