// Every command of this project starts here, on whatever Node the machine has: it does the set-up that is missing, then
// runs the command's own script on the Node that the packages bring. So it uses nothing but Node's own modules and no
// syntax newer than Node 20.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { constants } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [command, ...rest] = process.argv.slice(2);

/** Debian's package for each program; any of the listed programs will do. */
const BROWSER = {
  package: "chromium",
  any: ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"],
};
const DIALOGS = { package: "zenity", any: ["zenity", "kdialog"] };
/** Without it Debian's browser starts for the superuser only; other browsers bring their own. */
const BROWSER_SANDBOX = {
  package: "chromium-sandbox",
  any: ["google-chrome", "google-chrome-stable", "chromium-browser"],
  files: ["/usr/lib/chromium/chrome-sandbox"],
};
const DESKTOP = [
  BROWSER,
  BROWSER_SANDBOX,
  DIALOGS,
  { package: "xdg-utils", any: ["xdg-open"] },
  { package: "libnotify-bin", any: ["notify-send"] },
];
const VIRTUAL_DISPLAY = [
  { package: "xvfb", any: ["Xvfb"] },
  { package: "openbox", any: ["openbox"] },
  { package: "fonts-noto-cjk", files: ["/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"] },
];
const TEST_TOOLS = [
  { package: "zenity", any: ["zenity"] },
  { package: "dunst", any: ["dunst"] },
  { package: "xdotool", any: ["xdotool"] },
  { package: "dbus-x11", any: ["dbus-launch"] },
  { package: "systemd", any: ["busctl"] },
  { package: "git", any: ["git"] },
];
const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
const NEEDS = {
  start: [...DESKTOP, ...(hasDisplay ? [] : VIRTUAL_DISPLAY)],
  dev: [...DESKTOP, ...(hasDisplay ? [] : VIRTUAL_DISPLAY)],
  test: [...DESKTOP, ...VIRTUAL_DISPLAY, ...TEST_TOOLS],
  demo: [...DESKTOP, ...VIRTUAL_DISPLAY],
  bench: [...DESKTOP, ...VIRTUAL_DISPLAY],
  pictures: [...DESKTOP, ...VIRTUAL_DISPLAY],
  build: [],
  feed: [],
};

if (!Object.hasOwn(NEEDS, command ?? "")) {
  fail(`Usage: npm start, or npm run with one of: ${Object.keys(NEEDS).join(", ")}`);
}
installPackages();
installSystemPackages(NEEDS[command]);
hand(join(root, "scripts", `${command}.ts`));

function installPackages() {
  if (packagesAreInstalled()) return;
  say("Installing the packages (about 2 GB, once) ...");
  // Not `npm ci`: some agents name packages for other systems that the registry doesn't have, so no lock file can.
  npm("install", "--no-save", "--no-audit", "--no-fund", "--loglevel=error", "--ignore-scripts");
  // The one package that has to set itself up. Others would compile what they bring along ready made.
  npm("rebuild", "node");
}

function npm(...args) {
  const run = spawnSync("npm", args, { cwd: root, stdio: "inherit" });
  if (run.status !== 0)
    fail("The packages could not be installed. npm says why above; then run the command again.");
}

/** npm writes down what it has installed, in the form of the lock file. */
function packagesAreInstalled() {
  const wanted = JSON.parse(readFileSync(join(root, "package-lock.json"), "utf8")).packages;
  let installed = {};
  try {
    installed = JSON.parse(readFileSync(join(root, "node_modules", ".package-lock.json"), "utf8")).packages;
  } catch {
    // Nothing has been installed yet.
  }
  if (!existsSync(join(root, "node_modules", ".bin", "node"))) return false;
  return Object.entries(wanted).every(([path, { optional, integrity }]) => {
    const present = installed[path];
    // Optional packages are left out where they are for another system.
    return path === "" || (present ? present.integrity === integrity : optional);
  });
}

function installSystemPackages(needs) {
  const missing = [...new Set(needs.filter((need) => !present(need)).map((need) => need.package))];
  if (missing.length === 0) return;
  const install = `apt-get install -y --no-install-recommends ${missing.join(" ")}`;
  if (!onPath("apt-get"))
    fail(`These programs are missing; install them with your system's package tool: ${missing.join(", ")}`);
  if (process.getuid?.() !== 0) {
    fail(
      `Some programs are missing. Install them with this command, then run yours again:\n\n  sudo ${install}\n`,
    );
  }
  say(`Installing the system's packages: ${missing.join(", ")} ...`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  for (const line of ["apt-get update", install]) {
    const run = spawnSync(`${line} -qq`, { shell: true, stdio: ["ignore", "ignore", "inherit"], env });
    if (run.status !== 0 && line === install) fail(`This failed, see above:\n\n  ${install}\n`);
  }
}

function present({ any = [], files }) {
  if (any.some(onPath)) return true;
  // Other systems than Debian keep their files elsewhere, and have them.
  return files !== undefined && (!onPath("apt-get") || files.every((file) => existsSync(file)));
}

function onPath(program) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => existsSync(join(folder, program)));
}

function hand(script) {
  const bin = join(root, "node_modules", ".bin");
  const env = { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH ?? ""}` };
  const child = spawn(join(bin, "node"), [script, ...rest], { cwd: root, stdio: "inherit", env });
  // A terminal's Ctrl+C reaches the child by itself; this process only has to outlive it.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => {
      if (signal !== "SIGINT") child.kill(signal);
    });
  }
  child.on("exit", (code, signal) => process.exit(code ?? 128 + (constants.signals[signal] ?? 0)));
}

function say(text) {
  console.log(text);
}

function fail(text) {
  console.error(text);
  process.exit(1);
}
