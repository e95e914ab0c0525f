/*
 * Finds a display name for stored credentials, trying the cheapest source first: the saved
 * username, then claims inside the access token, and for the cloud edition alone a request to the
 * platform. That request is remembered per token, so later calls can share it, and each caller
 * waits for it only a limited time. Where no name turns up the answer is null.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { StoredCredentials } from "#vantrel-sdk/core/credentials.ts";
import { jwtPayloadClaims } from "#vantrel-sdk/core/token-claims.ts";
import { filledText } from "#vantrel-sdk/core/values.ts";

/**
 * In order of preference: a token that carries both claims yields `name`.
 */
const DISPLAY_NAME_CLAIMS = ["name", "preferred_username"] as const;
/** A page waits for the answer, and the platform may hang. */
const LONGEST_WAIT_MS = 2000;
const NO_NAME_TTL_MS = 30_000;

export function displayNameFromAccessToken(token: string): string | undefined {
  const claims = jwtPayloadClaims(token.trim());
  return DISPLAY_NAME_CLAIMS.map((claim) => filledText(claims?.[claim])).find(Boolean);
}

/** Says how the user is called. Only where neither the sign-in nor its token tells, the platform is asked. */
export function createUserNames() {
  // One slot for the latest token: asking with another token replaces it.
  let asked: { token: string; until: number; name: Promise<string | undefined> } | undefined;

  function nameOnPlatform({ access_token: token }: StoredCredentials): Promise<string | undefined> {
    if (asked?.token === token && Date.now() < asked.until) return asked.name;
    const entry = { token, until: Date.now() + NO_NAME_TTL_MS, name: askForName() };
    asked = entry;
    // An entry starts with 30 seconds to live, and a name found lifts that limit. An empty answer
    // therefore gets asked again later, a good one doesn't.
    void entry.name.then((name) => {
      if (name) entry.until = Number.POSITIVE_INFINITY;
    });
    return entry.name;
  }

  return async (credentials: StoredCredentials): Promise<string | null> => {
    const known = credentials.username || displayNameFromAccessToken(credentials.access_token);
    if (known) return known;
    if (credentials.edition !== "cloud") return null;
    // Losing the race doesn't cancel the request. If the platform answers after 3 seconds, this
    // call gives null after 2, and a call at 5 seconds with the same token has the name at once.
    const inTime = await Promise.race([nameOnPlatform(credentials), pause(LONGEST_WAIT_MS, undefined)]);
    return inTime ?? null;
  };
}

/**
 * Never rejects, and `nameOnPlatform` counts on that: its `then` has no handler for a failure.
 */
async function askForName(): Promise<string | undefined> {
  try {
    const { ToolClientProvider } = await import("#vantrel-sdk/tool-client-provider.ts");
    const client = await new ToolClientProvider().getCloudClient();
    return filledText((await client.users.getCurrent())?.name);
  } catch {
    // The page goes without a name.
    return undefined;
  }
}
