import { SCHEDULE_CONFIG_TYPES } from "#vantrel-sdk/operations/vocabulary.ts";
import { compactRecord, listItems } from "../../calls/body.ts";
import { resourceWeight } from "../../calls/resource-spec.ts";
import { at, flag, number, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import type { Wire } from "../../core/values.ts";
import { type PrivateScope, PrivateService } from "../service.ts";

export type PrivatePurpose = "notebook" | "train" | "hpc" | "inference_serving" | "inference_serving_dynamic";

const FIELDS = {
  specId: at<string | undefined>(undefined, "QuotaId"),
  cpuCount: number("CpuCount"),
  cpuType: text("CpuInfo.CpuType"),
  cpuBrand: text("CpuInfo.Brand"),
  gpuCount: number("GpuCount"),
  gpuType: text("GpuInfo.GpuType"),
  gpuBrand: text("GpuInfo.Brand"),
  memoryGi: number("MemorySizeGib"),
  totalPricePerHour: number("TotalPricePerHour"),
  maybePending: flag("MaybePending"),
};

export type PrivateResourceSpec = Read<typeof FIELDS> & {
  readonly logicComputeGroupId: string;
  readonly raw: Wire;
};

interface SpecQuery extends PrivateScope {
  purpose: PrivatePurpose;
  taskPriority?: number;
}

export class PrivateResourceSpecsService extends PrivateService {
  async list({ purpose, taskPriority, ...scope }: SpecQuery): Promise<PrivateResourceSpec[]> {
    const { workspaceId, projectId, logicComputeGroupId } = this.resolveScope(scope);
    const answer = await this.api.resourcePrice.getLogicComputeGroupResourceSpecPrices(
      compactRecord({
        WorkspaceId: workspaceId,
        ProjectId: projectId,
        LogicComputeGroupId: logicComputeGroupId,
        ScheduleConfigType: SCHEDULE_CONFIG_TYPES[purpose],
        TaskPriority: taskPriority,
      }),
    );
    return listItems(answer, ["LcgResourceSpecPrices"]).map((raw) => {
      const { specId, ...rest } = read(FIELDS, raw);
      return snapshot({ specId, logicComputeGroupId, ...rest }, { raw });
    });
  }

  async getMinimum({ requireGpu = false, ...query }: SpecQuery & { requireGpu?: boolean }) {
    const [lightest] = (await this.list(query))
      .filter(({ gpuCount }) => !requireGpu || gpuCount > 0)
      .sort((a, b) => weightOf(a) - weightOf(b) || compareTexts(a.specId ?? "", b.specId ?? ""));
    if (!lightest) throw new Error("没有找到符合条件的 Private 资源规格");
    return lightest;
  }
}

function weightOf({ gpuCount, cpuCount, memoryGi }: PrivateResourceSpec): number {
  return resourceWeight(gpuCount, cpuCount, memoryGi);
}

function compareTexts(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
