/*
 * Holds the walls between the folders of `src/`: a table says what each room may import, and a
 * file that breaks it fails the test. For each source file the first test finds the room, reads
 * the imports from the parsed module and turns each breach into a sentence, so one run shows them
 * all. The second test feeds invented paths to the same functions, to prove that breaches are
 * found and permitted imports pass.
 */
import { globSync, readFileSync } from "node:fs";
import { builtinModules } from "node:module";
import { posix } from "node:path";
import { parseSync } from "vite";
import { expect, test } from "vitest";

type Room = {
  /** Rooms, or folders and files in them, whose names an import here may begin with; "types of" one: nothing else. */
  imports: string[];
  /** Runs in pages, where Node's modules don't exist. */
  inPages?: true;
};

const WHAT_PAGES_KNOW = ["service-api", "bridge", "transcript"];
/**
 * These lists build on each other: `PAGES_BELOW_APP` adds `file` and `agent` to this one. A folder
 * added here thus opens to every room that spreads either list.
 */
const PAGES_BELOW_AGENT = ["ui", "rich-text", "service-client", "plugin-ui"];
/** They lie beside `src/`. */
const WHOLE_PROJECT = ["../package.json", "../release-profile.json"];
const PAGES_BELOW_APP = [...PAGES_BELOW_AGENT, "file", "agent"];

/** Every folder of `src/`, and what it may import beside itself. A name's last star stands for one folder. */
const ROOMS: Record<string, Room> = {
  shell: { imports: [] },
  bridge: { imports: ["types of shell", "service-api"], inPages: true },
  main: {
    imports: [
      "shell",
      "bridge",
      "settings-file",
      "service-api",
      "harness",
      "harness-contract",
      ...WHOLE_PROJECT,
    ],
  },
  "settings-file": { imports: [] },
  "service-api": { imports: [], inPages: true },
  "harness-contract": { imports: ["service-api"] },
  harness: { imports: ["harness-contract", "service-api"] },
  "agent-programs": { imports: [] },
  server: {
    imports: [
      "service-api",
      "settings-file",
      "harness",
      "harness-contract",
      "transcript",
      "plugins/*/plugin.ts",
      "plugins/*/needs.ts",
      // Whoever is reached elsewhere than in a window needs the failures' texts, too.
      "service-client/texts.ts",
    ],
  },
  "plugins/*": { imports: ["harness", "harness-contract", "service-api"] },
  "plugins/*/screens": {
    imports: ["service-api", "transcript", ...PAGES_BELOW_APP, "plugins/*/records.ts"],
    inPages: true,
  },
  "plugins/vantrel": { imports: ["harness", "harness-contract", "service-api", "vantrel-sdk"] },
  "plugins/vantrel/screens": {
    imports: ["service-api", "transcript", ...PAGES_BELOW_APP, "vantrel-web", "plugins/vantrel/records.ts"],
    inPages: true,
  },
  "vantrel-sdk": { imports: ["harness", "vantrel-sdk/operations"] },
  "vantrel-sdk/operations": { imports: [], inPages: true },
  transcript: { imports: ["service-api"], inPages: true },
  ui: { imports: [], inPages: true },
  "rich-text": { imports: ["ui"], inPages: true },
  "service-client": { imports: [...WHAT_PAGES_KNOW, "ui/locale-bundle.ts"], inPages: true },
  "plugin-ui": { imports: ["ui", "service-client", "service-api", "transcript"], inPages: true },
  file: { imports: [...PAGES_BELOW_AGENT, ...WHAT_PAGES_KNOW], inPages: true },
  agent: { imports: [...PAGES_BELOW_AGENT, "file", ...WHAT_PAGES_KNOW], inPages: true },
  "vantrel-web": {
    imports: [...PAGES_BELOW_APP, ...WHAT_PAGES_KNOW, "vantrel-sdk/operations", "plugins/vantrel/records.ts"],
    inPages: true,
  },
  app: {
    imports: [...PAGES_BELOW_APP, ...WHAT_PAGES_KNOW, "plugins/*/screens/index.tsx", ...WHOLE_PROJECT],
    inPages: true,
  },
};

test("every file lies in a room, and imports only what the room may", () => {
  // An import without a fault adds nothing, so an empty list means success and a failure prints
  // all sentences.
  const faults = globSync("src/**/*.{ts,tsx}").flatMap((file) => {
    const path = posix.relative("src", file);
    const name = roomOf(path);
    if (!name) return [`${file} lies in no room of this table`];
    return importsOf(file).flatMap(({ target, typesOnly }) => {
      const fault = faultOf(path, name, target, typesOnly);
      return fault ? [`${file} imports ${target}: ${fault}`] : [];
    });
  });
  expect(faults).toEqual([]);
});

