/** A skill that the user uploads runs in every agent; a package that is no good changes nothing. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { type ZipEntry, zipFile } from "../fixtures/zip-file.ts";

let started: Awaited<ReturnType<typeof startServiceWithAgents>>;
beforeAll(async () => {
  started = await startServiceWithAgents();
});
afterAll(() => started?.stop());

const HEAD = "---\nname: reef-count\ndescription: Counts reefs. Use it for reefs.\nversion: 1.2\n---\n";
const SKILL: ZipEntry = { name: "SKILL.md", content: `${HEAD}\nBegin with the word seahorse.\n` };

async function upload(...entries: ZipEntry[]) {
  const body = new FormData();
  body.append("file", new File([new Uint8Array(zipFile(entries))], "reef.skill"));
  const answer = await fetch(`${started.service.origin}/api/skills/upload`, { method: "POST", body });
  return { status: answer.status, code: answer.ok ? undefined : (await answer.json()).code };
}
const folder = () =>
  readdirSync(join(started.service.home, ".orvek"), { recursive: true })
    .filter((path) => /skills/.test(String(path)))
    .sort();

test("a package with a link, a path outside or too much in it changes nothing on disk", async () => {
  const before = folder();
  const packages: [ZipEntry[], string][] = [
    [[SKILL, { name: "home", content: "/root", mode: 0o120777 }], "skill_package_link"],
    [[SKILL, { name: "../../settings.json", content: "{}" }], "skill_package_unreadable"],
    [[SKILL, { name: "/tmp/outside", content: "{}" }], "skill_package_unreadable"],
    [[SKILL, { name: "nothing", content: Buffer.alloc(201 * 1024 * 1024) }], "skill_package_large"],
    [[{ ...SKILL, name: "reef/SKILL.md" }], "skill_without_head"],
    [[{ name: "SKILL.md", content: "---\nname: ../up\ndescription: x\n---\n" }], "skill_without_head"],
  ];
  for (const [entries, code] of packages) expect(await upload(...entries)).toMatchObject({ code });
  expect(folder()).toEqual(before);
});

test("agents at work run a skill by its command, until it is switched off", async () => {
  const { service, model } = started;
  const agents = [
    { backend: "claude-code", command: "reef-count" },
    { backend: "opencode", command: "reef-count" },
    { backend: "pi", command: "skill:reef-count" },
  ];
  const conversations = await Promise.all(
    agents.map(async (agent) => ({ ...agent, ...(await openConversation(service, agent.backend)) })),
  );
  await Promise.all(conversations.map(({ say }) => say("Remember the number 4711")));
  expect(await upload(SKILL, { name: "scripts/count.sh", content: "#!/bin/sh\n", mode: 0o100755 })).toEqual({
    status: 204,
  });
  expect(await upload(SKILL)).toEqual({ status: 409, code: "skill_name_taken" });
  expect((await service.call("GET", "/api/skills")).body).toEqual([
    {
      name: "reef-count",
      description: "Counts reefs. Use it for reefs.",
      version: "1.2",
      enabled: true,
      source: "upload",
    },
  ]);
  for (const { backend, command, say, commands } of conversations) {
    model.requests.length = 0;
    await say(`/${command} Are there any?`);
    expect(
      model.requests.some(({ prompt }) => prompt.includes("seahorse")),
      backend,
    ).toBe(true);
    expect(await commands(), backend).toContain(command);
  }
  await service.call("POST", "/api/skills/reef-count/disable");
  await Promise.all(conversations.map(({ say }) => say("What did I say?")));
  for (const { backend, command, commands } of conversations)
    expect(await commands(), backend).not.toContain(command);
  expect((await service.call("DELETE", "/api/skills/reef-count")).status).toBe(204);
  expect(readdirSync(join(service.home, ".orvek", "skills"))).toEqual([]);
});
