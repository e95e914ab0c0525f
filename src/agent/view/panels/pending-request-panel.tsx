import type { ElicitationMessage, PermissionMessage } from "#service-api/messages.ts";
import { useRespondElicitation, useRespondPermission } from "../../queries/answer-request.ts";
import { readAskedFor } from "./asked-for.ts";
import { ElicitationStepper } from "./elicitation-stepper.tsx";
import { PermissionPanel } from "./permission-panel.tsx";
import { readPermissionScope } from "./permission-scope.ts";

/** What the agent waits for. */
export function PendingRequestPanel({
  conversationId,
  request,
  onStop,
}: {
  conversationId: string;
  request: PermissionMessage | ElicitationMessage;
  /** Ends the turn that asks. */
  onStop(): void;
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
        onStop={onStop}
      />
    );
  }
  return (
    <PermissionPanel
      {...readAskedFor(request)}
      {...readPermissionScope(request.rawInput)}
      options={request.options}
      onSelect={(optionId) => respondPermission({ requestId, optionId })}
      onStop={onStop}
    />
  );
}
