/*
 * Shows one form for adding an agent and for changing one, told apart by whether editing is given.
 * react-hook-form holds the fields, and FormProvider shares them with the parts that come from
 * program-form. On submit they are turned into an AgentConfigInput for the caller, who saves it
 * and closes the dialog.
 */
import { FormProvider, useForm } from "react-hook-form";
import { useTranslation } from "react-i18next";
import type { AgentConfig, AgentConfigInput } from "#service-api/conversations.ts";
import { Dialog, DialogBody } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { recordToRows } from "#ui/row-editors.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { Textarea } from "#ui/textarea.tsx";
import { needed, ProgramFields, ProgramFormFooter, readProgram } from "../program-form.tsx";

/** Examples, the same in every language. */
const AGENT_FORM_PLACEHOLDERS = {
  name: "My Agent",
  command: "opencode",
  arg: "acp",
};

interface AgentFormProps {
  /** Absent for a new agent. */
  editing?: AgentConfig;
  /** Settles when the service has answered; the form stays for as long as the screen leaves it open. */
  onSubmit: (input: AgentConfigInput) => Promise<void>;
  /**
   * Only passes the wish on; confirming and deleting are up to the caller. It can be reached only
   * while an agent is being edited.
   */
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
  // The defaults are read when the form is mounted, and a later change of editing does not refill
  // the fields. Missing text becomes "", so that trimming on submit has a string to work on.
  const form = useForm({
    defaultValues: {
      name: editing?.name ?? "",
      command: editing?.command ?? "",
      args: editing?.args ?? [],
      env: recordToRows(editing?.env),
      prompt: editing?.appendSystemPrompt ?? "",
    },
  });
  const { register, handleSubmit, formState } = form;

  // name and prompt are taken out, and the rest, which is command, args and env, goes to
  // readProgram. The prompt is sent only if trimming leaves something: "  " becomes "", and
  // spreading that adds no key. handleSubmit waits for the promise of onSubmit, so the form counts
  // as submitting until that settles.
  return (
    <FormProvider {...form}>
      <form
        noValidate
        className="contents"
        onSubmit={handleSubmit(({ name, prompt, ...program }) =>
          onSubmit({
            name: name.trim(),
            ...readProgram(program),
            ...(prompt.trim() && { appendSystemPrompt: prompt.trim() }),
          }),
        )}
      >
        <DialogBody>
          <Field label={t("agents.name")} required error={formState.errors.name?.message}>
            <TextInput
              {...register("name", needed(t("agents.nameRequired")))}
              placeholder={AGENT_FORM_PLACEHOLDERS.name}
            />
          </Field>
          <ProgramFields topic="agents" placeholders={AGENT_FORM_PLACEHOLDERS} />
          <Field label={t("agents.appendSystemPrompt")}>
            <Textarea {...register("prompt")} placeholder={t("agents.appendSystemPromptPlaceholder")} />
          </Field>
        </DialogBody>
        <ProgramFormFooter
          topic="agents"
          onDelete={editing && (() => onRequestDelete(editing.id))}
          onCancel={onCancel}
        />
      </form>
    </FormProvider>
  );
}
