/*
 * Works out which model slots would lose their choice through a change to a provider, and asks the
 * user to accept that. A caller first passes the settings to computeSlotImpact, then its result to
 * acceptsSlotImpact, and goes on only when that resolves to true. SlotImpactLines draws the same
 * result inside the question and can be used on its own.
 */
import { CircleAlert } from "lucide-react";
import type { ModelSettings } from "#service-api/models.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Icon } from "#ui/icon.tsx";

/**
 * The order here is the order of the lines shown to the user.
 */
const MODEL_SLOT_KEYS = ["defaultModel", "smallModel", "anthropicModel"] as const;

const SLOT_IMPACT_LABELS = {
  defaultModel: "model.slotImpactDefault",
  smallModel: "model.slotImpactSmall",
  anthropicModel: "model.slotImpactAnthropic",
} as const;

type SlotImpact = { slot: (typeof MODEL_SLOT_KEYS)[number]; model: string }[];

/** Which choices are lost when a provider goes, is switched off, or keeps only the models named here. */
export function computeSlotImpact(
  settings: ModelSettings,
  providerId: string,
  nextModels: readonly string[] = [],
): SlotImpact {
  return MODEL_SLOT_KEYS.flatMap((slot) => {
    const ref = settings[slot];
    // If `smallModel` points to model "a" of this provider, nextModels ["a", "b"] leaves it alone
    // and ["b"] reports it. With the default empty list, every slot that points to this provider
    // is reported; an unset slot never is.
    return ref?.providerId === providerId && !nextModels.includes(ref.model)
      ? { slot, model: ref.model }
      : [];
  });
}

/** Whether the user accepts the loss. Nobody is asked when there is none. */
export async function acceptsSlotImpact(t: (key: string) => string, impact: SlotImpact): Promise<boolean> {
  if (impact.length === 0) return true;
  return askToConfirm({
    title: t("model.slotImpactTitle"),
    description: (
      <>
        {t("model.slotImpactDesc")}
        <SlotImpactLines t={t} impact={impact} />
      </>
    ),
    confirmLabel: t("model.slotImpactContinue"),
    cancelLabel: t("model.cancel"),
  });
}

export function SlotImpactLines({ t, impact }: { t: (key: string) => string; impact: SlotImpact }) {
  return impact.map(({ slot, model }) => (
    <span key={slot} className="mt-2 flex items-center gap-2 text-foreground">
      <Icon of={CircleAlert} size={14} className="text-warning" />
      <span className="min-w-0 flex-1 truncate font-medium">{model}</span>
      <span className="text-muted-foreground">{t(SLOT_IMPACT_LABELS[slot])}</span>
    </span>
  ));
}
