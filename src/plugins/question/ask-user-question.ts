/*
 * Turns an agent's tool call into a form for the user, and what the user does with it into text
 * for the agent. parseQuestions checks the raw input, the port opens a form from the schema made
 * of the questions, and awaitElicitationAnswer holds the call until there is an answer or the wait
 * ends. An accepted form goes through formatAnswers; other outcomes become one fixed text. Bad
 * input, an empty conversation id and an unknown conversation are thrown instead of answered.
 */
import {
  type AskUserQuestion,
  awaitElicitationAnswer,
  ELICITATION_WAIT_CAP_MS,
  questionsToSchema,
} from "#harness/tool-servers/user-form.ts";
import type { QuestionRuntimePort } from "./needs.ts";

/**
 * Both limits go only into the schema that the agent reads. parseQuestions rejects empty lists but
 * counts nothing else, so a question with a single option passes as well.
 */
const MAX_QUESTIONS = 4;
const MAX_OPTIONS = 4;

/**
 * The presenter in screens/index.tsx matches the tool by this name, so the two change together.
 * The answer format promised in the description is the one that formatAnswers writes.
 */
export const QUESTION_MCP_TOOLS = [
  {
    name: "ask_user_question",
    description: [
      "Ask the user multiple-choice questions during execution and wait for the answers. Use this to:",
      "1. Gather user preferences or requirements",
      "2. Clarify ambiguous instructions",
      "3. Get decisions on implementation choices as you work",
      "4. Offer choices to the user about what direction to take",
      "",
      "Usage notes:",
      '- Users can always select "Other" to provide custom text input, so never add an "Other" option yourself',
      "- Use multiSelect: true to allow multiple answers to be selected for a question",
      '- If you recommend a specific option, make that the first option in the list and add "(Recommended)" at the end of the label',
      "- Question texts must be unique, and option labels must be unique within each question",
      "",
      'Returns one line per question in the form "<question>" = "<answer>" (multi-select answers are comma-separated); an empty answer means the user dismissed the question.',
    ].join("\n"),
    // Some agents would ask their user whether they may ask.
    annotations: { readOnlyHint: true },
    inputSchema: {
      type: "object",
      properties: {
        questions: {
          type: "array",
          description: "Questions to ask the user (1-4, answered together in one form)",
          minItems: 1,
          maxItems: MAX_QUESTIONS,
          items: {
            type: "object",
            properties: {
              question: {
                type: "string",
                description:
                  'The complete question to ask the user. Should be clear, specific, and end with a question mark. Example: "Which library should we use for date formatting?" If multiSelect is true, phrase it accordingly, e.g. "Which features do you want to enable?"',
              },
              header: {
                type: "string",
                description:
                  'Very short label displayed as a chip/tag (max 12 chars). Examples: "Auth method", "Library", "Approach".',
              },
              multiSelect: {
                type: "boolean",
                description:
                  "Set to true to allow the user to select multiple options instead of just one. Use when choices are not mutually exclusive.",
              },
              options: {
                type: "array",
                description:
                  "The available choices for this question. Must have 2-4 options. Each option should be a distinct, mutually exclusive choice (unless multiSelect is enabled). There should be no 'Other' option, that will be provided automatically.",
                minItems: 2,
                maxItems: MAX_OPTIONS,
                items: {
                  type: "object",
                  properties: {
                    label: {
                      type: "string",
                      description:
                        "The display text for this option that the user will see and select. Should be concise (1-5 words) and clearly describe the choice.",
                    },
                    description: {
                      type: "string",
                      description:
                        "Explanation of what this option means or what will happen if chosen. Useful for providing context about trade-offs or implications.",
                    },
                  },
                  required: ["label"],
                },
              },
            },
            required: ["question", "options"],
          },
        },
      },
      required: ["questions"],
    },
  },
];

/**
 * Covers whatever isn't an accept. A form that was accepted with a question left open gives an
 * empty answer on that question's line instead.
 */
