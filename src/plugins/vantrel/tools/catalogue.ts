import { isPrivateFoundationOperation } from "#vantrel-sdk/operations/private.ts";
import type { PrivateCapabilities } from "#vantrel-sdk/private/discovery.ts";
import { authToolDefinitions } from "./auth.ts";
import { cloudFoundationToolDefinitions } from "./cloud/foundation.ts";
import { cloudTrainToolDefinitions } from "./cloud/train.ts";
import type { ToolDefinition } from "./definition.ts";
import { privateFoundationToolDefinitions } from "./private/foundation.ts";
import { privateTrainToolDefinitions } from "./private/train.ts";

export { authToolDefinitions };

export const cloudToolDefinitions: readonly ToolDefinition[] = [
  ...authToolDefinitions,
  ...cloudFoundationToolDefinitions,
  ...cloudTrainToolDefinitions,
];

/** In the shape for a backend that offers everything. */
export const privateToolDefinitions: readonly ToolDefinition[] = [
  ...authToolDefinitions,
  ...privateFoundationToolDefinitions,
  ...privateTrainToolDefinitions,
];

/** They lead the user to a working sign-in and context, so they are there whatever the backend offers. */
const PRIVATE_FOUNDATION_TOOL_NAMES = [
  ...authToolDefinitions.map(({ name }) => name),
  "context_current",
  "context_options",
  "context_build",
];

/** Of a backend that can't be asked nobody knows more than that. */
export function supportedPrivateTools(capabilities: PrivateCapabilities | undefined): ToolDefinition[] {
  return privateToolDefinitions.filter(
    ({ name, needs }) =>
      PRIVATE_FOUNDATION_TOOL_NAMES.includes(name) ||
      (capabilities &&
        needs.every(
          (operation) =>
            isPrivateFoundationOperation(operation) || capabilities.has(operation.service, operation.action),
        )),
  );
}
