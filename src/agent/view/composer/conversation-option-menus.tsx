import { useEffect } from "react";
import { isModeOption } from "#service-client/queries/config-options.ts";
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

  const mode = data?.configOptions.find(isModeOption);
  const modeId = mode?.id;
  const refusesAll =
    mode?.currentValue === "dontAsk" && mode.options.some(({ value }) => value === "default");
  // An agent that may neither act nor ask would refuse whatever it is told.
  useEffect(() => {
    if (modeId && refusesAll) setOptions([{ configId: modeId, value: "default" }]);
  }, [modeId, refusesAll, setOptions]);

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
