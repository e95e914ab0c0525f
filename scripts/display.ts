import { startVirtualDisplay } from "./virtual-display.ts";

/** Runs what needs a display; where there is none, on a virtual one whose picture is kept at `picture`. */
export async function withDisplay<T>(
  picture: string,
  run: (env: NodeJS.ProcessEnv) => Promise<T>,
): Promise<T> {
  if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return run(process.env);
  const display = await startVirtualDisplay();
  display.keepPicture(picture);
  console.log(`There is no display here, so the window opens on a virtual one. See it in ${picture}`);
  try {
    return await run({ ...process.env, DISPLAY: display.name });
  } finally {
    await display.end();
  }
}
