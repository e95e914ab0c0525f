import type { Response } from "undici";
import {
  apiErrorFromGenerated,
  envelopeError,
  isApiResponse,
  isSuccessCode,
  readBody,
} from "../core/envelope.ts";

/** The `data` of an answer. A refusal counts as one however it comes: by status, or in an envelope that says 200. */
export async function readCloudAnswer(response: Response): Promise<unknown> {
  const body = await readBody(response);
  if (!response.ok) throw apiErrorFromGenerated(body, response);
  if (typeof body === "string" && isWebPage(response))
    throw envelopeError(
      "Backend 返回的是网页而不是 API 响应，请检查 Backend 地址或网络代理",
      response,
      body.slice(0, 500),
    );
  if (!isApiResponse(body)) return body;
  if (!isSuccessCode(body.code)) throw apiErrorFromGenerated(body, response);
  return body.data;
}

/** What a proxy or a hotel's network shows in the platform's place. */
function isWebPage(response: Response): boolean {
  return response.headers.get("content-type")?.includes("html") ?? false;
}
