import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { AgentFailure } from "#server/agents/port.ts";
import { ProcessFamily } from "#server/agents/process-family.ts";
import { readTerminalOutputData } from "#transcript/harness-meta.ts";
import { readHarnessNotice } from "#transcript/harness-notice.ts";
import { createBench, isRunning, say } from "./runner-bench.ts";

/**
 * Assigned anew before each test, so it can only be read inside a test or a hook. The tables of
 * `test.each` are built earlier, when there is no bench yet, which is why they hold plain words
 * and switches instead of agents.
 */
let bench: ReturnType<typeof createBench>;
beforeEach(() => {
  bench = createBench();
});
// Runs after a failed test too, so a test may leave its sessions open.
afterEach(() => bench.close());

describe("a turn", () => {
  test("passes everything on unchanged and in order", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    // A kind of update that no protocol knows, with a nested `_meta`. The runner has to hand it on
    // whole instead of dropping it or picking out the fields it understands.
    const unknown = { sessionUpdate: "from_the_future", _meta: { any: { thing: 1 } } };

    const answer = await say(
      session,
      "think Hm",
      `update ${JSON.stringify(unknown)}`,
      "say Hello",
      "title Greeting",
    );

    expect(answer).toEqual({ stopReason: "end_turn" });
    // Each of the four scenes gives one update. The whole list is compared, so one that is lost,
    // doubled or out of turn fails the test.
    expect(heard.updates.map(({ sessionUpdate }) => sessionUpdate)).toEqual([
      "agent_thought_chunk",
      "from_the_future",
      "agent_message_chunk",
      "session_info_update",
    ]);
    expect(heard.updates[1]).toEqual(unknown);
    expect(heard.titles).toEqual(["Greeting"]);
  });

  test("gives the agent reminders, words, files and pictures", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    const files = ["notes.txt", "picture.png"].map((name) => join(bench.folder, name));
    // Three bytes that make no real picture, so "image/png" below can only come from the file's
    // name. In base64 "abc" is "YWJj", the data expected of the picture.
    for (const file of files) writeFileSync(file, "abc");

    await session.prompt({ reminders: ["It is Monday."], text: "show prompt", files });

    // The agent gets file URLs, while the reminder about the picture names the plain path. A text
    // file goes as a mere link; a picture goes with its data, and the reminder just before it
    // tells which file it is.
    const [notes, picture] = files.map((file) => pathToFileURL(file).href);
    expect(JSON.parse(heard.text)).toEqual([
      { type: "text", text: "<system-reminder>\nIt is Monday.\n</system-reminder>" },
      { type: "text", text: "show prompt" },
      { type: "resource_link", name: "notes.txt", uri: notes },
      {
        type: "text",
        text: `<system-reminder>\nThe next picture is the file ${files[1]}\n</system-reminder>`,
      },
      { type: "image", mimeType: "image/png", data: "YWJj", uri: picture },
    ]);
  });

  test("asks the user and takes his answer back", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    // The first two scenes leave no text behind, so `heard.text` is just the answer to the form,
    // and it can be parsed as JSON.
    await say(
      session,
      "ask-permission echo done > file.txt",
      "read file.txt",
      "ask Which colour? / Red / Blue",
    );
    // Extra fields are let through here, but the list of options must have exactly these three, in
    // this order.
    expect(heard.permissions[0]).toMatchObject({
      toolCall: { kind: "execute", rawInput: { command: "echo done > file.txt" } },
      options: [{ optionId: "allow" }, { optionId: "allow_always" }, { optionId: "reject" }],
    });
    expect(heard.forms[0]).toMatchObject({ message: "Which colour?", requestedSchema: { type: "object" } });
    expect(JSON.parse(heard.text)).toEqual({ action: "accept", content: { question_0: "Red" } });
  });

  // Refusing is an answer that the agent may comment on. An undefined `optionId` is no answer at
  // all, and then the turn leaves no text.
  test.each([
    ["says no", { optionId: "reject" }, "Permission refused."],
    ["says nothing", { optionId: undefined }, ""],
  ])("does nothing when the user %s", async (_case, answer, text) => {
    const { session, heard } = await bench.open(bench.standIn(), {
      events: { onPermission: async () => answer },
    });
    await say(session, "ask-permission touch file.txt");
    // A second turn lists the folder, to see whether the command of the first one has run after
    // all.
    await say(session, "run ls");
    expect(heard.text).toBe(text);
    // The name alone is in the updates anyway, as part of the command that was asked about. Only a
    // listing would have a line break after it, and `JSON.stringify` writes that as a backslash
    // and an "n", hence the doubled backslash.
    expect(JSON.stringify(heard.updates)).not.toContain("file.txt\\n");
  });

  test("ends when it is cancelled, and what is asked by then is not answered by anybody", async () => {
    let asked = 0;
    const { session, heard } = await bench.open(bench.standIn(), {
      events: {
        // Its promise never settles, like a user who has walked away. The turn can only end if
        // cancelling settles the open question without him.
        onPermission() {
          asked += 1;
          return new Promise(() => {});
        },
      },
    });
    // The agent goes on after the cancel and asks a second time. That question must not reach the
    // handler, so `asked` stays at 1, and the agent still gets far enough to say "Late" and end
    // the turn in its own way.
    const turn = say(session, "ignore-cancel", "ask-permission ls", "ask-permission pwd", "say Late");
    // The cancel has to come while the question is open; sent any earlier, it would not test what
    // becomes of the question.
    await vi.waitUntil(() => asked);
    session.cancel();
    expect(await turn).toEqual({ stopReason: "end_turn" });
    expect(asked).toBe(1);
    expect(heard.text).toBe("Late");

    // One agent just stays silent until it is cancelled. The other ignores the cancel at 100 ms
    // and fails at about 300 ms; as the user had stopped it by then, its error counts as
    // "cancelled" and doesn't reject the turn.
    for (const scenes of [["silence"], ["ignore-cancel", "wait 300ms", "fail I was interrupted"]]) {
      const stopped = say(session, ...scenes);
      setTimeout(() => session.cancel(), 100);
      expect(await stopped).toEqual({ stopReason: "cancelled" });
    }
  });

  // The second row shows what is cut away: "Internal error: 529 Try later." becomes "529 Try
  // later.", while a message without that beginning stays as it is.
  test.each([
    ["fail 401 The key is wrong.", "401 The key is wrong."],
    ["fail Internal error: 529 Try later.", "529 Try later."],
    ["fail-hidden The model is overloaded.", "The model is overloaded."],
  ])("fails in the provider's own words: %s", async (scene, message) => {
    const { session } = await bench.open(bench.standIn());
    // The rejection is turned into a value so that its class and its message can both be checked.
    // Had the turn succeeded, the value would be a plain answer and the class check would fail.
    const failure = await say(session, scene).catch((error) => error);
    expect(failure).toBeInstanceOf(AgentFailure);
    expect(failure.message).toBe(message);
    // A failed turn doesn't use up the session: the same one takes the next prompt.
    expect(await say(session, "say On we go")).toEqual({ stopReason: "end_turn" });
  });
});