const NO_ANSWER_TEXT =
  "The user dismissed the question without answering (or did not answer in time). Proceed with your best judgment; do not immediately re-ask the same question.";

export interface Asking {
  conversationId: string;
  signal: AbortSignal;
  /** Where the agent gives up sooner than the user may take. */
  capMs?: number;
}

/** Answers a text for the agent, whatever the user does. */
export async function askUserQuestion(
  port: QuestionRuntimePort,
  input: Record<string, unknown>,
  { conversationId, signal, capMs = ELICITATION_WAIT_CAP_MS }: Asking,
): Promise<string> {
  if (!conversationId) throw new Error("conversation context missing — cannot route the question to a user");
  // Comes before the form is created, so malformed input throws without showing the user anything.
  const questions = parseQuestions(input);
  // parseQuestions leaves an empty header out instead of keeping it, which lets ?? move on to the
  // question's text. With the header "Library" the title is "Library"; without it, the whole first
  // question.
  const title = questions[0]?.header ?? questions[0]?.question ?? "";
  // The fields of this schema have to carry the names that formatAnswers reads: question_0 and
  // question_0_custom for the first question, and so on.
  const form = port.createExternalElicitation(conversationId, title, questionsToSchema(questions));
  if (!form) throw new Error(`unknown conversation: ${conversationId}`);
  // Bound to this form's request id, so other forms of the same conversation stay as they are.
  const withdraw = () => port.respondElicitation(conversationId, form.requestId, "cancel");
  const answer = await awaitElicitationAnswer(form.answer, withdraw, { capMs, signal });
  // An accept without content counts as a form with all fields empty, so each question still gets
  // its line.
  return answer?.action === "accept" ? formatAnswers(questions, answer.content ?? {}) : NO_ANSWER_TEXT;
}

/** What the schema asks for beyond this is advice to the agent: a form with five questions works, too. */
export function parseQuestions({ questions }: Record<string, unknown>): AskUserQuestion[] {
  // Copies known fields only, and leaves optional ones out when they don't fit: an empty header
  // disappears, and multiSelect counts only as a real true, not as the text "true". The indexes go
  // into the error texts, such as questions[1].options[0].label, so that the agent can find the
  // mistake.
  return records(questions, "questions").map(({ question, header, multiSelect, options }, i) => ({
    question: text(question, `questions[${i}].question`),
    ...(typeof header === "string" && header && { header }),
    ...(multiSelect === true && { multiSelect }),
    options: records(options, `questions[${i}].options`).map(({ label, description }, j) => ({
      label: text(label, `questions[${i}].options[${j}].label`),
      ...(typeof description === "string" && description && { description }),
    })),
  }));
}

function records(value: unknown, place: string): Record<string, unknown>[] {
  if (!Array.isArray(value) || value.length === 0) throw new Error(`${place} must be a non-empty array`);
  // Object turns null into an empty object and wraps plain values, so destructuring an entry can't
  // throw. A null entry then fails in text, with its place named.
  return value.map(Object);
}

function text(value: unknown, place: string): string {
  // Only the test trims; the value goes back with its outer spaces.
  if (typeof value !== "string" || !value.trim()) throw new Error(`${place} must be a non-empty string`);
  return value;
}

/** The user's own words count before what he has chosen. */
function formatAnswers(questions: AskUserQuestion[], content: Record<string, unknown>): string {
  // Answers are found by position, not by the question's text, so the questions must be in the
  // same order as when the schema was made.
  const lines = questions.map(({ question }, index) => {
    const own = content[`question_${index}_custom`];
    const chosen = content[`question_${index}`] ?? "";
    // Own words of blanks only fall through to the choice. Wrapping and flattening treats one
    // choice and several alike: "A" gives A, ["A", "B"] gives A, B, and nothing chosen gives empty
    // text.
    const answer = (typeof own === "string" && own.trim()) || [chosen].flat().join(", ");
    return `"${question}" = "${answer}"`;
  });
  return lines.join("\n");
}