test("what would break a wall is found", () => {
  expect(roomOf("somewhere/new.ts")).toBeUndefined();
  const cases: [from: string, target: string, fault: RegExp | undefined][] = [
    ["ui/button.tsx", "../server/service.ts", /leaves its room/],
    ["ui/button.tsx", "#server/service.ts", /ui may import/],
    ["ui/button.tsx", "./icon.tsx", undefined],
    ["ui/button.tsx", "node:fs", /pages/],
    ["ui/button.tsx", "path", /pages/],
    ["server/service.ts", "node:fs", undefined],
    ["plugins/cron/screens/index.tsx", "../plugin.ts", /leaves its room/],
    ["plugins/cron/screens/index.tsx", "#plugins/cron/records.ts", undefined],
    ["plugins/cron/screens/index.tsx", "#plugins/gh/records.ts", /may import/],
    ["plugins/cron/plugin.ts", "#plugins/gh/plugin.ts", /may import/],
    ["plugins/cron/plugin.ts", "#vantrel-sdk/edition.ts", /may import/],
    ["plugins/vantrel/plugin.ts", "#vantrel-sdk/edition.ts", undefined],
    ["app/plugin-screens.ts", "#plugins/cron/screens/index.tsx", undefined],
    ["app/plugin-screens.ts", "#plugins/cron/plugin.ts", /may import/],
    ["server/plugins/catalogue.ts", "#plugins/cron/plugin.ts", undefined],
    ["server/plugins/catalogue.ts", "#plugins/cron/screens/index.tsx", /may import/],
  ];
  for (const [from, target, fault] of cases) {
    const found = faultOf(from, roomOf(from) ?? "", target, false);
    if (fault) expect(found, `${from} imports ${target}`).toMatch(fault);
    else expect(found, `${from} imports ${target}`).toBeUndefined();
  }
  // The same import twice: `types of shell` lets it pass as types and stops it as values.
  expect(faultOf("bridge/desktop.ts", "bridge", "#shell/port.ts", true)).toBeUndefined();
  expect(faultOf("bridge/desktop.ts", "bridge", "#shell/port.ts", false)).toMatch(/may import/);
});

/** The innermost room that holds a path below `src/`; one that is named holds more than one that a star stands for. */
function roomOf(path: string): string | undefined {
  return Object.keys(ROOMS)
    .filter((room) => lies(path, room))
    .sort((a, b) => b.split("/").length - a.split("/").length || a.indexOf("*") - b.indexOf("*"))[0];
}

/**
 * Compares whole steps from the left, so `ui` holds `ui/button.tsx` but not a folder whose name
 * merely starts with "ui". A place may also be a single file, such as `service-client/texts.ts`.
 */
function lies(path: string, place: string): boolean {
  const steps = path.split("/");
  return place.split("/").every((step, index) => step === "*" || step === steps[index]);
}

/**
 * Returns the reason an import is forbidden, or undefined if it is allowed. The first character
 * decides which rule applies: "." is a relative path, "#" a path below `src/`, and the rest are
 * packages or Node modules.
 */
function faultOf(path: string, name: string, target: string, typesOnly: boolean): string | undefined {
  const room = ROOMS[name];
  if (!room) return "its file lies in no room";
  if (target.startsWith(".")) {
    const inside = posix.join(posix.dirname(path), target);
    // A path that climbs out of `src/` must be listed by name: from `app/x.ts`,
    // `../../package.json` becomes `../package.json`. Any other must stay in the importing file's
    // own home.
    if (inside.startsWith("../") ? room.imports.includes(inside) : homeOf(inside) === homeOf(path)) return;
    return "it leaves its room without the room's name";
  }
  if (!target.startsWith("#")) {
    // `builtinModules` lists bare names, so `path` is caught as well as `node:path`. Ordinary
    // packages pass in every room.
    const isNode = target.startsWith("node:") || builtinModules.includes(target);
    return isNode && room.inPages ? "pages have no Node modules" : undefined;
  }
  const wanted = target.slice(1);
  const allowed = room.imports.some((place) => {
    const [, types] = /^types of (.*)/.exec(place) ?? [];
    if (types) return typesOnly && lies(wanted, types);
    // To a plug-in, any plug-in is itself: none imports another.
    return lies(wanted, path.startsWith("plugins/") ? place.replace("*", path.split("/")[1] ?? "") : place);
  });
  return allowed ? undefined : `${name} may import ${room.imports.join(", ") || "no other room"}`;
}

/** The folders that relative paths may not leave: a room, and within a plug-in its screens. */
function homeOf(path: string): string | undefined {
  const room = roomOf(path);
  return room && path.split("/").slice(0, room.split("/").length).join("/");
}

function importsOf(file: string): { target: string; typesOnly: boolean }[] {
  const source = readFileSync(file, "utf8");
  const { module } = parseSync(file, source);
  // An import without entries, as in `import "x"`, runs the module and so counts as more than
  // types; `every` alone would be true for it. Exports matter only if they name another module.
  // For dynamic imports the parser gives just a position, so the name is cut from the source and
  // stripped of its quotes.
  return [
    ...module.staticImports.map(({ moduleRequest, entries }) => ({
      target: moduleRequest.value,
      typesOnly: entries.length > 0 && entries.every((entry) => entry.isType),
    })),
    ...module.staticExports.flatMap(({ entries }) =>
      entries.flatMap(({ moduleRequest, isType }) =>
        moduleRequest ? [{ target: moduleRequest.value, typesOnly: isType }] : [],
      ),
    ),
    ...module.dynamicImports.map(({ moduleRequest: { start, end } }) => ({
      target: source.slice(start, end).replace(/^["'`]|["'`]$/g, ""),
      typesOnly: false,
    })),
  ];
}
