export type Theme = "light" | "dark" | "system";
export type Scheme = "light" | "dark";

/** What a choice comes out as on this machine now */
export function resolveScheme(theme: Theme): Scheme {
  if (theme !== "system") return theme;
  return systemPrefersDark().matches ? "dark" : "light";
}

export const systemPrefersDark = () => window.matchMedia("(prefers-color-scheme: dark)");
