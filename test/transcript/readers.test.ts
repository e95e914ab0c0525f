/*
 * Checks the small readers that turn what agents send into what the transcript shows: question
 * forms and their answers, context usage, notices, reminder tags, and the names and inputs of
 * tools. Each reader is called directly with a handwritten input, and no state passes from one
 * test to the next. Many inputs are odd on purpose, since the readers have to cope with missing,
 * blank or wrongly typed fields.
 */
import { expect, test } from "vitest";
import { toolNameInWords } from "#transcript/agent-tools.ts";
import { foldAskUserAnswers, parseAskUserQuestions } from "#transcript/ask-user.ts";
import { readContextUsage } from "#transcript/context-usage.ts";
import { readHarnessNotice } from "#transcript/harness-notice.ts";
import { stripTaggedBlocks, wrapSystemReminder } from "#transcript/system-tags.ts";
import { readAskedFor } from "#transcript/tool-calls/asked-for.ts";

// The question may stand in the form's text, in the title or in the description. The last row adds
// a second question, and there the general "Please answer" must not be taken for the first one's
// text.
test.each([
  ["Which colour do you like?", { title: "Colour" }, {}],
  ["Colour", { title: "Which colour do you like?" }, {}],
  ["Please answer", { title: "Colour", description: "Which colour do you like?" }, { question_1: {} }],
])("the question is found beside its heading (%s)", (formText, question, others) => {
  const option = { const: "blue", title: "Blue", description: "Like the sea" };
  const properties = { question_0: { ...question, oneOf: [option] }, ...others };
  expect(parseAskUserQuestions({ properties }, formText)[0]).toMatchObject({
    questionText: "Which colour do you like?",
    options: [{ title: "Blue", description: "Like the sea" }],
  });
});

// An option's title is split at its first dash only, so "Yes — keep - the file" keeps the later
// dash in its description. The label in `_meta` wins over the title "n", and an option without a
// title shows its `const`. `note` yields no question, and `question_1`, having no title, takes the
// form's text.
test("a question form is read and answered", () => {
  const questions = parseAskUserQuestions(
    {
      type: "object",
      properties: {
        question_0: {
          title: "Which file?",
          oneOf: [
            { const: "yes", title: "Yes — keep - the file" },
            {
              const: "no",
              title: "n",
              _meta: { "_claude/askUserQuestionOption": { label: "No", description: "drop" } },
            },
            { const: "bare" },
          ],
        },
        question_0_custom: { type: "string" },
        question_1: { type: "array", items: { enum: ["a", "b"] } },
        note: { type: "string" },
      },
    },
    "Please answer",
  );
  expect(questions).toEqual([
    {
      key: "question_0",
      customKey: "question_0_custom",
      questionText: "Which file?",
      multiSelect: false,
      options: [
        { id: "yes", title: "Yes", description: "keep - the file" },
        { id: "no", title: "No", description: "drop" },
        { id: "bare", title: "bare" },
      ],
    },
    {
      key: "question_1",
      questionText: "Please answer",
      multiSelect: true,
      options: [
        { id: "a", title: "a" },
        { id: "b", title: "b" },
      ],
    },
  ]);
  const answer = (selectedIds: string[], otherValue = "") => ({ selectedIds, otherValue });
  // The user's own words are trimmed, go under `customKey` and replace the choice "yes".
  // `question_1` has no such key, so "x" is dropped, and its ids stay in the order chosen, not the
  // order offered.
  expect(
    foldAskUserAnswers(questions, {
      question_0: answer(["yes"], " mine "),
      question_1: answer(["b", "a"], "x"),
    }),
  ).toEqual({
    question_0_custom: "mine",
    question_1: ["b", "a"],
  });
  // Blank words count as none, so the choice "no" stands; a question with nothing chosen gets no
  // entry.
  expect(foldAskUserAnswers(questions, { question_0: answer(["no"], " "), question_1: answer([]) })).toEqual({
    question_0: "no",
  });
});

// A size of 0 or a missing `used` makes the whole reading null. When the agent says that the
// tokens are unknown, the size is kept and only `used` becomes null, whatever number came with it.
test.each([
  [{ size: 0, used: 5 }, null],
  [
    { size: 10, used: 5 },
    { size: 10, used: 5 },
  ],
  [{ size: 10 }, null],
  [
    { size: 10, used: 500, _meta: { piAcp: { contextTokensUnknown: true } } },
    { size: 10, used: null },
  ],
])("context usage %j reads %j", (usage, read) => {
  expect(readContextUsage(usage)).toEqual(read);
});

// `maxAttempts` is dropped because it is a string, not converted to 3, and the empty text goes
// too.
test("an agent's notice keeps only what it can be trusted for", () => {
  const update = (notice: unknown) => ({ _meta: { piAcp: { notice } } });
  expect(
    readHarnessNotice(update({ kind: "auto_retry_start", attempt: 2, maxAttempts: "3", text: "" })),
  ).toEqual({
    kind: "retrying",
    ended: false,
    attempt: 2,
  });
  // Every plain object inherits a `constructor`, so a bare lookup by kind would find something
  // here.
  expect(readHarnessNotice(update({ kind: "constructor" }))).toBeUndefined();
});

test("reminders go out of a text without what stands between them", () => {
  // The label holds quotes and a ">", which must not end the opening tag early. The tag
  // `system-reminder-x` merely begins alike and has to stay.
  const text = `${wrapSystemReminder("a\nb", { label: 'say "hi">' })}Keep <system-reminder-x>this</system-reminder-x>${wrapSystemReminder("c")}`;
  expect(stripTaggedBlocks(text, "system-reminder", " ")).toBe(
    " Keep <system-reminder-x>this</system-reminder-x> ",
  );
});

// Values become text: 800 is "800" and the array is JSON indented by two spaces. `forwarded: true`
// is not listed, yet `keep: false` counts as an input.
test("whoever allows a tool that nobody knows sees all that it is given", () => {
  const askedFor = (rawInput: object) => readAskedFor({ toolKind: "other", rawInput });
  expect(
    askedFor({ command: "python train.py", replica_count: 800, pools: ["a"], forwarded: true }).inputs,
  ).toEqual([
    { name: "command", value: "python train.py" },
    { name: "replica count", value: "800" },
    { name: "pools", value: '[\n  "a"\n]' },
  ]);
  expect(askedFor({ url: "https://a.example", keep: false }).inputs).toHaveLength(2);
  expect(askedFor({ path: "src" }).detail).toBe("src");
});

// A server's name is not said again at the start of its tool's name, but "monitor" stays, being
// only a part of "orvek-monitor". Sentences and file paths come back untouched, even after "Tool:
// ".
test.each([
  ["mcp__orvek-monitor__monitor_wait", "orvek-monitor · monitor wait"],
  ["Tool: github/create_issue", "github · create issue"],
  ["mcp__vantrel__vantrel_login", "vantrel · login"],
  ["vantrel_vantrel_login", "vantrel login"],
  ["frobnicate", "frobnicate"],
  ["Look up tide_table for Monday", "Look up tide_table for Monday"],
  ["src/tide_table.ts", "src/tide_table.ts"],
  ["Tool: this/that or nothing", "Tool: this/that or nothing"],
])("the tool %s is called %s", (name, words) => {
  expect(toolNameInWords(name)).toBe(words);
});
