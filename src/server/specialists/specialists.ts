/*
 * Keeps the user's specialists as Markdown files and writes copies of the enabled ones into each
 * agent's folder. The files on disk are the source: every listing or placing reads them anew, and
 * only the digest of the last placing stays in memory. A change first alters the files or the
 * switches and then runs place, which brings the agents' folders in line and renews the digest.
 * Plug-ins' specialists are merged in by place and in the listing, but are never changed here.
 */
import { createHash, randomUUID } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { mkdir, readFile, rename, rm } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { writeFrontMatter } from "#harness/front-matter.ts";
import { writeOwnedFile } from "#harness/owned-file.ts";
import type { SpecialistsPart } from "#harness-contract/agents.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { Specialist } from "#service-api/specialists.ts";
import { receiveFormFile } from "../http/form-file.ts";
import { changesOfOwnThings } from "../kept-settings/own-things.ts";
import type { SwitchStore } from "../kept-settings/switches.ts";
import type { Log } from "../process/log.ts";
import { readSpecialist, SPECIALIST_FILE, type SpecialistFile, type Unreadable } from "./specialist-file.ts";

/**
 * Derived from the factory, so it also has setEnabled and remove, which come from the spread
 * changesOfOwnThings.
 */
export type Specialists = ReturnType<typeof createSpecialists>;

export interface SpecialistsOptions {
  store: SwitchStore;
  /** Holds the user's specialists, each in a file of its name. */
  specialistsDir: string;
  orvekDir: string;
  /** What each kind of agent wants to have them like. */
  agents: readonly SpecialistsPart[];
  /** Those of plug-ins that are on, by the plug-ins' ids. Not all are for the user's eyes. */
  pluginFolders(): { id: string; folder: string; isShown: boolean }[];
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void | Promise<void>): Promise<unknown>;
  log: Log;
}

const LARGEST_FILE_BYTES = 1024 * 1024;
/** Files that begin with it are ours; whatever else lies in an agent's folder isn't touched. */
const MARK = "Written by Orvek. Changes belong into the specialist's own file.";

const FAULTS: Record<Unreadable, string> = {
  specialist_without_head:
    "The file must begin with the specialist's name and description in YAML, and go on with its instructions.",
  specialist_name: "A specialist's name consists of letters, digits, blanks, dots and dashes.",
  specialist_limits:
    'Not every agent understands how this file limits the specialist\'s tools. List those that it may use, as in "tools: Read, Grep".',
};

