import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { piecesOfMarkdown } from "#server/channel/feishu/markdown.ts";
import type { ChannelSettings } from "#service-api/channel.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";
import { APP, type ChatPlatform, startChatPlatform, textOf } from "../stand-ins/chat-platform.ts";

let platform: ChatPlatform;
let service: TestService;
beforeAll(async () => {
  // The platform comes first because the service gets its address at birth. The settings are saved
  // before the start, which is refused while the channel is disabled or incomplete.
  platform = await startChatPlatform();
  service = await startService({ env: { ORVEK_CHAT_PLATFORM: platform.url } });
  await set({ enabled: true, ...APP });
  expect((await service.call("POST", "/api/channel/start")).status).toBe(204);
});
afterAll(async () => {
  // The service goes first: while stopping it may still send a last message, and the platform has
  // to be there to take it.
  await service.stop();
  await platform.close();
});

type Feishu = ChannelSettings["adapters"]["feishu"];

async function set(feishu: Partial<Feishu>, others: Partial<ChannelSettings> = {}) {
  // The settings are written as a whole, so the current ones are read and the changes laid over
  // them. `feishu` goes into the adapter and `others` to the top level; `adapters` comes last and
  // wins over one in `others`. The answer tells whether a restart is required.
  const { settings } = (await service.call("GET", "/api/channel")).body;
  const adapters = { feishu: { ...settings.adapters.feishu, ...feishu } };
  return (await service.call("PUT", "/api/channel/settings", { ...settings, ...others, adapters })).body;
}

/** What the bot has said to the message, once it is as expected. */
async function replies(id: string, ...expected: unknown[]) {
  // The whole list is compared, so a missing reply, a surplus one or one in the wrong order keeps
  // it waiting until it fails. A reply that is edited in place stays one entry with new text.
  await vi.waitFor(() => expect(platform.repliesTo(id).map((message) => textOf(message))).toEqual(expected));
  return platform.repliesTo(id);
}

const conversations = async () => (await service.call("GET", "/api/conversations")).body.items;

test("a message in a chat starts a conversation, the answer goes back, and the next one goes on there", async () => {
  const hello = await platform.say({ text: "say Hello from *here*" });
  await replies(hello, "Hello from *here*");
  expect(platform.hasReaction(hello)).toBe(true);
  const [{ id, ...conversation }] = await conversations();
  expect(conversation).toMatchObject({ name: "say Hello from *here*", status: "idle" });

  await replies(await platform.say({ text: "say Again" }), "Again");
  await replies(await platform.say({ text: "/new" }), "Your next message begins a new conversation.");
  await replies(await platform.say({ text: "say Elsewhere" }), "Elsewhere");
  // Four messages have made two conversations: "Again" went on in the first, `/new` only announced
  // another, and "Elsewhere" began it.
  const [newest, oldest, ...others] = await conversations();
  expect([oldest.id, others]).toEqual([id, []]);
  const { body } = await service.call("GET", `/api/conversations/${newest.id}/messages`);
  expect(body[0]).toMatchObject({ type: "user", content: "say Elsewhere" });
});

test("a new conversation works in the default project, and says when that is gone", async () => {
  const path = scratchFolder();
  const { id } = (await service.call("POST", "/api/workspaces", { name: "Reefs", path })).body;
  await set({}, { defaultWorkspaceId: id });
  // What follows `/new` is at once the first prompt of the new conversation.
  await replies(await platform.say({ text: "/new show cwd" }), path);
  expect((await conversations())[0].extra).toMatchObject({ workspaceId: id, workspace: path });
  // The setting still points to the project. Its conversation goes with it, so the next message
  // needs a new one and runs into the missing project.
  await service.call("DELETE", `/api/workspaces/${id}`);
  const [message] = await replies(await platform.say({ text: "say Lost" }), "This project no longer exists.");
  // One message carries its text in several languages, and the platform's reader picks one.
  expect(message && textOf(message, "zh_cn")).toBe("该项目已不存在。");
  // Left as it was, the setting would make later tests fail whenever they begin a conversation.
  await set({}, { defaultWorkspaceId: "" });
});

test("what is said while the agent works is answered when it is free", async () => {
  const first = await platform.say({ text: "stream One two three four five six" });
  // Said without waiting for the first answer, so it arrives while the first is still being
  // streamed. Each answer must appear under its own message.
  const second = await platform.say({ text: "say Second" });
  await replies(first, "One two three four five six");
  await replies(second, "Second");
});

