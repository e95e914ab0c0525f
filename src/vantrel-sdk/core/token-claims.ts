import { isRecord, type Wire } from "./values.ts";

/** What a token says of its user. Nobody has checked its signature. */
export function jwtPayloadClaims(token: string): Wire | undefined {
  const [, payload, signature, more] = token.split(".");
  if (!payload || signature === undefined || more !== undefined) return undefined;
  try {
    const claims: unknown = JSON.parse(Buffer.from(payload, "base64url").toString());
    return isRecord(claims) ? claims : undefined;
  } catch {
    return undefined;
  }
}
