import { finiteNumberOrUndefined, isPlainObject, nonEmptyString } from "../values.ts";
import type { ToolCallContent } from "./readers.ts";

/** Something that a call has made for the user. */
export interface Artifact {
  uri: string;
  name: string;
  mimeType?: string;
  description?: string;
}

const MIDDLE_PRIORITY = 0.5;

/** What a call's answer marks as meant for the user, the most important first. */
export function extractArtifacts(content: ToolCallContent[] | undefined): Artifact[] {
  return (content ?? [])
    .flatMap((entry) => {
      if (entry.type !== "content" || !isPlainObject(entry.content)) return [];
      const block: Record<string, unknown> = entry.content;
      const resource = block.type === "resource_link" ? block : block.type === "resource" && block.resource;
      if (!isPlainObject(resource)) return [];
      const uri = nonEmptyString(resource.uri);
      const notes = [block.annotations, resource.annotations].find(isPlainObject);
      if (!uri || !Array.isArray(notes?.audience) || !notes.audience.includes("user")) return [];
      const isLink = resource === block;
      const artifact: Artifact = { uri, name: (isLink && nonEmptyString(resource.name)) || lastSegment(uri) };
      const mimeType = nonEmptyString(resource.mimeType);
      const description = isLink ? nonEmptyString(resource.description) : undefined;
      if (mimeType) artifact.mimeType = mimeType;
      if (description) artifact.description = description;
      return [{ artifact, priority: finiteNumberOrUndefined(notes.priority) ?? MIDDLE_PRIORITY }];
    })
    .sort((one, other) => other.priority - one.priority)
    .map(({ artifact }) => artifact);
}

function lastSegment(uri: string): string {
  return uri.split(/[/\\]/).findLast((piece) => piece !== "") ?? uri;
}

/** The path that a file's address stands for; its blanks and foreign letters are written in signs there. */
export function pathOfFileAddress(uri: string): string | undefined {
  if (!uri.startsWith("file://")) return undefined;
  const path = uri.slice("file://".length).replace(/^\/(?=[a-z]:)/i, "");
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
