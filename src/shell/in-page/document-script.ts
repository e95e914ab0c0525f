import { connectToHost } from "./connect.ts";
import { EMBED_CHANNEL, makeEmbed } from "./embed.ts";
import { guardDocument, handOverWindows, OPEN_EVENT } from "./guard.ts";
import { reportPlace } from "./report-place.ts";

/** The global name of the way to the host: the browser's binding first, then the page's receiver. */
export const HOST_LINK = "__host";

export interface TrustedPage {
  /** Only the top page at this origin reaches the host. */
  origin: string;
  preload: string;
  pageArguments: string[];
  /** Leaves the browser's tools for developers in reach. */
  inDevelopment: boolean;
}

/** The script that every document of a window runs before any of its own. */
export function documentScript(page: TrustedPage): string {
  return inDocument(
    page.origin,
    page.inDevelopment,
    `${WINDOWS_SCRIPT}
  if (window !== top || location.origin !== ${text(page.origin)}) return;
  const elements = new Map();
  const link = (${connectToHost})(tell, ${text(HOST_LINK)}, elements);
  const embed = (${makeEmbed})(link, ${text(EMBED_CHANNEL)}, elements);
  ((shell) => {
${page.preload}
  })({ ...link, embed, pageArguments: ${text(page.pageArguments)} });`,
  );
}

/**
 * The world in which the browser runs what watches foreign documents. Their own scripts never see it, nor the way to the
 * host that is only there: some documents run before the browser tells of them.
 */
export const GUARD_WORLD = "shell guard";

/** The same for what pages embed from elsewhere, to be run in a world of its own. */
export function foreignGuardScript(inDevelopment: boolean): string {
  return inDocument("", inDevelopment, `(${reportPlace})(report);`);
}

/** What foreign documents run themselves. */
export const WINDOWS_SCRIPT = `(${handOverWindows})(${JSON.stringify(OPEN_EVENT)});`;

function inDocument(homeOrigin: string, inDevelopment: boolean, rest: string): string {
  return `(() => {
  const tell = globalThis.${HOST_LINK};
  // The script has been here before.
  if (!tell) return;
  delete globalThis.${HOST_LINK};
  const report = (what) => tell(JSON.stringify(what));
  (${guardDocument})(report, ${text(OPEN_EVENT)}, ${text(homeOrigin)}, ${inDevelopment});
  ${rest}
})()`;
}

const text = JSON.stringify;
