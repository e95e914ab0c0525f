import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readlinkSync, rmSync, statSync, symlinkSync } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { dirname, join } from "node:path";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { Skill } from "#service-api/skills.ts";
import { receiveFormFile } from "../http/form-file.ts";
import { changesOfOwnThings } from "../kept-settings/own-things.ts";
import type { SwitchStore } from "../kept-settings/switches.ts";
import type { Log } from "../process/log.ts";
import { copySkill } from "./copy-skill.ts";
import type { Market } from "./market.ts";
import { readSkillHead, type SkillHead } from "./skill-file.ts";
import { unpack } from "./unpack.ts";

export type Skills = ReturnType<typeof createSkills>;

export interface SkillsOptions {
  store: SwitchStore;
  /** Holds the user's skills, each in a folder of its name. */
  skillsDir: string;
  /** Where agents look for skills. */
  agentFolders: string[];
  /** Those of plug-ins that are on, by the plug-ins' ids. */
  pluginFolders(): { id: string; folder: string }[];
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void | Promise<void>): Promise<unknown>;
  market: Market;
  log: Log;
}

const LARGEST_PACKAGE_BYTES = 50 * 1024 * 1024;
/** Beside the skills, so that a rename puts one in place. */
const ARRIVING = ".arriving-";

/** What the user has taught all agents. They find it through links in their own folders. */
export function createSkills({
  store,
  skillsDir,
  agentFolders,
  pluginFolders,
  changeEnvironment,
  market,
  log,
}: SkillsOptions) {
  let placed: string[] = [];

  /** Links into the user's folder are ours; whatever else lies there isn't touched. */
  function place(): void {
    const enabled = skillsIn(skillsDir).filter(({ name }) => store.isEnabled(name));
    for (const folder of agentFolders) {
      mkdirSync(folder, { recursive: true });
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        const path = join(folder, entry.name);
        if (entry.isSymbolicLink() && dirname(readlinkSync(path)) === skillsDir) rmSync(path);
      }
      for (const { name } of enabled) {
        const path = join(folder, name);
        if (existsSync(path)) continue;
        // A link that leads nowhere stays behind when the user's folder has moved.
        rmSync(path, { force: true });
        symlinkSync(join(skillsDir, name), path, "junction");
      }
    }
    placed = enabled.map(({ name }) => `${name}@${statSync(join(skillsDir, name)).ctimeMs}`);
  }

  const isOfPlugin = (name: string) => pluginFolders().some(({ folder }) => holds(folder, name));

  /** What is refused leaves nothing behind. */
  async function install(
    fill: (arriving: { file: string; content: string }) => Promise<void>,
    wantedName?: string,
  ): Promise<void> {
    const arriving = join(skillsDir, ARRIVING + randomUUID());
    const content = join(arriving, "content");
    await mkdir(content, { recursive: true });
    try {
      await fill({ file: join(arriving, "package"), content });
      const head = readSkillHead(content);
      if (!head)
        throw new ServiceFailure(
          400,
          "The package needs a SKILL.md at its root that begins with the skill's name and description.",
          { code: "skill_without_head" },
        );
      const { name } = head;
      if (wantedName && name !== wantedName)
        throw new ServiceFailure(502, "The package isn't the one that the market has offered.", {
          code: "skill_package_changed",
        });
      const target = join(skillsDir, name);
      if (existsSync(target) || isOfPlugin(name))
        throw new ServiceFailure(409, `There is a skill "${name}" already.`, {
          code: "skill_name_taken",
          values: { name },
        });
      await changeEnvironment(async () => {
        await rename(content, target);
        place();
      });
    } finally {
      await rm(arriving, { recursive: true, force: true });
    }
  }

  try {
    mkdirSync(skillsDir, { recursive: true });
    // What an earlier run has not finished.
    for (const name of readdirSync(skillsDir))
      if (name.startsWith(ARRIVING)) rmSync(join(skillsDir, name), { recursive: true });
    place();
  } catch (error) {
    // Everything else works without them.
    log.error({ error }, "skills.notPlaced");
  }

  return {
    /** What agents are started with. */
    placed: () => placed,

    list(): Skill[] {
      const own = skillsIn(skillsDir).map((skill) => ({
        ...skill,
        enabled: store.isEnabled(skill.name),
        source: "upload",
      }));
      const ofPlugins = pluginFolders().flatMap(({ id, folder }) =>
        skillsIn(folder).map((skill) => ({ ...skill, enabled: true, source: `plugin:${id}` })),
      );
      return [...own, ...ofPlugins];
    },

    upload: (request: IncomingMessage) =>
      install(async ({ file, content }) => {
        await receiveFormFile(request, file, LARGEST_PACKAGE_BYTES);
        await unpack(file, content);
      }),

    /** From a folder or a package on this machine. */
    async installFrom(sourcePath: string): Promise<void> {
      const source = statSync(sourcePath, { throwIfNoEntry: false });
      if (!source)
        throw new ServiceFailure(400, `There is nothing at ${sourcePath}.`, {
          code: "skill_source_gone",
          values: { path: sourcePath },
        });
      await install(({ content }) => (source.isDirectory() ? copySkill : unpack)(sourcePath, content));
    },

    offers: () => market.list((id) => existsSync(join(skillsDir, id))),

    async installFromMarket(id: string): Promise<void> {
      await install(async ({ file, content }) => {
        await market.download(id, file, LARGEST_PACKAGE_BYTES);
        await unpack(file, content);
      }, id);
    },

    ...changesOfOwnThings({
      kind: "skill",
      store,
      isOwn: (name) => holds(skillsDir, name),
      isOfPlugin,
      pathOf: (name) => join(skillsDir, name),
      place,
      changeEnvironment,
    }),
  };
}

const holds = (folder: string, name: string) => skillsIn(folder).some((skill) => skill.name === name);

/** A folder's name is the skill's. */
function skillsIn(folder: string): SkillHead[] {
  const names = existsSync(folder) ? readdirSync(folder).sort() : [];
  return names.flatMap((name) => {
    const head = name.startsWith(".") ? undefined : readSkillHead(join(folder, name));
    return head ? { ...head, name } : [];
  });
}
