/**
 * Whose access token it is never changes, and every connection needs to know: asked each time, it would cost each call a
 * second request, and a look-up that fails costs the user's chosen context.
 */
const owners = new Map<string, string>();
const KEPT_TOKENS = 50;

export async function ownerOf(accessToken: string, ask: () => Promise<string>): Promise<string> {
  const known = owners.get(accessToken);
  if (known !== undefined) return known;
  const userId = await ask();
  remember(accessToken, userId);
  return userId;
}

export function inheritOwner(oldToken: string, newToken: string): void {
  const userId = owners.get(oldToken);
  if (userId !== undefined) remember(newToken, userId);
}

function remember(accessToken: string, userId: string): void {
  owners.set(accessToken, userId);
  const [oldest] = owners.keys();
  if (owners.size > KEPT_TOKENS && oldest !== undefined) owners.delete(oldest);
}
