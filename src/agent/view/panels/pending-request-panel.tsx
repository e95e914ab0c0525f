import type { ElicitationMessage, PermissionMessage } from "#service-api/messages.ts";
import { useRespondElicitation, useRespondPermission } from "../../queries/answer-request.ts";
import { pickCommand, pickPath, type ToolCallView } from "../tool-calls/readers.ts";
import { ElicitationStepper } from "./elicitation-stepper.tsx";
import { PermissionPanel } from "./permission-panel.tsx";
import { readPermissionScope } from "./permission-scope.ts";

/** What the agent waits for. */
export function PendingRequestPanel({
  conversationId,
  request,
}: {
  conversationId: string;
  request: PermissionMessage | ElicitationMessage;
}) {
  const { mutate: respondPermission } = useRespondPermission(conversationId);
  const { mutate: respondElicitation } = useRespondElicitation(conversationId);
  const { requestId } = request;
  if (request.type === "elicitation") {
    return (
      <ElicitationStepper
        message={request.message}
        questions={request.questions}
        onSubmit={(action, content) => respondElicitation({ requestId, action, content })}
      />
    );
  }
  return (
    <PermissionPanel
      title={request.title}
      detail={permissionDetail(request)}
      toolKind={request.toolKind}
      options={request.options}
      onSelect={(optionId) => respondPermission({ requestId, optionId })}
      {...readPermissionScope(request.rawInput)}
    />
  );
}

/** A command is what matters of a command, a file of everything else. */
function permissionDetail({ toolKind, rawInput, locations }: PermissionMessage): string | undefined {
  const command = pickCommand(rawInput);
  if (toolKind === "execute" && command) return command;
  return pickPath(rawInput, locations as ToolCallView["locations"]) ?? command;
}
