import { compactRecord, countOf, type Given, listItems, named, pascal } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { askAside, byError } from "../../calls/side-queries.ts";
import { at, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import { type PrivateWaitOptions, waitForState } from "../../calls/waiting.ts";
import { VantrelError } from "../../core/errors.ts";
import { filledText, type Wire } from "../../core/values.ts";
import { answeredId, configurationError, type PrivateScope, PrivateService } from "../service.ts";
import type { PrivateResourceSpec } from "./resource-specs.ts";

const FIELDS = {
  notebookId: text("NotebookId"),
  name: text("Name"),
  status: at("PENDING", "Status"),
  serverType: at("NOTEBOOK", "ServerType"),
  workspaceId: text("Workspace.Id"),
  projectId: text("Project.Id"),
  logicComputeGroupId: text("LogicComputeGroup.LogicComputeGroupId"),
  imageAddress: text("MirrorUrl"),
  createdAt: text("CreatedAt"),
  updatedAt: text("UpdatedAt"),
};

const OPTIONAL = {
  imageId: "MirrorId",
  imageUrl: "MirrorUrl",
  mountPaths: "MountPath",
  ...pascal("projectName", "queueId", "nodeId", "description", "allowSsh", "sshId", "ssh", "slurm"),
  ...pascal("taskPriority", "enableNotification", "datasetInfo", "cpuElasticRatio", "runtime"),
  ...pascal("runtimeAttributes"),
};

/** Each has a value also where nobody names one. */
const SETTINGS = {
  ...pascal("serverType", "quotaId", "cpuCount", "gpuCount", "vscodeVersion", "flattenMode"),
  ...pascal("isPublicpathReadonly", "isProjectuserspathReadonly"),
  memorySizeGi: "MemorySize",
  sharedMemoryGi: "SharedMemorySize",
};

const FILTER = {
  keyword: "Keyword",
  userIds: "UserId",
  logicComputeGroupIds: "LogicComputeGroupId",
  statuses: "Status",
  imageAddresses: "MirrorUrl",
  ...pascal("runtime", "serverType"),
};

export type PrivateNotebook = Read<typeof FIELDS> & {
  readonly raw: Wire;
  refresh(): Promise<PrivateNotebook>;
  getAccessUrls(): ReturnType<PrivateNotebooksService["getAccessUrls"]>;
  waitReady(options?: PrivateWaitOptions): Promise<PrivateNotebook>;
  start(): Promise<PrivateNotebook>;
  stop(): Promise<PrivateNotebook>;
  delete(): Promise<void>;
  inspect(options?: EventPage): ReturnType<PrivateNotebooksService["inspect"]>;
};

export interface PrivateNotebookCreation
  extends Given<typeof OPTIONAL>,
    Given<typeof SETTINGS>,
    PrivateScope {
  name: string;
  resourceSpec: PrivateResourceSpec;
  autoStop?: { enabled: boolean; afterMinutes?: number };
}

interface ListOptions extends Given<typeof FILTER>, PageOptions, Pick<PrivateScope, "workspaceId"> {
  orderBy?: readonly { field: string; order: string }[];
  projectIds?: unknown;
  ownerProjectIds?: unknown;
}

interface EventPage {
  eventPage?: number;
  eventPageSize?: number;
}

/** Interactive development machines. */
export class PrivateNotebooksService extends PrivateService {
  async create(input: PrivateNotebookCreation): Promise<PrivateNotebook> {
    if (!filledText(input.imageId) && !filledText(input.imageUrl))
      throw configurationError("创建 Private Notebook 必须提供 imageId 或 imageUrl");
    const { workspaceId, projectId, logicComputeGroupId } = this.resolveScope(input);
    const { resourceSpec: spec } = input;
    if (spec.logicComputeGroupId && spec.logicComputeGroupId !== logicComputeGroupId)
      throw configurationError("resourceSpec 不属于所选 logicComputeGroupId");
    const answer = await this.api.notebook.createNotebook({
      Name: input.name,
      WorkspaceId: workspaceId,
      ProjectId: projectId,
      LogicComputeGroupId: logicComputeGroupId,
      ServerType: "NOTEBOOK",
      QuotaId: spec.specId,
      CpuCount: spec.cpuCount,
      GpuCount: spec.gpuCount,
      MemorySize: spec.memoryGi,
      SharedMemorySize: spec.memoryGi,
      VscodeVersion: "1.101.2",
      IsPublicpathReadonly: false,
      IsProjectuserspathReadonly: false,
      FlattenMode: "FLATTEN_OFF",
      ...named(SETTINGS, input),
      ...named(OPTIONAL, input),
      ResourceSpecPrice: {
        QuotaId: spec.specId,
        CpuType: spec.cpuType,
        CpuCount: spec.cpuCount,
        GpuType: spec.gpuType,
        GpuCount: spec.gpuCount,
        MemorySizeGib: spec.memoryGi,
        LogicComputeGroupId: logicComputeGroupId,
      },
      ...autoStop(input.autoStop),
    });
    const id = answeredId(answer, "NotebookId", "CreateNotebook");
    return afterCreation(id, () => this.get(id));
  }

  async get(notebookId: string): Promise<PrivateNotebook> {
    return this.#notebook(await this.api.notebook.getNotebook({ NotebookId: notebookId }));
  }

  /** The addresses let their holder in: they go to the caller, and nowhere else. */
  async getAccessUrls(notebookId: string) {
    const answer = await this.api.notebook.getNotebookAccessUrl({ NotebookId: notebookId });
    const jupyterUrl = filledText(answer.JupyterUrl) ?? null;
    const vscodeUrl = filledText(answer.VscodeUrl) ?? null;
    return { notebookId, jupyterUrl, vscodeUrl, available: jupyterUrl !== null || vscodeUrl !== null };
  }

  async list(options: ListOptions = {}): Promise<{ notebooks: PrivateNotebook[]; total: number }> {
    const filter = named(FILTER, options);
    const order = options.orderBy?.length ? options.orderBy : [{ field: "created_at", order: "desc" }];
    const answer = await this.api.notebook.listNotebooks(
      compactRecord({
        ...paged("privateNotebooks", options),
        WorkspaceId: this.requireScope("workspaceId", options.workspaceId),
        OrderBy: order.map(({ field, order: direction }) => ({ Field: field, Order: direction })),
        ...named(pascal("projectIds", "ownerProjectIds"), options),
        FilterBy: Object.keys(filter).length > 0 ? filter : undefined,
      }),
    );
    return {
      notebooks: listItems(answer, ["Items"]).map((raw) => this.#notebook(raw)),
      total: countOf(answer.TotalCount),
    };
  }

  async listMine(options: ListOptions = {}): ReturnType<PrivateNotebooksService["list"]> {
    return this.list({ ...options, userIds: [await this.ownUserId()] });
  }

  async start(notebookId: string): Promise<PrivateNotebook> {
    await this.api.notebook.startNotebook({ NotebookId: notebookId });
    return this.get(notebookId);
  }

  async stop(notebookId: string): Promise<PrivateNotebook> {
    await this.api.notebook.stopNotebook({ NotebookId: notebookId });
    return this.get(notebookId);
  }

  async delete(notebookId: string): Promise<void> {
    await this.api.notebook.deleteNotebook({ NotebookId: notebookId });
  }

  waitReady(notebookId: string, options: PrivateWaitOptions = {}): Promise<PrivateNotebook> {
    const messages = {
      aborted: "Notebook 等待已取消",
      timedOut: "等待 Notebook 就绪超时",
      details: { notebookId },
    };
    return waitForState(options, 2000, messages, async () => {
      const notebook = await this.get(notebookId);
      const { status, raw } = notebook;
      if (status === "RUNNING") return notebook;
      if (status !== "FAILED" && status !== "STOPPED") return undefined;
      throw new VantrelError("JOB_FAILED", `Notebook ${notebookId} 未能进入 RUNNING，当前状态 ${status}`, {
        details: raw,
      });
    });
  }

  async inspect(notebookId: string, { eventPage, eventPageSize }: EventPage = {}) {
    const notebook = await this.get(notebookId);
    const page = paged("privateNotebookEvents", { page: eventPage, pageSize: eventPageSize });
    const { answers, failures } = await askAside({
      events: () => this.api.notebook.listNotebookEvents({ NotebookId: notebookId, ...page }),
      runIndexes: () => this.api.notebook.listRunIndex({ NotebookId: notebookId }),
    });
    return {
      notebook,
      events: listItems(answers.events, ["Items"]),
      runIndexes: listItems(answers.runIndexes, ["Items"]),
      partialErrors: failures.map(byError),
    };
  }

  #notebook(raw: Wire): PrivateNotebook {
    const fields = read(FIELDS, raw);
    const id = fields.notebookId;
    return snapshot(
      { ...fields, raw },
      {
        refresh: () => this.get(id),
        getAccessUrls: () => this.getAccessUrls(id),
        waitReady: (options?: PrivateWaitOptions) => this.waitReady(id, options),
        start: () => this.start(id),
        stop: () => this.stop(id),
        delete: () => this.delete(id),
        inspect: (options?: EventPage) => this.inspect(id, options),
      },
    );
  }
}

function autoStop(wish: PrivateNotebookCreation["autoStop"]): Wire {
  if (!wish) return {};
  const minutes = Math.max(0, Math.trunc(wish.afterMinutes ?? 0));
  return { AutoStop: wish.enabled, StopHour: Math.floor(minutes / 60), StopMinute: minutes % 60 };
}
