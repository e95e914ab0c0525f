import { readFailure } from "#service-client/client/failure-text.ts";
import { joinUrl } from "#service-client/client/service-address.ts";
import { asRecord, type PlatformRow } from "../vocabulary/readers.ts";
import { VANTREL_ROUTES_BASE } from "./plugin-client.ts";
import { markUnauthorized } from "./unauthorized.ts";

export const UNAUTHORIZED_CODE = "UNAUTHORIZED";
export const NOT_IMPLEMENTED_CODE = "NOT_IMPLEMENTED";
export const TENANT_EXPIRED_CODE = "TENANT_EXPIRED";
export const INVALID_PARAMETER_CODE = "InvalidParameter";

/** Says one thing to the platform, in the words of the private edition; the other edition's caller translates them. */
export type RpcCaller = (path: string, action: string, payload?: PlatformRow) => Promise<unknown>;

export class VantrelRpcError extends Error {
  override name = "VantrelRpcError";
  readonly code: string | number | undefined;
  /** Set where the answer itself was a refusal; some are worth another try. */
  readonly response: { status: number } | undefined;

  constructor(message: string, code?: string | number, status?: number) {
    super(message);
    this.code = code;
    this.response = status === undefined ? undefined : { status };
  }
}

export function pluginProxyUrl(baseUrl: string, platformPath: string): string {
  return joinUrl(baseUrl, `${VANTREL_ROUTES_BASE}/proxy${platformPath}`);
}

const DEFAULT_ACCEPT_LANGUAGE = "zh-CN";

/** The platform speaks two languages. */
export function resolveAcceptLanguage(language: string): string {
  return language.toLowerCase().startsWith("en") ? "en" : DEFAULT_ACCEPT_LANGUAGE;
}

export function jsonHeaders(language = DEFAULT_ACCEPT_LANGUAGE) {
  return { "content-type": "application/json", "accept-language": language };
}

/** A refusal tells the gate, which then asks the user to sign in again. */
export function createPrivateRpcCaller({
  baseUrl = "",
  acceptLanguage,
}: {
  baseUrl?: string;
  acceptLanguage?: string;
} = {}): RpcCaller {
  return async (path, action, payload = {}) => {
    const address = `${pluginProxyUrl(baseUrl, path)}?Action=${encodeURIComponent(action)}`;
    const answer = await fetch(address, {
      method: "POST",
      headers: jsonHeaders(acceptLanguage),
      body: JSON.stringify(payload),
    });
    const body: unknown = await answer.json().catch(() => undefined);
    const { error, code } = readFailure(body);
    if (answer.status === 401) {
      markUnauthorized(baseUrl);
      throw new VantrelRpcError(error ?? "未授权", UNAUTHORIZED_CODE, answer.status);
    }
    if (!answer.ok || body === undefined)
      throw new VantrelRpcError(error ?? `${action} 请求失败:HTTP ${answer.status}`, code, answer.status);
    const { ResponseMetadata, Result } = asRecord(body);
    const { Error: refusal } = asRecord(ResponseMetadata);
    if (!refusal) return Result;
    const { Code, Message } = asRecord(refusal);
    throw new VantrelRpcError((Message as string) || `${action} 业务错误`, Code as string);
  };
}

/** What the platform itself has said; for all else views have words of their own. */
export function rpcErrorText(error: unknown): string | undefined {
  if (!(error instanceof VantrelRpcError) || error.code === undefined) return undefined;
  if (error.code === UNAUTHORIZED_CODE || error.code === NOT_IMPLEMENTED_CODE) return undefined;
  return error.message.trim() || undefined;
}
