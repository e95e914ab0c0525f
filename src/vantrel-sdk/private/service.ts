/*
 * Gives the private services their shared API and context, and settles which ids a call works
 * with: an explicit one first, then the context's. The helpers below turn missing ids and bad
 * settings into typed errors.
 */
import { VantrelError } from "../core/errors.ts";
import { filledText } from "../core/values.ts";
import type { PrivateApi } from "./api.ts";
import type { PrivateField, PrivateVantrelContext } from "./context.ts";

export interface PrivateScope {
  workspaceId?: string;
  projectId?: string;
  logicComputeGroupId?: string;
}

/** What the services of the private edition share. They keep nothing of their own. */
export abstract class PrivateService {
  readonly api: PrivateApi;
  readonly context: PrivateVantrelContext;

  constructor(api: PrivateApi, context: PrivateVantrelContext) {
    this.api = api;
    this.context = context;
  }

  /**
   * A blank explicit value counts as not given. The value found is returned as it was passed, not
   * in the form that `filledText` gives.
   */
  requireScope(field: PrivateField, explicit?: unknown): string {
    const value = [explicit, this.context[field]].find((text) => filledText(text));
    if (typeof value === "string") return value;
    throw this.context.missing(field, `Private Context 缺少 ${field}`);
  }

  /**
   * Checked in this order, so the first missing field is the one reported.
   */
  resolveScope({ workspaceId, projectId, logicComputeGroupId }: PrivateScope) {
    return {
      workspaceId: this.requireScope("workspaceId", workspaceId),
      projectId: this.requireScope("projectId", projectId),
      logicComputeGroupId: this.requireScope("logicComputeGroupId", logicComputeGroupId),
    };
  }

  async ownUserId(): Promise<string> {
    const user = await this.api.user.getUserDetail();
    return answeredId(user, "Id", "GetUserDetail");
  }
}

/**
 * By default the whole answer goes into the error; pass `details` where it shouldn't.
 */
export function answeredId(
  answer: Record<string, unknown>,
  key: string,
  action: string,
  details: unknown = answer,
) {
  const id = answer[key];
  if (typeof id === "string" && id) return id;
  throw new VantrelError("INVALID_V2_RESPONSE", `${action} 响应缺少 ${key}`, { details });
}

export function configurationError(message: string, details?: unknown, cause?: unknown): VantrelError {
  return new VantrelError("CONFIGURATION_ERROR", message, { details, cause });
}
