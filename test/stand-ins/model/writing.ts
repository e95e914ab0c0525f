/*
 * Makes up the texts that the practice model gives: a Markdown answer, a run of words of a wanted
 * length, or the content of a new file. All of it comes from fixed texts and patterns matched
 * against the prompt, so the same prompt gives the same text each time. The first two name the
 * prompt's subject, which is what remains of its first line without the asking words.
 */
import { basename, extname } from "node:path";

/** A friendly answer in Markdown, with whatever kinds of block the prompt names. */
export function markdownAbout(prompt: string): string {
  const subject = subjectOf(prompt);
  // A prompt that leaves no subject is greeted as well. The word boundary keeps "history of Rome"
  // from passing for "hi".
  if (!subject || /^(hi|hello|hey|good (morning|evening))\b/i.test(prompt)) return GREETING;
  // Blocks come in the order of the table below, not in that of the prompt. Where none matches,
  // the general advice fills the middle.
  const blocks = BLOCKS.filter(({ asks }) => asks.test(prompt)).map(({ markdown }) => markdown);
  return [
    `Happy to help with **${subject}**.`,
    ...(blocks.length ? blocks : [ADVICE]),
    "Tell me which part matters most to you, and I'll go into it.",
  ].join("\n\n");
}

const GREETING = `Hello! I'm a small practice model, and I work with the tools that are here. You could ask me to:

- **add a file**: "Add a hello.txt that greets me"
- **run a command**: "Run ls"
- **change a text**: "Change hello to goodbye in hello.txt"

What shall we start with?`;

const ADVICE = `Three steps usually get there:

1. **Look** at what is there already, and write down what should be different.
2. **Change** the smallest thing that makes the difference.
3. **Check** it the way its users would, for instance with \`npm test\`.`;

/**
 * A new kind of block needs only an entry here. The patterns must stay without the g flag, since
 * test would then remember its position from one prompt to the next.
 */
const BLOCKS: { asks: RegExp; markdown: string }[] = [
  {
    asks: /\btable\b/i,
    markdown:
      "| Way | Effort | Result |\n|---|---:|---|\n| Quick | 1 h | works today |\n| Thorough | 5 h | lasts |",
  },
  {
    asks: /\b(code|function|script)\b/i,
    markdown:
      '```ts\nexport function greet(name: string): string {\n  return "Hello, " + name;\n}\n\nconsole.log(greet("world"));\n```',
  },
  {
    asks: /\b(diagram|flow ?chart)\b/i,
    markdown:
      "```mermaid\nflowchart LR\n  Idea --> Draft --> Review\n  Review -->|changes| Draft\n  Review --> Done\n```",
  },
  {
    asks: /\b(formula|equation|maths?)\b/i,
    markdown:
      "Inline it reads $a^2 + b^2 = c^2$, and on its own:\n\n$$\n\\int_0^1 x^2 \\, dx = \\frac{1}{3}\n$$",
  },
  { asks: /\blinks?\b/i, markdown: "More stands in the [documentation](https://example.com/docs)." },
  { asks: /\bquote\b/i, markdown: "> Simple things should be simple, complex things should be possible." },
];

const SENTENCES = [
  "It starts with a question that somebody cared enough to ask.",
  "From there, one thing leads to another, and each step rests on the one before.",
  "Some of it is hard to see at first, so it pays to go slowly and look twice.",
  "What seems like a detail often turns out to carry the rest.",
  "Those who know it well keep coming back to the same few ideas.",
];

/** As many words as were asked for, in paragraphs. */
export function wordsAbout(prompt: string, count: number): string {
  const words = [`A few words about ${subjectOf(prompt)}.`];
  const sentencesPerParagraph = 5;
  // Whole sentences are added until there are enough words, starting over after the last one, and
  // the surplus is cut off below. The text may therefore end in the middle of a sentence.
  for (let sentence = 0; words.length < count; sentence++) {
    const next = (SENTENCES[sentence % SENTENCES.length] ?? "").split(" ");
    // The break is glued to the sentence's first word, so it doesn't count as a word of its own.
    // Joining puts a space before it, which the last step removes again.
    if (sentence % sentencesPerParagraph === 0) next[0] = `\n\n${next[0]}`;
    words.push(...next);
  }
  return words.slice(0, count).join(" ").replaceAll(" \n", "\n");
}

/**
 * Strips as many leading phrases as follow one another, then the closing marks: "Can you explain
 * closures?" gives "closures", and "Write 200 words about the sea." gives "the sea". Lines after
 * the first are ignored.
 */
function subjectOf(prompt: string): string {
  return prompt
    .split("\n", 1)[0]
    ?.replace(
      /^((please|can you|could you|think about|explain|what is|what are|how do I|how does|help me( with)?|(write|make|create|give|draw|show|tell)( me)?|\d+ words|about)\s+)+/i,
      "",
    )
    .replace(/[.?!]+$/, "") as string;
}

/** What a new file holds: the words that the prompt gives, or something fitting for its name. */
export function newContent(path: string, prompt: string): string {
  // A fenced block goes before a quoted text, and the quote must follow a word such as "with" or
  // "says". An empty fence ends the search too, and the content then depends on the name.
  const given =
    prompt.match(/```\w*\n(.*?)```/s)?.[1] ??
    prompt.match(/\b(?:with|containing|says|saying)\b[^"“`]*["“`]([^"”`]+)["”`]/i)?.[1];
  if (given) return given.replace(/\n?$/, "\n");
  const name = basename(path, extname(path));
  // The whole prompt is searched, so a file name such as hello.txt in it is enough for a greeting.
  const greets = /greet|hello/i.test(prompt);
  // For "docs/notes.md" the name is "notes" and the heading "Notes". Extensions not listed, or
  // none at all, get a plain line with the full file name.
  switch (extname(path)) {
    case ".md":
      return `# ${name.charAt(0).toUpperCase()}${name.slice(1)}\n\n${greets ? "Hello! Good to see you." : "The first notes go here."}\n`;
    case ".json":
      return `${JSON.stringify({ name }, null, 2)}\n`;
    case ".js":
    case ".ts":
      return `console.log("Hello from ${name}!");\n`;
    case ".py":
      return `print("Hello from ${name}!")\n`;
    case ".html":
      return `<!doctype html>\n<title>${name}</title>\n<h1>Hello!</h1>\n`;
    default:
      return greets ? "Hello! Good to see you.\n" : `This is ${basename(path)}.\n`;
  }
}
