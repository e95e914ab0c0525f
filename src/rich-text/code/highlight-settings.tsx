/*
 * Hands a notifier and a colour scheme down the React tree, so that code views and copy buttons
 * needn't be given them one by one. The two hooks fall back to defaults where no provider has set
 * a value.
 */
import { createContext, type ReactNode, use } from "react";
import type { CodeColorScheme } from "./colour-messages.ts";

/** Tells the reader how a small action ended, for instance copying. */
export interface HighlightNotify {
  success?(text: string): void;
  error?(text: string): void;
}

interface HighlightSettings {
  notify?: HighlightNotify;
  colorScheme?: CodeColorScheme;
}

const HighlightSettingsContext = createContext<HighlightSettings>({});

/** What isn't given here comes from the provider above. */
export function HighlightSettingsProvider({
  notify,
  colorScheme,
  children,
}: HighlightSettings & { children: ReactNode }) {
  const outer = use(HighlightSettingsContext);
  return (
    <HighlightSettingsContext
      value={{ notify: notify ?? outer.notify, colorScheme: colorScheme ?? outer.colorScheme }}
    >
      {children}
    </HighlightSettingsContext>
  );
}

export function useCodeColorScheme(scheme?: CodeColorScheme): CodeColorScheme {
  // A given scheme wins, and the context isn't read then; unlike useContext, use may be called
  // conditionally.
  return scheme ?? use(HighlightSettingsContext).colorScheme ?? "light";
}

export function useHighlightNotify(): HighlightNotify {
  return use(HighlightSettingsContext).notify ?? {};
}
