/** Questions that an agent has put to its user, with what he has answered. */
import { CircleHelp } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { contentText, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { isPlainObject } from "#transcript/values.ts";
import { Badge } from "#ui/badge.tsx";
import { contentEntriesBody } from "./bodies.tsx";
import { ToolCallLabel } from "./labels.tsx";

/**
 * Draws the questions of a tool call as a numbered list, each with the user's reply or a note that
 * there is none. AskQuestionsBody takes the questions from the raw input through readQuestions,
 * while the replies come from the call's content as one text, in which answerTo looks up each
 * question by its exact wording. If the input can't be read as questions, the call falls back to
 * contentEntriesBody. Nothing is stored: both are parsed afresh at each draw.
 */
interface Question {
  question: string;
  /** The label of its first option, which is the one that the agent recommends. */
  recommended?: string;
}

function AskQuestionsLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
  return <ToolCallLabel verb={t(`toolCall.askQuestions.${view.streaming ? "asking" : "asked"}`)} />;
}

export function AskQuestionsBody({ view }: { view: ToolCallView }): ReactNode {
  const questions = readQuestions(view.rawInput);
  if (!questions) return contentEntriesBody(view);
  return <AskedQuestions questions={questions} answers={contentText(view.content) ?? ""} />;
}

export const ASK_QUESTIONS_PRESENTER = {
  Icon: CircleHelp,
  Label: AskQuestionsLabel,
  body: (view: ToolCallView) => <AskQuestionsBody view={view} />,
};

function AskedQuestions({ questions, answers }: { questions: Question[]; answers: string }) {
  const { t } = useTranslation("harness-presentation");
  return (
    <ol className="flex flex-col gap-3 rounded-lg bg-muted px-3 py-2.5">
      {questions.map(({ question, recommended }, index) => {
        const answer = answerTo(question, answers);
        // A reply may hold several labels joined by commas, so each part is compared on its own:
        // "Red, Blue" counts as recommended when the first option is "Blue".
        const usedRecommended = recommended && answer?.split(",").some((part) => part.trim() === recommended);
        return (
          <li key={question} className="flex flex-col gap-1">
            <span className="text-muted-foreground text-xs">
              {t("toolCall.askQuestions.questionLabel", { n: index + 1 })}
            </span>
            <p className="text-foreground">{question}</p>
            <div className="flex flex-wrap items-center gap-1.5 text-muted-foreground text-xs">
              <span>{t("toolCall.askQuestions.userReply")}</span>
              {answer ? (
                <Badge outline className="h-auto min-h-[18px] whitespace-normal py-0.5 text-foreground">
                  {answer}
                </Badge>
              ) : (
                <span>{t("toolCall.askQuestions.noReply")}</span>
              )}
              {usedRecommended && <span>{t("toolCall.askQuestions.usedRecommended")}</span>}
            </div>
          </li>
        );
      })}
    </ol>
  );
}

function readQuestions(rawInput: unknown): Question[] | undefined {
  const told = isPlainObject(rawInput) ? rawInput.questions : undefined;
  if (!Array.isArray(told) || told.length === 0) return undefined;
  const questions = told.flatMap((each): Question[] => {
    if (!isPlainObject(each) || typeof each.question !== "string") return [];
    const first = Array.isArray(each.options) ? each.options[0] : undefined;
    const label = isPlainObject(first) && typeof first.label === "string" ? first.label : undefined;
    // A missing or empty label leaves the key out, so no recommendation is looked for in the
    // reply.
    return [{ question: each.question, ...(label && { recommended: label }) }];
  });
  // Entries without a question text were dropped above. If three were told and two remain, the
  // whole list is refused, so that the fallback body shows instead of a list with a gap.
  return questions.length === told.length ? questions : undefined;
}

/** Agents tell the answers as "question"="answer", some of them all in one line. */
function answerTo(question: string, answers: string): string | undefined {
  // The pieces after the first match are joined again, since an answer may itself quote the
  // question. A question that isn't found leaves an empty text, which the pattern below doesn't
  // match.
  const [, ...rest] = answers.split(`"${question}"`);
  // The closing quote must be followed by the end, a line break, a full stop or a comma. From
  // ="Yes", "B?"="No" this takes Yes, while an answer such as use "x" here keeps its inner quotes,
  // as a space follows them.
  const [, answer] = /^\s*=\s*"(.*?)"(?=$|\n|\.|,)/s.exec(rest.join(`"${question}"`)) ?? [];
  return answer || undefined;
}
