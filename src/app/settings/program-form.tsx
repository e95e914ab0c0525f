/** What the forms of agents and of tool servers share: both are programs that the service starts. */
import { Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { Controller, useFormContext, useFormState } from "react-hook-form";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { type KeyValueRow, KeyValueRowsEditor, rowsToRecord, StringListEditor } from "#ui/row-editors.tsx";
import { TextInput } from "#ui/text-input.tsx";

/**
 * The values as they are edited. Half-typed and blank rows are allowed here; readProgram turns
 * them into what is sent.
 */
export interface ProgramValues {
  command: string;
  args: string[];
  env: KeyValueRow[];
}

/** Under which the texts of a form stand. */
type Topic = "agents" | "mcp";

/**
 * Blank arguments are dropped and the others trimmed at both ends: [" --port ", "", "80"] becomes
 * ["--port", "80"]. Spaces inside an argument stay, so "a b" remains one argument.
 */
export const readProgram = ({ command, args, env }: ProgramValues) => ({
  command: command.trim(),
  args: args.map((arg) => arg.trim()).filter(Boolean),
  env: rowsToRecord(env),
});

/**
 * Rules for `register` that refuse blank text. React Hook Form takes `true` as valid and a string
 * as the error, so `message` has to be translated already, unlike a key that is looked up later.
 */
export const needed = (message: string) => ({
  validate: (text: string) => text.trim() !== "" || message,
});

/**
 * Spread into both row editors, so each topic needs the texts `addRow` and `removeRow`.
 */
export function useRowLabels(topic: Topic) {
  const { t } = useTranslation("agent");
  return { addLabel: t(`${topic}.addRow`), removeLabel: t(`${topic}.removeRow`) };
}

/** For controls that say their name to assistive technology by themselves, such as editors of rows. */
export function LabelledRows({ label, children }: { label: string; children: ReactNode }) {
  // The visible label is hidden from assistive technology because the editor inside carries the
  // same text as its aria-label; without aria-hidden it would be read twice.
  return (
    <div className="flex flex-col gap-1.5">
      <span aria-hidden className="font-medium leading-[18px]">
        {label}
      </span>
      {children}
    </div>
  );
}

export function ProgramFields({
  topic,
  placeholders,
}: {
  topic: Topic;
  placeholders: { command: string; arg: string };
}) {
  const { t } = useTranslation("agent");
  // Takes the form from context, so this has to stand inside a FormProvider whose values include
  // `command`, `args` and `env` under just these names.
  const { register, control } = useFormContext<ProgramValues>();
  const { errors } = useFormState({ control });
  // One pair of labels serves the arguments and the environment alike.
  const rowLabels = useRowLabels(topic);
  return (
    <>
      <Field label={t(`${topic}.command`)} required error={errors.command?.message}>
        <TextInput
          {...register("command", needed(t(`${topic}.commandRequired`)))}
          placeholder={placeholders.command}
          spellCheck={false}
          className="font-mono text-xs"
        />
      </Field>
      <LabelledRows label={t(`${topic}.args`)}>
        <Controller
          control={control}
          name="args"
          render={({ field }) => (
            <StringListEditor
              aria-label={t(`${topic}.args`)}
              values={field.value}
              onValuesChange={field.onChange}
              placeholder={placeholders.arg}
              {...rowLabels}
            />
          )}
        />
      </LabelledRows>
      <LabelledRows label={t(`${topic}.env`)}>
        <Controller
          control={control}
          name="env"
          render={({ field }) => (
            <KeyValueRowsEditor
              aria-label={t(`${topic}.env`)}
              rows={field.value}
              onRowsChange={field.onChange}
              separator="="
              keyPlaceholder="API_KEY"
              valuePlaceholder="xxxxxxxx"
              {...rowLabels}
            />
          )}
        />
      </LabelledRows>
    </>
  );
}

/**
 * Expects to be rendered inside both the form element, so that the submit button works, and a
 * FormProvider, from which useFormState reads. Saving has no callback here: it runs through the
 * form's own onSubmit.
 */
export function ProgramFormFooter({
  topic,
  onDelete,
  onCancel,
}: {
  topic: Topic;
  /** Absent for what doesn't exist yet. */
  onDelete?: () => void;
  onCancel: () => void;
}) {
  const { t } = useTranslation("agent");
  // Stays true until the promise of the submit handler settles, so a handler that doesn't return
  // or await its work would end the busy state early.
  const { isSubmitting } = useFormState();
  return (
    <DialogFooter>
      {onDelete && (
        <Button variant="destructive" icon={Trash2} className="mr-auto" onClick={onDelete}>
          {t(`${topic}.delete`)}
        </Button>
      )}
      <Button onClick={onCancel}>{t(`${topic}.cancel`)}</Button>
      <Button type="submit" variant="primary" busy={isSubmitting}>
        {t(`${topic}.save`)}
      </Button>
    </DialogFooter>
  );
}