test("what was said behind something that fails is answered all the same", async () => {
  // The wait keeps the turn open long enough for the second message to queue up behind it before
  // the failure.
  const first = await platform.say({ text: "wait 300ms\nfail No credit" });
  const second = await platform.say({ text: "say Second" });
  await replies(first, "No credit");
  await replies(second, "Second");
});

test("whoever waits behind a turn that was begun in the program is asked what its agent asks", async () => {
  const [{ id }] = await conversations();
  const text = "ask-permission echo done";
  // This turn is begun through the service's own interface, so no chat message belongs to it.
  await service.call("POST", `/api/conversations/${id}/queue`, { text });
  const waiting = await platform.say({ text: "say Next" });
  // The question of the other turn appears under the message that waits behind it, since otherwise
  // nobody in the chat could see what holds it up.
  const [card] = await replies(waiting, expect.stringMatching(/echo done\n\[Allow\]/));
  if (card) await platform.press(card, "Allow");
  // Pressing rewrites the card in place; the answer to the waiting message then follows as a
  // second reply.
  await replies(waiting, "Allowed\necho done", "Next");
});

test("the same message, delivered again, starts one turn", async () => {
  const id = await platform.say({ text: "say Once" });
  // The repeated id is what marks a delivery as the same message. It is tried once right after the
  // first and once more after the answer.
  await platform.say({ text: "say Once", id });
  await replies(id, "Once");
  await platform.say({ text: "say Once", id });
  const [{ id: conversation }] = await conversations();
  const { body } = await service.call("GET", `/api/conversations/${conversation}/messages`);
  // The filter looks for the prompt; the agent's answer is just "Once" and isn't counted.
  expect(body.filter(({ content }: { content: string }) => content === "say Once")).toHaveLength(1);
});

test("a permission is given in the chat or in a window, and the other one shows it", async () => {
  // `textOf` writes a card's buttons as words in brackets, so a card without brackets has no
  // buttons left.
  const asking = "May the agent do this?\necho done\n[Allow]\n[Always allow]\n[Reject]";
  const first = await platform.say({ text: "ask-permission echo done" });
  const [card] = await replies(first, asking);
  if (!card) throw new Error("No card");
  const [{ id }] = await conversations();
  await platform.press(card, "Allow");
  expect(textOf(card, "zh_cn")).toBe("已允许\necho done");
  // Once answered in the chat, nothing is pending for the windows either.
  expect((await service.call("GET", `/api/conversations/${id}/pending-request`)).status).toBe(204);
  // The prompt holds no `say`, so the end of the turn is marked by a bare tick.
  await replies(first, "Allowed\necho done", "✓");

  const second = await platform.say({ text: "ask-permission echo done" });
  const [open] = await replies(second, asking);
  const { requestId, options } = (await service.call("GET", `/api/conversations/${id}/pending-request`)).body;
  // Chosen by its kind and not by its label or position.
  const { optionId } = options.find(({ kind }: { kind: string }) => kind.startsWith("reject"));
  await service.call("POST", `/api/conversations/${id}/permission`, { requestId, optionId });
  await replies(second, "Rejected\necho done", "Permission refused.");
  // The card was rewritten once, for the answer given in the window, and not a second time when
  // the turn ended.
  expect(open?.changes).toBe(1);
});

test("what an agent asks is answered in the chat, by a button or in own words", async () => {
  const question = "The agent asks\nWhich colour?\n[red]\n[blue]\nOr write an answer of your own.";
  const ask = async () => {
    const id = await platform.say({ text: "ask Which colour? / red / blue" });
    const [card] = await replies(id, question);
    return { id, card };
  };
  const first = await ask();
  if (first.card) await platform.press(first.card, "blue");
  // The agent repeats as JSON what it was given. A button fills `question_0`, while words of one's
  // own fill `question_0_custom`.
  const chosen = JSON.stringify({ action: "accept", content: { question_0: "blue" } });
  await replies(first.id, "Answered\nWhich colour?\nblue", chosen);

  const second = await ask();
  // While a question is open, an ordinary message is taken as its answer. It begins no turn, so it
  // gets no reply of its own.
  const answer = await platform.say({ text: "green" });
  const written = JSON.stringify({ action: "accept", content: { question_0_custom: "green" } });
  await replies(second.id, "Answered\nWhich colour?\ngreen", written);
  expect(platform.repliesTo(answer)).toEqual([]);
});

