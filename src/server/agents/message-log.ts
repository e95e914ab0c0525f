const SECRET_NAME = /key|token|secret|password|authorization|cookie|proof/i;
const LONGEST_TEXT = 200;

/** What the log may hold of a message: which it is and what it carries, without secrets and long texts. */
export function describeMessage(message: unknown, withoutKeys: (text: string) => string): unknown {
  return JSON.parse(withoutKeys(JSON.stringify(message, hideSecrets)));
}

/** Headers and variables travel as pairs of name and value, and any of them may be a key. */
function hideSecrets(this: unknown, name: string, value: unknown): unknown {
  if (typeof value !== "string") return value;
  const isPair = name === "value" && typeof (this as { name?: unknown }).name === "string";
  if (isPair || SECRET_NAME.test(name)) return "…";
  return value.length > LONGEST_TEXT ? `${value.slice(0, LONGEST_TEXT)}… (${value.length})` : value;
}