describe("an agent that misbehaves", () => {
  test("harms nobody with what it prints", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    // In order: plain text, JSON that is cut off, values that are no message, a reply to a request
    // that nobody made, notifications without usable content, an enormous line, a permission
    // request with wrong options and an unknown method. All come in one turn, so the last scene is
    // only heard if the runner has got past each of them.
    await say(
      session,
      "raw Starting up...",
      'raw {"jsonrpc":"2.0"',
      "raw [1,2]",
      "raw null",
      'raw {"jsonrpc":"2.0","id":999,"result":{}}',
      'raw {"jsonrpc":"2.0","method":"session/update"}',
      'raw {"jsonrpc":"2.0","method":"session/update","params":{"update":null}}',
      "huge-line 100MB",
      'call session/request_permission {"options":7}',
      "call from/the_future",
      "say Still here",
    );
    // An unknown method has to be answered with an error. Without a reply the agent would wait for
    // it and never come to its last scene.
    expect(heard.text).toContain('RequestError: "Method not found": from/the_future');
    expect(heard.text).toMatch(/Still here$/);
  });

  test("waits with its flood while nobody reads", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    const turn = say(session, "flood 60MB");
    // The flood must be under way before it is held up, or a standstill would prove nothing.
    await vi.waitUntil(() => heard.updates.length > 10);
    session.hold(true);
    const before = heard.updates.length;
    await new Promise((resolve) => setTimeout(resolve, 300));
    // Up to two updates may still come through, as they can be on their way when the hold begins.
    // More would mean that the hold doesn't reach the agent's output.
    expect(heard.updates.length - before).toBeLessThan(3);
    session.hold(false);
    await turn;
    // Holding back must not lose anything: once released, all 62,914,560 characters arrive.
    expect(heard.text).toHaveLength(60 * 1024 * 1024);
  });

  test("leaves its last words when it dies", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    // The `catch` is attached at once because the test awaits `exited` first. Without it the turn
    // could reject in the meantime with nobody listening, which Node reports as an unhandled
    // rejection.
    const turn = say(session, "say Oh", "exit 3 Out of memory").catch((error) => error);
    expect(await session.exited).toEqual({ code: 3, signal: null, stderr: "Out of memory\n" });
    // `exited` keeps stderr as it was printed, with its line break; the message for the user has
    // it trimmed.
    expect((await turn).message).toBe("Stand-in has ended unexpectedly. Its last words:\nOut of memory");
    expect(heard.text).toBe("Oh");
  });

  test("is ended with everything that it has started", async () => {
    const { session, heard } = await bench.open(bench.standIn("--stubborn"));
    await say(session, "show pid", "say \\n", "child");
    const pids = heard.text.split("\n").map(Number);
    // Both must be seen alive first, or "not running" below would also hold for ids that were
    // never right.
    expect(pids.map(isRunning)).toEqual([true, true]);
    // There is no polling afterwards: `end` may resolve only when the agent and its child are
    // gone.
    await session.end();
    expect(pids.map(isRunning)).toEqual([false, false]);
  });

  test("can't hold up the end of the program", async () => {
    const { session, heard } = await bench.open(bench.standIn("--stubborn"));
    await say(session, "child");
    const start = performance.now();
    await bench.runner.endAll();
    // Such an agent is given four seconds when only its own conversation ends.
    expect(performance.now() - start).toBeLessThan(3500);
    expect(isRunning(Number(heard.text))).toBe(false);
    // After `endAll` the runner takes no more agents. One started now would have nobody left to
    // end it.
    await expect(bench.open(bench.standIn())).rejects.toThrow("The program is being closed.");
  });
});

