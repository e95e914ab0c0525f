/*
 * Kills the service or takes away its room on the disk in the middle of a turn, and compares what
 * the client heard with what is stored afterwards. Every test starts a service of its own, and
 * those that kill it start another on the same home folder. The first import is there for its
 * effects alone and stands in front so that they are in place when the modules after it are
 * evaluated. `/proc` and `prlimit` tie the tests to Linux.
 */
import "../agent/page-globals.ts";
import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { ProcessFamily } from "#server/agents/process-family.ts";
import type { AcpEvent } from "#service-api/events.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { startService } from "../fixtures/service.ts";

const ROUNDS = 8;
const WORDS = Array.from({ length: 200 }, (_, n) => `word${n}`).join(" ");
/** What was said in the last moment before a crash may be lost. */
const LOST_AT_MOST_MS = 400;
/**
 * The allowance holds only if the agent streams about one word in this time: 400 / 20 lets fewer
 * than 20 words go missing.
 */
const WORD_MS = 20;

test("killed at any moment of a turn, it comes back with every word once and nothing running", async () => {
  let service = await startService();
  // Each new service gets the same port, so the client made here stays usable through all the
  // rounds.
  const { home, port } = service;
  const api = createAcpApiClient({ baseUrl: service.origin });
  const { id } = await api.createConversation({ cwd: "", mcpServers: [], name: "Long" });
  const ended: unknown[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const heard: AcpEvent[] = [];
    // Not awaited yet, but the rejection is caught at once; otherwise the kill would leave it
    // unhandled.
    const turn = api
      .streamMessage(
        id,
        {
          prompt: [
            { type: "text", text: `run echo ${round}\nplan One\nstream ${WORDS}\nask-permission echo never` },
          ],
        },
        { onEvent: (event) => heard.push(event) },
      )
      .catch(() => "broken off");
    // Between 100 and 1500 ms. The 200 words take about 4000 ms, so the kill falls before or into
    // the stream, and the permission at the end isn't reached.
    await pause(100 + Math.random() * 1400);
    await service.stop("SIGKILL");
    expect(await turn).toBe("broken off");

    service = await startService({ home, port });
    // Processes left from the killed service must be gone by the time the new one is ready.
    expect(new ProcessFamily(join(home, ".orvek")).members()).toEqual([]);
    const messages = await api.getMessages(id);
    const prompts = messages.filter((message) => message.type === "user");
    expect(prompts).toHaveLength(round + 1);
    // What earlier crashes have left is as it was.
    expect(messages.slice(0, ended.length)).toEqual(ended);
    // Replaces the contents in place, so that the next round compares with all that is stored now.
    ended.splice(0, ended.length, ...messages);

    const answer = messages.at(-1);
    const text = answer?.type === "assistant" ? answer.content : "";
    // The saved text must be a beginning of what was to be said, which rules out a repeated word
    // or a gap. Empty text passes too, as when the kill came before the first word.
    expect(WORDS.startsWith(text)).toBe(true);
    const said = heard
      .map(
        ({ payload }) =>
          (payload as { update?: { content?: { text?: string } } }).update?.content?.text ?? "",
      )
      .join("");
    // If 30 words were heard and 18 saved, 12 are lost, which is allowed. The number is negative
    // when more was saved than had reached the client.
    const wordsLost = said.split(" ").length - text.split(" ").length;
    expect(wordsLost).toBeLessThan(LOST_AT_MOST_MS / WORD_MS);

    // Nothing may look as if it were still going on: a tool call has to be completed or failed,
    // and an answer completed.
    const open = messages.filter(
      (message) =>
        (message.type === "tool_call" && !["completed", "failed"].includes(message.status ?? "")) ||
        (message.type === "assistant" && message.status !== "completed"),
    );
    expect(open).toEqual([]);
    expect(
      messages.some((message) => message.type === "assistant" && message.stopReason === "disconnect"),
    ).toBe(true);
    expect((await api.getConversation(id)).status).toBe("interrupted");
    expect(await api.getPendingRequest(id)).toBeUndefined();
  }
  await service.stop();
});

test("nothing that an agent has started outlives a crash for longer than the next start", async () => {
  const first = await startService();
  const api = createAcpApiClient({ baseUrl: first.origin });
  const { id } = await api.createConversation({ cwd: "", mcpServers: [], name: "Stubborn" });
  await api.streamMessage(id, { prompt: [{ type: "text", text: "child" }] }, { onEvent() {} });
  const answer = (await api.getMessages(id)).at(-1);
  // The prompt `child` makes the agent start a process and answer with its number.
  const child = Number(answer?.type === "assistant" && answer.content);
  // What nobody has buried yet is dead all the same.
  const isAlive = () =>
    existsSync(`/proc/${child}`) && !/\) Z /.test(readFileSync(`/proc/${child}/stat`, "utf8"));
  first.process.kill("SIGKILL");
  await once(first.process, "exit");
  // The kill gives the service no chance to clean up, so the child is still there; ending it is
  // left to the next start on the same home folder.
  expect(isAlive()).toBe(true);
  const second = await startService({ home: first.home });
  expect(isAlive()).toBe(false);
  await second.stop();
});

/** No file of the service can grow beyond this: to it, that is what a full disk looks like. */
const limitFiles = (pid: number | undefined, bytes: number | "unlimited") =>
  execFileSync("prlimit", ["--pid", String(pid), `--fsize=${bytes}:unlimited`]);

test("a full disk ends the turn with the reason; once there is room, everything is as it was told", async () => {
  const service = await startService();
  const api = createAcpApiClient({ baseUrl: service.origin });
  const { id } = await api.createConversation({ cwd: "", mcpServers: [], name: "Full" });
  const send = (text: string) =>
    api.streamMessage(id, { prompt: [{ type: "text", text }] }, { onEvent() {} });
  await send("say Before");
  // Only the soft limit is lowered. The hard one stays unlimited, which is why it can be lifted
  // again below.
  limitFiles(service.process.pid, 2_000_000);
  const reason = "The conversation can't be saved";
  await expect(send("flood 20MB")).rejects.toThrow(reason);
  // While there is no room, a new prompt is refused too and leaves no answer behind: the list
  // below holds three, not four.
  await expect(send("say Nothing")).rejects.toThrow(reason);
  limitFiles(service.process.pid, "unlimited");
  // The same process goes on, without a restart.
  expect(await send("say After")).toMatchObject({ stopReason: "end_turn" });
  const answers = (await api.getMessages(id)).filter((message) => message.type === "assistant");
  expect(answers).toMatchObject([
    { content: "Before" },
    { stopReason: "error", error: expect.stringContaining(reason) },
    { content: "After" },
  ]);
  expect(await service.stop()).toBe(0);
});
