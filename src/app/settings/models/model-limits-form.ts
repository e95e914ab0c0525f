/** What the settings of one model hold, as fields of a form. */
import { z } from "zod";
import { sanitizeOptions } from "#service-api/model-options.ts";
import { INPUT_MODALITIES, type ModelOptions, THINKING_LEVELS } from "#service-api/models.ts";
import { DEFAULT_THINKING_LEVELS } from "#service-client/model-picker.ts";

/**
 * Each entry names both an input of the editor and a key of limitsFormSchema.
 */
export const MODEL_LIMIT_FIELDS = ["contextWindow", "maxOutputTokens"] as const;
/** Every model reads text. */
export const NON_TEXT_MODALITIES = INPUT_MODALITIES.filter((modality) => modality !== "text");

/**
 * Limits stay text in the form so that blank can mean "not set". " 200000 " and "" pass; "0" and
 * "200k" fail with a translation key as the message.
 */
const limit = z
  .string()
  .refine((text) => text.trim() === "" || parsePositiveInteger(text) !== undefined, "model.limitInvalid");

export const limitsFormSchema = z.object({
  contextWindow: limit,
  maxOutputTokens: limit,
  reasoning: z.boolean(),
  thinkingLevels: z.array(z.enum(THINKING_LEVELS)),
  extraModalities: z.array(z.enum(INPUT_MODALITIES)),
});
export type LimitsForm = z.infer<typeof limitsFormSchema>;
/** What a public catalogue knows better than its reader. */
export type Capability = Pick<LimitsForm, "reasoning" | "thinkingLevels" | "extraModalities">;

/**
 * A limit that isn't set becomes an empty string, which optionsFromLimitsForm turns back into
 * undefined.
 */
export function limitsFormFromOptions(options: ModelOptions): LimitsForm {
  return {
    contextWindow: String(options.contextWindow ?? ""),
    maxOutputTokens: String(options.maxOutputTokens ?? ""),
    ...catalogCapability(options),
  };
}

/**
 * Anything but true counts as no reasoning. The levels are copied, so that changes to the form's
 * array can't reach the shared defaults, and text is dropped from the modalities.
 */
export function catalogCapability({ reasoning, thinkingLevels, inputModalities }: ModelOptions): Capability {
  return {
    reasoning: reasoning === true,
    thinkingLevels: [...(thinkingLevels ?? DEFAULT_THINKING_LEVELS)],
    extraModalities: orderExtraModalities(inputModalities ?? []),
  };
}

/**
 * Expects a form that has passed the schema: an invalid limit would become undefined here just
 * like a blank one, without an error.
 */
export function optionsFromLimitsForm(form: LimitsForm): ModelOptions {
  return sanitizeOptions({
    contextWindow: parsePositiveInteger(form.contextWindow),
    maxOutputTokens: parsePositiveInteger(form.maxOutputTokens),
    reasoning: form.reasoning,
    thinkingLevels: form.thinkingLevels,
    inputModalities: form.extraModalities,
  });
}

/**
 * Order and duplicates don't matter, since both sides are brought into the same order first.
 * Levels count only while reasoning is on: two forms with reasoning off and different levels are
 * the same.
 */
export function sameCapability(one: Capability, other: Capability): boolean {
  const facts = ({ reasoning, thinkingLevels, extraModalities }: Capability) =>
    JSON.stringify([
      reasoning && orderThinkingLevels(thinkingLevels),
      reasoning,
      orderExtraModalities(extraModalities),
    ]);
  return facts(one) === facts(other);
}

/**
 * Filtering the full list, not the argument, gives its fixed order and drops duplicates.
 */
export function orderThinkingLevels(levels: Capability["thinkingLevels"]): Capability["thinkingLevels"] {
  return THINKING_LEVELS.filter((level) => levels.includes(level));
}

export function orderExtraModalities(
  modalities: Capability["extraModalities"],
): Capability["extraModalities"] {
  return NON_TEXT_MODALITIES.filter((modality) => modalities.includes(modality));
}

/**
 * Zero stands for unreadable text, so one check rejects both. "0012" gives 12; "-3", "1.5" and
 * "1e5" fail the pattern; 9007199254740993 is beyond the safe integers and gives undefined.
 */
export function parsePositiveInteger(text: string): number | undefined {
  const number = /^\d+$/.test(text.trim()) ? Number(text) : 0;
  return number > 0 && Number.isSafeInteger(number) ? number : undefined;
}
