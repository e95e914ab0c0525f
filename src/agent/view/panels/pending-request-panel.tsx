import { type ReactNode, useEffect } from "react";
import type { ElicitationMessage, PermissionMessage } from "#service-api/messages.ts";
import { readAskedFor } from "#transcript/tool-calls/asked-for.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { useRespondElicitation, useRespondPermission } from "../../queries/answer-request.ts";
import { pluginPresenter } from "../tool-calls/plugin-presenters.tsx";
import type { PromptField } from "./asking-panel.tsx";
import { ElicitationStepper } from "./elicitation-stepper.tsx";
import { PermissionPanel } from "./permission-panel.tsx";
import { readPermissionScope } from "./permission-scope.ts";

/** What the agent waits for. */
export function PendingRequestPanel({
  conversationId,
  request,
  field,
}: {
  conversationId: string;
  request: PermissionMessage | ElicitationMessage;
  /** Stays under the panel; whoever has answered goes on writing there. */
  field: PromptField;
}) {
  const { mutate: respondPermission } = useRespondPermission(conversationId);
  const { mutate: respondElicitation } = useRespondElicitation(conversationId);
  const { requestId } = request;
  // A menu keeps the focus until it goes with the panel, and so does a panel that somebody answers elsewhere.
  useEffect(
    () => () => {
      if (document.activeElement === document.body) field.focus();
    },
    [field],
  );
  if (request.type === "elicitation") {
    return (
      <ElicitationStepper
        message={request.message}
        questions={request.questions}
        field={field}
        onSubmit={(action, content) => {
          field.focus();
          respondElicitation({ requestId, action, content });
        }}
      />
    );
  }
  return (
    <PermissionPanel
      {...readAskedFor(request)}
      presented={presentTool(request)}
      {...readPermissionScope(request.rawInput)}
      options={request.options}
      field={field}
      onSelect={(optionId) => {
        field.focus();
        respondPermission({ requestId, optionId });
      }}
    />
  );
}

/** Tools of plug-ins read as their cards in the transcript do. */
function presentTool({ callId: toolCallId, toolKind: kind, title, rawInput }: PermissionMessage): ReactNode {
  const view = toToolCallView({ toolCallId, kind, title, rawInput, status: "pending" });
  const presenter = pluginPresenter(view);
  return presenter && <presenter.Label view={view} />;
}
