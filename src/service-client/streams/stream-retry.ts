const RETRY_MS = 2_000;

/** The service refuses the stream. Asking again wouldn't change that. */
export class FatalEventsError extends Error {
  override name = "FatalEventsError";
}

/** How the streams that last as long as a window or a page treat a failure. */
export function retryUnlessFatal(onRetry?: () => void): (error: unknown) => number {
  return (error) => {
    if (error instanceof FatalEventsError) throw error;
    onRetry?.();
    return RETRY_MS;
  };
}
