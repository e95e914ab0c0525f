/*
 * Issues and checks the tokens of the practice users, and draws the page on which a device code is
 * approved. `grant` is the way in: a password, a refresh token or an approved device code leads to
 * `#tokens`, which stores what it hands out, and `userOf` later looks an access token up in that
 * store. A device code passes through three steps: `grant` creates it, `decide` settles it by its
 * user code, and a later `grant` exchanges it. Everything lives in maps in memory, so a restart
 * forgets all tokens and codes.
 */
import { randomBytes, randomUUID } from "node:crypto";

export interface AccountOptions {
  /** How long an access token holds; people's clocks may disagree. */
  accessTokenSeconds: number;
  deviceCodeSeconds: number;
  /** Whether each refresh token is taken once and answered with the next one. */
  rotatesRefreshTokens: boolean;
}

/**
 * The map's key is the long code that the program holds, and `userCode` is the short one that a
 * person sees.
 */
interface DeviceCode {
  userCode: string;
  state: "pending" | "approved" | "denied";
  expiresAt: number;
}

/**
 * The presence of `data` tells success from refusal.
 */
type Grant = { data: object } | { status: number; code: string | number; message: string };

/** By name; the password is the name. */
export const USERS: Record<string, { id: string; name: string }> = {
  practice: { id: "user-1", name: "练习用户" },
  another: { id: "user-2", name: "另一位用户" },
};

/** Who may come in: passwords, device codes, and tokens that run out. */
export class Accounts {
  readonly options: AccountOptions;
  readonly #access = new Map<string, { user: string; expiresAt: number }>();
  /**
   * Leads from a refresh token to the name of its user. An entry stays until rotation deletes it.
   */
  readonly #refresh = new Map<string, string>();
  readonly #devices = new Map<string, DeviceCode>();

  constructor(options: AccountOptions) {
    this.options = options;
  }

  /**
   * Undefined for a missing header, an unknown token and one that has run out alike, so the caller
   * can't tell these cases apart.
   */
  userOf(authorization: string | undefined): string | undefined {
    const entry = this.#access.get(authorization?.replace(/^Bearer /, "") ?? "");
    return entry && entry.expiresAt > Date.now() ? entry.user : undefined;
  }

  /** Refuses all access tokens from now on, before their time. */
  revokeAccess(): void {
    // Refresh tokens are left in place, so a client can recover without a new sign-in.
    this.#access.clear();
  }

  /** Whether a refresh token would still be taken. */
  isRefreshable(token: string | null | undefined): boolean {
    return this.#refresh.has(token ?? "");
  }

  decide(userCode: string, state: "approved" | "denied"): boolean {
    // Searches the values, since the map goes by device code and the person knows only the user
    // code.
    const code = [...this.#devices.values()].find((device) => device.userCode === userCode);
    if (code) code.state = state;
    return code !== undefined;
  }

  grant(exchange: string, body: Record<string, unknown>, origin: string): Grant {
    if (exchange === "device-code") return this.#deviceCode(origin);
    if (exchange === "refresh") {
      const user = this.#refresh.get(String(body.refresh_token));
      if (!user) return { status: 401, code: "invalid_grant", message: "刷新令牌无效或已使用" };
      // Deleted before new tokens are made, so a second use of the same token is refused with
      // "invalid_grant".
      if (this.options.rotatesRefreshTokens) this.#refresh.delete(String(body.refresh_token));
      // Without rotation the answer holds no refresh token, and the client has to keep the one it
      // has.
      return this.#tokens(user, this.options.rotatesRefreshTokens);
    }
    if (body.grant_type === "password") {
      const name = String(body.username);
      if (!USERS[name] || body.password !== name)
        return { status: 401, code: 40101, message: "用户名或密码错误" };
      return this.#tokens(name);
    }
    const device = this.#devices.get(String(body.device_code));
    const refusal = (code: string) => ({ status: 400, code, message: code });
    // An unknown code is answered like an expired one. A code that was already exchanged has been
    // deleted and ends here too.
    if (!device || device.expiresAt <= Date.now()) return refusal("expired_token");
    if (device.state === "denied") return refusal("access_denied");
    // The program is expected to ask again until the person has decided or the time is up.
    if (device.state === "pending") return refusal("authorization_pending");
    this.#devices.delete(String(body.device_code));
    // Whoever approves the code, the program is signed in as "practice".
    return this.#tokens("practice");
  }

  #deviceCode(origin: string): Grant {
    const deviceCode = randomUUID();
    // 4 random bytes give 8 hexadecimal digits.
    const userCode = randomBytes(4).toString("hex").toUpperCase();
    const seconds = this.options.deviceCodeSeconds;
    this.#devices.set(deviceCode, { userCode, state: "pending", expiresAt: Date.now() + seconds * 1000 });
    const page = `${origin}/device`;
    return {
      data: {
        device_code: deviceCode,
        user_code: userCode,
        verification_uri: page,
        verification_uri_complete: `${page}?user_code=${userCode}`,
        expires_in: seconds,
        interval: 5,
      },
    };
  }

  #tokens(user: string, withRefresh = true): Grant {
    const { id, name } = USERS[user] ?? { id: user, name: user };
    // The random `jti` keeps two tokens for one user apart. Without it they would be the same text
    // and share one entry in the map.
    const claims = { sub: id, user_id: id, name, preferred_username: user, jti: randomUUID() };
    const part = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");
    // Shaped like a JWT so that a client can read the claims. Whether it holds is decided by the
    // lookup in `userOf`, not by its content.
    const accessToken = `${part({ alg: "none" })}.${part(claims)}.practice`;
    const { accessTokenSeconds: seconds } = this.options;
    this.#access.set(accessToken, { user, expiresAt: Date.now() + seconds * 1000 });
    const tokens = { access_token: accessToken, token_type: "Bearer", expires_in: seconds };
    if (!withRefresh) return { data: tokens };
    const refreshToken = randomUUID();
    this.#refresh.set(refreshToken, user);
    return { data: { ...tokens, refresh_token: refreshToken, refresh_expires_in: 30 * 86_400 } };
  }
}

/** On which a person lets a program in. */
export function approvalPage(userCode: string, answer?: string): string {
  // The code comes from the address and is put into HTML, so only letters, digits, underscores and
  // hyphens are kept: "AB<1>" becomes "AB1".
  const escaped = userCode.replace(/[^\w-]/g, "");
  const choice = `<form method="post"><input type="hidden" name="user_code" value="${escaped}">
    <button name="decision" value="approved">允许</button>
    <button name="decision" value="denied">拒绝</button></form>`;
  // Once there is an answer, it takes the place of the two buttons.
  return `<!doctype html><html lang="zh"><meta charset="utf-8"><title>岚序登录确认</title>
    <style>body{font:18px system-ui;margin:4rem auto;max-width:28rem;text-align:center}
    code{font-size:2rem;letter-spacing:.2em}button{font:inherit;margin:2rem .5rem;padding:.6rem 2rem}</style>
    <h1>岚序登录确认</h1><p><code>${escaped}</code></p>${answer ? `<p role="status">${answer}</p>` : choice}</html>`;
}
