import { QueryClient } from "@tanstack/react-query";
import { isNonRetryableHttpError } from "../client/service-errors.ts";

const MAX_RETRIES = 3;

/** The service runs on this machine, so no call waits for a network. */
const networkMode = "always";

export function createQueryClient(): QueryClient {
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