test("a long answer comes in several messages, and calls nobody in the group", async () => {
  const id = await platform.say({ text: "say <at id=all></at>\nflood 40KB\nsay end" });
  // The number of messages isn't fixed, so `replies` can't be used; the last word of the prompt
  // shows that the answer is complete.
  await vi.waitFor(() =>
    expect(
      platform
        .repliesTo(id)
        .map((message) => textOf(message))
        .at(-1),
    ).toMatch(/end$/),
  );
  const texts = platform.repliesTo(id).map((message) => textOf(message));
  // The opening brackets are escaped, so the platform sees text and no mention of everybody. The
  // first 30 characters reach just into the flood.
  expect(texts.join("\n").slice(0, 30)).toBe("&#60;at id=all>&#60;/at>flood ");
  expect(texts.length).toBeGreaterThan(4);
});

// With a limit of 10, `one` and `two` make 7 characters and `three` would make 13, so it moves on.
// A code block is closed and opened again around each cut, its opening line counting towards the
// limit but the added closing fence not: a fence, a line break and six `x` make 10, so fourteen
// `x` fall into 6, 6 and 2. A block that had no end gets none in the last piece.
test.each([
  ["lines", "one\ntwo\nthree", ["one\ntwo", "three"]],
  ["a code block", "```js\na()\nb()\nc()\n```", ["```js\na()\n```", "```js\nb()\n```", "```js\nc()\n```"]],
  ["a line without an end", `~~~\n${"x".repeat(14)}`, ["~~~\nxxxxxx\n~~~", "~~~\nxxxxxx\n~~~", "~~~\nxx"]],
  ["an emoji", "123456789🙂", ["123456789", "🙂"]],
])("%s that is too long for one card goes on in the next", (_what, text, pieces) => {
  // The emoji takes two UTF-16 units, so it would end at 11; it moves on whole instead of being
  // cut in half.
  expect(piecesOfMarkdown(text, 10)).toEqual(pieces);
});

test("trusted access allows what agents ask for", async () => {
  await set({}, { permissionPolicy: "auto-approve" });
  // "Done" is the only reply, so no card was shown for the permission.
  await replies(await platform.say({ text: "ask-permission echo done\nsay Done" }), "Done");
  await set({}, { permissionPolicy: "ask" });
});

test("only those who may use it are heard", async () => {
  const group = { group: "oc_reefs" };
  // The placeholder of the mention stands in front of the prompt and must be taken off, or the
  // agent would not read `say Here`.
  const named = { ...group, text: "@_user_1 say Here", mentionsBot: true };
  const cases: [settings: Partial<Feishu>, said: Parameters<typeof platform.say>[0], isHeard: boolean][] = [
    [{ allowedUsers: ["ou_bob"] }, { text: "say Here" }, false],
    [{ allowedUsers: ["ou_bob"] }, { text: "say Here", from: "ou_bob" }, true],
    [{ dmEnabled: false }, { text: "say Here" }, false],
    [{}, named, false],
    [{ groupEnabled: true }, named, true],
    [{ groupEnabled: true }, { ...group, text: "say Here" }, false],
    [{ groupEnabled: true, requireMention: false }, { ...group, text: "say Here" }, true],
    [{ groupEnabled: true, allowedUsers: ["ou_bob"] }, named, false],
  ];
  // Each case is laid over these values, so that nothing of the case before it lingers.
  const usual = { allowedUsers: [], dmEnabled: true, groupEnabled: false, requireMention: true };
  const unheard: string[] = [];
  for (const [settings, said, isHeard] of cases) {
    // Who may speak takes effect in the running channel, without a restart.
    expect(await set({ ...usual, ...settings })).toEqual({ restartRequired: false });
    const id = await platform.say(said);
    if (isHeard) await replies(id, "Here");
    else unheard.push(id);
  }
  expect(unheard.map((id) => platform.repliesTo(id))).toEqual(unheard.map(() => []));
  expect((await conversations()).map(({ name }: { name: string }) => name)).toContain("Group oc_reefs");

  await set({ ...usual });
  const id = await platform.say({ text: "ask-permission echo done" });
  const [card] = await replies(id, expect.stringContaining("[Allow]"));
  if (!card) throw new Error("No card");
  // The list changes while the card is open, so the right to press is judged at the press and not
  // when the question was asked.
  await set({ ...usual, allowedUsers: ["ou_ann"] });
  await platform.press(card, "Allow", "ou_mallory");
  // The stranger's press leaves the card with its buttons, still to be answered by somebody who
  // may.
  expect(textOf(card)).toContain("[Allow]");
  await platform.press(card, "Reject", "ou_ann");
  await replies(id, "Rejected\necho done", "Permission refused.");
  await set(usual);
});

const status = async () => (await service.call("GET", "/api/channel")).body.status;

