/*
 * Builds the links that accompany a tool's answer and are meant for the user, either directly from
 * an address or from the fields of a call's result.
 */
import { filledText, recordOf } from "#vantrel-sdk/core/values.ts";
import type { ResourceLink, ToolDefinition } from "./definition.ts";

export function resourceLink(uri: string, name: string, description: string): ResourceLink {
  return {
    type: "resource_link",
    uri,
    name,
    description,
    annotations: { audience: ["user"], priority: 0.8 },
  };
}

/** Leads to the page of what a call has created; `idKey` is where its answer names that. */
export function createArtifactLink(
  unit: "hpc" | "notebook" | "training",
  idKey: string,
  description: string,
): ToolDefinition["artifact"] {
  return (result) => {
    const { [idKey]: id, workspaceId: workspace, name } = recordOf(result);
    if (!isText(id) || !isText(workspace)) return undefined;
    const address = `workspaceId=${encodeURIComponent(workspace)}&id=${encodeURIComponent(id)}`;
    return resourceLink(`vantrel://${unit}?${address}`, filledText(name) ?? id, description);
  };
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
