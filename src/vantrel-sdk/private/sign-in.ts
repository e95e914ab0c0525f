import { envelopeError, isApiResponse, isSuccessCode } from "../core/envelope.ts";
import { fetchWithSslVerification } from "../core/http.ts";
import { createSignIn } from "../core/sign-in.ts";
import { withoutTrailingSlashes } from "../core/values.ts";

const PATHS = {
  token: "/api/v1/public/auth/token",
  deviceCode: "/api/v1/public/auth/device-code",
  refresh: "/api/v1/public/auth/refresh",
} as const;

const BROKEN = "Private 认证响应格式不正确";

export const PrivateAuth = createSignIn({
  edition: "private",
  keepsOldRefreshToken: true,
  async post(backendBaseUrl, exchange, body, verifySsl) {
    const address = withoutTrailingSlashes(backendBaseUrl) + PATHS[exchange];
    const response = await fetchWithSslVerification(verifySsl)(address, {
      method: "POST",
      headers: { Accept: "application/json", "Content-Type": "application/json" },
      body: JSON.stringify(body),
    });
    const answer: unknown = await response.json().catch((error) => {
      throw envelopeError(response.statusText || BROKEN, response, error);
    });
    if (!isApiResponse(answer)) throw envelopeError(BROKEN, response, answer);
    if (!response.ok || !isSuccessCode(answer.code)) {
      const told = typeof answer.message === "string" ? answer.message : "";
      const message = told || response.statusText || "Private 认证请求失败";
      throw envelopeError(message, response, answer, answer.code);
    }
    return answer.data;
  },
});