describe("an agent of the user's own", () => {
  // Builds the scene in which the agent itself sends a request to the runner; the reply comes back
  // as text.
  const call = (method: string, params: object) => `call ${method} ${JSON.stringify(params)}`;

  test("reads and writes in its folder, and elsewhere only what the user allows", async () => {
    const { session, heard } = await bench.open(bench.standIn(), {
      events: {
        // Decides by the end of the title: "allowed.txt" gets the first option, whatever else is
        // asked about gets the second. Writing inside the folder has to work without this
        // handler's consent, since it would refuse "a.txt".
        async onPermission({ toolCall, options }) {
          const isAllowed = toolCall?.title?.endsWith("allowed.txt");
          return { optionId: options[isAllowed ? 0 : 1]?.optionId };
        },
      },
    });
    // A way out of the folder. By its spelling "project/out/c.txt" lies inside, but the link leads
    // to the home, so the write has to be judged by where it really ends up.
    symlinkSync(bench.home, join(bench.folder, "out"));
    // The bench's folder is "project" in its home. The first file also lies in a folder that
    // doesn't exist yet, which writing has to create; the second and third lie outside and differ
    // only in the user's answer.
    const files = [join("project", "new", "a.txt"), "allowed.txt", "b.txt", join("project", "out", "c.txt")];
    for (const file of files) {
      const path = join(bench.home, file);
      await say(session, call("fs/write_text_file", { path, content: "one" }));
    }
    expect(files.map((file) => existsSync(join(bench.home, file)))).toEqual([true, true, false, false]);
    writeFileSync(join(bench.folder, "lines.txt"), "1\n2\n3\n4");
    heard.updates.length = 0;
    await say(
      session,
      call("fs/read_text_file", { path: join(bench.folder, "lines.txt"), line: 2, limit: 2 }),
      call("fs/read_text_file", { path: "lines.txt" }),
    );
    expect(heard.text).toContain(JSON.stringify({ content: "2\n3" }));
    expect(heard.text).toContain('"lines.txt" is no full path');
  });

  test("runs commands, whose output shows in its tool call", async () => {
    const { session, heard } = await bench.open(bench.standIn());
    // Each of these four letters takes two bytes in UTF-8. Of the last five bytes the first is the
    // second half of "ö", so it is dropped and "üß" remains. The pause makes the output come in
    // more than one piece.
    const command = "pwd; printf äöü; sleep 0.3; printf ß; exit 3";
    await say(session, call("terminal/create", { command, outputByteLimit: 5 }));
    const { terminalId } = JSON.parse(heard.text);
    const content = [{ type: "terminal", terminalId }];
    heard.updates.length = 0;
    // The terminal shows nowhere until a tool call names it in its content. Once it does, its
    // output comes with the updates, even what was printed before.
    await say(
      session,
      `update ${JSON.stringify({ sessionUpdate: "tool_call", toolCallId: "t", title: "Test", content })}`,
      call("terminal/wait_for_exit", { terminalId }),
      call("terminal/output", { terminalId }),
    );
    const exitStatus = { exitCode: 3, signal: null };
    expect(heard.text).toBe(
      JSON.stringify(exitStatus) + JSON.stringify({ output: "üß", truncated: true, exitStatus }),
    );
    // The limit of five bytes holds only for what the agent reads back. The user sees the output
    // whole, from the folder's name to the last letter; updates that carry none count as empty.
    const output = heard.updates.map(({ _meta }) => readTerminalOutputData({ _meta }) ?? "").join("");
    expect(output).toBe(`${bench.folder}\näöüß`);

    heard.updates.length = 0;
    // This would outlast the test by far, so only the release can be what ends it.
    await say(session, call("terminal/create", { command: "sleep", args: ["1000"] }));
    // The members come with the agent first and its command after it. After the release the agent
    // must still be alive and only the command gone.
    const [agent, sleeper] = new ProcessFamily(bench.orvekDir).members();
    expect(sleeper).toBeDefined();
    await say(session, call("terminal/release", JSON.parse(heard.text)));
    expect([agent, sleeper].map((one) => isRunning(one?.pid ?? 0))).toEqual([true, false]);
  });
});

