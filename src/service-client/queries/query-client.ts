import { focusManager, QueryClient } from "@tanstack/react-query";
import { isNonRetryableHttpError } from "../client/service-errors.ts";

const MAX_RETRIES = 3;

/** The service runs on this machine, so no call waits for a network. */
const networkMode = "always";

export function createQueryClient(): QueryClient {
  // By itself it hears only of a window that was hidden, not of one that stood beside an editor or a terminal.
  focusManager.setEventListener((onFocus) => {
    const hear = () => onFocus();
    addEventListener("focus", hear);
    document.addEventListener("visibilitychange", hear);
    return () => {
      removeEventListener("focus", hear);
      document.removeEventListener("visibilitychange", hear);
    };
  });
  return new QueryClient({
    defaultOptions: {
      queries: {
        networkMode,
        retry: (failures, error) => failures < MAX_RETRIES && !isNonRetryableHttpError(error),
      },
      mutations: { networkMode },
    },
  });
}
