/*
 * Draws the symbol a plug-in has registered, bare or in a box of one of three sizes. The box takes
 * its symbol from the bare form, so both fall back alike.
 */
import { Puzzle } from "lucide-react";
import { classNames } from "#ui/class-names.ts";
import { pluginUiRegistry } from "./registry.ts";

const SIZES = {
  sm: { box: "size-6 rounded-[6px]", icon: "size-4" },
  md: { box: "size-9 rounded-[8px]", icon: "size-5" },
  lg: { box: "size-12 rounded-lg", icon: "size-7" },
};

/** In a box, as cards and dialogs show it. */
export function PluginIcon({ id, size = "md" }: { id: string; size?: keyof typeof SIZES }) {
  const { box, icon } = SIZES[size];
  return (
    <span className={classNames("grid shrink-0 place-items-center bg-tint/5", box)}>
      <PluginSymbol id={id} className={icon} />
    </span>
  );
}

/** By itself, for rows of menus. */
export function PluginSymbol({ id, className = "size-4" }: { id: string; className?: string }) {
  // An id without a registered icon gives undefined; the empty object then lets the default apply.
  const { Icon = Puzzle } = pluginUiRegistry.byKey("icon", id) ?? {};
  return <Icon className={className} strokeWidth={1.5} aria-hidden />;
}