test("a later run ends what a killed one has left behind", async () => {
  const script = join(import.meta.dirname, "abandon-agent.ts");
  const killed = spawn(process.execPath, [script, bench.orvekDir], { stdio: ["ignore", "pipe", "inherit"] });
  // The script is expected to print its JSON in one go, since only the first piece of output is
  // read.
  const [line] = await once(killed.stdout, "data");
  const { home, pids } = JSON.parse(String(line)) as { home: string; pids: number[] };
  // SIGKILL can't be caught, so the script gets no chance to end its agent and the agent's child.
  killed.kill("SIGKILL");
  // Until it has really exited, what it started still has an owner and would be no orphan.
  await once(killed, "exit");
  expect(pids.map(isRunning)).toEqual([true, true]);

  // This runner never started those processes. It shares only the folder `orvekDir` with the one
  // that did, and has to find them by way of that.
  await bench.runner.endOrphans();

  expect(pids.map(isRunning)).toEqual([false, false]);
  // The killed process had a home of its own, which it could no longer remove.
  rmSync(home, { recursive: true });
});

describe("a start", () => {
  test.each([
    [
      "no program",
      { command: "/no/such/agent" },
      'Stand-in could not be started: there is no program "/no/such/agent".',
    ],
    [
      "a program that fails",
      { switches: ["--dies", "No licence"] },
      "Stand-in has ended unexpectedly. Its last words:\nNo licence",
    ],
  ])(
    "tells what is wrong: %s",
    async (_case, { switches = [], ...changes }: { switches?: string[]; command?: string }, message) => {
      const agent = { ...bench.standIn(...switches), ...changes };
      await expect(bench.runner.initialize(agent)).rejects.toThrow(message);
    },
  );

  test("tells of a folder that has gone, and how to sign in", async () => {
    await expect(bench.open(bench.standIn(), { cwd: "/no/such/folder" })).rejects.toThrow(
      "The folder /no/such/folder no longer exists.",
    );
    await expect(bench.open(bench.standIn("--needs-login"))).rejects.toThrow(
      "Stand-in wants you to sign in first. These ways lead in:\n- Sign in: Run `stand-in login` in a terminal",
    );
  });

  test("has its user sign in only when he waits for it, and says so", async () => {
    const agent = bench.standIn("--needs-login", "--login-in-browser");
    // Takes in every update that arrives, whether it is a notice or not. That is why the list must
    // be empty after the refused start, and why only its first two entries are compared after the
    // other one.
    const notices: unknown[] = [];
    const onUpdate = (update: unknown) => notices.push(readHarnessNotice(update));
    const open = (isAwaited: boolean) =>
      bench.open(agent, { mayAskUser: () => isAwaited, events: { onUpdate } });
    await expect(open(false)).rejects.toThrow("wants you to sign in first");
    expect(notices).toEqual([]);
    await open(true);
    expect(notices.slice(0, 2)).toEqual([
      { kind: "signingIn", ended: false },
      { kind: "signingIn", ended: true },
    ]);
  });

  test("can be given up", async () => {
    const change = new AbortController();
    // The start would take far longer than the test may. The abort has to end it, and with the
    // very error that was given to `abort`.
    const start = bench.open(bench.standIn("--slow-start", "1000s"), { signal: change.signal });
    setTimeout(() => change.abort(new Error("Never mind")), 500);
    await expect(start).rejects.toThrow("Never mind");
  });

  test("gives the agent its surroundings and nothing of the service's", async () => {
    // Set before the start, because the agent's surroundings are put together then, and removed
    // right after it so that later tests don't see it.
    process.env.PORT = "4321";
    const { session, heard } = await bench.open(bench.standIn());
    delete process.env.PORT;
    await say(session, "show env PORT", "show env ORVEK_FILE_HISTORY_ORIGIN", "show env PATH", "show meta");
    const meta = '{"systemPrompt":{"append":"Be brief."}}';
    // The four answers follow one another without a gap: "null" for PORT, which is withheld, then
    // the service's address with that port in it, then PATH, then the meta data.
    expect(heard.text).toBe(`nullhttp://127.0.0.1:4321${process.env.PATH}${meta}`);
  });

  test("hands over the tool servers that the agent can reach", async () => {
    const asked: unknown[] = [];
    const server = { type: "http" as const, name: "notes", url: "http://127.0.0.1:1/mcp", headers: [] };
    const other = createBench({
      // Asked once for each session that is opened, with what the agent has said it can reach. For
      // the agent without HTTP the list is empty, but the question is still asked.
      toolServers(session) {
        asked.push(session);
        return session.httpSupported ? [server] : [];
      },
    });
    const { session, heard } = await other.open(other.standIn());
    await say(session, "show servers");
    await other.open(other.standIn("--no-http"));
    await other.close();
    expect(JSON.parse(heard.text)).toEqual([server]);
    expect(asked).toEqual([
      { conversationId: "conversation-1", httpSupported: true, sseSupported: false },
      { conversationId: "conversation-1", httpSupported: false, sseSupported: false },
    ]);
  });
});

