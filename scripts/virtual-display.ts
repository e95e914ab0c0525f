/** A display for machines that have none, with a picture of what is on it. */
import { type ChildProcess, spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { crc32, deflateSync } from "node:zlib";

const WIDTH = 1440;
const HEIGHT = 900;
const PICTURE_EVERY_MS = 1000;

export interface VirtualDisplay {
  /** What programs find in `DISPLAY`. */
  name: string;
  /** Writes a picture of the screen now. */
  picture(path: string): Promise<void>;
  /** Red, green and blue of one pixel now. */
  colorAt(x: number, y: number): Promise<number[]>;
  /** Writes a picture every second until the display ends. */
  keepPicture(path: string): void;
  end(): Promise<void>;
}

/**
 * Whoever is let in sees the screen and types into every window, so that is only what this process starts: its variable
 * `XAUTHORITY` is set for that.
 */
export async function startVirtualDisplay(): Promise<VirtualDisplay> {
  const folder = await mkdtemp(join(tmpdir(), "display-"));
  const key = join(folder, "key");
  await writeFile(key, authorityFile(randomBytes(16)));
  process.env.XAUTHORITY = key;
  const screen = `${WIDTH}x${HEIGHT}x24`;
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", screen, "-fbdir", folder, "-auth", key, "-nolisten", "tcp"],
    // A terminal's Ctrl+C ends a whole group; what ends with it still needs the display.
    { stdio: ["ignore", "ignore", "ignore", "pipe"], detached: true },
  );
  const name = `:${await firstLine(server)}`;
  const windowManager = spawn("openbox", [], {
    stdio: "ignore",
    env: { ...process.env, DISPLAY: name },
    detached: true,
  });
  let timer: NodeJS.Timeout | undefined;

  const readScreen = async () => screenOf(await readFile(join(folder, "Xvfb_screen0")));

  async function picture(path: string): Promise<void> {
    const png = pngOf(await readScreen());
    // Whoever looks at the picture never sees half of it.
    await writeFile(`${path}.new`, png, { mode: 0o600 });
    await rename(`${path}.new`, path);
  }

  return {
    name,
    picture,
    async colorAt(x, y) {
      const { pixels, bytesPerLine } = await readScreen();
      return [...pixels.subarray(y * bytesPerLine + x * 4, y * bytesPerLine + x * 4 + 3)].reverse();
    },
    keepPicture(path) {
      timer = setInterval(() => picture(path).catch(() => undefined), PICTURE_EVERY_MS);
    },
    async end() {
      clearInterval(timer);
      for (const program of [windowManager, server]) await endProgram(program);
      await rm(folder, { recursive: true, force: true });
    },
  };
}

/** The form in which X programs keep their keys; this one fits every display. */
function authorityFile(key: Buffer): Buffer {
  const anyDisplay = Buffer.from([0xff, 0xff, 0, 0, 0, 0]);
  const fields = [Buffer.from("MIT-MAGIC-COOKIE-1"), key];
  return Buffer.concat([anyDisplay, ...fields.flatMap((field) => [Buffer.from([0, field.length]), field])]);
}

function firstLine(server: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    server.on("error", reject);
    server.on("exit", () => reject(new Error("The virtual display ended at once.")));
    server.stdio[3]?.once("data", (line: Buffer) => resolve(line.toString().trim()));
  });
}

async function endProgram(program: ChildProcess): Promise<void> {
  if (program.exitCode !== null || program.signalCode !== null) return;
  const ended = new Promise((resolve) => program.once("exit", resolve));
  program.kill();
  await ended;
}

interface Screen {
  width: number;
  height: number;
  bytesPerLine: number;
  /** Blue, green, red and an unused byte for each. */
  pixels: Buffer;
}

/** The display keeps its screen in a file of the X window dump format: a header of 32-bit words, colours, pixels. */
function screenOf(dump: Buffer): Screen {
  const word = (index: number) => dump.readUInt32BE(index * 4);
  const pixels = dump.subarray(word(0) + word(19) * 12);
  return { width: word(4), height: word(5), bytesPerLine: word(12), pixels };
}

function pngOf({ width, height, bytesPerLine, pixels }: Screen): Buffer {
  const rows = Buffer.alloc(height * (1 + width * 3));
  for (let y = 0, to = 0; y < height; y++) {
    rows[to++] = 0;
    for (let x = 0, from = y * bytesPerLine; x < width; x++, from += 4) {
      rows[to++] = pixels[from + 2] ?? 0;
      rows[to++] = pixels[from + 1] ?? 0;
      rows[to++] = pixels[from] ?? 0;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2, 0, 0, 0], 8);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows, { level: 1 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const whole = Buffer.alloc(body.length + 8);
  whole.writeUInt32BE(data.length, 0);
  body.copy(whole, 4);
  whole.writeUInt32BE(crc32(body), whole.length - 4);
  return whole;
}
