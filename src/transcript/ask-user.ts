import type { ElicitationQuestion, ElicitationQuestionOption } from "#service-api/messages.ts";
import { isPlainObject, nonEmptyString } from "./values.ts";

/** A question form: each question is a property, with a sibling for the user's own words. */
export const QUESTION_KEY_PATTERN = /^question_\d+$/;
export const ASK_USER_OPTION_META_KEY = "_claude/askUserQuestionOption";

const LABEL_SEPARATOR = " — ";

export interface AskUserAnswer {
  selectedIds: string[];
  otherValue: string;
}

/** The form's own words are those of its question when it has but one. */
export function parseAskUserQuestions(schema: unknown, formText: string): ElicitationQuestion[] {
  const properties = isPlainObject(schema) && isPlainObject(schema.properties) ? schema.properties : {};
  const keys = Object.keys(properties).filter((key) => QUESTION_KEY_PATTERN.test(key));
  return keys.flatMap((key) => {
    const property = properties[key];
    if (!isPlainObject(property)) return [];
    const customKey = `${key}_custom`;
    const multiSelect = property.type === "array";
    const options = multiSelect ? choices(property.items, "anyOf") : choices(property, "oneOf");
    return {
      key,
      ...(customKey in properties && { customKey }),
      questionText:
        longest([property.title, property.description, keys.length === 1 && formText]) ?? formText,
      multiSelect,
      options: options.map(parseAskUserOption),
    };
  });
}

/** Agents tell a question and a short heading for it, each in another place. */
function longest(texts: unknown[]): string | undefined {
  const told = texts.flatMap((text) => nonEmptyString(text) ?? []);
  return told.sort((a, b) => b.length - a.length)[0];
}

function choices(schema: unknown, listName: "anyOf" | "oneOf"): unknown[] {
  if (!isPlainObject(schema)) return [];
  const list = schema[listName];
  if (Array.isArray(list)) return list;
  return Array.isArray(schema.enum) ? schema.enum.map((value) => ({ const: value })) : [];
}

export function parseAskUserOption(option: unknown): ElicitationQuestionOption {
  const entry = isPlainObject(option) ? option : {};
  const id = typeof entry.const === "string" ? entry.const : "";
  const told = isPlainObject(entry._meta) ? entry._meta[ASK_USER_OPTION_META_KEY] : undefined;
  const meta = isPlainObject(told) ? told : {};
  const split = splitOptionTitle(nonEmptyString(entry.title));
  const description =
    nonEmptyString(meta.description) ?? nonEmptyString(entry.description) ?? split.description;
  return {
    id,
    title: nonEmptyString(meta.label) ?? (split.title || id),
    ...(description && { description }),
  };
}

/** Agents that know no descriptions write both into the title. */
export function splitOptionTitle(title: string | undefined): { title: string; description?: string } {
  const at = title?.indexOf(LABEL_SEPARATOR) ?? -1;
  if (!title || at < 0) return { title: title ?? "" };
  return { title: title.slice(0, at), description: title.slice(at + LABEL_SEPARATOR.length) };
}

/** The form as it goes back. The user's own words take the place of a choice. */
export function foldAskUserAnswers(
  questions: readonly ElicitationQuestion[],
  answers: Readonly<Record<string, AskUserAnswer | undefined>>,
): Record<string, string | string[]> {
  const content: Record<string, string | string[]> = {};
  for (const { key, customKey, multiSelect } of questions) {
    const answer = answers[key];
    if (!answer) continue;
    const ownWords = answer.otherValue.trim();
    const [first] = answer.selectedIds;
    if (ownWords && customKey) content[customKey] = ownWords;
    else if (first !== undefined) content[key] = multiSelect ? answer.selectedIds : first;
  }
  return content;
}
