import { useSessionInfo } from "#service-client/queries/conversations.ts";
import { useSetConfigOption } from "../../queries/conversation-changes.ts";
import { AgentOptionMenus } from "./agent-option-menus.tsx";
import { useTellRefusal } from "./use-tell-refusal.ts";

/** The menus of a conversation whose agent is at hand: a choice holds from the next thing that the agent does. */
export function ConversationOptionMenus({
  conversationId,
  isAgentReady,
  onConfigureModel,
}: {
  conversationId: string;
  isAgentReady: boolean;
  onConfigureModel?(): void;
}) {
  const tellRefusal = useTellRefusal();
  const { data } = useSessionInfo(conversationId, isAgentReady);
  const { mutate: setOptions, isPending } = useSetConfigOption(conversationId);
  if (!data) return null;
  return (
    <AgentOptionMenus
      options={data.configOptions}
      disabled={isPending}
      onConfigureModel={onConfigureModel}
      onChange={(changes) => setOptions(changes, { onError: tellRefusal })}
    />
  );
}
