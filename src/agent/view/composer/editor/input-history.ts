const INPUT_HISTORY_LIMIT = 50;

/** What was entered into a field before, for the arrow keys. It is replaced, never changed. */
export interface InputHistory {
  /** Oldest first. */
  entries: readonly string[];
  /** The one on show while the user looks through them. */
  index: number | null;
  /** What stood in the field before that. */
  stash: string;
}

export function createInputHistory(): InputHistory {
  return { entries: [], index: null, stash: "" };
}

/** Puts texts before all that are known. */
export function seedInputHistory(history: InputHistory, earlier: readonly string[]): InputHistory {
  return { ...history, entries: [...earlier, ...history.entries].slice(-INPUT_HISTORY_LIMIT) };
}

export function pushInputHistory(history: InputHistory, text: string): InputHistory {
  const { entries } = history;
  const isNew = entries.at(-1) !== text;
  return {
    ...history,
    entries: isNew ? [...entries, text].slice(-INPUT_HISTORY_LIMIT) : entries,
    index: null,
  };
}

/** One step to an older (-1) or newer (1) entry; behind the newest comes back what stood there. */
export function stepInputHistory(
  history: InputHistory,
  direction: -1 | 1,
  current: string,
): { history: InputHistory; text?: string; handled: boolean } {
  const { entries, index, stash } = history;
  const newest = entries.length - 1;
  if (newest < 0 || (index === null && direction === 1)) return { history, handled: false };
  if (index === null) {
    return { history: { ...history, index: newest, stash: current }, text: entries[newest], handled: true };
  }
  if (index === newest && direction === 1) {
    return { history: { ...history, index: null }, text: stash, handled: true };
  }
  const next = index + direction;
  if (next < 0) return { history, handled: true };
  return { history: { ...history, index: next }, text: entries[next], handled: true };
}
