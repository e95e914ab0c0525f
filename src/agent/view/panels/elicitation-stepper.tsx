/*
 * Leads through a form's questions inside an AskingPanel and gathers the answers in its own state,
 * by question key. Each step hands its answer to AskUserQuestionsPanel and takes the changes back.
 * Submitting moves one question on, and after the last one folds all answers into the content of
 * "accept". Cancelling at any step sends "cancel" and drops what was gathered.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { ElicitationQuestion } from "#service-api/messages.ts";
import { type AskUserAnswer, foldAskUserAnswers } from "#transcript/ask-user.ts";
import { Button } from "#ui/button.tsx";
import { AskUserQuestionsPanel } from "./ask-user-questions-panel.tsx";
import { AskingPanel, type PromptField } from "./asking-panel.tsx";

interface ElicitationStepperProps {
  /** The form's own words. */
  message: string;
  /**
   * An empty list leads to UnreadableForm. The keys must differ, since two questions with one key
   * would share their answer.
   */
  questions: ElicitationQuestion[];
  field: PromptField;
  onSubmit(action: "accept" | "cancel", content?: Record<string, unknown>): void;
}

/**
 * Shared by all questions not yet touched, so it must not be changed in place; change() copies it.
 */
const NO_ANSWER: AskUserAnswer = { selectedIds: [], otherValue: "" };

/** Asks the questions of a form one by one. Give it the request's id as key, so that another form starts afresh. */
export function ElicitationStepper({ message, questions, field, onSubmit }: ElicitationStepperProps) {
  const { t } = useTranslation("agent");
  const [index, setIndex] = useState(0);
  const [answers, setAnswers] = useState<Record<string, AskUserAnswer>>({});
  // Undefined only for an empty list: the index grows by one per step, and the last step submits
  // instead.
  const question = questions[index];
  const cancel = () => onSubmit("cancel");
  if (!question) return <UnreadableForm message={message} field={field} onCancel={cancel} />;

  const answer = answers[question.key] ?? NO_ANSWER;
  // A single question is first and last at once: it gets the submit label right away and no pager.
  const isLast = index === questions.length - 1;
  // The new part wins and the rest stays: after selectedIds ["a"], typing "x" leaves ["a"] beside
  // otherValue "x".
  const change = (part: Partial<AskUserAnswer>) =>
    setAnswers({ ...answers, [question.key]: { ...answer, ...part } });
  return (
    <AskingPanel
      label={question.questionText}
      spoken={[message, question.questionText]
        .filter((text, at, all) => all.indexOf(text) === at)
        .join(" · ")}
      field={field}
      keys={{ Escape: cancel }}
      className="flex max-h-[60vh] flex-col py-3"
    >
      <AskUserQuestionsPanel
        key={question.key}
        // Whoever has answered the question before is already here.
        autoFocus={index > 0}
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
        onCancel={cancel}
        onSubmit={() =>
          isLast ? onSubmit("accept", foldAskUserAnswers(questions, answers)) : setIndex(index + 1)
        }
        submitLabel={t(isLast ? "workspace.submit" : "workspace.next")}
      />
    </AskingPanel>
  );
}

/** A form without a question that we understand: the user can at least read it and send the agent on. */
function UnreadableForm({
  message,
  field,
  onCancel,
}: {
  message: string;
  field: PromptField;
  onCancel(): void;
}) {
  const { t } = useTranslation("agent");
  // Nothing here is marked as an answer, so AskingPanel puts the focus on its own frame, where
  // Escape does the same as the button.
  return (
    <AskingPanel
      label={message}
      spoken={message}
      field={field}
      keys={{ Escape: onCancel }}
      className="px-4 py-3"
    >
      <p className="max-h-48 overflow-y-auto whitespace-pre-line [overflow-wrap:anywhere]">{message}</p>
      <div className="mt-3 flex justify-end">
        <Button onClick={onCancel}>{t("common.cancel")}</Button>
      </div>
    </AskingPanel>
  );
}
