/*
 * Recognises tool calls in which an agent loads a skill or one of a skill's documents, and says
 * how they look in the transcript. skillPresenter picks one of two presenters, or undefined when
 * neither detector finds a match. Nothing is kept between calls: the choice, the label and the
 * body each run the detector again on the same view. Both kinds of body go through textBody, which
 * decides between failure, text and loading line.
 */
import { GraduationCap } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { contentText, isPending, pickPath, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { detectSkill, detectSkillReference } from "#transcript/tool-calls/skills.ts";
import { FailureWords, KIND_BODIES } from "./bodies.tsx";
import { FileLink, ToolCallLabel } from "./labels.tsx";
import { usePresentation } from "./presentation.tsx";
import type { ToolPresenter } from "./presenters.tsx";

const skillOf = (view: ToolCallView) => detectSkill(view.title, view.content, view.rawInput);
const referenceOf = (view: ToolCallView) => detectSkillReference(view.title, view.rawInput, view.locations);

/** An agent that has read a skill's instructions, or a document that lies beside them. */
export function skillPresenter(view: ToolCallView): ToolPresenter | undefined {
  // The skill itself is tried first, so a call that both detectors accept is shown as a loaded
  // skill.
  if (skillOf(view)) return SKILL_PRESENTER;
  return referenceOf(view) ? SKILL_DOCUMENT_PRESENTER : undefined;
}

export const SKILL_PRESENTER: ToolPresenter = {
  Icon: GraduationCap,
  Label: SkillLabel,
  body: (view) => textBody(view, skillOf(view)?.markdown),
};

const SKILL_DOCUMENT_PRESENTER: ToolPresenter = {
  Icon: GraduationCap,
  Label: SkillDocumentLabel,
  body(view) {
    // The ending decides: "guide.MD" is drawn as Markdown, while "setup.py", or a reference
    // without a file, falls back to the body of ordinary reads.
    const isText = /\.(md|markdown)$/i.test(referenceOf(view)?.file ?? "");
    return isText ? textBody(view, contentText(view.content)) : KIND_BODIES.read?.(view);
  },
};

function SkillLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
  const name = skillOf(view)?.name;
  const path = pickPath(view.rawInput, view.locations) ?? "";
  return (
    <ToolCallLabel verb={t("toolCall.skill.verb")} name={name && <FileLink path={path} name={name} />} />
  );
}

function SkillDocumentLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
  const { skill, file = "", path = "" } = referenceOf(view) ?? {};
  const name = (
    <>
      {skill} · <FileLink path={path} name={file} />
    </>
  );
  return <ToolCallLabel verb={t("toolCall.skillRef.verb")} name={name} />;
}

function textBody(view: ToolCallView, markdown?: string): ReactNode {
  // Failure has to be tested before the text, or the error message of a failed call would be drawn
  // as if it were the document.
  if (view.status === "failed") return contentText(view.content) ? <FailureWords view={view} /> : null;
  if (markdown) return <ScrollingText text={markdown} />;
  // A call that has ended without text gets null rather than a loading line that would never go
  // away.
  return isPending(view) ? <LoadingLine /> : null;
}

function ScrollingText({ text }: { text: string }) {
  return <div className="max-h-80 overflow-y-auto">{usePresentation().renderMarkdown(text)}</div>;
}

function LoadingLine() {
  const { t } = useTranslation("harness-presentation");
  return <span className="shimmer w-fit">{t("toolCall.loading")}</span>;
}
