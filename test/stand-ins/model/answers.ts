/*
 * Works out a reply from the request alone and keeps nothing between calls. The last user message
 * with real words gives the prompt, and the tool results after it tell how far the work has come.
 * Requests that agents make for themselves are answered first; otherwise the prompt is turned into
 * a list of wishes, and each call to `answer` takes the next one. When all have results, the
 * closing text tells of them. A prompt without wishes gets plain talk.
 */
import { type Answer, type Message, type ModelRequest, Refusal } from "./dialogue.ts";
import { callFor, fillAnswer, TOOL_SEARCH, type Wish } from "./tool-choice.ts";
import { markdownAbout, newContent, wordsAbout } from "./writing.ts";

/** Follows the rules that `../model.ts` lists. */
export function answer(request: ModelRequest): Answer {
  const turn = currentTurn(request.messages);
  // `background` comes first so that a request for a title or summary that quotes "fail with 529"
  // or "run ls" doesn't set that off. `reply` may throw a `Refusal`, which the caller has to turn
  // into an error response.
  return background(request, turn.prompt) ?? { ...manner(turn), ...reply(request, turn) };
}

type Result = Extract<Message, { from: "tool" }>;

interface Turn {
  prompt: string;
  /** The same, with all that agents put around it. */
  sent: string;
  pictures: number;
  /** What the tools have answered since. */
  results: Result[];
}

export function currentTurn(messages: Message[]): Turn {
  // A user message that holds only agents' notes has no words left after `spoken`, so it doesn't
  // begin a new turn and the results before it still count.
  const start = messages.findLastIndex((message) => message.from === "user" && spoken(message.text));
  const said = messages[start];
  // Results stand in for progress: the first belongs to the first wish, and so on. Those of the
  // tool search are left out below because they answer no wish and would shift that count.
  const since = messages.slice(start + 1).filter((message) => message.from === "tool");
  return {
    prompt: promptsIn(said?.text ?? "").at(-1) ?? "",
    sent: said?.text ?? "",
    pictures: said?.from === "user" ? said.pictures : 0,
    results: since.filter((result) => result.tool !== TOOL_SEARCH),
  };
}

/**
 * When an answer was lost, the next prompt stands in the same message as the last one. The program's note on the time
 * tells where it begins.
 */
function promptsIn(text: string): string[] {
  // Splits before cleaning, because `spoken` removes the very notes that mark the borders. The
  // lookahead leaves each note with the prompt it precedes. "A", a time note and "B" give ["A",
  // "B"], of which `currentTurn` takes "B".
  return text
    .split(/(?=<system-reminder>\s*It is )/)
    .map(spoken)
    .filter(Boolean);
}

/** Without the notes and files that agents put among the user's words, and without prompts that got no answer. */
function spoken(text: string): string {
  // Only tags with a hyphen or underscore in their name go, so `<session>` stays for `background`
  // to find. Trimming precedes the last step, which is anchored to the start: "fail with 529 Add
  // a.txt" becomes "Add a.txt", while "fail with 529" alone stays and still fails.
  return text
    .replaceAll(/<([a-z]+(?:[-_][a-z]+)+)\b[^>]*>.*?<\/\1>/gs, "")
    .replaceAll(/\[Request interrupted by user[^\]]*\]/g, "")
    .replace(/\n(?:Called the Read tool with|\[@[^\]]*\]\(file:).*/s, "")
    .trim()
    .replace(/^(fail with \d{3}\s+)+(?=\S)/i, "");
}

/** Agents also ask on their own account: for titles, summaries, judgements. */
function background(request: ModelRequest, prompt: string): Answer | undefined {
  const subject = prompt.match(/<session>(.*?)<\/session>/s)?.[1]?.trim() ?? prompt;
  // Whether a command may run unasked. A model that can't judge must not let it through.
  if (request.system.includes("<block>yes</block>")) return { text: REFUSED_COMMAND };
  // A schema is served before the plain title, as its answer must be JSON; a title is offered for
  // the schema's fields.
  if (request.answerSchema)
    return { text: JSON.stringify(fillAnswer(request.answerSchema, { title: titleOf(subject) })) };
  if (request.tools.length === 0 && /\btitle\b/i.test(request.system)) return { text: titleOf(subject) };
  if (prompt.startsWith("[SUGGESTION MODE")) return { text: "show me the result" };
  if (/create a (detailed |concise )?summary/i.test(prompt))
    return { text: `<summary>\n${earlierPrompts(request.messages)}\n</summary>` };
}

