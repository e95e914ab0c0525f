/*
 * Carries a named cloud operation from its table row to a parsed answer or a thrown error.
 * `execute` and `download` share one path: credentials are read, the request is built and sent, a
 * 401 leads to one renewal and one repeat, and any other failing status becomes a
 * `VantrelApiError`. They part only at the end, where one reads the answer and the other hands
 * over the raw response. The working context is read while the headers are built, so the caller
 * must have set the tenant before the request is sent.
 */
import { FormData, type RequestInit, type Response } from "undici";
import { ALL_CLOUD_OPERATIONS, type CloudOperation, type CloudRow } from "#vantrel-sdk/operations/cloud.ts";
import { VANTREL_SDK_VERSION } from "#vantrel-sdk/operations/vocabulary.ts";
import type { CredentialProvider, StoredCredentials } from "../core/credentials.ts";
import { platformCode, readBody, requestIdOf } from "../core/envelope.ts";
import { VantrelApiError, VantrelError } from "../core/errors.ts";
import { answered, callTo, fetchWithSslVerification } from "../core/http.ts";
import { pathSegment } from "../core/path-segment.ts";
import { renewCredentials } from "../core/renewal.ts";
import { jwtPayloadClaims } from "../core/token-claims.ts";
import { isRecord, type Wire, withoutTrailingSlashes } from "../core/values.ts";
import { readCloudAnswer } from "./answer.ts";
import type { VantrelContext } from "./context.ts";
import { CloudAuth } from "./sign-in.ts";

export interface CloudRequest {
  /** For the placeholders of the operation's path. */
  path?: Record<string, string | number>;
  /**
   * Entries that are undefined are left out of the address.
   */
  query?: Wire;
  /**
   * Sent as JSON or as a multipart form; the operation's row decides which, not the caller.
   */
  body?: Wire;
}

/**
 * Says one thing to the cloud edition, for everybody: it adds who asks and for which tenant, renews a refused token
 * once, and turns every failure into an error that names it.
 */
export class CloudExecutor {
  readonly credentials: CredentialProvider;
  /** Shared: a request carries the tenant of the moment in which it starts. */
  readonly context: VantrelContext;
  readonly backendBaseUrl: string;

  constructor(credentials: CredentialProvider, context: VantrelContext, backendBaseUrl: string) {
    this.credentials = credentials;
    this.context = context;
    // `#send` compares this address with the one in the credentials character by character, so
    // trailing slashes have to go first.
    this.backendBaseUrl = withoutTrailingSlashes(backendBaseUrl);
  }

  async execute<Answer = Wire>(operation: CloudOperation, request: CloudRequest = {}): Promise<Answer> {
    const response = await this.#answerTo(operation, request);
    // The type parameter is a cast: nothing here checks that the answer has the shape the caller
    // names.
    return (await answered(callTo(response.url), () => readCloudAnswer(response))) as Answer;
  }

  /** For bytes, which have no envelope: the caller reads the body. */
  download(operation: CloudOperation, request: CloudRequest): Promise<Response> {
    return this.#answerTo(operation, request);
  }

  /** For addresses outside the platform's API: they get nothing that says who asks. */
  async fetchRaw(address: string | URL, request?: RequestInit): Promise<Response> {
    // The credentials are read for their SSL setting alone; no token, cookie or user header is
    // added to the request.
    const { verify_ssl: verifySsl } = await this.credentials.get();
    return fetchWithSslVerification(verifySsl)(address, request);
  }

  async #answerTo(operation: CloudOperation, request: CloudRequest): Promise<Response> {
    const credentials = await this.credentials.get();
    const response = await this.#send(credentials, operation, request);
    if (response.status !== 401) return succeeded(response);
    // The refused answer is never read, so its body is cancelled to let go of the connection
    // before the next request.
    await response.body?.cancel();
    const renewed = await renewCredentials(this.credentials, credentials.access_token, CloudAuth);
    // The repeat goes straight to `succeeded`, so a second 401 becomes an error instead of another
    // renewal. `#send` builds the body anew from the request, which means a form used up by the
    // first attempt doesn't matter.
    return succeeded(await this.#send(renewed, operation, request));
  }

