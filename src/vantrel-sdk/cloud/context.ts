/*
 * Defines the five ids that make up the cloud context and how they relate. The table ties each id
 * to its wire name and environment variable, records which ids lie within which, and marks the
 * region as optional. The context class hands this table to its base class through `shape` and
 * adds a strict getter.
 */
import { type ContextShape, WorkingContext } from "../core/context.ts";

export type CloudField = "tenantId" | "regionId" | "workspaceId" | "projectId" | "logicComputeGroupId";

export const CLOUD_CONTEXT: ContextShape<CloudField> = {
  name: "Cloud",
  fields: {
    tenantId: "tenant_id",
    regionId: "region_id",
    workspaceId: "workspace_id",
    projectId: "project_id",
    logicComputeGroupId: "logic_compute_group_id",
  },
  optional: ["regionId"],
  contains: {
    tenantId: ["regionId", "workspaceId", "projectId", "logicComputeGroupId"],
    workspaceId: ["projectId", "logicComputeGroupId"],
  },
  environment: {
    tenantId: "VANTREL_TENANT_ID",
    regionId: "VANTREL_REGION_ID",
    workspaceId: "VANTREL_WORKSPACE_ID",
    projectId: "VANTREL_PROJECT_ID",
    logicComputeGroupId: "VANTREL_LOGIC_COMPUTE_GROUP_ID",
  },
};

export class VantrelContext extends WorkingContext<CloudField> {
  /**
   * `declare` gives these ids a type without creating class fields. Real fields could be
   * initialised to undefined after the base constructor has run and wipe out what it set.
   */
  declare tenantId?: string;
  declare regionId?: string;
  declare workspaceId?: string;
  declare projectId?: string;
  declare logicComputeGroupId?: string;

  get shape(): ContextShape<CloudField> {
    return CLOUD_CONTEXT;
  }

  require(field: CloudField): string {
    // An empty string counts as unset, just like undefined.
    const value = this[field];
    if (!value) throw new Error(`${field} is not set in VantrelContext`);
    return value;
  }
}
