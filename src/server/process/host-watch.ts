const PARENT_CHECK_MS = 1000;

/**
 * Nobody else ends this process when its host has died, and the next host would start a second service beside it. The
 * host's control channel tells; a run from source has none and looks whether its parent is still the same.
 */
export function onHostGone(listener: () => void): void {
  if (process.connected) {
    process.once("disconnect", listener);
    return;
  }
  const parent = process.ppid;
  const timer = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(timer);
    listener();
  }, PARENT_CHECK_MS);
  timer.unref();
}
