import { CLOUD_OPERATIONS } from "#vantrel-sdk/operations/cloud.ts";
import { fetchWithSslVerification } from "../core/http.ts";
import { createSignIn } from "../core/sign-in.ts";
import { withoutTrailingSlashes } from "../core/values.ts";
import { readCloudAnswer } from "./answer.ts";

const EXCHANGES = {
  token: "authProxyToken",
  deviceCode: "authProxyDeviceCode",
  refresh: "authProxyRefresh",
} as const;

/** Goes its own way to the platform: no token, no cookie and no header of a client may come along. */
export const CloudAuth = createSignIn({
  edition: "cloud",
  keepsOldRefreshToken: false,
  async post(backendBaseUrl, exchange, body, verifySsl) {
    const [method, path] = CLOUD_OPERATIONS[EXCHANGES[exchange]];
    const response = await fetchWithSslVerification(verifySsl)(
      withoutTrailingSlashes(backendBaseUrl) + path,
      {
        method,
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(body),
      },
    );
    return readCloudAnswer(response);
  },
});
