import { z } from "zod";
import { AUTH_ENV_FIELDS, type ModelProvider, type ModelSettings } from "#service-api/models.ts";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";
import { PROVIDERS_OF_AGENTS } from "./known-providers.ts";

export type ModelStore = ReturnType<typeof createModelStore>;

const KEY = "models";

const record = z.record(z.string(), z.unknown()).catch({});
const list = z.array(z.unknown()).catch([]);
const text = z.string().catch("");
const texts = list.transform((values) => values.filter((value) => typeof value === "string"));
const optionalText = z.string().optional().catch(undefined);

const provider = z.looseObject({
  name: text,
  baseUrl: text,
  apiKey: text,
  apiKeyField: z.enum(AUTH_ENV_FIELDS).optional().catch(undefined),
  protocol: z.enum(["anthropic", "openai"]).optional().catch(undefined),
  models: texts,
  modelOptions: record,
  sortIndex: z.number().optional().catch(undefined),
});
/** People who write the file by hand call a provider "openai", and so do agents theirs. */
const providerId = z.string().transform((id) => (PROVIDERS_OF_AGENTS.has(id) ? `${id}.own` : id));
const slot = z
  .looseObject({
    providerId,
    model: z.string(),
    opus: optionalText,
    sonnet: optionalText,
    haiku: optionalText,
    reasoning: optionalText,
  })
  .nullable()
  .catch(null);

/** Kept in the settings file, where the user can look at it and change it by hand; what is wrong there is passed over. */
export function createModelStore(kept: KeptSettings) {
  return {
    read(): ModelSettings {
      const stored = record.parse(kept.read(KEY));
      const providers = Object.entries(record.parse(stored.providers)).flatMap(([id, value]) => {
        const { data } = provider.safeParse(value);
        const ownId = providerId.parse(id);
        return data ? [[ownId, { ...data, id: ownId } as ModelProvider] as const] : [];
      });
      return {
        enabled: texts.parse(stored.enabled).map((id) => providerId.parse(id)),
        providers: Object.fromEntries(providers),
        defaultModel: slot.parse(stored.defaultModel ?? null),
        smallModel: slot.parse(stored.smallModel ?? null),
        anthropicModel: slot.parse(stored.anthropicModel ?? null),
      } as ModelSettings;
    },
    damagedFile: () => kept.damagedFile(),
    write: (settings: ModelSettings) => kept.write(KEY, settings),
  };
}
