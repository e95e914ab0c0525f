import { Trash2 } from "lucide-react";
import { Controller, useForm } from "react-hook-form";
import { useTranslation } from "react-i18next";
import type { AgentConfig, AgentConfigInput } from "#service-api/conversations.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { KeyValueRowsEditor, recordToRows, rowsToRecord, StringListEditor } from "#ui/row-editors.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { Textarea } from "#ui/textarea.tsx";
import { LabelledRows } from "../labelled-rows.tsx";

/** Examples, the same in every language. */
const AGENT_FORM_PLACEHOLDERS = {
  name: "My Agent",
  command: "opencode",
  arg: "acp",
  envKey: "API_KEY",
  envValue: "xxxxxxxx",
};

interface AgentFormProps {
  /** Absent for a new agent. */
  editing?: AgentConfig;
  /** Settles when the service has answered; the form stays for as long as the screen leaves it open. */
  onSubmit: (input: AgentConfigInput) => Promise<void>;
  onRequestDelete: (id: string) => void;
}

export function AgentEditorDialog({
  open,
  onOpenChange,
  ...form
}: AgentFormProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation("agent");
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t(form.editing ? "agents.editTitle" : "agents.addTitle")}
      description={t("agents.dialogDesc")}
    >
      <AgentForm {...form} onCancel={() => onOpenChange(false)} />
    </Dialog>
  );
}

function AgentForm({
  editing,
  onSubmit,
  onRequestDelete,
  onCancel,
}: AgentFormProps & { onCancel: () => void }) {
  const { t } = useTranslation("agent");
  const { register, control, handleSubmit, formState } = useForm({
    defaultValues: {
      name: editing?.name ?? "",
      command: editing?.command ?? "",
      args: editing?.args ?? [],
      env: recordToRows(editing?.env),
      prompt: editing?.appendSystemPrompt ?? "",
    },
  });
  const { errors, isSubmitting } = formState;
  const rowLabels = { addLabel: t("agents.addRow"), removeLabel: t("agents.removeRow") };
  const needed = (message: string) => ({ validate: (text: string) => text.trim() !== "" || message });

  return (
    <form
      noValidate
      className="contents"
      onSubmit={handleSubmit(({ name, command, args, env, prompt }) =>
        onSubmit({
          name: name.trim(),
          command: command.trim(),
          args: args.map((arg) => arg.trim()).filter(Boolean),
          env: rowsToRecord(env),
          ...(prompt.trim() && { appendSystemPrompt: prompt.trim() }),
        }),
      )}
    >
      <DialogBody>
        <Field label={t("agents.name")} required error={errors.name?.message}>
          <TextInput
            {...register("name", needed(t("agents.nameRequired")))}
            placeholder={AGENT_FORM_PLACEHOLDERS.name}
          />
        </Field>
        <Field label={t("agents.command")} required error={errors.command?.message}>
          <TextInput
            {...register("command", needed(t("agents.commandRequired")))}
            placeholder={AGENT_FORM_PLACEHOLDERS.command}
            spellCheck={false}
            className="font-mono text-xs"
          />
        </Field>
        <LabelledRows label={t("agents.args")}>
          <Controller
            control={control}
            name="args"
            render={({ field }) => (
              <StringListEditor
                aria-label={t("agents.args")}
                values={field.value}
                onValuesChange={field.onChange}
                placeholder={AGENT_FORM_PLACEHOLDERS.arg}
                {...rowLabels}
              />
            )}
          />
        </LabelledRows>
        <LabelledRows label={t("agents.env")}>
          <Controller
            control={control}
            name="env"
            render={({ field }) => (
              <KeyValueRowsEditor
                aria-label={t("agents.env")}
                rows={field.value}
                onRowsChange={field.onChange}
                separator="="
                keyPlaceholder={AGENT_FORM_PLACEHOLDERS.envKey}
                valuePlaceholder={AGENT_FORM_PLACEHOLDERS.envValue}
                {...rowLabels}
              />
            )}
          />
        </LabelledRows>
        <Field label={t("agents.appendSystemPrompt")}>
          <Textarea {...register("prompt")} placeholder={t("agents.appendSystemPromptPlaceholder")} />
        </Field>
      </DialogBody>
      <DialogFooter>
        {editing && (
          <Button
            variant="destructive"
            icon={Trash2}
            className="mr-auto"
            onClick={() => onRequestDelete(editing.id)}
          >
            {t("agents.delete")}
          </Button>
        )}
        <Button onClick={onCancel}>{t("agents.cancel")}</Button>
        <Button type="submit" variant="primary" busy={isSubmitting}>
          {t("agents.save")}
        </Button>
      </DialogFooter>
    </form>
  );
}
