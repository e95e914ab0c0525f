/*
 * Draws one question with its options, an optional text field and the buttons to cancel or submit.
 * It holds no answer itself: selectedIds and otherValue come in as props, each change goes out as
 * a complete new value, and the choice shows only once the caller passes it back. The fieldset's
 * ref serves the focus, which is set at the start and moved by the arrow keys among the elements
 * that match ANSWER.
 */
import { Check, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { takesText } from "#ui/page-keys.ts";
import { ANSWER } from "./asking-panel.tsx";

export interface QuestionOption {
  id: string;
  title: string;
  description?: string;
  /**
   * Can't be clicked, and the arrow keys pass it by, since ANSWER matches enabled elements only.
   */
  disabled?: boolean;
  /**
   * Adds a badge and the stronger outline but chooses nothing: the user still has to click.
   */
  recommended?: boolean;
}

interface AskUserQuestionsPanelProps {
  question: string;
  description?: string;
  /** "1/3" */
  pager?: string;
  options: QuestionOption[];
  multiSelect: boolean;
  selectedIds: string[];
  onSelectionChange(ids: string[]): void;
  otherEnabled: boolean;
  /**
   * Kept apart from selectedIds: choosing an option doesn't clear the text, and typing doesn't
   * clear the options.
   */
  otherValue: string;
  onOtherValueChange(text: string): void;
  /**
   * The limit and the counter beside the field both count UTF-16 units, so they agree; one emoji
   * may count as two or more.
   */
  otherMaxLength?: number;
  onCancel(): void;
  onSubmit(): void;
  submitLabel: string;
  /** Puts the focus on the first answer. */
  autoFocus: boolean;
}

export function AskUserQuestionsPanel({
  question,
  description,
  pager,
  options,
  multiSelect,
  selectedIds,
  onSelectionChange,
  otherEnabled,
  otherValue,
  onOtherValueChange,
  otherMaxLength = 500,
  onCancel,
  onSubmit,
  submitLabel,
  autoFocus,
}: AskUserQuestionsPanelProps) {
  const { t } = useTranslation("agent");

  function toggle(id: string) {
    const chosen = selectedIds.includes(id);
    // With ["a", "b"] chosen, a click on "a" gives ["b"] and one on "c" gives ["a", "b", "c"], in
    // the order of the clicks. If only one may be chosen, another option replaces it and a second
    // click on the same one gives []. The array from the props is never changed in place.
    if (multiSelect)
      onSelectionChange(chosen ? selectedIds.filter((each) => each !== id) : [...selectedIds, id]);
    else onSelectionChange(chosen ? [] : [id]);
  }

  const answers = useRef<HTMLFieldSetElement>(null);
  useEffect(() => {
    // Runs when the panel is mounted or autoFocus changes, not when only the question does. A
    // caller with several questions therefore needs a new key for each. Without an enabled answer
    // the focus stays where it is.
    if (autoFocus) answers.current?.querySelector<HTMLElement>(ANSWER)?.focus();
  }, [autoFocus]);

  function moveAmongAnswers(event: KeyboardEvent) {
    // The panel leaves the keys of a field alone.
    if (event.key === "Escape" && takesText(event.target as Element) && !event.nativeEvent.isComposing) {
      // Reached only from a text field; Escape on an option goes on to the frame around the panel.
      // While an input method is composing, Escape belongs to it and must not cancel the question.
      onCancel();
      return;
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    // Otherwise the arrow would scroll the list as well.
    event.preventDefault();
    // Looked up at each press, so it follows the order on the page: the enabled options first, the
    // text field last.
    const all = [...(answers.current?.querySelectorAll<HTMLElement>(ANSWER) ?? [])];
    const at = all.indexOf(event.target as HTMLElement);
    // Goes round at both ends: with three answers, up from the first is (0 - 1 + 3) % 3 = 2 and
    // down from the last is (2 + 1 + 3) % 3 = 0. The length is added because % keeps a minus sign,
    // and -1 would find no element.
    all[(at + step + all.length) % all.length]?.focus();
  }

  // The submit button wakes once an option is chosen or the text holds more than spaces, so an
  // empty answer can't be sent from here.
  return (
    <>
      <div className="flex items-start gap-2 px-4">
        <div className="min-w-0 flex-1 py-0.5">
          <h2 className="font-semibold [overflow-wrap:anywhere]">{question}</h2>
          {description && <p className="mt-0.5 text-muted-foreground">{description}</p>}
        </div>
        {pager && <span className="py-1 text-muted-foreground text-xs tabular-nums">{pager}</span>}
        <IconButton icon={X} label={t("chat.close")} size="xs" tooltip={false} onClick={onCancel} />
      </div>
      <fieldset
        ref={answers}
        aria-label={question}
        className="mt-1.5 flex min-h-0 flex-col gap-2 overflow-y-auto px-4 py-1"
        onKeyDown={moveAmongAnswers}
      >
        {options.map((option) => {
          const chosen = selectedIds.includes(option.id);
          return (
            <button
              key={option.id}
              type="button"
              data-answer
              aria-pressed={chosen}
              disabled={option.disabled}
              className={classNames(
                "hover-fade group/option flex items-center gap-3 rounded-lg px-3 py-2 text-left inset-ring inset-ring-border disabled:opacity-45 enabled:hover:bg-tint/4",
                (chosen || option.recommended) && "inset-ring-foreground/70",
              )}
              onClick={() => toggle(option.id)}
            >
              <span className="min-w-0 flex-1">
                <span className="flex items-center gap-2 font-medium">
                  {option.title}
                  {option.recommended && <Badge>{t("common.recommended")}</Badge>}
                </span>
                {option.description && (
                  <span className="block truncate text-muted-foreground text-xs" title={option.description}>
                    {option.description}
                  </span>
                )}
              </span>
              <Icon of={Check} className={chosen ? "" : "opacity-0 group-hover/option:opacity-25"} />
            </button>
          );
        })}
        {otherEnabled && (
          <label className="flex items-center gap-3 rounded-lg px-3 py-2 inset-ring inset-ring-border focus-within:inset-ring-ring">
            <span className="font-medium">{t("chat.other")}</span>
            <input
              data-answer
              className="min-w-0 flex-1 bg-transparent outline-none"
              value={otherValue}
              maxLength={otherMaxLength}
              placeholder={t("chat.inputPlaceholder")}
              onChange={(event) => onOtherValueChange(event.target.value)}
            />
            <span className="text-muted-foreground text-xs tabular-nums" aria-hidden>
              {otherValue.length}/{otherMaxLength}
            </span>
          </label>
        )}
      </fieldset>
      <div className="mt-2 flex justify-end gap-2 px-4">
        <Button onClick={onCancel}>{t("common.cancel")}</Button>
        <Button
          variant="primary"
          disabled={selectedIds.length === 0 && otherValue.trim() === ""}
          onClick={onSubmit}
        >
          {submitLabel}
        </Button>
      </div>
    </>
  );
}
