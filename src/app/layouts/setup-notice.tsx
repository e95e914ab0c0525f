import { useNavigate } from "@tanstack/react-router";
import { CircleAlert, Plus } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { AgentListItem } from "#service-api/conversations.ts";
import { providerModelIds, providerProtocol } from "#service-api/model-options.ts";
import type { EffectiveModels, ModelProtocol } from "#service-api/models.ts";
import { useEffectiveModels } from "#service-client/queries/models.ts";
import { Button } from "#ui/button.tsx";
import { Icon } from "#ui/icon.tsx";

/** A provider without a model is none: agents fail in odd ways over it. */
function offersModel({ enabled, providers }: EffectiveModels, protocol?: ModelProtocol): boolean {
  return enabled.some((id) => {
    const provider = providers[id];
    if (!provider || providerModelIds(provider).length === 0) return false;
    return !protocol || providerProtocol(provider) === protocol;
  });
}

/** Codex keeps a sign-in of its own, and of the user's own agents nobody knows what they need. */
export function lacksModel(agent: AgentListItem | undefined, models: EffectiveModels): boolean {
  return (!agent || agent.envStrategy !== undefined) && !offersModel(models);
}

/** Tells what is missing before the first answer can come, and leads there. */
export function SetupNotice({
  serviceUnreachable,
  agent,
  hasAgent,
  onAddModel,
}: {
  serviceUnreachable: boolean;
  agent: AgentListItem | undefined;
  hasAgent: boolean;
  onAddModel: () => void;
}) {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const { state, isSuccess } = useEffectiveModels();
  const needsAnthropic = agent?.envStrategy === "anthropic-env" && !offersModel(state, "anthropic");
  const missing = lacksModel(agent, state) ? "noModel" : needsAnthropic && "noAnthropicModel";
  const topic = serviceUnreachable ? "serviceDown" : hasAgent ? isSuccess && missing : "noAgent";
  // What is missing may stand in a file that can't be read, and that is told on every page.
  if (!topic || state.damagedFile) return null;
  return (
    <section role="status" className="mt-6 flex items-start gap-2.5 px-4">
      <Icon of={CircleAlert} className="mt-0.5 text-warning" />
      <div className="min-w-0 flex-1">
        <h2 className="font-medium">{t(`setup.${topic}`)}</h2>
        <p className="mt-0.5 text-pretty text-muted-foreground">
          {t(`setup.${topic}Hint`, { agent: agent?.name })}
        </p>
      </div>
      {topic === "noAgent" && (
        <Button icon={Plus} onClick={() => void navigate({ to: "/setting/agents" })}>
          {t("agent:agents.add")}
        </Button>
      )}
      {topic === missing && (
        <Button icon={Plus} onClick={onAddModel}>
          {t("agent:model.add")}
        </Button>
      )}
    </section>
  );
}
