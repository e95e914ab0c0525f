import { CircleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { CodeCard } from "#rich-text/code/code-card.tsx";
import { useEffectiveModels } from "#service-client/queries/models.ts";
import { Icon } from "#ui/icon.tsx";

/** Where the user sets up what has no screen yet. */
export const SETTINGS_FILE = "~/.orvek/settings.json";

/** What to write, as long as no screen writes it. */
const MODEL_EXAMPLE = `"models": {
  "providers": {
    "my-provider": {
      "name": "My provider",
      "baseUrl": "https://…", "apiKey": "…", "protocol": "anthropic",
      "models": ["model-name"]
    }
  },
  "enabled": ["my-provider"],
  "defaultModel": { "providerId": "my-provider", "model": "model-name" }
}`;

/** Tells what is missing before the first answer can come, and how to add it. */
export function SetupNotice({
  serviceUnreachable,
  hasAgent,
}: {
  serviceUnreachable: boolean;
  hasAgent: boolean;
}) {
  const { t } = useTranslation("web");
  const { state, isSuccess } = useEffectiveModels();
  const topic = serviceUnreachable
    ? "serviceDown"
    : state.damagedFile
      ? "damagedSettings"
      : !hasAgent
        ? "noAgent"
        : isSuccess && Object.keys(state.providers).length === 0
          ? "noModel"
          : undefined;
  if (!topic) return null;
  return (
    <section role="status" className="mt-6 flex gap-2.5 px-4">
      <Icon of={CircleAlert} className="mt-0.5 text-warning" />
      <div className="min-w-0 flex-1">
        <h2 className="font-medium">{t(`setup.${topic}`)}</h2>
        <p className="mt-0.5 text-pretty text-muted-foreground">
          {t(`setup.${topic}Hint`, { file: state.damagedFile ?? SETTINGS_FILE })}
        </p>
        {topic === "noModel" && (
          <div className="mt-3">
            <CodeCard language="json" code={MODEL_EXAMPLE} size="compact" />
          </div>
        )}
      </div>
    </section>
  );
}
