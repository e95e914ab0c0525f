/** What a text about a failure names: a path, a name, a limit, or what somebody else has said. */
export type FailureValues = Record<string, string | number>;

/** A failure as a page needs it to say it in the user's language; the body of every failed call. */
export interface FailureWords {
  /** The English sentence: for the log, and where the page has no text for the code. */
  error: string;
  /** Names the text: one of `failures`, or "plugin-id:key" for a text that a plug-in brings. */
  code?: string | undefined;
  values?: FailureValues | undefined;
}
