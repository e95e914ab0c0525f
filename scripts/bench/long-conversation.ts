import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CDPSession, Page } from "playwright-core";
import { prompt, send } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { fillHome, type GivenEntry } from "../../test/fixtures/filled-home.ts";
import { wordsAbout } from "../../test/stand-ins/model/writing.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import type { Figure } from "./figure.ts";
import { keyMs, longestTaskMs, scriptSeconds, scrollThrough, watchWork } from "./page-work.ts";

const TURNS = 300;
const OTHERS = ["corals", "kelp", "buoys"];
const TOKENS_PER_SECOND = 40;
const LEFT_CONVERSATIONS = 10;
const LONG_TEXT_LINES = 20_000;
const PATIENCE_MS = 180_000;
const LOOK_EVERY_MS = 50;
const PIECES = 60;

/** A conversation of 300 turns with tool calls, code and tables, while three others are being answered. */
export async function longConversation(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  const turns = Array.from({ length: TURNS }, (_, number) => workedTurn(number));
  const extra = { backend: "opencode" };
  await fillHome(home, {
    chats: [
      { name: "Long", turns, extra },
      { name: "Long code", answer: `Here it is:\n\n\`\`\`tsx\n${longText().join("\n")}\n\`\`\`\n`, extra },
      { name: "Long edit", turns: [longEdit()], extra },
      ...Array.from({ length: LEFT_CONVERSATIONS }, (_, number) => ({
        name: `Left ${number}`,
        turns: turns.slice(0, 50),
        extra,
      })),
    ],
  });
  const model = await startModel({ tokensPerSecond: TOKENS_PER_SECOND });
  const program = await startProgram({ home, models: settingsFor(model.url) });
  const { page } = program;
  // Nothing here has a limit of its own: a busy machine measures later, not worse.
  page.setDefaultTimeout(PATIENCE_MS);
  try {
    const session = await watchWork(page);
    const open = async (name: string) => {
      await page.getByRole("button", { name, exact: true }).click();
      await page.getByRole("main").getByText(name, { exact: true }).first().waitFor();
    };
    // The first one of all loads the conversation's page.
    await open("Left 0");
    // Neither of these looks at names or texts: the driver goes through the page for them, on the page's own time.
    const colours = () =>
      page.waitForFunction("document.querySelector('[data-code-tokens] [style*=color]')", undefined, {
        polling: LOOK_EVERY_MS,
      });
    // The pointer is put in place first, so that the measured part needs no search for the button.
    await page.getByRole("button", { name: "Long code", exact: true }).hover();
    const code = await longestTaskMs(page, async () => {
      await page.mouse.down();
      await page.mouse.up();
      await colours();
    });
    await page.getByRole("button", { name: "Long edit", exact: true }).click();
    // Found and waited for outside the measurement, which then holds the click and the colouring.
    const step = page.locator("[data-step] button[aria-expanded=false]").first();
    await step.waitFor();
    const edit = await longestTaskMs(page, async () => {
      await step.click();
      await colours();
    });
    // Read while "Long edit" is open, as is the second reading, so that the difference is what
    // opening and leaving the ten conversations adds.
    const before = await heapMegabytes(session);
    for (let number = 0; number < LEFT_CONVERSATIONS; number++) await open(`Left ${number}`);
    // Leaves the last of the ten; otherwise it would still be on show and count as kept.
    await open("Long edit");
    // The last one goes a moment after its title has.
    await page.getByText("Change it all", { exact: true }).waitFor();
    const kept = (await heapMegabytes(session)) - before;
    for (const subject of OTHERS) {
      await page.getByRole("button", { name: "New", exact: true }).click();
      await send(page, `5000 words about ${subject}`);
      // The answer has to have begun before the next round leaves this conversation.
      await page.getByRole("article").first().waitFor();
    }
    const opening = await timeToOpen(page, "Long");
    const { lateFrames } = await scrollThrough(page, session);
    const piece = await scriptForPiece(page, session);
    // Comes after scriptForPiece, whose prompt has started the fourth answer.
    const key = await keyMs(page, prompt(page));
    return [
      {
        what: "A piece of text in it, while three others grow",
        measured: piece,
        limit: 8,
        unit: "ms of script",
      },
      { what: "A conversation of 300 turns opens", measured: opening, limit: 1000, unit: "ms" },
      { what: "Late frames when it is scrolled", measured: lateFrames, limit: 0, unit: "frames" },
      { what: "A key in its prompt while four answers come", measured: key, limit: 16, unit: "ms" },
      { what: "Kept of ten conversations that were left", measured: kept, limit: 5, unit: "MB" },
      { what: "Longest task for 20,000 lines of code", measured: code, limit: 50, unit: "ms" },
      { what: "Longest task for a change of 20,000 lines", measured: edit, limit: 50, unit: "ms" },
    ];
  } finally {
    await program.end();
    await model.close();
    rmSync(home, { recursive: true, force: true });
  }
}