describe("an agent that was asked something outside of a conversation", () => {
  let environment: string;
  let other: ReturnType<typeof createBench>;
  // Reads the list of processes anew on each call, so a count is only true of the moment it was
  // taken.
  const running = () => new ProcessFamily(other.orvekDir).members();
  beforeEach(() => {
    environment = "first";
    // `environmentOf` reads the variable when it is called, so a test can change the settings
    // while an agent is running.
    other = createBench({ environmentOf: () => environment });
  });
  afterEach(() => other.close());

  test("is taken over by the next conversation, wherever that works and even in the middle of its start", async () => {
    const agent = { ...other.standIn(), id: "opencode" };
    // Neither is awaited here. The conversation is opened while both questions are still on their
    // way, and it has to share their process without spoiling the answers.
    const asked = [other.runner.initialize(agent), other.runner.sessionInfo(agent, other.home)];
    const { session, heard } = await other.open(agent);
    await say(session, "show cwd");
    const [, info] = await Promise.all(asked);
    expect(info?.slashCommands).toHaveLength(2);
    await other.runner.initialize(agent);
    // One process has served both questions, the conversation and the later `initialize`. It was
    // asked about the home, but works in the conversation's folder.
    expect([heard.text, running().length]).toEqual([other.folder, 1]);
    // The only process now belongs to a conversation, so a second one needs a process of its own.
    await other.open(agent);
    expect(running()).toHaveLength(2);
  });

  test("isn't bothered with questions of somebody who has gone, and works on", async () => {
    const agent = { ...other.standIn(), id: "opencode" };
    const page = new AbortController();
    const asked = other.runner.sessionInfo(agent, other.home, page.signal);
    const opening = other.open(agent);
    // Comes after `open`, when the conversation already counts on the same process. Only the
    // question may fail, and with the signal's own reason, while the start goes on.
    page.abort();
    await expect(asked).rejects.toBe(page.signal.reason);
    const { session, heard } = await opening;
    await say(session, "show cwd");
    expect(heard.text).toBe(other.folder);
  });

  test.each(["changed settings", "changed plug-ins"])("is ended by %s", async (change) => {
    const agent = other.standIn();
    // Leaves an agent behind that no conversation has taken yet, in the very folder that is opened
    // below. Without the change it could be taken over.
    await other.runner.sessionInfo(agent, other.folder);
    const [spare] = running();
    if (change === "changed settings") environment = "second";
    else other.runner.endSpares();
    await other.open(agent);
    // Polled because `open` doesn't wait for the old process to be gone.
    await vi.waitUntil(() => !isRunning(spare?.pid ?? 0));
    expect(running()).toHaveLength(1);
  });
});

