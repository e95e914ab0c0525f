/*
 * Reads and changes models through named operations of the shared executor, and can wait until one
 * is ready. Creation, new versions and inspection go through #follow, which reads the model once
 * or polls it with waitReady. Reads of a single model pass through get, so callers receive the
 * unwrapped shape. The tables at the top translate option names into the platform's names, and the
 * service keeps no state between calls.
 */
import { compactRecord, type Given, listItems, named, snake } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged, positiveInteger } from "../../calls/paging.ts";
import { askAside, byCode } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { filledText, isRecord, recordOf, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId, requireChange } from "../service.ts";

const PLAZA_FILTER = {
  ...snake("keyword", "providers", "modelTypes", "regionId", "servingTypes", "registries"),
  minParameterSizeB: "min_parameter_size_b",
  maxParameterSizeB: "max_parameter_size_b",
};
/**
 * The two keys written out lose their plural on the way: modelTypes goes out as model_type here,
 * while the plaza filter passes the same option through snake.
 */
const FILTER = {
  ...snake("keyword", "userId", "modelSourceType"),
  projectIds: "project_id",
  modelTypes: "model_type",
};
const CREATION = {
  ...snake("name", "modelSourcePath", "tags", "modelSourceType", "description", "chatTemplate"),
  modelTypes: "model_type",
};
const VERSION = snake("modelSourcePath", "source", "modelUrl", "versionDescription", "chatTemplate");
/**
 * Built on CREATION, so a field added there can at once be updated as well.
 */
const UPDATE = { ...CREATION, ...snake("versionDescription", "version") };

/**
 * These two status numbers end waitReady, one with the model and the other with an error. Every
 * other value means another look.
 */
const READY = 2;
const FAILED = 3;

interface ListOptions extends Given<typeof PLAZA_FILTER>, Given<typeof FILTER>, PageOptions {
  source?: "workspace" | "plaza";
  workspaceId?: string;
  orderBy?: unknown;
  inferenceServingType?: unknown;
}

/**
 * Leaving waitFor out has the same effect as "none": a single read.
 */
interface Wait extends WaitOptions {
  waitFor?: "none" | "ready";
}

/** The models of a workspace, and the plaza that all share. */
export class CloudModelsService extends CloudService {
  /**
   * The two sources use different operations, filters and total fields, but share the paging and
   * the shape of the result.
   */
  async list(options: ListOptions = {}) {
    const { source = "workspace", orderBy } = options;
    const page = paged("cloudServings", options);
    if (source === "plaza") {
      // A blank option falls back to the context. If that is blank too, the spread below adds
      // nothing and the plaza is searched without a workspace_id.
      const workspace = filledText(options.workspaceId) ?? filledText(this.context.workspaceId);
      const filter = { ...named(PLAZA_FILTER, options), ...(workspace && { workspace_id: workspace }) };
      const answer = await this.executor.execute("plazaList", {
        body: compactRecord({ ...page, filter, order_by: orderBy }),
      });
      return { source, items: listItems(answer, ["items"]), total: numberOr0(answer?.total_count) };
    }
    // Here the workspace goes through requireScope, since the filter below has to name one.
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    const answer = await this.executor.execute("modelsList", {
      body: compactRecord({
        ...page,
        filter_by: { ...named(FILTER, options), workspace_ids: [workspace] },
        order_by: orderBy,
        inference_serving_type: options.inferenceServingType,
      }),
    });
    // These records may come wrapped, so each is flattened. Plaza items are handed on as they
    // arrive.
    return { source, items: listItems(answer).map(flattened), total: numberOr0(answer?.total) };
  }

