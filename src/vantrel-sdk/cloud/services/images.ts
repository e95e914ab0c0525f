/*
 * Lists container images by visibility and looks up a single one by its address. Both calls pass
 * ids from the working context as registry hints, but neither insists on them.
 */
import { compactRecord, listItems } from "../../calls/body.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import type { Wire } from "../../core/values.ts";
import { CloudService } from "../service.ts";

const OWN_SOURCES = ["SOURCE_PRIVATE", "SOURCE_PUBLIC"];

/**
 * Each entry asks for finished images only. Public and private share their sources and differ in
 * visibility, while official images are told apart by source alone.
 */
const FILTERS: Record<string, Wire> = {
  official: { status: "SUCCESS", source_list: ["SOURCE_OFFICIAL"] },
  public: { status: "SUCCESS", visibility: "VISIBILITY_PUBLIC", source_list: OWN_SOURCES },
  private: { status: "SUCCESS", visibility: "VISIBILITY_PRIVATE", source_list: OWN_SOURCES },
};

export class CloudImagesService extends CloudService {
  async list(visibility: string, options: PageOptions = {}): Promise<{ images: Wire[]; total: number }> {
    const { tenantId, workspaceId } = this.context;
    const filter = {
      ...(FILTERS[visibility] ?? FILTERS.private),
      ...(visibility !== "private" && tenantId && { tenant_id: tenantId }),
      ...(workspaceId && { registry_hint: { workspace_id: workspaceId } }),
    };
    const body = { ...paged("cloudImages", options), filter };
    const answer = await this.executor.execute("imagesList", { body });
    // A total that is missing or not a number is reported as 0, even if images came back, so 0
    // doesn't prove an empty list.
    const total = answer?.total;
    return {
      images: listItems(answer, ["images", "list", "items"]),
      total: typeof total === "number" ? total : 0,
    };
  }

  getByAddress(address: string): Promise<Wire> {
    const { workspaceId, logicComputeGroupId } = this.context;
    const hint = { workspace_id: workspaceId, logic_compute_group_id: logicComputeGroupId };
    return this.executor.execute("imagesGetByAddress", {
      body: { image_address: address, registry_hint: compactRecord(hint) },
    });
  }
}
