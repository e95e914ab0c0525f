const KEPT_TOKENS = 50;

/** Answers that every connection needs and that hold as long as its access token. */
class TokenMemory {
  readonly #known = new Map<string, string>();

  get(accessToken: string): string | undefined {
    return this.#known.get(accessToken);
  }

  set(accessToken: string, value: string): void {
    this.#known.set(accessToken, value);
    const [oldest] = this.#known.keys();
    if (this.#known.size > KEPT_TOKENS && oldest !== undefined) this.#known.delete(oldest);
  }

  async getOrAsk(accessToken: string, ask: () => Promise<string>): Promise<string> {
    const known = this.get(accessToken);
    if (known !== undefined) return known;
    const value = await ask();
    this.set(accessToken, value);
    return value;
  }
}

/**
 * Whose access token it is never changes: asked each time, it would cost each call a second request, and a look-up that
 * fails costs the user's chosen context.
 */
const owners = new TokenMemory();
/** In which a user works who has chosen none. */
const firstTenants = new TokenMemory();

export function ownerOf(accessToken: string, ask: () => Promise<string>): Promise<string> {
  return owners.getOrAsk(accessToken, ask);
}

export function inheritOwner(oldToken: string, newToken: string): void {
  const userId = owners.get(oldToken);
  if (userId !== undefined) owners.set(newToken, userId);
}

export function firstTenantOf(accessToken: string, ask: () => Promise<string>): Promise<string> {
  return firstTenants.getOrAsk(accessToken, ask);
}