  async #send(
    credentials: StoredCredentials,
    operation: CloudOperation,
    request: CloudRequest,
  ): Promise<Response> {
    const [method, path, form]: CloudRow = ALL_CLOUD_OPERATIONS[operation];
    // Both checks come before any header is built, so a token of another edition or another
    // backend doesn't leave the process. They run again on the renewed credentials, which may
    // differ from the first ones.
    if (credentials.edition !== "cloud")
      throw new VantrelError("CONFIGURATION_ERROR", `Cloud Client 不能使用 ${credentials.edition} 凭证`);
    if (credentials.backend_base_url !== this.backendBaseUrl)
      throw new VantrelError("CONFIGURATION_ERROR", "登录已切换到其他 Backend，请重试");
    const address = this.backendBaseUrl + filledPath(path, request.path) + queryText(request.query);
    const { body } = request;
    // A form gets no Content-Type here, because fetch has to write that header itself together
    // with the boundary it picks. A multipart operation without a body still sends an empty form.
    const isJson = body !== undefined && form === undefined;
    const headers = { ...this.#headers(credentials), ...(isJson && { "Content-Type": "application/json" }) };
    return answered(callTo(address), () =>
      fetchWithSslVerification(credentials.verify_ssl)(address, {
        method,
        headers,
        body: isJson ? JSON.stringify(body) : form === "multipart" ? formOf(body ?? {}) : undefined,
      }),
    );
  }

  #headers({ token_type: type, access_token: token }: StoredCredentials): Record<string, string> {
    const { tenantId, unconfirmed } = this.context;
    // Without a tenant, an error kept in the context takes precedence over sending. If there is no
    // such error either, the request goes out without the tenant cookie.
    if (!tenantId && unconfirmed) throw unconfirmed;
    const userinfo = buildUserinfoHeaderValue(token);
    return {
      Authorization: `${type} ${token}`,
      "vantrel-api": "true",
      "User-Agent": `@vantrel/vantrel-sdk/${VANTREL_SDK_VERSION}`,
      Accept: "application/json",
      ...(userinfo && { "X-Userinfo": userinfo }),
      ...(tenantId && { Cookie: tenantCookie(tenantId) }),
    };
  }
}

async function succeeded(response: Response): Promise<Response> {
  if (response.ok) return response;
  // The body is read once and serves three ends: the message, the platform's code and the error's
  // details.
  const body = await answered(callTo(response.url), () => readBody(response));
  // The first of the three that isn't null or undefined is taken, even if it is no string; then,
  // as with an empty string, the status text steps in. A body of {"error": "invalid_token"} gives
  // the message "invalid_token".
  const told = isRecord(body) ? (body.message ?? body.error_description ?? body.error) : body;
  const message = (typeof told === "string" && told) || response.statusText || "Vantrel API request failed";
  throw new VantrelApiError(message, {
    statusCode: response.status,
    requestId: requestIdOf(response),
    apiCode: isRecord(body) ? platformCode(body.code) : undefined,
    details: body,
  });
}

function filledPath(path: string, values: Record<string, string | number> = {}): string {
  // The placeholder's name goes along with its value, which is undefined if the caller left it
  // out.
  return path.replace(/\{(\w+)\}/g, (_, name: string) => pathSegment(name, values[name]));
}

function queryText(query: Wire = {}): string {
  // With { page: 2, keyword: undefined } the result is "?page=2"; with nothing left it is an empty
  // string, without a question mark. A null isn't dropped but becomes the text "null".
  const given = Object.entries(query).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, String(value)]],
  );
  return given.length > 0 ? `?${new URLSearchParams(given)}` : "";
}

function formOf(fields: Wire): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    // A Blob keeps its bytes and takes the field's name as its file name. Everything else becomes
    // text, so a chunk index of 0 is sent as "0".
    if (value instanceof Blob) form.append(name, value, name);
    else form.append(name, String(value));
  }
  return form;
}

/**
 * The id goes into the cookie unescaped, so a semicolon or control character is refused rather
 * than encoded.
 */
export function tenantCookie(tenantId: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what would end the header or the cookie
  if (/[;\x00-\x1f\x7f]/.test(tenantId))
    throw new VantrelError("CONFIGURATION_ERROR", "tenantId 不是有效的 ID", {
      details: { field: "tenantId" },
    });
  return `tenant_id=${tenantId}`;
}

const USERINFO_CLAIM_KEYS = [
  "email",
  "email_verified",
  "family_name",
  "given_name",
  "name",
  "preferred_username",
  "sub",
  "avatar_url",
  "user_id",
  "phone_number",
];

/** Who the token says its user is, for parts of the platform that can't read tokens. */
export function buildUserinfoHeaderValue(accessToken: string): string | undefined {
  const claims = jwtPayloadClaims(accessToken);
  // Empty claims are dropped but false is kept, so an unverified email is still reported as such.
  const told = USERINFO_CLAIM_KEYS.flatMap((key) => {
    const value = claims?.[key];
    return value === undefined || value === null || value === "" ? [] : [[key, value] as const];
  });
  // Claims that hold neither of these two don't identify anybody. A token with just a name and an
  // email therefore yields no header at all.
  if (!told.some(([key]) => key === "sub" || key === "preferred_username")) return undefined;
  return Buffer.from(JSON.stringify(Object.fromEntries(told))).toString("base64");
}
