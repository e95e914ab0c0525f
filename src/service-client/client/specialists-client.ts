/*
 * Builds the HTTP calls that list, read, upload, switch and delete specialists, all through one
 * JSON fetcher bound to the base URL.
 */
import type { Specialist } from "#service-api/specialists.ts";
import { createJsonFetcher, fileBody } from "./json-fetcher.ts";

export function createSpecialistsClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  // "c#" becomes "c%23"; a bare "#" would start a fragment, which is never sent, and the action
  // after it would be lost.
  const specialist = (name: string) => `/api/specialists/${encodeURIComponent(name)}`;
  return {
    listSpecialists: () => call<Specialist[]>("/api/specialists"),
    specialistContent: (name: string) => call<{ content: string }>(`${specialist(name)}/content`),
    uploadSpecialist: (file: File) => call("/api/specialists/upload", fileBody(file)),
    enableSpecialist: (name: string) => call(`${specialist(name)}/enable`, { method: "POST" }),
    disableSpecialist: (name: string) => call(`${specialist(name)}/disable`, { method: "POST" }),
    deleteSpecialist: (name: string) => call(specialist(name), { method: "DELETE" }),
  };
}
