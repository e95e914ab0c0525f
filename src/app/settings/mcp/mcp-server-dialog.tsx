/*
 * Shows the dialog in which an MCP server is added or edited, and turns the form's values into an
 * `McpServerInput`. One react-hook-form instance holds the fields for all transports at once, and
 * the chosen transport decides which are shown and which are sent. `McpServerDialog` passes the
 * form's props through to `ServerForm`, and cancelling takes the same way out as closing the
 * dialog. Saving and deleting are left to the callbacks.
 */
import { Controller, FormProvider, useForm, useWatch } from "react-hook-form";
import { useTranslation } from "react-i18next";
import type { McpServer, McpServerInput } from "#service-api/mcp.ts";
import { Dialog, DialogBody } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { KeyValueRowsEditor, recordToRows, rowsToRecord } from "#ui/row-editors.tsx";
import { TabList, Tabs } from "#ui/tabs.tsx";
import { TextInput } from "#ui/text-input.tsx";
import {
  LabelledRows,
  needed,
  ProgramFields,
  ProgramFormFooter,
  readProgram,
  useRowLabels,
} from "../program-form.tsx";
import { MCP_TRANSPORTS, type McpTransport, TRANSPORT_ICONS } from "./transports.ts";

/** Examples, the same in every language. */
const MCP_FIELD_PLACEHOLDERS = {
  name: "my-mcp-server",
  command: "npx",
  arg: "--flag",
  url: { http: "http://127.0.0.1:3001", sse: "http://127.0.0.1:3001/sse" },
  headerKey: "Authorization",
  headerValue: "Bearer xxxxxxxx",
};

/**
 * Typed by `McpTransport`, so a further transport doesn't compile until it has a label here.
 */
const TRANSPORT_LABELS: Record<McpTransport, string> = {
  stdio: "mcp.transportStdio",
  http: "mcp.transportHttp",
  sse: "mcp.transportSse",
};

interface ServerFormProps {
  /** Absent for a new server. */
  editing: McpServer | undefined;
  /** Settles when the service has answered; the form stays for as long as the screen leaves it open. */
  onSubmit: (input: McpServerInput) => Promise<void>;
  /**
   * Only passes on the wish: closing the dialog, asking for confirmation and deleting are up to
   * the owner. It is offered only when an existing server is edited.
   */
  onRequestDelete: (id: string) => void;
}

/**
 * `form` gathers all props that the dialog itself has no use for, apart from `editing`, which also
 * picks the title.
 */
export function McpServerDialog({
  open,
  onOpenChange,
  ...form
}: ServerFormProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation("agent");
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t(form.editing ? "mcp.editTitle" : "mcp.addTitle")}
      description={t("mcp.dialogDesc")}
    >
      <ServerForm {...form} onCancel={() => onOpenChange(false)} />
    </Dialog>
  );
}

function ServerForm({
  editing,
  onSubmit,
  onRequestDelete,
  onCancel,
}: ServerFormProps & { onCancel: () => void }) {
  const { t } = useTranslation("agent");
  // `program` and `remote` split the server by its kind, so that its fields can be read with the
  // right type. At most one of them is set, and for a new server neither is.
  const program = editing?.transport === "stdio" ? editing : undefined;
  const remote = editing && editing.transport !== "stdio" ? editing : undefined;
  // These values are read when the form is first rendered; a later change of `editing` doesn't
  // refill a form that is already mounted. Fields of the other kind of transport start out empty.
  // `env` and `headers` are records in the service but rows here, because a row being typed may
  // still lack its key.
  const form = useForm({
    defaultValues: {
      name: editing?.name ?? "",
      transport: editing?.transport ?? ("stdio" as McpTransport),
      command: program?.command ?? "",
      args: program?.args ?? [],
      env: recordToRows(program?.env),
      url: remote?.url ?? "",
      headers: recordToRows(remote?.headers),
    },
  });
  const { register, control, handleSubmit, formState, clearErrors } = form;
  const { errors } = formState;
  // Subscribes to this one field, so that choosing another transport renders the form again with
  // the fields that go with it.
  const transport = useWatch({ control, name: "transport" });
  const rowLabels = useRowLabels("mcp");

  // `FormProvider` gives the form by context to parts that get no `control`, such as
  // `ProgramFields`. `noValidate` turns off the browser's own checks in favour of the messages
  // shown at the fields. On submit, `program` is what is left after the named values: `command`,
  // `args` and `env`. Someone who types a command and then changes to `http` sends only the name,
  // transport, URL and headers; the command stays in the form but is not sent.
  return (
    <FormProvider {...form}>
      <form
        noValidate
        className="contents"
        onSubmit={handleSubmit(({ name, transport, url, headers, ...program }) =>
          onSubmit({
            name: name.trim(),
            ...(transport === "stdio"
              ? { transport, ...readProgram(program) }
              : { transport, url: url.trim(), headers: rowsToRecord(headers) }),
          }),
        )}
      >
        <DialogBody>
          <Field label={t("mcp.name")} required error={errors.name?.message}>
            <TextInput
              {...register("name", needed(t("mcp.nameRequired")))}
              placeholder={MCP_FIELD_PLACEHOLDERS.name}
            />
          </Field>
          <LabelledRows label={t("mcp.transport")}>
            <Controller
              control={control}
              name="transport"
              render={({ field }) => (
                <Tabs<McpTransport>
                  value={field.value}
                  onValueChange={(next) => {
                    // Removes the messages of fields that are about to disappear; otherwise they
                    // would be there again on switching back. The name's message goes too, until
                    // the next validation.
                    clearErrors();
                    // Writes the choice into the form, from where `useWatch` picks it up. The
                    // values already typed for the previous transport are kept, so switching back
                    // shows them again.
                    field.onChange(next);
                  }}
                >
                  <TabList
                    look="pill"
                    aria-label={t("mcp.transport")}
                    tabs={MCP_TRANSPORTS.map((value) => ({
                      value,
                      label: t(TRANSPORT_LABELS[value]),
                      icon: TRANSPORT_ICONS[value],
                    }))}
                  />
                </Tabs>
              )}
            />
          </LabelledRows>
          {transport === "stdio" ? (
            <ProgramFields topic="mcp" placeholders={MCP_FIELD_PLACEHOLDERS} />
          ) : (
            <>
              <Field key="url" label={t("mcp.url")} required error={errors.url?.message}>
                <TextInput
                  {...register("url", needed(t("mcp.urlRequired")))}
                  placeholder={MCP_FIELD_PLACEHOLDERS.url[transport]}
                  inputMode="url"
                  spellCheck={false}
                  className="font-mono text-xs"
                />
              </Field>
              <LabelledRows label={t("mcp.headers")}>
                <Controller
                  control={control}
                  name="headers"
                  render={({ field }) => (
                    <KeyValueRowsEditor
                      aria-label={t("mcp.headers")}
                      rows={field.value}
                      onRowsChange={field.onChange}
                      separator=":"
                      keyPlaceholder={MCP_FIELD_PLACEHOLDERS.headerKey}
                      valuePlaceholder={MCP_FIELD_PLACEHOLDERS.headerValue}
                      {...rowLabels}
                    />
                  )}
                />
              </LabelledRows>
            </>
          )}
        </DialogBody>
        <ProgramFormFooter
          topic="mcp"
          onDelete={editing && (() => onRequestDelete(editing.id))}
          onCancel={onCancel}
        />
      </form>
    </FormProvider>
  );
}
