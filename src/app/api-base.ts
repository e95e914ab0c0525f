import { createContext, use } from "react";

export const ApiBaseContext = createContext<{ apiBaseUrl?: string }>({});

/** Where the background service answers; empty for the page's own origin. */
export function useApiBase(): { apiBaseUrl?: string } {
  return use(ApiBaseContext);
}