/** Helpers that the user gives to all agents. Each kind of agent gets a file in its own form. */
export function createSpecialists({
  store,
  specialistsDir,
  orvekDir,
  agents,
  pluginFolders,
  changeEnvironment,
  log,
}: SpecialistsOptions) {
  // Digest of what the last successful place wanted in the agents' folders. It is assigned last,
  // so a place that throws leaves the former value.
  let placed = "";

  const own = () => specialistsIn(specialistsDir);
  const pathOf = (name: string) => join(specialistsDir, name + SPECIALIST_FILE);
  // Case doesn't count: "Plan" is refused when an agent has its own "plan".
  const isAgentsOwn = (name: string) =>
    agents.some(({ ownNames }) => ownNames.some((taken) => taken.toLowerCase() === name.toLowerCase()));

  // Brings all agents' folders in line with the files and switches. It can be repeated at will, as
  // texts that are already right aren't written again.
  function place(): void {
    const enabled = own().filter(({ name }) => store.isEnabled(name));
    // Only enabled names count as taken, so a plug-in's specialist takes effect when the user's
    // own of the same name is switched off.
    const taken = new Set(enabled.map(({ name }) => name));
    const ofPlugins = pluginFolders()
      .flatMap(({ folder }) => specialistsIn(folder))
      .filter(({ name }) => !taken.has(name) && !isAgentsOwn(name));
    const written = agents.map((agent) =>
      placeFor(agent, agent.needsThoseOfPlugins ? [...enabled, ...ofPlugins] : enabled),
    );
    // Covers file names and texts for each agent in order. textsIn sorts by name, so the order in
    // which the system lists a folder doesn't alter the digest.
    placed = createHash("sha256").update(JSON.stringify(written)).digest("hex");
  }

  // Returns the files that this agent should have, even where a foreign file of the same name
  // keeps one from being written.
  function placeFor({ folder, headOf }: SpecialistsPart, specialists: SpecialistFile[]) {
    const place = folder(orvekDir);
    // Keyed by file name, so of two plug-ins' specialists called "tester" the later one's text
    // wins.
    const files = new Map(
      specialists.map(({ description, ...others }) => {
        // An agent's head needs a description; the name stands in where the author gave none.
        const specialist = { ...others, description: description ?? others.name };
        const text = writeFrontMatter({ head: headOf(specialist), body: specialist.instructions }, MARK);
        return [specialist.name + SPECIALIST_FILE, text] as const;
      }),
    );
    const present = textsIn(place);
    // Removes our files whose specialist was switched off, renamed or deleted. A file without our
    // mark stays.
    for (const [file, text] of present) {
      if (isOurs(text) && !files.has(file)) rmSync(join(place, file));
    }
    for (const [file, text] of files) {
      const there = present.get(file);
      // Writes a missing file or renews one of ours that differs. An equal text is left alone, and
      // so is a foreign file, even if it has the specialist's name.
      if (there === undefined || (there !== text && isOurs(there))) writeOwnedFile(join(place, file), text);
    }
    return [...files];
  }

  const shownFolders = () => pluginFolders().filter(({ isShown }) => isShown);
  const isOfPlugin = (name: string) => shownFolders().some(({ folder }) => holds(folder, name));

  function refuseTaken(name: string): void {
    if (isAgentsOwn(name))
      throw new ServiceFailure(409, `Agents have a helper of their own that is called "${name}".`, {
        code: "specialist_name_of_agent",
        values: { name },
      });
    // The check for the file also catches one that holds passes over because its text can't be
    // read as a specialist; the upload's rename would replace it.
    if (isOfPlugin(name) || existsSync(pathOf(name)))
      throw new ServiceFailure(409, `There is a specialist "${name}" already.`, {
        code: "specialist_name_taken",
        values: { name },
      });
  }

  /** What has changed are the plug-ins, and their change stands whatever becomes of this. */
  function follow(): void {
    try {
      place();
    } catch (error) {
      log.error({ error }, "specialists.notPlaced");
    }
  }

  // Runs before anything is returned, so the first caller of placed already finds the outcome of a
  // placing.
  follow();

  return {
    /** What agents are started with. */
    placed: () => placed,
    follow,

    list(): Specialist[] {
      const ofPlugins = shownFolders().flatMap(({ id, folder }) =>
        specialistsIn(folder).map((specialist) => ({ ...shown(specialist), enabled: true, pluginId: id })),
      );
      // Own ones come first and carry their switch; those of plug-ins count as enabled. A name can
      // appear twice, told apart by pluginId.
      return [...own().map((one) => ({ ...shown(one), enabled: store.isEnabled(one.name) })), ...ofPlugins];
    },

    /** The definition as its author has written it. */
    content(name: string): string {
      // The user's folder is searched first, so an own specialist wins over a plug-in's of the
      // same name.
      const folders = [specialistsDir, ...shownFolders().map(({ folder }) => folder)];
      // The name comes from the request. It becomes part of a path only after holds has found a
      // readable specialist of exactly that name in the folder.
      const folder = folders.find((one) => holds(one, name));
      if (!folder)
        throw new ServiceFailure(404, "This specialist no longer exists.", { code: "specialist_gone" });
      return readFileSync(join(folder, name + SPECIALIST_FILE), "utf8");
    },

    /** A file that is refused leaves nothing behind. */
    async upload(request: IncomingMessage): Promise<void> {
      await mkdir(specialistsDir, { recursive: true });
      // Lies in the target folder, so that the rename stays within one file system. The leading
      // dot and the missing ".md" keep textsIn from taking it for a specialist meanwhile.
      const arriving = join(specialistsDir, `.arriving-${randomUUID()}`);
      try {
        const fileName = await receiveFormFile(request, arriving, LARGEST_FILE_BYTES);
        const specialist = readSpecialist(await readFile(arriving, "utf8"), fileName);
        // A string is a fault's code, which picks the text from FAULTS and goes to the client as
        // well.
        if (typeof specialist === "string")
          throw new ServiceFailure(400, FAULTS[specialist], { code: specialist });
        const { name } = specialist;
        refuseTaken(name);
        // Rename and placing belong to one change, so that the agents' folders follow the new file
        // at once.
        await changeEnvironment(async () => {
          await rename(arriving, pathOf(name));
          place();
        });
      } finally {
        // After a successful rename nothing is left at this path, and force lets that pass without
        // an error.
        await rm(arriving, { force: true });
      }
    },

    ...changesOfOwnThings({
      kind: "specialist",
      store,
      isOwn: (name) => holds(specialistsDir, name),
      isOfPlugin,
      pathOf,
      place,
      changeEnvironment,
    }),
  };
}

/**
 * Has to match how writeFrontMatter begins a file with this mark. If the two drift apart, or MARK
 * is reworded, files written earlier count as foreign and are neither renewed nor removed.
 */
const isOurs = (text: string) => text.startsWith(`---\n# ${MARK}\n`);

function shown({ name, description, model, tools }: SpecialistFile): Omit<Specialist, "enabled"> {
  return {
    name,
    ...(description && { description }),
    ...(model && { model }),
    ...(tools && { tools: tools.join(", ") }),
  };
}

/** By their files' names; a file's name is the specialist's. */
function textsIn(folder: string): Map<string, string> {
  // A folder that doesn't exist reads as an empty one.
  const files = existsSync(folder) ? readdirSync(folder, { withFileTypes: true }) : [];
  return new Map(
    files
      .filter(
        (file) => !file.isDirectory() && file.name.endsWith(SPECIALIST_FILE) && !file.name.startsWith("."),
      )
      .map(({ name }) => [name, readFileSync(join(folder, name), "utf8")] as const)
      .sort(([a], [b]) => a.localeCompare(b)),
  );
}

const holds = (folder: string, name: string) =>
  specialistsIn(folder).some((specialist) => specialist.name === name);

function specialistsIn(folder: string): SpecialistFile[] {
  return [...textsIn(folder)].flatMap(([file, text]) => {
    const specialist = readSpecialist(text, file);
    // Unreadable files are skipped. For the others the file's name beats the one in the head:
    // "tester.md" is "tester", whatever its head says, so pathOf finds it again.
    return typeof specialist === "string"
      ? []
      : { ...specialist, name: file.slice(0, -SPECIALIST_FILE.length) };
  });
}