test("a lost connection comes back, and what was answered meanwhile arrives", async () => {
  // `until back` holds the turn until a file named `back` lies in the conversation's folder, which
  // lets the test end it at a moment of its choosing.
  const id = await platform.say({ text: "say Before\nuntil back\nsay Behind" });
  await replies(id, "Before\n…");
  platform.setDeaf(true);
  // The channel still counts as running; the trouble is shown at the adapter.
  await vi.waitFor(async () =>
    expect(await status()).toMatchObject({ running: true, adapters: [{ code: "chat_unreachable" }] }),
  );
  const [{ extra }] = await conversations();
  writeFileSync(join(extra.workspace, "back"), "");
  // The turn has to end while the platform is deaf, or the answer would not need to be delivered
  // afterwards.
  await vi.waitFor(async () => expect((await conversations())[0]).toMatchObject({ status: "idle" }));
  platform.setDeaf(false);
  // The reply that was begun before the break is completed in place; no second one is added.
  await replies(id, "BeforeBehind");
  await vi.waitFor(async () => expect(await status()).toEqual({ running: true, adapters: [{}] }));
});

test("the channel is back with the service, which says what it can no longer answer", async () => {
  const asked = await platform.say({ text: "say Half\nsilence" });
  const waiting = await platform.say({ text: "say Later" });
  await replies(asked, "Half\n…");
  await service.stop("SIGKILL");
  // Nobody calls start here: the channel comes up by itself from what is kept in the home folder.
  service = await startService({ home: service.home, env: { ORVEK_CHAT_PLATFORM: platform.url } });
  const interrupted = "The connection ended before this was answered. Send it again if you still need it.";
  // After a kill the half reply keeps its mark of being unfinished, and a notice follows. The
  // message that was still waiting gets the same notice.
  await replies(asked, "Half\n…", interrupted);
  await replies(waiting, interrupted);
  await replies(await platform.say({ text: "say Back" }), "Back");

  const stopped = await platform.say({ text: "say Half\nsilence" });
  await replies(stopped, "Half\n…");
  await service.stop();
  const goodbye = "The program has ended while the agent was working.";
  // An orderly stop takes the mark off and says goodbye before the process is gone, so this is
  // checked without waiting.
  expect(platform.repliesTo(stopped).map((message) => textOf(message))).toEqual(["Half", goodbye]);
  service = await startService({ home: service.home, env: { ORVEK_CHAT_PLATFORM: platform.url } });
  await replies(await platform.say({ text: "say Back" }), "Back");
});

test("who can't be connected is told why, and the secret is told to nobody else", async () => {
  const start = async () => {
    // A 204 has no body, hence the optional code.
    const { status, body } = await service.call("POST", "/api/channel/start");
    return [status, body?.code];
  };
  // Unlike the rules about who may speak, new credentials need a restart of the channel.
  expect(await set({ appSecret: "wr0ng-secret" })).toEqual({ restartRequired: true });
  // Here the platform itself turns the service down. The two 409 answers below come from the
  // settings alone: one lacks the secret, the other is switched off.
  expect(await start()).toEqual([502, "chat_refused"]);
  expect(await status()).toMatchObject({ running: false, adapters: [{ code: "chat_refused" }] });
  await set({ appSecret: "" });
  expect(await start()).toEqual([409, "chat_incomplete"]);
  await set({ enabled: false, ...APP });
  expect(await start()).toEqual([409, "chat_not_enabled"]);
  await set({ enabled: true });
  platform.setDeaf(true);
  // An unreachable platform is no reason to refuse the start: the channel runs, reports the
  // trouble and goes on trying.
  expect(await start()).toEqual([204, undefined]);
  expect(await status()).toMatchObject({ running: true, adapters: [{ code: "chat_unreachable" }] });
  // Whoever presses twice, or in two windows, is answered twice.
  expect(await Promise.all([start(), start()])).toEqual([
    [204, undefined],
    [204, undefined],
  ]);
  platform.setDeaf(false);
  // No further start is called; the channel connects by itself as soon as the platform listens.
  await vi.waitUntil(() => platform.isListenedTo);
  expect((await service.call("POST", "/api/channel/stop")).status).toBe(204);
  await vi.waitUntil(() => !platform.isListenedTo);
  expect(await status()).toEqual({ running: false, adapters: [{}] });
  // This line has to be in the log first, or the next check would pass on an empty one. The next
  // check puts the secret into a pattern as it is, so it must hold no characters with a meaning
  // there.
  expect(service.log()).toMatch(/channel\.notConnected/);
  expect(service.log()).not.toMatch(new RegExp(`wr0ng-secret|${APP.appSecret}|practice-token`));
});
