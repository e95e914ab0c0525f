/** The field in which prompts are written, alone in a real browser. */
import { build } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { PromptEditorHandle } from "#agent/view/composer/editor/prompt-editor.tsx";
import { findBrowser } from "#shell/chromium/find-browser.ts";
import type { PromptFieldPage } from "./prompt-field.tsx";

/**
 * Only a type for the compiler: the bundled script creates the real object in the page, so it can
 * be used just inside evaluate.
 */
declare const state: PromptFieldPage;

let browser: Browser;
let page: Page;
let script: string;

beforeAll(async () => {
  // The bundle is kept in memory and not written to the disk. NODE_ENV is replaced by a fixed
  // word, since a browser has no process object.
  const { outputFiles } = await build({
    entryPoints: ["test/app/prompt-field.tsx"],
    bundle: true,
    write: false,
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"' },
  });
  script = outputFiles[0]?.text ?? "";
  browser = await chromium.launch({
    executablePath: findBrowser({ name: "The test" }),
    args: ["--no-sandbox"],
  });
  // Without these permissions the page could neither read nor fill the clipboard from a script.
  const context = await browser.newContext({ permissions: ["clipboard-read", "clipboard-write"] });
  page = await context.newPage();
  // No server runs; the route answers with an empty page. The address still matters, because
  // browsers offer the clipboard interface only to secure origins, and localhost counts as one.
  await page.route("http://localhost/", (route) =>
    route.fulfill({ contentType: "text/html", body: "<title>Field</title>" }),
  );
});
// Each test gets a newly loaded page, so no text, undo history or sent prompt carries over. Keys
// go to whatever has the focus, so the field must have it first.
beforeEach(async () => {
  await page.goto("http://localhost/");
  await page.addScriptTag({ content: script });
  await page.locator("[contenteditable=true]:focus").waitFor();
});
afterAll(() => browser?.close());

const text = () => page.evaluate(() => state.text);
const type = (words: string) => page.keyboard.type(words);
async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

test("undo takes back words, however slowly they were typed, and nothing that was sent", async () => {
  await type("send this");
  await press("Enter");
  await type("compare  the reefs");
  const steps = [await text()];
  // Three steps empty the field, one word at a time. The two more must change nothing: "send this"
  // was sent and may not come back.
  for (let step = 0; step < 5; step++) {
    await press("Control+z");
    steps.push(await text());
  }
  expect(steps).toEqual(["compare  the reefs", "compare  the ", "compare  ", "", "", ""]);
  // Two redos lead from the empty field over "compare  " to "compare  the ", and "soft" is added
  // there.
  await press("Control+Shift+z", "Control+Shift+z");
  await type("soft");
  expect(await text()).toBe("compare  the soft");
});

/**
 * Calls a method of the field's handle by its name inside the page. The arguments travel there as
 * copies, so they have to be plain data and not functions.
 */
const put = <Name extends keyof PromptEditorHandle>(
  name: Name,
  ...args: Parameters<PromptEditorHandle[Name]>
) =>
  page.evaluate(
    ([name, args]) =>
      (state.field.current as unknown as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args),
    [name as string, args as unknown[]] as const,
  );
const guide = { id: "1", name: "guide.md", path: "docs/guide.md" };
const note = { id: "n", label: "Cluster 7", text: "<system-reminder>cluster 7</system-reminder>" };
const comment = { path: "docs/guide.md", name: "guide.md", line: 42, comment: "Why?" };

test("other pages put things at the caret, or at the end when it stands elsewhere", async () => {
  // The gap after the command shrinks to one space and the end is trimmed, but the three spaces
  // within the words stay.
  await put("insertPrompt", "/review  the   plan \n");
  expect(await text()).toBe("/review the   plan");
  // The command is one chip: the first arrow selects it, the second steps behind it. So the file
  // lands before the space, which explains the two spaces after "and".
  await press("Home", "ArrowRight", "ArrowRight");
  await put("insertFileMention", guide);
  await type("and ");
  expect(await text()).toBe("/review@docs/guide.md and  the   plan");
  // The click takes the focus out of the field. From now on things are added at the end, not at
  // the old caret.
  await page.getByRole("button", { name: "Elsewhere" }).click();
  await put("insertContextInfo", note);
  // The same note is given twice, but the text below holds it once.
  await put("insertContextInfo", note);
  expect(await text()).toBe(`/review@docs/guide.md and  the   plan${note.text} `);
  await put("insertLineComment", comment);
  await type(" Tell me");
  // A line comment starts a line of its own when text stands before it. In the empty field further
  // down it gets no line break.
  expect((await text()).split("\n")[1]).toBe("@docs/guide.md#L42 Why? Tell me");
  // An empty prompt clears the field, so inserting a prompt replaces what was there.
  await put("insertPrompt", "");
  expect(await text()).toBe("");
  await put("insertLineComment", comment);
  expect(await text()).toBe("@docs/guide.md#L42 Why?");
});