  async create(input: Given<typeof CREATION> & CloudScope & Wait): Promise<Wire> {
    const body = { ...this.place(input), ...named(CREATION, input) };
    const answer = await this.executor.execute("modelsCreate", { body });
    const modelId = createdId(answer, "model_id", "创建模型的响应中缺少 model_id").trim();
    // The model exists by now, so the follow-up is passed to afterCreation together with its id.
    // No version is named for the read.
    return afterCreation(modelId, () => this.#follow(modelId, undefined, input));
  }

  /**
   * A failure in the detail, or in the wait for it, fails the whole call. A failure of the version
   * list is only reported in partialErrors, with versions left null.
   */
  async inspect(modelId: string, options: Wait & { version?: number; inferenceServingType?: unknown } = {}) {
    const detail = await this.#follow(modelId, options.version, options);
    const query = { inference_serving_type: options.inferenceServingType };
    const { answers, failures } = await askAside({
      list_versions: () =>
        this.executor.execute("modelsListVersions", { path: { model_id: modelId }, query }),
    });
    return { detail, versions: answers.list_versions ?? null, partialErrors: failures.map(byCode) };
  }

  async createVersion(modelId: string, input: Given<typeof VERSION> & Wait): Promise<Wire> {
    const answer = await this.executor.execute("modelsCreateVersion", {
      path: { model_id: modelId },
      body: { model_id: modelId, ...named(VERSION, input) },
    });
    // The answer decides what is followed: with model_id "m1" and version 3, version 3 of m1 is
    // read. A blank id falls back to the argument, and a version that is not a number is dropped.
    const { model_id: id, version } = recordOf(answer);
    return this.#follow(filledText(id) ?? modelId, typeof version === "number" ? version : undefined, input);
  }

  /**
   * The version in the patch serves twice: it is sent in the body and it selects what is read back
   * afterwards.
   */
  async update(modelId: string, patch: Given<typeof UPDATE> & { version?: number }): Promise<Wire> {
    requireChange(patch, "模型更新至少需要一个配置字段");
    await this.executor.execute("modelsUpdate", { path: { model_id: modelId }, body: named(UPDATE, patch) });
    return this.get(modelId, patch.version);
  }

  async delete(modelId: string, version?: number): Promise<void> {
    // The number is checked before anything is sent, because a delete cannot be taken back here.
    // Without a version the request names only the model.
    if (version !== undefined) positiveInteger(version, "version");
    await this.executor.execute("modelsDelete", { body: compactRecord({ model_id: modelId, version }) });
  }

  async get(modelId: string, version?: number): Promise<Wire> {
    const body = compactRecord({ model_id: modelId, version });
    return flattened(await this.executor.execute("modelsDetail", { body }));
  }

  waitReady(modelId: string, version?: number, options: WaitOptions = {}): Promise<Wire> {
    // Kept outside look so that the timeout message, which is built from a function, can name the
    // status seen last.
    let lastStatus: unknown = "unknown";
    const look = async () => {
      const model = await this.get(modelId, version);
      // A nested model is asked first, then the record itself, which is where flattened leaves the
      // status.
      const status = recordOf(model.model).status ?? model.status;
      lastStatus = status ?? "unknown";
      // Returning the model ends the wait and throwing aborts it. Falling through returns nothing,
      // which stands for "not yet".
      if (status === READY) return model;
      if (status === FAILED) throw new Error(`模型注册失败：${modelId} status=${FAILED}`);
    };
    return waitUntil("jobs", options, look, () => `等待模型就绪超时：${modelId} last_status=${lastStatus}`);
  }

  #follow(modelId: string, version: number | undefined, options: Wait): Promise<Wire> {
    return options.waitFor === "ready"
      ? this.waitReady(modelId, version, options)
      : this.get(modelId, version);
  }
}

/** The platform wraps a model into a record that names its people and project. */
function flattened(record: Wire): Wire {
  // A record without a nested model is returned unchanged, so answers of either shape can be
  // passed in.
  if (!isRecord(record?.model)) return record;
  const names = ["project_name", "user_name", "user_avatar"];
  const around = Object.fromEntries(names.map((name) => [name, filledText(record[name])]));
  // For example, { model: { name: "a" }, user_name: "li" } becomes { name: "a", user_name: "li" }.
  // The three outer names are spread last and take the place of equal keys in the model. Other
  // fields of the wrapper are dropped.
  return compactRecord({ ...record.model, ...around });
}

/**
 * A missing total, a text such as "12" and NaN all count as 0, so total is a finite number for
 * every caller.
 */
function numberOr0(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) ? value : 0;
}
