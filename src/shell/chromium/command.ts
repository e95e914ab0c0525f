/** How the browser is called: for its first window it starts, for each further one it is told to open another. */
import { mkdir, writeFile } from "node:fs/promises";
import { delimiter, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { isDarkTheme } from "../desktop/dark-desktop.ts";

export interface BrowserSettings {
  /** Names the program in messages. */
  name: string;
  /** The window class. */
  id: string;
  /** The browser to use instead of the one found on PATH. */
  path?: string;
  /** Where the browser keeps its own files, and this room what it needs beside them. */
  folder: string;
  hardwareAcceleration: boolean;
  crashDir?: string;
  debuggingPort?: number;
}

/** What a window shows until its page has been loaded. */
export interface BlankPage {
  title: string;
  backgroundColor: string;
  width: number;
  height: number;
}

/** Chromium can't confine the processes of the superuser, and says so in every window unless it's told not to. */
const SUPERUSER_FLAGS = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];

const FLAGS = [
  "--remote-debugging-pipe",
  // Errors tell of crashed helper processes. What pages write must stay out, or they could tell of them as well.
  "--enable-logging=stderr",
  "--log-level=2",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-extensions",
  "--disable-sync",
  "--password-store=basic",
  // The pages speak with a service on this machine, which the browser would ask the user about.
  "--disable-features=LocalNetworkAccessChecks",
];

/** Cookies of embedded sites work, downloads ask for their place, and nothing of the browser's own covers the pages. */
const FIRST_PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  download: { prompt_for_download: true },
  profile: { cookie_controls_mode: 0 },
  translate: { enabled: false },
};

/** Stands in for the program by which the browser would hand addresses like `mailto:` to other programs, unasked. */
const OUTSIDE_OPENER = `#!/bin/sh
# Opens downloaded files, and no addresses.
case "$1" in /*) PATH="\${PATH#*:}" exec xdg-open "$1" ;; esac
`;

export async function startCommand(settings: BrowserSettings, page: BlankPage, token: string) {
  const isNew = await prepareFolder(settings.folder);
  const args = [
    ...FLAGS,
    ...(await windowArguments(settings, page, token)),
    `--class=${settings.id}`,
    // Later the browser remembers how the user left the window.
    ...(isNew ? [`--window-size=${page.width},${page.height}`] : []),
    ...(settings.hardwareAcceleration ? [] : ["--disable-gpu"]),
    ...(settings.crashDir ? [] : ["--disable-breakpad"]),
    ...(settings.debuggingPort === undefined ? [] : [`--remote-debugging-port=${settings.debuggingPort}`]),
  ];
  const env: NodeJS.ProcessEnv = {
    ...process.env,
    PATH: [openerFolder(settings.folder), process.env.PATH].join(delimiter),
  };
  if (settings.crashDir) env.BREAKPAD_DUMP_LOCATION = settings.crashDir;
  // The window frame's own surface shows before any page does, in the colours of the desktop's theme.
  const isDarkPage = isDark(page.backgroundColor);
  if (isDarkPage !== isDarkTheme(env.GTK_THEME)) env.GTK_THEME = isDarkPage ? "Adwaita:dark" : "Adwaita";
  return { args, env };
}

/** Asks for one window, whose page carries the token in its address. */
export async function windowArguments(settings: BrowserSettings, page: BlankPage, token: string) {
  // Until a page has a title, the window frame shows the name of its file.
  const file = join(settings.folder, "blank", `${page.title.replaceAll("/", " ")}.html`);
  const html = `<!doctype html><title>${escapeHtml(page.title)}</title><body bgcolor=${page.backgroundColor}>`;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, html);
  return [
    `--user-data-dir=${profileFolder(settings.folder)}`,
    `--app=${pathToFileURL(file)}#${token}`,
    ...SUPERUSER_FLAGS,
  ];
}

function isDark(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = colorChannels(color);
  return 0.299 * red + 0.587 * green + 0.114 * blue < 128;
}

/** The red, green and blue of "#rrggbb". */
export function colorChannels(color: string): number[] {
  return [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
}

async function prepareFolder(folder: string): Promise<boolean> {
  const preferences = join(profileFolder(folder), "Default");
  await mkdir(preferences, { recursive: true, mode: 0o700 });
  await mkdir(openerFolder(folder), { recursive: true });
  await writeFile(join(openerFolder(folder), "xdg-open"), OUTSIDE_OPENER, { mode: 0o755 });
  return writeFile(join(preferences, "Preferences"), JSON.stringify(FIRST_PREFERENCES), { flag: "wx" }).then(
    () => true,
    (error: NodeJS.ErrnoException) => {
      if (error.code === "EEXIST") return false;
      throw error;
    },
  );
}

const profileFolder = (folder: string) => join(folder, "profile");
const openerFolder = (folder: string) => join(folder, "bin");

function escapeHtml(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