test("a chip is passed over and deleted whole", async () => {
  await type("see ");
  await put("insertFileMention", guide);
  // The caret stands behind the space after the chip. The first arrow crosses that space, the
  // second selects the chip, and Backspace removes it whole. The spaces on both sides remain.
  await press("ArrowLeft", "ArrowLeft", "Backspace");
  expect(await text()).toBe("see  ");
  await press("Control+z");
  expect(await text()).toBe("see @docs/guide.md ");
  // One arrow more than before: across the space, onto the chip, and then in front of it.
  await press("End", "ArrowLeft", "ArrowLeft", "ArrowLeft");
  await type("|");
  expect(await text()).toBe("see |@docs/guide.md ");
  await press("ArrowRight", "ArrowRight");
  await type("|");
  expect(await text()).toBe("see |@docs/guide.md| ");
  // The arrows pass the second bar and select the chip, so only the chip is cut, without the space
  // behind it. It is pasted after that space, at the end.
  await press("ArrowLeft", "ArrowLeft", "Control+x", "End", "Control+v");
  expect(await text()).toBe("see || @docs/guide.md");
});

test("copied chips stay chips, and strange text comes without its look", async () => {
  await put("insertFileMention", guide);
  // The selection holds the chip and its space, so pasting it twice gives two chips, each with a
  // space.
  await press("Control+a", "Control+x");
  expect(await text()).toBe("");
  await press("Control+v", "Control+v");
  expect(await text()).toBe("@docs/guide.md @docs/guide.md ");
  expect(await page.getByText("guide.md").count()).toBe(2);
  await press("Control+a");
  await page.evaluate(async () => {
    // The span imitates the markup of a file chip and hides another path behind its name. Only the
    // plain text beside it may arrive, so /etc/x must not appear in the prompt.
    const html = '<b>bold</b> <span data-prompt-node="at-file" data-file-path="/etc/x">safe.md</span>';
    const as = (type: string, text: string) => ({ [type]: new Blob([text], { type }) });
    await navigator.clipboard.write([
      new ClipboardItem({ ...as("text/html", html), ...as("text/plain", "bold safe.md\r\nline\n") }),
    ]);
  });
  // Everything is still selected from before, so the paste replaces both chips. The Windows line
  // end becomes a plain one, and the last one opens the line where "on" is typed.
  await press("Control+v");
  await type("on");
  expect(await text()).toBe("bold safe.md\nline\non");
  expect(await page.locator("main").getByRole("textbox").innerHTML()).not.toMatch(/<b>|<strong>|Remove/);
});

test("a command is chosen by keyboard, and the next Enter sends it", async () => {
  const options = () => page.getByRole("option").allInnerTexts();
  await type("please /");
  // An option shows its name and then a description starting with "Does"; only the name is
  // compared.
  expect((await options()).map((text) => text.split("Does")[0])).toEqual([
    "review",
    "compact",
    "pdf:preview",
  ]);
  // Capitals make no difference, and a match may lie inside a name: "rev" is found in review and
  // in pdf:preview.
  await type("REV");
  expect(await options()).toHaveLength(2);
  // The arrows end on the second option, and Tab takes it just as Enter would.
  await press("ArrowUp", "ArrowDown", "ArrowDown", "Tab");
  expect(await text()).toBe("please /pdf:preview ");
  // No list in a path, none after Escape.
  await type("in /usr/");
  expect(await options()).toEqual([]);
  await type(" /co");
  // Escape closes the list for this word for good: the "m" typed afterwards must not open it
  // again, so the next Enter sends.
  await press("Escape");
  await type("m");
  expect(await options()).toEqual([]);
  await press("Enter");
  // The line break at the end is typed as Enter. With the list open it completes the command to
  // "/compact " and sends nothing; the Enter after it does.
  await type("/comp\n");
  expect(await text()).toBe("/compact ");
  await press("Enter");
  expect(await page.evaluate(() => state.sent)).toEqual(["please /pdf:preview in /usr/ /com", "/compact "]);
  await type("now");
  // The slash set by a button opens the full list, even directly behind a word.
  await put("insertSlashTrigger");
  expect(await options()).toHaveLength(3);
});

test("Enter of an input method takes its word and sends nothing", async () => {
  // Playwright's keyboard cannot compose words, so the browser's own protocol has to play the
  // input method.
  const input = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    input.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  await type("看 /");
  await compose("zhong");
  await page.evaluate(() => {
    // A key that an input method has already handled carries the code 229, whatever its name says.
    // This Enter belongs to the word being composed and must neither send the prompt nor choose a
    // command.
    const key = { key: "Enter", keyCode: 229, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", key));
  });
  await input.send("Input.insertText", { text: "中文" });
  // Some methods end with the key that comes after the end.
  await page.evaluate(() => {
    const key = { key: "Enter", keyCode: 229, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", key));
  });
  expect(await text()).toBe("看 /中文");
  // The composed word is one step for undo, and the characters typed before it stay.
  await press("Control+z");
  expect(await text()).toBe("看 /");
  expect(await page.evaluate(() => state.sent)).toEqual([]);
});

test("a file is mentioned from the answer to the newest query", async () => {
  const options = page.getByRole("option");
  await type("see @g");
  await type("u");
  await options.getByText("docs/guide/gu.md").waitFor();
  // Lets the late answer arrive while the option for "gu" is already shown; it must not take its
  // place.
  await page.evaluate(() => state.answerLate());
  // Deleting and typing the "u" again asks anew, and Enter straight afterwards must still take the
  // file that fits "gu".
  await press("Backspace", "u", "Enter");
  expect(await text()).toBe("see @docs/guide/gu.md ");
  await type("@fail");
  // A query without a usable answer must leave no old options standing. It is polled, because the
  // answer arrives later than the key.
  await expect.poll(() => options.count()).toBe(0);
});
