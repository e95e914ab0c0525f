import { useState } from "react";

/** What a dialog shows: once it has nothing more to show it closes, and until it has gone that is still the last thing. */
export function useWhileClosing<T>(shown: T | null | undefined): T | undefined {
  const [latest, setLatest] = useState(shown);
  if (shown !== null && shown !== undefined && shown !== latest) setLatest(shown);
  return shown ?? latest ?? undefined;
}
