import type { ElicitationCreatePayload, ElicitationQuestion } from "#service-api/messages.ts";
import { type AskUserAnswer, foldAskUserAnswers, parseAskUserQuestions } from "#transcript/ask-user.ts";
import { questionWords } from "./bot-words.ts";
import type { ChatOutcome, ChatRequest } from "./chat-platform.ts";

export interface QuestionFormOptions {
  ask(request: ChatRequest): void;
  settle(requestId: string, outcome: ChatOutcome): void;
  send(answers: Record<string, unknown>): void;
}

/** The questions that an agent asks at once. A chat is asked one after the other. */
export class QuestionForm {
  readonly #requestId: string;
  readonly #questions: ElicitationQuestion[];
  readonly #options: QuestionFormOptions;
  readonly #answers: Record<string, AskUserAnswer> = {};
  #index = 0;

  constructor(
    { requestId, message, requestedSchema }: ElicitationCreatePayload,
    options: QuestionFormOptions,
  ) {
    this.#requestId = requestId;
    this.#questions = parseAskUserQuestions(requestedSchema, message);
    this.#options = options;
  }

  /** Whether a chat can answer all of it. */
  get isSimple(): boolean {
    const canBeAnswered = ({ options, customKey }: ElicitationQuestion) => options.length > 0 || customKey;
    return this.#questions.length > 0 && this.#questions.every(canBeAnswered);
  }

  /** Asks the next question; with the last answer, the agent gets them all. */
  goOn(): void {
    const question = this.#questions[this.#index];
    if (question) this.#options.ask(toRequest(this.#presentId, question));
    else this.#options.send(foldAskUserAnswers(this.#questions, this.#answers));
  }

  /** Answers false where another question, or none, is asked. */
  choose(requestId: string, optionId: string): boolean {
    const option = this.#questions[this.#index]?.options.find(({ id }) => id === optionId);
    if (!option || requestId !== this.#presentId) return false;
    this.#take({ selectedIds: [option.id], otherValue: "" }, option.title);
    return true;
  }

  /** Takes the user's own words, where the question does. */
  write(text: string): boolean {
    if (!this.#questions[this.#index]?.customKey) return false;
    this.#take({ selectedIds: [], otherValue: text }, text);
    return true;
  }

  /** Somebody else has answered, or the agent no longer waits. */
  close(): void {
    this.#options.settle(this.#presentId, { heading: questionWords.over, tone: "neutral" });
  }

  get #presentId(): string {
    return `${this.#requestId}/${this.#index}`;
  }

  #take(answer: AskUserAnswer, words: string): void {
    const question = this.#questions[this.#index];
    if (question) this.#answers[question.key] = answer;
    this.#options.settle(this.#presentId, { heading: questionWords.answered, tone: "good", words });
    this.#index++;
    this.goOn();
  }
}

function toRequest(
  requestId: string,
  { questionText, options, customKey }: ElicitationQuestion,
): ChatRequest {
  const described = options.flatMap(({ title, description }) =>
    description ? `${title}: ${description}` : [],
  );
  return {
    requestId,
    heading: questionWords.open,
    words: [questionText, ...described],
    options: options.map(({ id, title }) => ({ id, label: { en: title, zh: title }, isProposed: false })),
    ...(customKey && { hint: options.length > 0 ? questionWords.orWrite : questionWords.write }),
  };
}
