import type { Target } from "./browser.ts";
import type { BrowserPipe } from "./pipe.ts";

const ASK_EVERY_MS = 5000;
/** A page that takes longer to say anything counts as hanging. */
const PATIENCE_MS = 10_000;

/** Asks a page again and again whether it still answers. */
export function watchResponsiveness(
  { session, pipe }: Target,
  onChange: (responsive: boolean) => void,
): void {
  let next: NodeJS.Timeout;
  const ask = async () => {
    let hangs = false;
    const patience = setTimeout(async () => {
      if (await isInspected(pipe)) return;
      hangs = true;
      onChange(false);
    }, PATIENCE_MS).unref();
    // A page that is gone answers with an error; that is told elsewhere.
    await session.send("Runtime.evaluate", { expression: "1" }).catch(() => undefined);
    clearTimeout(patience);
    if (hangs) onChange(true);
    next = setTimeout(ask, ASK_EVERY_MS).unref();
  };
  next = setTimeout(ask, ASK_EVERY_MS).unref();
  session.ended.then(() => clearTimeout(next));
}

/** Whether anybody looks into a page with the browser's own tools, which may halt it. */
async function isInspected(pipe: BrowserPipe): Promise<boolean> {
  const { targetInfos } = await pipe.browser.send("Target.getTargets").catch(() => ({ targetInfos: [] }));
  return targetInfos.some(({ url }) => url.startsWith("devtools:"));
}
