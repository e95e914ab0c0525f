import { connectToHost } from "./connect.ts";
import { EMBED_CHANNEL, makeEmbed } from "./embed.ts";
import { guardDocument } from "./guard.ts";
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
    `if (window !== top || location.origin !== ${text(page.origin)}) return;
  const elements = new Map();
  const link = (${connectToHost})(tell, ${text(HOST_LINK)}, elements);
  const embed = (${makeEmbed})(link, ${text(EMBED_CHANNEL)}, elements);
  ((shell) => {
${page.preload}
  })({ ...link, embed, pageArguments: ${text(page.pageArguments)} });`,
  );
}

/** The same for what pages embed from elsewhere. */
export function foreignDocumentScript(inDevelopment: boolean): string {
  return inDocument("", inDevelopment, `(${reportPlace})(report);`);
}

function inDocument(homeOrigin: string, inDevelopment: boolean, rest: string): string {
  return `(() => {
  const tell = globalThis.${HOST_LINK};
  // The script has been here before.
  if (!tell) return;
  delete globalThis.${HOST_LINK};
  const report = (what) => tell(JSON.stringify(what));
  (${guardDocument})(report, ${text(homeOrigin)}, ${inDevelopment});
  ${rest}
})()`;
}

const text = JSON.stringify;
