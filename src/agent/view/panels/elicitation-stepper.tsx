import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { ElicitationQuestion } from "#service-api/messages.ts";
import { type AskUserAnswer, foldAskUserAnswers } from "#transcript/ask-user.ts";
import { Button } from "#ui/button.tsx";
import { AskUserQuestionsPanel } from "./ask-user-questions-panel.tsx";

interface ElicitationStepperProps {
  /** The form's own words. */
  message: string;
  questions: ElicitationQuestion[];
  onSubmit(action: "accept" | "cancel", content?: Record<string, unknown>): void;
  onStop(): void;
}

const NO_ANSWER: AskUserAnswer = { selectedIds: [], otherValue: "" };

/** Asks the questions of a form one by one. Give it the request's id as key, so that another form starts afresh. */
export function ElicitationStepper({ message, questions, onSubmit, onStop }: ElicitationStepperProps) {
  const { t } = useTranslation("agent");
  const [index, setIndex] = useState(0);
  const [answers, setAnswers] = useState<Record<string, AskUserAnswer>>({});
  const question = questions[index];
  if (!question) return <UnreadableForm message={message} onCancel={() => onSubmit("cancel")} />;

  const answer = answers[question.key] ?? NO_ANSWER;
  const isLast = index === questions.length - 1;
  const change = (part: Partial<AskUserAnswer>) =>
    setAnswers({ ...answers, [question.key]: { ...answer, ...part } });
  return (
    <AskUserQuestionsPanel
      key={question.key}
      question={question.questionText}
      description={index === 0 && questions.length > 1 ? message : undefined}
      pager={questions.length > 1 ? `${index + 1}/${questions.length}` : undefined}
      options={question.options}
      multiSelect={question.multiSelect}
      selectedIds={answer.selectedIds}
      onSelectionChange={(selectedIds) => change({ selectedIds })}
      otherEnabled={question.customKey !== undefined}
      otherValue={answer.otherValue}
      onOtherValueChange={(otherValue) => change({ otherValue })}
      onCancel={() => onSubmit("cancel")}
      onSubmit={() =>
        isLast ? onSubmit("accept", foldAskUserAnswers(questions, answers)) : setIndex(index + 1)
      }
      onStop={onStop}
      submitLabel={t(isLast ? "workspace.submit" : "workspace.next")}
    />
  );
}

/** A form without a question that we understand: the user can at least read it and send the agent on. */
function UnreadableForm({ message, onCancel }: { message: string; onCancel(): void }) {
  const { t } = useTranslation("agent");
  return (
    <section aria-label={message} className="rounded-3xl bg-popover px-4 py-3 shadow-md">
      <p className="max-h-48 overflow-y-auto whitespace-pre-line [overflow-wrap:anywhere]">{message}</p>
      <div className="mt-3 flex justify-end">
        <Button onClick={onCancel}>{t("common.cancel")}</Button>
      </div>
    </section>
  );
}
