/*
 * Defines the three ids that make up a private working context, and the class that holds them. The
 * shape gives their wire and environment names, and places project and group inside the workspace.
 */
import { type ContextShape, type ContextValues, WorkingContext } from "../core/context.ts";

export type PrivateField = "workspaceId" | "projectId" | "logicComputeGroupId";

export const PRIVATE_CONTEXT: ContextShape<PrivateField> = {
  name: "Private",
  fields: {
    workspaceId: "workspace_id",
    projectId: "project_id",
    logicComputeGroupId: "logic_compute_group_id",
  },
  optional: [],
  contains: { workspaceId: ["projectId", "logicComputeGroupId"] },
  environment: {
    workspaceId: "VANTREL_WORKSPACE_ID",
    projectId: "VANTREL_PROJECT_ID",
    logicComputeGroupId: "VANTREL_LOGIC_COMPUTE_GROUP_ID",
  },
};

export class PrivateVantrelContext extends WorkingContext<PrivateField> {
  /**
   * `declare` emits no field, so nothing set by the base constructor is reset to undefined.
   */
  declare workspaceId?: string;
  declare projectId?: string;
  declare logicComputeGroupId?: string;

  get shape(): ContextShape<PrivateField> {
    return PRIVATE_CONTEXT;
  }

  /** A new context; this one stays. */
  merge(partial: ContextValues<PrivateField>): PrivateVantrelContext {
    // Null and undefined can't erase a value already held, but an empty string replaces it.
    const given = Object.entries(partial).filter(([, value]) => value !== undefined && value !== null);
    return new PrivateVantrelContext({ ...this.values, ...Object.fromEntries(given) });
  }

  require(field: PrivateField): string {
    const value = this[field];
    if (!value) throw this.missing(field, `Private Context 缺少 ${field}`);
    return value;
  }
}
