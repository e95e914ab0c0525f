import { isPlainObject, nonEmptyString } from "#transcript/values.ts";

/** Who really asks, when a sub-agent's request was passed on. */
export interface PermissionScope {
  forwarded?: boolean;
  requesterAgentName?: string;
  /** The names of the options that stand for "always", for the sub-agent and for the session. */
  scope?: { subagentLabel?: string; servingSessionLabel?: string };
}

export function readPermissionScope(rawInput: unknown): PermissionScope {
  if (!isPlainObject(rawInput)) return {};
  const scope = rawInput.permissionScope;
  return {
    forwarded: rawInput.forwarded === true,
    requesterAgentName: nonEmptyString(rawInput.requesterAgentName),
    scope: isPlainObject(scope)
      ? {
          subagentLabel: nonEmptyString(scope.subagentLabel),
          servingSessionLabel: nonEmptyString(scope.servingSessionLabel),
        }
      : undefined,
  };
}