describe("what a session offers", () => {
  test("is known before there is a conversation, and begins with asking", async () => {
    const info = await bench.runner.sessionInfo(bench.standIn(), undefined);
    // The order counts as well. The mode is "default" from the start, and not one in which the
    // agent goes ahead without asking.
    expect(info.configOptions.map(({ id, currentValue }) => [id, currentValue])).toEqual([
      ["model", "stand-in/large"],
      ["mode", "default"],
      ["effort", "medium"],
    ]);
    expect(info.slashCommands).toContainEqual({ name: "review", description: "Runs /review" });
  });

  test.each(["all", "modes"])("changes from both sides, with an agent that has %s", async (kind) => {
    // Kept as text, so each entry shows the options as they were at that moment, even if the
    // object is changed later.
    const infos: string[] = [];
    const { session, heard } = await bench.open(bench.standIn("--options", kind), {
      events: { onInfo: ({ configOptions }) => infos.push(JSON.stringify(configOptions)) },
    });
    const modeOf = (options: { id: string; currentValue: string }[]) =>
      options.find(({ id }) => id === "mode")?.currentValue;

    expect(modeOf(await session.setConfigOption("mode", "plan"))).toBe("plan");
    // Asks the agent itself, since the options returned above could have been changed on the
    // runner's side alone.
    await say(session, "show options");
    expect(JSON.parse(heard.text).mode).toBe("plan");

    // Now the agent changes its mode by itself. The news must reach both the session's own options
    // and the listener, under the same option "mode".
    await say(session, 'update {"sessionUpdate":"current_mode_update","currentModeId":"auto"}');
    expect(modeOf(session.info().configOptions)).toBe("auto");
    expect(modeOf(JSON.parse(infos.at(-1) ?? ""))).toBe("auto");
  });
});

// With "resume" and "load" the old session comes back under its old id. With "lost" and "none" the
// conversation still opens, but with a new id and an empty memory, and `resumed` tells the caller
// so.
test.each([
  ["resume", true],
  ["load", true],
  ["lost", false],
  ["none", false],
])("a conversation goes on in a new process: memory %s", async (memory, resumed) => {
  const first = await bench.open(bench.standIn("--memory", memory));
  await say(first.session, "say My secret");
  await first.session.end();

  const { session, heard } = await bench.open(bench.standIn("--memory", memory), {
    resume: first.session.id,
  });
  expect(session.resumed).toBe(resumed);
  expect(session.id === first.session.id).toBe(resumed);
  await say(session, "show memory");
  expect(JSON.parse(heard.text)).toEqual(resumed ? ["say My secret"] : []);
});
