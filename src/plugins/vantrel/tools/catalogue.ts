/*
 * Gathers the tool definitions of both editions into the lists that are offered. The cloud list is
 * a plain concatenation. The private list may hold several tools of one name, so it is reduced to
 * the first of each, either as a whole or after leaving out what a given backend can't do. The
 * order of the private groups therefore decides which tool wins a name.
 */
import { isPrivateFoundationOperation } from "#vantrel-sdk/operations/private.ts";
import type { PrivateCapabilities } from "#vantrel-sdk/private/discovery.ts";
import { authToolDefinitions } from "./auth.ts";
import { cloudApiKeyToolDefinitions } from "./cloud/api-keys.ts";
import { cloudFoundationToolDefinitions } from "./cloud/foundation.ts";
import { cloudHpcJobToolDefinitions } from "./cloud/hpc-jobs.ts";
import { cloudInferenceServingToolDefinitions } from "./cloud/inference-servings.ts";
import {
  cloudManagedAgentInstanceToolDefinitions,
  cloudManagedAgentSessionToolDefinitions,
  cloudManagedAgentToolDefinitions,
} from "./cloud/managed-agents.ts";
import { cloudMcpToolDefinitions } from "./cloud/mcps.ts";
import { cloudModelToolDefinitions } from "./cloud/models.ts";
import { cloudNotebookToolDefinitions } from "./cloud/notebooks.ts";
import { cloudRayJobToolDefinitions } from "./cloud/ray-jobs.ts";
import { cloudResourceToolDefinitions } from "./cloud/resources.ts";
import { cloudSkillToolDefinitions } from "./cloud/skills.ts";
import { cloudThirdPartyLlmServiceToolDefinitions } from "./cloud/third-party-llm-services.ts";
import { cloudTrainToolDefinitions } from "./cloud/train.ts";
import { cloudWebAgentToolDefinitions } from "./cloud/web-agents.ts";
import type { ToolDefinition } from "./definition.ts";
import { privateApiKeyToolDefinitions } from "./private/api-keys.ts";
import { privateFoundationToolDefinitions } from "./private/foundation.ts";
import { privateHpcJobToolDefinitions } from "./private/hpc-jobs.ts";
import { privateInferenceServingToolDefinitions } from "./private/inference-servings.ts";
import { privateModelHubToolDefinitions } from "./private/model-hub.ts";
import { privateNotebookToolDefinitions } from "./private/notebooks.ts";
import { privateTrainToolDefinitions } from "./private/train.ts";

/**
 * Passed on so that the sign-in tools can also be had alone, without those of an edition.
 */
export { authToolDefinitions };

/**
 * Repeated names aren't dropped here as they are for the private edition: if two groups shared
 * one, both tools would come through.
 */
export const cloudToolDefinitions: readonly ToolDefinition[] = [
  ...authToolDefinitions,
  ...cloudFoundationToolDefinitions,
  ...cloudResourceToolDefinitions,
  ...cloudSkillToolDefinitions,
  ...cloudMcpToolDefinitions,
  ...cloudManagedAgentToolDefinitions,
  ...cloudManagedAgentInstanceToolDefinitions,
  ...cloudManagedAgentSessionToolDefinitions,
  ...cloudWebAgentToolDefinitions,
  ...cloudNotebookToolDefinitions,
  ...cloudTrainToolDefinitions,
  ...cloudRayJobToolDefinitions,
  ...cloudHpcJobToolDefinitions,
  ...cloudInferenceServingToolDefinitions,
  ...cloudModelToolDefinitions,
  ...cloudThirdPartyLlmServiceToolDefinitions,
  ...cloudApiKeyToolDefinitions,
];

/** A name may stand here several times; the first that a backend can carry out is the one. */
const PRIVATE_TOOLS: readonly ToolDefinition[] = [
  ...authToolDefinitions,
  ...privateApiKeyToolDefinitions,
  ...privateHpcJobToolDefinitions,
  ...privateInferenceServingToolDefinitions,
  ...privateModelHubToolDefinitions,
  ...privateFoundationToolDefinitions,
  ...privateNotebookToolDefinitions,
  ...privateTrainToolDefinitions,
];

/** They lead the user to a working sign-in and context, so they are there whatever the backend offers. */
const PRIVATE_FOUNDATION_TOOL_NAMES = [
  ...authToolDefinitions.map(({ name }) => name),
  "context_current",
  "context_options",
  "context_build",
];

/** For a backend that offers everything, or of which nobody asks. */
export const privateToolDefinitions = firstOfEachName(PRIVATE_TOOLS);

/** Of a backend that can't be asked nobody knows more than that it lets its users in. */
export function supportedPrivateTools(capabilities: PrivateCapabilities | undefined): ToolDefinition[] {
  // Filtering has to come before the names are made unique. Say two tools are called `x`, and the
  // backend can carry out only the second: the filter drops the first and the second remains. The
  // other way round the second would go as a duplicate, then the first as unsupported, and `x`
  // would be lost. The foundation names pass without a look at `needs`, so among those the first
  // entry wins. Without capabilities they are all that is left.
  return firstOfEachName(
    PRIVATE_TOOLS.filter(
      (tool) =>
        PRIVATE_FOUNDATION_TOOL_NAMES.includes(tool.name) ||
        (capabilities && supportsPrivateTool(tool, capabilities)),
    ),
  );
}

/**
 * One operation that the backend lacks rules the tool out, while a tool with no needs is supported
 * everywhere. Foundation operations count as present without asking the capabilities.
 */
function supportsPrivateTool({ needs }: ToolDefinition, capabilities: PrivateCapabilities): boolean {
  return needs.every(
    (operation) =>
      isPrivateFoundationOperation(operation) || capabilities.has(operation.service, operation.action),
  );
}

function firstOfEachName(tools: readonly ToolDefinition[]): ToolDefinition[] {
  const byName = new Map<string, ToolDefinition>();
  // The check keeps the first tool. A bare `set` would leave the name in its place but swap in the
  // last tool. From a1, b1, a2, where a1 and a2 share a name, come a1 and b1, in that order.
  for (const tool of tools) if (!byName.has(tool.name)) byName.set(tool.name, tool);
  return [...byName.values()];
}
