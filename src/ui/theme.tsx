import { useEffect, useSyncExternalStore } from "react";

export type Theme = "light" | "dark" | "system";
export type Scheme = "light" | "dark";
export type ColorTheme = "neutral" | "green" | "yellow" | "blue" | "purple";

const system = () => window.matchMedia("(prefers-color-scheme: dark)");

/** What a choice comes out as on this machine now */
export function resolveScheme(theme: Theme): Scheme {
  if (theme !== "system") return theme;
  return system().matches ? "dark" : "light";
}

/** Puts a theme on the document. The first call belongs before the first paint, so it is a plain function. */
export function applyTheme(theme: Theme, colorTheme: ColorTheme): Scheme {
  const scheme = resolveScheme(theme);
  const root = document.documentElement;
  root.classList.toggle("dark", scheme === "dark");
  root.classList.toggle("light", scheme === "light");
  root.dataset.colorTheme = colorTheme;
  return scheme;
}

/** Keeps the document in step with the choice and the system; answers the scheme that shows. */
export function useTheme(theme: Theme, colorTheme: ColorTheme): Scheme {
  const systemScheme = useSyncExternalStore(listenToSystem, () => resolveScheme("system"));
  const scheme = theme === "system" ? systemScheme : theme;
  useEffect(() => {
    applyTheme(scheme, colorTheme);
  }, [scheme, colorTheme]);
  return scheme;
}

function listenToSystem(listener: () => void): () => void {
  const query = system();
  query.addEventListener("change", listener);
  return () => query.removeEventListener("change", listener);
}
