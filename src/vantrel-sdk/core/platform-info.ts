/*
 * Asks a backend for its product, edition and server version before anybody has signed in. The
 * answer passes three gates in order: the HTTP status, the JSON envelope with its code, and the
 * required fields. Each gate throws its own error, so a caller can tell a gateway's refusal from a
 * platform that runs an unsupported edition.
 */
import type { Response } from "undici";
import { PLATFORM_INFO_PATH } from "#vantrel-sdk/operations/vocabulary.ts";
import { isVantrelEdition, type VantrelEdition } from "./credentials.ts";
import { envelopeError, isApiResponse, isSuccessCode } from "./envelope.ts";
import { VantrelError } from "./errors.ts";
import { answered, callTo, fetchWithSslVerification } from "./http.ts";
import { recordOf, withoutTrailingSlashes } from "./values.ts";

export interface PlatformInfo {
  product: string;
  edition: VantrelEdition;
  serverVersion: string;
}

/** Asks a backend, without any sign-in, which edition it runs. */
export async function askPlatformInfo(backendBaseUrl: string, verifySsl: boolean): Promise<PlatformInfo> {
  const address = `${withoutTrailingSlashes(backendBaseUrl)}${PLATFORM_INFO_PATH}`;
  // Reading and parsing run inside this step too: a connection that breaks gets the address in its
  // details, while a `VantrelError` from the gates passes through unchanged.
  return answered(callTo(address), async () => {
    const response = await fetchWithSslVerification(verifySsl)(address, {
      headers: { Accept: "application/json" },
    });
    return parsePlatformInfo(await readPlatformInfoPayload(response), response);
  });
}

/**
 * The first match wins, so the order matters: 403 meets the second entry, 503 the third, and the
 * last takes what is left outside 200 to 299, such as 302 or 400.
 */
const REFUSALS: [applies: (status: number) => boolean, message: string][] = [
  [(status) => status === 404, `目标 Backend 未提供 ${PLATFORM_INFO_PATH}`],
  [
    (status) => status === 401 || status === 403,
    `免登录接口 ${PLATFORM_INFO_PATH} 被鉴权拦截，请检查网关公开路由配置`,
  ],
  [(status) => status >= 500, "岚序 Backend 暂不可用，请稍后重试"],
  [(status) => status < 200 || status > 299, "查询平台信息失败"],
];

export async function readPlatformInfoPayload(response: Response): Promise<unknown> {
  const refusal = REFUSALS.find(([applies]) => applies(response.status));
  if (refusal) {
    // Nobody will read this body; cancelling it frees the connection, which the shared agent would
    // otherwise keep occupied.
    await response.body?.cancel();
    throw envelopeError(refusal[1], response);
  }
  try {
    return await response.json();
  } catch (error) {
    throw envelopeError("平台信息响应不是合法 JSON", response, error);
  }
}

export function parsePlatformInfo(body: unknown, response: Response): PlatformInfo {
  if (!isApiResponse(body)) throw envelopeError("平台信息响应不符合协议", response, body);
  if (!isSuccessCode(body.code)) {
    const message = typeof body.message === "string" && body.message ? body.message : "查询平台信息失败";
    // The code goes along so that callers find it as `apiCode`.
    throw envelopeError(message, response, body, body.code);
  }
  const { product, edition, server_version: serverVersion } = recordOf(body.data);
  // A missing edition is a malformed answer and ends here; one that is present but unknown gets
  // EDITION_NOT_IMPLEMENTED below.
  if (typeof product !== "string" || typeof serverVersion !== "string" || edition == null)
    throw envelopeError("平台信息响应缺少必填字段", response, body);
  if (!isVantrelEdition(edition))
    throw new VantrelError("EDITION_NOT_IMPLEMENTED", `当前 SDK 不支持平台类型 ${edition}`, {
      details: body,
    });
  return { product, edition, serverVersion };
}
