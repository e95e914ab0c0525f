/*
 * Reads and changes the channel's settings and starts or stops it, each through one request of the
 * shared JSON fetcher, whose failures reach the caller as JsonCallError.
 */
import type { ChannelSettings, ChannelState } from "#service-api/channel.ts";
import { createJsonFetcher, jsonBody } from "./json-fetcher.ts";

export function createChannelClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  return {
    getChannel: () => call<ChannelState>("/api/channel"),
    updateSettings: (settings: ChannelSettings) =>
      call<{ restartRequired: boolean }>("/api/channel/settings", jsonBody("PUT", settings)),
    start: () => call("/api/channel/start", { method: "POST" }),
    stop: () => call("/api/channel/stop", { method: "POST" }),
  };
}
