/** What the bot shows, in the platform's own form. */
import type { PermissionOption } from "#service-api/messages.ts";
import type { AskedFor } from "#transcript/tool-calls/asked-for.ts";
import { permissionTexts } from "../bot-words.ts";
import type { ChatRequest, ChatWords } from "../chat-platform.ts";
import { withoutCalls } from "./markdown.ts";

const LANGUAGES = { en_us: "en", zh_cn: "zh" } as const;
/** Enough to judge by, and short enough for a phone. */
const ASKED_FOR_LENGTH = 2000;
const TITLE_COLOURS = { open: "orange", allowed: "green", rejected: "red", withdrawn: "grey" };

export function answerCard(markdown: string, isFinished: boolean): object {
  const elements = [withoutCalls(markdown), isFinished ? "" : "…"].filter(Boolean);
  return {
    schema: "2.0",
    config: { update_multi: true },
    body: { elements: elements.map((content) => ({ tag: "markdown", content })) },
  };
}

export function noticeCard(words: ChatWords): object {
  return card(({ text }) => [text(words)]);
}

/** What an agent wants to do, word for word, with the options or what has become of it. */
export function permissionCard(
  { requestId, askedFor, options }: ChatRequest,
  optionId?: string | null,
): object {
  const chosen = options.find((option) => option.optionId === optionId);
  const state =
    optionId === undefined
      ? "open"
      : !chosen
        ? "withdrawn"
        : chosen.kind.startsWith("allow")
          ? "allowed"
          : "rejected";
  return {
    ...card(({ text, language }) => [
      ...wordsOf(askedFor).map((words) => ({ tag: "div", text: { tag: "plain_text", content: words } })),
      ...(state === "open"
        ? [{ tag: "action", actions: options.map((option) => button(option, requestId, options, language)) }]
        : []),
      ...(state === "withdrawn" ? [text(permissionTexts.withdrawnHint)] : []),
    ]),
    header: {
      template: TITLE_COLOURS[state],
      title: { tag: "plain_text", i18n: inLanguages((language) => permissionTexts[state][language]) },
    },
  };
}

type Language = keyof ChatWords;

function card(
  elements: (in_: { language: Language; text(words: ChatWords): object }) => object[],
): Record<string, unknown> {
  return {
    config: { update_multi: true, wide_screen_mode: true },
    i18n_elements: inLanguages((language) =>
      elements({
        language,
        text: (words) => ({ tag: "div", text: { tag: "plain_text", content: words[language] } }),
      }),
    ),
  };
}

function inLanguages<T>(make: (language: Language) => T): Record<string, T> {
  return Object.fromEntries(Object.entries(LANGUAGES).map(([name, language]) => [name, make(language)]));
}

function button(
  option: PermissionOption,
  requestId: string,
  options: PermissionOption[],
  language: Language,
) {
  const isOneOfSeveral = options.filter(({ kind }) => kind === option.kind).length > 1;
  const label = permissionTexts.options[option.kind]?.[language];
  return {
    tag: "button",
    text: { tag: "plain_text", content: (isOneOfSeveral && option.name) || label || option.name },
    type: option.kind === "allow_once" ? "primary" : "default",
    value: { requestId, optionId: option.optionId },
  };
}

function wordsOf({ title, detail, diffs }: AskedFor): string[] {
  const changes = diffs.map(({ path, oldText, newText }) =>
    [path !== title && path, marked("- ", oldText), marked("+ ", newText)].filter(Boolean).join("\n"),
  );
  return [title, detail, ...changes].flatMap((words) => (words ? shorten(words) : []));
}

const marked = (mark: string, text: string | null | undefined) => text?.replace(/^/gm, mark);

function shorten(text: string): string {
  return text.length > ASKED_FOR_LENGTH ? `${text.slice(0, ASKED_FOR_LENGTH)}…` : text;
}
