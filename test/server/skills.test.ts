/** A skill that the user uploads runs in every agent; a package that is no good changes nothing. */
import { mkdirSync, readdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { startSkillMarket, type TestMarket } from "../fixtures/skill-market.ts";
import { type ZipEntry, zipFile } from "../fixtures/zip-file.ts";

let market: TestMarket;
let started: Awaited<ReturnType<typeof startServiceWithAgents>>;
beforeAll(async () => {
  // The market comes first, because the service is given its address in the environment at the
  // start.
  market = await startSkillMarket();
  started = await startServiceWithAgents({ ORVEK_SKILL_MARKET_URL: market.url });
});
afterAll(async () => {
  // If the setup failed halfway, one or both were never assigned; the `?.` keeps that first error
  // from being buried under a second one.
  market?.close();
  await started?.stop();
});

/**
 * Unquoted, the version is a number in YAML, yet the list of skills must give it as the string
 * "1.2".
 */
const HEAD = "---\nname: reef-count\ndescription: Counts reefs. Use it for reefs.\nversion: 1.2\n---\n";
/**
 * "seahorse" stands in the body and not in the head, so finding it in a prompt proves that the
 * skill's text was loaded and not just its description.
 */
const SKILL: ZipEntry = { name: "SKILL.md", content: `${HEAD}\nBegin with the word seahorse.\n` };

async function upload(...entries: ZipEntry[]) {
  const body = new FormData();
  body.append("file", new File([new Uint8Array(zipFile(entries))], "reef.skill"));
  const answer = await fetch(`${started.service.origin}/api/skills/upload`, { method: "POST", body });
  // On success `code` is undefined, which `toEqual` treats as absent; so `{ status: 204 }` alone
  // matches.
  return { status: answer.status, code: answer.ok ? undefined : (await answer.json()).code };
}
/**
 * Gathers each path beneath the data folder that has "skills" in it, at any depth, so that
 * half-unpacked remains would show as well. It compares names, not contents.
 */
const folder = () =>
  readdirSync(join(started.service.home, ".orvek"), { recursive: true })
    .filter((path) => /skills/.test(String(path)))
    .sort();

test("a package with a link, a path outside or too much in it changes nothing on disk", async () => {
  const before = folder();
  // Mode 0o120777 marks an entry as a symbolic link, whose content is its target. The entry of
  // zeros is 201 MiB, or 210763776 bytes. A `SKILL.md` inside a folder counts as missing, and a
  // name such as `../up` is refused like a missing head.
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
  // A first turn before the upload gets every agent running, so the skill has to reach agents that
  // are already at work.
  await Promise.all(conversations.map(({ say }) => say("Remember the number 4711")));
  expect(await upload(SKILL, { name: "scripts/count.sh", content: "#!/bin/sh\n", mode: 0o100755 })).toEqual({
    status: 204,
  });
  // The name decides, not the content: even the same skill is refused while the first one is
  // installed.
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
    // The agents share one model, so its record is emptied and they take turns. Otherwise a prompt
    // of the agent before could pass for this one's.
    model.requests.length = 0;
    await say(`/${command} Are there any?`);
    expect(
      model.requests.some(({ prompt }) => prompt.includes("seahorse")),
      backend,
    ).toBe(true);
    expect(await commands(), backend).toContain(command);
  }
  await service.call("POST", "/api/skills/reef-count/disable");
  // Each agent goes through one more turn before its commands are read, and by then the command
  // must be gone.
  await Promise.all(conversations.map(({ say }) => say("What did I say?")));
  for (const { backend, command, commands } of conversations)
    expect(await commands(), backend).not.toContain(command);
  expect((await service.call("DELETE", "/api/skills/reef-count")).status).toBe(204);
  // The tests after this one rely on the empty folder: the next expects the plug-in's skill to be
  // the only one listed.
  expect(readdirSync(join(service.home, ".orvek", "skills"))).toEqual([]);
});

test("a plug-in's skill keeps its name for itself", async () => {
  const { service } = started;
  await service.call("POST", "/api/plugins/vantrel/enable");
  const { body } = await service.call("GET", "/api/skills");
  expect(body).toMatchObject([{ name: "vantrel", source: "plugin:vantrel" }]);
  expect(await upload({ name: "SKILL.md", content: HEAD.replace("reef-count", "vantrel") })).toEqual({
    status: 409,
    code: "skill_name_taken",
  });
  // Switched off again, because the market test begins with an empty list of skills.
  await service.call("POST", "/api/plugins/vantrel/disable");
});

test("the market's skills are installed as they were offered, or not at all", async () => {
  const { service } = started;
  const names = async () =>
    (await service.call("GET", "/api/skills")).body.map(({ name }: { name: string }) => name);
  const get = (id: string) => service.call("POST", "/api/skills/marketplace/install", { id });
  // Asked before the market offers anything, when the service can only report that it failed.
  expect(await service.call("GET", "/api/skills/marketplace")).toMatchObject({
    status: 502,
    body: { code: "skill_market_failed" },
  });
  const content = zipFile([SKILL]);
  // The first three carry the same package, whose head says `reef-count`. So `other-name` fails
  // because id and name differ, and `changed` because its checksum doesn't fit. `missing` has no
  // package to fetch, and the source address of `script` keeps it out of the market altogether.
  market.offer([
    { id: "reef-count", content },
    { id: "other-name", content },
    { id: "changed", content, sha256: "0".repeat(64) },
    { id: "missing" },
    { id: "script", content, source: { from: "x", url: "javascript:alert(1)" } },
  ]);
  for (const [id, code] of [
    ["other-name", "skill_package_changed"],
    ["changed", "skill_package_changed"],
    ["missing", "skill_market_failed"],
    ["script", "skill_not_in_market"],
  ] as const)
    expect((await get(id)).body).toMatchObject({ code });
  // Four refusals have left nothing behind, so the one skill listed after the next install comes
  // from that install.
  expect(await names()).toEqual([]);
  expect((await get("reef-count")).status).toBe(204);
  expect(await names()).toEqual(["reef-count"]);
  const { body } = await service.call("GET", "/api/skills/marketplace");
  expect(body.skills[0]).toMatchObject({ id: "reef-count", isInstalled: true });
  expect(body.skills[1]).toMatchObject({ id: "other-name", isInstalled: false });
});

test("a skill is taken over from a folder, unless that leads elsewhere", async () => {
  const { service } = started;
  const folder = scratchFolder();
  const install = () => service.call("POST", "/api/skills/install", { sourcePath: folder });
  const link = join(folder, "scripts", "etc");
  mkdirSync(join(folder, "scripts"));
  writeFileSync(join(folder, "SKILL.md"), HEAD.replace("reef-count", "from-folder"));
  // A link that leads out of the folder is enough to refuse the whole skill, though its `SKILL.md`
  // is in order. With the link removed, the same folder is accepted.
  symlinkSync("/etc", link);
  expect((await install()).body).toMatchObject({ code: "skill_package_link" });
  rmSync(link);
  expect((await install()).status).toBe(204);
  // `reef-count` from the market test is still installed, so this asks for one entry and not for
  // the whole list.
  expect(readdirSync(join(service.home, ".orvek", "skills"))).toContain("from-folder");
});
