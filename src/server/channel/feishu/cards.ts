/** What the bot shows, in the platform's own form. */
import type { ChatOutcome, ChatRequest, ChatWords } from "../chat-platform.ts";
import { withoutCalls } from "./markdown.ts";

/**
 * Left are the platform's locale keys, right the keys of ChatWords. `as const` keeps the values
 * narrow enough to index ChatWords.
 */
const LANGUAGES = { en_us: "en", zh_cn: "zh" } as const;
const OPEN_COLOUR = "orange";
const COLOURS = { good: "green", bad: "red", neutral: "grey" };

export function answerCard(markdown: string, isFinished: boolean): object {
  // Empty strings are dropped: text in progress gives two elements, the text and "…", while no
  // text yet gives only "…". The mark also makes the JSON differ once the answer is finished, so
  // AnswerCards redraws the last card even when its text stayed the same.
  const elements = [withoutCalls(markdown), isFinished ? "" : "…"].filter(Boolean);
  return {
    schema: "2.0",
    config: { update_multi: true },
    body: { elements: elements.map((content) => ({ tag: "markdown", content })) },
  };
}

export function noticeCard(words: ChatWords): object {
  return card((language) => [plainText(words[language])]);
}

/** What is asked, with the options or, in the end, what has come of it. */
export function requestCard(
  { requestId, heading, words, hint, options }: ChatRequest,
  outcome?: ChatOutcome,
): object {
  // The words of the request stay readable after it is settled; the outcome's own words, if there
  // are any, follow them. The options and the hint appear only while there is no outcome.
  const told = outcome ? [...words, outcome.words ?? ""].filter(Boolean) : words;
  return {
    ...card((language) => [
      ...told.map(plainText),
      ...(!outcome && options.length > 0
        ? [{ tag: "action", actions: options.map((option) => button(option, requestId, language)) }]
        : []),
      ...(!outcome && hint ? [plainText(hint[language])] : []),
    ]),
    header: {
      template: outcome ? COLOURS[outcome.tone] : OPEN_COLOUR,
      title: {
        tag: "plain_text",
        i18n: inLanguages((language) => (outcome?.heading ?? heading)[language]),
      },
    },
  };
}

type Language = keyof ChatWords;

function card(elements: (language: Language) => object[]): object {
  return {
    config: { update_multi: true, wide_screen_mode: true },
    i18n_elements: inLanguages(elements),
  };
}

/**
 * Runs `make` once per language: the result has `en_us` from make("en") and `zh_cn` from
 * make("zh").
 */
function inLanguages<T>(make: (language: Language) => T): Record<string, T> {
  return Object.fromEntries(Object.entries(LANGUAGES).map(([name, language]) => [name, make(language)]));
}

const plainText = (content: string) => ({ tag: "div", text: { tag: "plain_text", content } });

function button(
  { id, label, isProposed }: ChatRequest["options"][number],
  requestId: string,
  language: Language,
) {
  // `value` comes back with the press, and the handler in feishu.ts ignores a press that lacks
  // either id.
  return {
    tag: "button",
    text: { tag: "plain_text", content: label[language] },
    type: isProposed ? "primary" : "default",
    value: { requestId, optionId: id },
  };
}
