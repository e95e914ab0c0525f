import { useTranslation } from "react-i18next";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useSessionInfo } from "#service-client/queries/conversations.ts";
import { toast } from "#ui/toast.tsx";
import { useSetConfigOption } from "../../queries/conversation-changes.ts";
import { AgentOptionMenus } from "./agent-option-menus.tsx";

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
  const { t } = useTranslation("agent");
  const { data } = useSessionInfo(conversationId, isAgentReady);
  const { mutate: setOptions, isPending } = useSetConfigOption(conversationId);
  if (!data) return null;
  return (
    <AgentOptionMenus
      options={data.configOptions}
      disabled={isPending}
      onConfigureModel={onConfigureModel}
      onChange={(changes) =>
        setOptions(changes, {
          onError: (error) => toast.error(t("chat.optionRefused"), { description: getErrorMessage(error) }),
        })
      }
    />
  );
}
