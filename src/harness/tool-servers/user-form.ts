/** For tools that ask the user something in a form of the conversation. */

/** The longest wait for an answer. */
export const ELICITATION_WAIT_CAP_MS = 240_000;
/** What agents are told to wait, so that they never give up before the wait ends. */
export const ELICITATION_CLIENT_TIMEOUT_MS = 285_000;
/** Under which pages look for an option's own words. */
export const ASK_OPTION_META_KEY = "_claude/askUserQuestionOption";

export interface ElicitationAnswer {
  /** "accept" when the user has answered. */
  action: string;
  content?: Record<string, unknown>;
}

export interface AskUserQuestion {
  question: string;
  header?: string;
  multiSelect?: true;
  options: { label: string; description?: string }[];
}

/** Each question is a property, with a sibling for the user's own words. */
export function questionsToSchema(questions: readonly AskUserQuestion[]): Record<string, unknown> {
  const properties = questions.flatMap(({ question, multiSelect, options }, index) => {
    const choices = options.map(({ label, description }) => ({
      const: label,
      title: description ? `${label} — ${description}` : label,
      _meta: { [ASK_OPTION_META_KEY]: { label, ...(description && { description }) } },
    }));
    const property = multiSelect
      ? { type: "array", title: question, items: { anyOf: choices } }
      : { type: "string", title: question, oneOf: choices };
    return [
      [`question_${index}`, property],
      [`question_${index}_custom`, { type: "string", title: "Other" }],
    ];
  });
  return { type: "object", properties: Object.fromEntries(properties) };
}

/** Null when nobody answers in time or the agent no longer waits; then `giveUp` has withdrawn the form. */
export async function awaitElicitationAnswer(
  answer: Promise<ElicitationAnswer>,
  giveUp: () => void,
  { capMs, signal }: { capMs: number; signal: AbortSignal },
): Promise<ElicitationAnswer | null> {
  const { promise: gaveUp, resolve } = Promise.withResolvers<null>();
  const stopWaiting = () => resolve(null);
  const timer = setTimeout(stopWaiting, capMs);
  signal.addEventListener("abort", stopWaiting);
  if (signal.aborted) stopWaiting();
  try {
    const first = await Promise.race([gaveUp, answer.catch(() => null)]);
    if (first === null) giveUp();
    return first;
  } finally {
    clearTimeout(timer);
    signal.removeEventListener("abort", stopWaiting);
  }
}