/** All that the page computes while an answer grows, for each time that it has grown. */
async function scriptForPiece(page: Page, session: CDPSession): Promise<number> {
  // Counted before sending: with 4 articles there, nth(4) is the fifth, the new answer.
  const answers = await page.getByRole("article").count();
  await send(page, "5000 words about everything");
  await page.getByRole("article").nth(answers).waitFor();
  const grow = (pieces: number) =>
    page.evaluate(
      (pieces) =>
        new Promise<void>((resolve) => {
          const answer = [...document.querySelectorAll("article")].at(-1) ?? document.body;
          let grown = 0;
          const observer = new MutationObserver(() => {
            // An observer is called once for a batch of changes, so a piece is one such batch and
            // not one changed node. With 60 pieces, the sixtieth call resolves.
            if (++grown < pieces) return;
            observer.disconnect();
            resolve();
          });
          observer.observe(answer, { subtree: true, childList: true, characterData: true });
        }),
      pieces,
    );
  // What the sending itself has set off is over then.
  await grow(PIECES);
  const before = await scriptSeconds(session);
  await grow(PIECES);
  // From seconds to milliseconds for one piece: 0.3 s over 60 pieces is 5 ms.
  return (((await scriptSeconds(session)) - before) * 1000) / PIECES;
}

/** From the click to the frame that shows the last answer. */
async function timeToOpen(page: Page, name: string): Promise<number> {
  // Not awaited until the end: the listener has to be in the page before the click, and the
  // promise settles only after it.
  const elapsed = page.evaluate(
    (last) =>
      new Promise<number>((resolve) => {
        let clickedAt = Number.NaN;
        // Capturing on the window comes before the handlers of the page's own elements, so their
        // work is inside the time.
        addEventListener("click", () => (clickedAt = performance.now()), { capture: true, once: true });
        const look = () => {
          // Looks once a frame for the text that ends turn 299, the last one. The clock stops a
          // frame after it is found, so that the update has had a chance to be painted.
          if (![...document.querySelectorAll("article")].at(-1)?.textContent?.includes(last)) {
            requestAnimationFrame(look);
          } else requestAnimationFrame(() => resolve(performance.now() - clickedAt));
        };
        look();
      }),
    `Step ${TURNS - 1} is done`,
  );
  await page.getByRole("button", { name, exact: true }).click();
  return elapsed;
}

async function heapMegabytes(session: CDPSession): Promise<number> {
  // Collected first, so that garbage doesn't count as memory in use.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  return usedSize / 2 ** 20;
}

function workedTurn(number: number): GivenEntry[] {
  const code = longText().slice(number, number + 30);
  return [
    { type: "user", content: `Take step ${number}, please`, status: "sent" },
    { type: "thinking", content: wordsAbout("what to do", 40), status: "completed" },
    call(`read-${number}`, {
      kind: "read",
      title: "read",
      rawInput: { filePath: "/reef/survey.tsx" },
      content: [{ type: "content", content: { type: "text", text: code.join("\n") } }],
    }),
    call(`run-${number}`, {
      kind: "execute",
      title: "npm test",
      rawInput: { command: "npm test" },
      content: [{ type: "content", content: { type: "text", text: wordsAbout("the output", 150) } }],
    }),
    editOf(`edit-${number}`, code, code.with(9, `const step = ${number};`)),
    {
      type: "assistant",
      status: "completed",
      isFinal: true,
      content: `${wordsAbout("the reef", 60)}

| Site | Cover |
| --- | ---: |
| North | ${number} % |
| South | 12 % |

\`\`\`tsx
${code.slice(0, 12).join("\n")}
\`\`\`

Step ${number} is done.`,
    },
  ];
}

function longEdit(): GivenEntry[] {
  const before = longText();
  const after = before.map((line, number) => (number % 3 === 0 ? `${line} // changed` : line));
  return [{ type: "user", content: "Change it all", status: "sent" }, editOf("edit", before, after)];
}

function editOf(id: string, before: string[], after: string[]): GivenEntry {
  const diff = {
    type: "diff",
    path: "/reef/survey.tsx",
    oldText: before.join("\n"),
    newText: after.join("\n"),
  };
  return call(id, { kind: "edit", title: "edit", content: [diff] });
}

function call(toolCallId: string, told: Record<string, unknown>): GivenEntry {
  // told is spread last, so a status given there would replace the one in raw, though not the one
  // on the entry around it.
  const raw = { toolCallId, status: "completed", ...told };
  return { type: "tool_call", toolCallId, status: "completed", kind: String(told.kind), raw };
}

function longText(): string[] {
  return Array.from({ length: LONG_TEXT_LINES }, (_, number) =>
    number % 6 === 5
      ? "}"
      : `  const site${number} = await readSamples("north/${number}.csv", { cover: ${number} });`,
  );
}
