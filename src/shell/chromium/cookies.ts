import type { Unsubscribe } from "../port.ts";
import type { Session } from "./pipe.ts";

/** Why the browser drops a cookie that says nothing special about other sites. */
const ORDINARY_COOKIE = /^(Schemeful)?SameSite(Lax|UnspecifiedTreatedAsLax)$/;

/**
 * To the browser an embedded site is a third party, whose ordinary cookies it drops. They are set once more in the form
 * that it accepts, so that a site remembers its visitor; those that a site keeps strictly to itself stay out.
 */
export async function repeatBlockedCookies(session: Session): Promise<Unsubscribe> {
  const stop = session.on("Network.responseReceivedExtraInfo", ({ blockedCookies }) => {
    for (const { cookie, blockedReasons } of blockedCookies) {
      if (!cookie || !blockedReasons.every((reason) => ORDINARY_COOKIE.test(reason))) continue;
      const { name, value, domain, path, httpOnly, expires, session: endsWithBrowser } = cookie;
      const host = domain.replace(/^\./, "");
      const repeated = session.send("Network.setCookie", {
        url: `https://${host}${path}`,
        domain: host === domain ? undefined : domain,
        expires: endsWithBrowser ? undefined : expires,
        name,
        value,
        path,
        httpOnly,
        secure: true,
        sameSite: "None",
      });
      repeated.catch(() => {
        // The frame has gone again.
      });
    }
  });
  await session.send("Network.enable", { maxTotalBufferSize: 1, maxResourceBufferSize: 1 });
  return stop;
}