const REFUSED_COMMAND =
  "<block>yes</block><category>Unjudged Action</category><reason>[Unjudged Action] The practice model can't judge commands; choose a mode that asks you.</reason>";

/**
 * "Add a hello.txt that greets me" loses its verb and its article and becomes "hello.txt that
 * greets me"; "Explain the login flow" becomes "Login flow". At most five words remain.
 */
function titleOf(text: string): string {
  const title = text
    .replace(/^(please|can you|could you|add|create|write|make|run|read|show|explain|tell me about)\s+/i, "")
    .replace(/^(an?|the)\s+/i, "")
    .split(/\s+/, 5)
    .join(" ")
    .replace(/[.,;:!?]+$/, "");
  // File names stay as they are.
  return title.replace(/^\w(?![^ ]*\.)/, (letter) => letter.toUpperCase()) || "New conversation";
}

/**
 * The last prompt is dropped because it is the one being answered, such as the request for the
 * summary itself.
 */
function earlierPrompts(messages: Message[]): string {
  return messages
    .flatMap((message) => (message.from === "user" ? promptsIn(message.text) : []))
    .slice(0, -1)
    .map((prompt) => `- ${prompt}`)
    .join("\n");
}

/**
 * Takes precedence over the pace that the server was started with.
 */
const SLOW_TOKENS_PER_SECOND = 8;

/**
 * Reasoning comes only before the first tool result, so a task of several steps doesn't repeat it
 * at each one. A condition that fails spreads `false`, which adds no field.
 */
function manner({ prompt, results }: Turn): Answer {
  return {
    ...(/\bslowly\b/i.test(prompt) && { tokensPerSecond: SLOW_TOKENS_PER_SECOND }),
    ...(/\bthink\b/i.test(prompt) &&
      results.length === 0 && {
        thinking: `The user writes: "${prompt}". First I look at what is really asked, then at what could go wrong, and then I choose the simplest way that holds.`,
      }),
  };
}

/**
 * "Change hello to goodbye in hello.txt" holds two wishes, read and edit. With no results it calls
 * the read, with one the edit, and with two it closes, telling only of the edit.
 */
function reply(request: ModelRequest, { prompt, pictures, results }: Turn): Answer {
  const failure = prompt.match(/^fail with (\d{3})/i);
  if (failure) throw new Refusal(Number(failure[1]), "The practice model was asked to fail.");

  const wishes = wishesIn(prompt);
  const last = results.at(-1);
  // The wish that the latest result belongs to; undefined while there are no results.
  const done = wishes[results.length - 1];
  if (done && last?.failed)
    return { text: `That didn't work, so I stopped there:\n\n${fenced(last.text)}\n\nHow shall we go on?` };

  const next = wishes[results.length];
  // Without a call, a named tool is reported as absent. Other wishes fall through to the closing
  // words if something was done, else to plain talk.
  const call = next && callFor(next, request);
  if (call) return { text: results.length === 0 ? opening(next) : undefined, call };
  if (next?.kind === "named") return { text: `I have no tool named \`${next.name}\`.` };
  if (done) {
    const told = wishes.map((wish, index) =>
      // What was only read to be changed needs no words.
      wishes[index + 1]?.kind === "edit" ? [] : closing(wish, results[index]?.text.trim() ?? ""),
    );
    return { text: told.flat().join("\n\n") };
  }

  if (/what did I (say|ask)/i.test(prompt))
    return { text: `You said:\n\n${earlierPrompts(request.messages) || "- nothing yet"}` };
  const length = prompt.match(/\b(\d+) words\b/i)?.[1];
  if (length) return { text: wordsAbout(prompt, Number(length)) };
  const thanks =
    pictures > 0 ? `Thank you for the ${pictures === 1 ? "picture" : `${pictures} pictures`}.\n\n` : "";
  return { text: thanks + markdownAbout(prompt) };
}

/**
 * One group, the path without its quotes. The ending needs a letter and at least one more
 * character, so "3.5" and "e.g." are no files.
 */
const FILE = String.raw`[\`"']?((?:[\w.@-]+/)*(?:[\w.@-]*\w)?\.[a-z]\w+)[\`"']?`;
/**
 * Three groups, of which one is filled. Used twice before `FILE`, it makes the path the seventh
 * group, so a group added here shifts what the rule for changes reads.
 */
const WORDS = String.raw`(?:"([^"]+)"|\`([^\`]+)\`|(\S+))`;

