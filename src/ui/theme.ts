/*
 * Turns the chosen theme into light or dark, following the system's setting while the choice is
 * "system", and writes the result to the root element as a class and a data attribute.
 */
import { useEffect, useSyncExternalStore } from "react";
import { resolveScheme, type Scheme, systemPrefersDark, type Theme } from "./scheme.ts";

export type ColorTheme = "neutral" | "green" | "yellow" | "blue" | "purple";

/** Keeps the document in step with the choice and the system; answers the scheme that shows. */
export function useTheme(theme: Theme, colorTheme: ColorTheme): Scheme {
  const systemScheme = useSyncExternalStore(listenToSystem, () => resolveScheme("system"));
  const scheme = theme === "system" ? systemScheme : theme;
  useEffect(() => {
    const { classList, dataset } = document.documentElement;
    classList.toggle("dark", scheme === "dark");
    classList.toggle("light", scheme === "light");
    dataset.colorTheme = colorTheme;
  }, [scheme, colorTheme]);
  return scheme;
}

/**
 * Stands outside the hook so that it stays the same function: a new one on each render would make
 * React unsubscribe and subscribe again.
 */
function listenToSystem(listener: () => void): () => void {
  const query = systemPrefersDark();
  query.addEventListener("change", listener);
  return () => query.removeEventListener("change", listener);
}