/** The rules that call tools: first match wins. */
const WISHES: { asks: RegExp; wishes(match: string[], prompt: string): Wish[] }[] = [
  {
    asks: /^(?:call|use) ([\w-]+) (\{.*\})$/is,
    wishes: ([, name = "", input = ""]) => [{ kind: "named", name, input: JSON.parse(input) }],
  },
  {
    asks: /^(?:please |can you |could you )*(?:run|execute) (?:`([^`]+)`|(?!(?:the|my|all|an?|it) )([^\n]+?))(?:(?<=\w)[.?])?$/i,
    // "Run the tests" doesn't get here, as a command can't begin with such a word unless it is in
    // backticks. A final dot is dropped after a word, as in "run ls -la.", but kept in "run ls .".
    wishes: ([, quoted, plain = ""]) => [
      { kind: "shell", command: quoted ?? plain, purpose: "Run what the user asked for" },
    ],
  },
  {
    asks: new RegExp(`(?:change|replace|rename) ${WORDS} (?:to|with|by|into) ${WORDS} in ${FILE}`, "i"),
    wishes: ([, a, b, c, d, e, f, path = ""]) => [
      { kind: "read", path },
      { kind: "edit", path, from: a ?? b ?? c ?? "", to: d ?? e ?? f ?? "" },
    ],
  },
  {
    asks: new RegExp(`\\b(?:add|create|write|make)\\b.*?${FILE}`, "i"),
    wishes: ([, path = ""], prompt) => [{ kind: "write", path, content: newContent(path, prompt) }],
  },
  {
    asks: new RegExp(
      `\\b(?:read|show|open|explain|check|fix|summari[sz]e|look at|what(?:'s| is) in)\\b.*?${FILE}`,
      "i",
    ),
    wishes: ([, path = ""]) => [{ kind: "read", path }],
  },
  {
    asks: /\b(?:make a plan|plan how)\b/i,
    wishes: () => [
      {
        kind: "plan",
        steps: [
          { step: "Look at what is there", status: "completed" },
          { step: "Make the change", status: "in_progress" },
          { step: "Check that it works", status: "pending" },
        ],
      },
    ],
  },
  {
    asks: /\bask me (?:about |which |what )?(.+)/i,
    wishes: ([, subject = ""]) => [
      {
        kind: "ask",
        question: `Which ${subject.replace(/[.?!]+$/, "")} do you prefer?`,
        header: "Choice",
        options: [{ label: "The first" }, { label: "The second" }],
      },
    ],
  },
];

/** "Add a.txt, then run cat a.txt" holds two; a part without a wish makes it all talk. */
function wishesIn(prompt: string): Wish[] {
  // Each part is matched by itself, so rules anchored to the start also work after "then". "Add
  // a.txt, then run cat a.txt" gives a write and a shell wish.
  const parts = prompt.split(/,? (?:and )?then /i).map((part) => {
    for (const { asks, wishes } of WISHES) {
      const match = part.match(asks);
      if (match) return wishes(match, part);
    }
    return [];
  });
  return parts.every((wishes) => wishes.length > 0) ? parts.flat() : [];
}

/**
 * Other kinds give undefined, and their call goes out without words.
 */
function opening(wish: Wish): string | undefined {
  switch (wish.kind) {
    case "write":
      return `I'll create \`${wish.path}\`.`;
    case "read":
      return `Let me look at \`${wish.path}\`.`;
    case "shell":
      return "I'll run that for you.";
  }
}

function closing(wish: Wish, result: string): string {
  switch (wish.kind) {
    case "write":
      return `Done: **${wish.path}** is there and says:\n\n${fenced(wish.content)}`;
    case "edit":
      return `Done: in **${wish.path}** it now says \`${wish.to}\` instead of \`${wish.from}\`.`;
    case "read":
      return `Here is what **${wish.path}** holds:\n\n${fenced(result)}`;
    case "shell":
      return `\`${wish.command}\` ran${result ? ` and printed:\n\n${fenced(result)}` : " and printed nothing."}`;
    case "plan":
      return "The plan stands. I'd start with a look at what is there.";
    case "ask":
      return `Thank you. Your answer:\n\n${fenced(result)}`;
    case "named":
      return `\`${wish.name}\` answered:\n\n${fenced(result)}`;
  }
}

const LONGEST_QUOTE = 1500;

function fenced(text: string): string {
  const shown = text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE)}\n…` : text;
  // Looks at the shortened text, since that is what stands inside. A longer fence keeps backticks
  // in a file from ending the block early.
  const fence = shown.includes("```") ? "````" : "```";
  return `${fence}\n${shown.trimEnd()}\n${fence}`;
}
