/*
 * Reads models, their versions, publishing state and deployment advice from the model hub; nothing
 * here changes a model. Requests are written in snake_case, while answers come in PascalCase and
 * are read through the field tables below, which also define the returned types. A repository is a
 * snapshot whose methods call the service again with its model id and, where a version matters,
 * its current version by default. Two methods combine several queries: inspection tolerates
 * failures beside the main read, a deployment plan does not.
 */
import { compactRecord, countOf, type Given, listItems, named, snake } from "../../calls/body.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { askAside } from "../../calls/side-queries.ts";
import { at, type Fields, flag, number, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import { VantrelError } from "../../core/errors.ts";
import { isRecord, recordOf, type Wire } from "../../core/values.ts";
import { type PrivateScope, PrivateService } from "../service.ts";

/**
 * Reads a list of strings, with an empty list as the fallback.
 */
const texts = (place: string) => at<string[]>([], place);

/**
 * The model's own fields sit under Model in the answer, while the names of its project and creator
 * sit beside it.
 */
const REPOSITORY = {
  modelId: text("Model.ModelId"),
  name: text("Model.Name"),
  description: text("Model.Description"),
  projectId: text("Model.ProjectId"),
  projectName: text("ProjectName"),
  creatorId: text("Model.UserId"),
  creatorName: text("UserName"),
  tags: texts("Model.Tags"),
  currentVersion: number("Model.Version"),
  status: number("Model.Status"),
};

/**
 * Status is a number here but text in VERSION_OPTION, so the two cannot be compared directly.
 */
const VERSION = {
  modelId: text("ModelId"),
  version: number("Version"),
  description: text("VersionDescription", "Description"),
  status: number("Status"),
  createdAt: text("CreatedAt"),
  updatedAt: text("UpdatedAt"),
  publishStatus: text("PlazaPublishStatus"),
};

/**
 * The versions as offered for deployment, a different answer from the full version list and with
 * its own fields.
 */
const VERSION_OPTION = {
  modelId: text("ModelId"),
  version: number("Version"),
  description: text("VersionDescription"),
  status: text("Status"),
  workspaceId: text("WorkspaceId"),
  isVllmCompatible: flag("IsVllmCompatible"),
};

const RELATED_SERVING = {
  servingId: text("ServingId"),
  name: text("Name"),
  status: number("Status"),
  version: number("Version"),
  creatorName: text("UserName"),
  creatorAvatar: text("UserAvatar"),
};

const RECOMMENDATION = {
  minNodeCount: number("MinNodeCount"),
  minGpuCountPerNode: number("MinGpuCountPerNode"),
  minCpuCountPerNode: number("MinCpuCountPerNode"),
  minMemorySizeGibPerNode: number("MinMemorySizeGibPerNode"),
};

const PUBLISH_STATUS = {
  status: text("Status"),
  rejectDetail: text("PublishRejectDetail"),
  hasPublished: flag("HasPublished"),
};

const MODEL_INFO = {
  modelId: text("ModelId"),
  name: text("Name"),
  version: number("Version"),
  description: text("Description"),
  modelTypes: texts("ModelType"),
  provider: text("Provider"),
  source: text("Source"),
  applicationDomains: texts("ApplicationDomain"),
  lastUpdatedAt: text("LastUpdatedAt"),
};

const TECHNICAL_SPECS = {
  parameterSizeB: number("ParameterSizeB"),
  contextLengthTokens: number("ContextLengthTokens"),
  thinkingModes: texts("ThinkMode"),
};

const INTEGRATION_INFO = {
  readmePath: text("ReadmePath"),
  readmeFile: at<unknown>(undefined, "ReadmeFile"),
  image: at<unknown>(undefined, "Image"),
  command: text("Command"),
  port: number("Port"),
};

/**
 * Maps list options to the keys inside filter_by; the last three are renamed as well as respelled.
 */
const FILTER = {
  ...snake("keyword", "modelSourceType"),
  creatorId: "user_id",
  projectIds: "project_id",
  modelTypes: "model_type",
};

/**
 * A model with its raw answer and operations bound to its id. Where a method takes a version,
 * leaving it out means the version that was current when this snapshot was read.
 */
export type PrivateModelRepository = Read<typeof REPOSITORY> & {
  readonly raw: Wire;
  refresh(): Promise<PrivateModelRepository>;
  listVersions(): ReturnType<PrivateModelHubService["listVersions"]>;
  inspect(options?: InspectOptions): ReturnType<PrivateModelHubService["inspect"]>;
  listRelatedServings(
    options?: PageOptions & { version?: number },
  ): ReturnType<PrivateModelHubService["listRelatedServings"]>;
  getPublishStatus(version?: number): ReturnType<PrivateModelHubService["getPublishStatus"]>;
};

interface ModelVersion {
  modelId: string;
  version: number;
}

/**
 * What the compatibility check, the recommended configuration and the plan take. The compute group
 * is optional here because the scope can supply it; the compatibility check does not use it.
 */
interface Deployment extends ModelVersion, Pick<PrivateScope, "logicComputeGroupId"> {
  inferenceServingType?: string;
  quantize?: boolean;
}

/**
 * Without a version, the repository's current one is inspected.
 */
interface InspectOptions {
  version?: number;
  inferenceServingType?: string;
  servingPage?: number;
  servingPageSize?: number;
}

type ListOptions = Given<typeof FILTER> &
  PageOptions &
  Pick<PrivateScope, "workspaceId"> & { orderBy?: unknown; inferenceServingType?: string };

/** Models and their versions, and what one must know before deploying one. Its requests are in snake_case. */
export class PrivateModelHubService extends PrivateService {
  async list(options: ListOptions = {}) {
    const filter = named(FILTER, options);
    // An empty filter is left out of the request, as are other options that were not given.
    const answer = await this.api.modelHub.listModels(
      compactRecord({
        ...paged("privateModels", options),
        workspace_id: this.requireScope("workspaceId", options.workspaceId),
        filter_by: Object.keys(filter).length > 0 ? filter : undefined,
        order_by: options.orderBy,
        inference_serving_type: options.inferenceServingType,
      }),
    );
    return {
      repositories: itemsOf(answer).map((raw) => this.#repository(raw)),
      total: countOf(answer.TotalCount),
    };
  }

  /**
   * Without a version the request names only the model, and which version comes back is up to the
   * platform.
   */
  async get(modelId: string, { version }: { version?: number } = {}): Promise<PrivateModelRepository> {
    const body = compactRecord({ model_id: modelId, version });
    return this.#repository(await this.api.modelHub.getModelDetail(body));
  }

  async listProjects() {
    const fields = { projectId: text("ProjectId"), projectName: text("ProjectName") };
    return readAll(fields, await this.api.modelHub.listProjects());
  }

  async listVersions(modelId: string) {
    // An entry may hold the version under Model or be the version itself, so both forms are read.
    // The count of running servings is taken from the entry either way, and a missing one becomes
    // the string "0", not a number.
    return itemsOf(await this.api.modelHub.listModelVersions({ model_id: modelId })).map((raw) => {
      const shown = {
        ...read(VERSION, "Model" in raw ? recordOf(raw.Model) : raw),
        // The platform spells it so.
        runningInferenceServings: "RunningInfrenceServing" in raw ? raw.RunningInfrenceServing : "0",
      };
      // Here raw is the whole entry, including what lies beside Model.
      return snapshot(shown, { raw });
    });
  }

  async searchTags({ key }: { key?: string } = {}): Promise<unknown[]> {
    // The matches come under MatchedKey, not Items, and are passed on as they are.
    return listItems(await this.api.modelHub.searchModelTags(compactRecord({ key })), ["MatchedKey"]);
  }

  async listVersionOptions(modelId: string) {
    return readAll(VERSION_OPTION, await this.api.modelHub.listModelVersionOptions({ model_id: modelId }));
  }

  async checkVllmCompatibility({ modelId, version, inferenceServingType }: Deployment) {
    const answer = await this.api.modelHub.checkModelVllmCompatible(
      compactRecord({ model_id: modelId, version, inference_serving_type: inferenceServingType }),
    );
    // Model and version are repeated from the input, not read from the answer. The serving type
    // appears only when the caller gave one, so its key is absent and not undefined.
    return {
      modelId,
      version,
      ...(inferenceServingType !== undefined && { inferenceServingType }),
      isVllmCompatible: flag("IsVllmCompatible")(answer),
    };
  }

  async getRecommendedConfig({ modelId, version, quantize = false, ...scope }: Deployment) {
    // Settled before the request, so a missing compute group fails without one. The result below
    // returns the group that was really used, which may have come from the scope.
    const logicComputeGroupId = this.requireScope("logicComputeGroupId", scope.logicComputeGroupId);
    const answer = await this.api.modelHub.getRecommendedConfig({
      model_id: modelId,
      version,
      lcg_id: logicComputeGroupId,
      quantize,
    });
    return { modelId, version, logicComputeGroupId, quantize, ...read(RECOMMENDATION, answer) };
  }

  async getVllmCompatibilityData({
    modelId,
    inferenceServingType,
  }: {
    modelId: string;
    inferenceServingType?: string;
  }) {
    // No version goes into this request: the answer covers several versions of the model, and each
    // becomes an entry of versions.
    const body = compactRecord({ model_id: modelId, inference_serving_type: inferenceServingType });
    const answer = await this.api.modelHub.getModelVllmCompatibleData(body);
    const fields = { version: number("Version"), isVllmCompatible: flag("IsVllmCompatible") };
    return {
      modelId,
      ...(inferenceServingType !== undefined && { inferenceServingType }),
      versions: listItems(answer, ["Data"]).map((item) => read(fields, item)),
    };
  }

  /**
   * Whatever is left after the model and version is passed on as paging, with the same paging rule
   * as the model list.
   */
  async listRelatedServings({ modelId, version, ...page }: ModelVersion & PageOptions) {
    const answer = await this.api.modelHub.listModelRelatedServings({
      ...paged("privateModels", page),
      model_id: modelId,
      version,
    });
    return { servings: readAll(RELATED_SERVING, answer), total: countOf(answer.TotalCount) };
  }

  async hasPendingServing({ modelId, version }: ModelVersion): Promise<boolean> {
    const answer = await this.api.modelHub.getHasModelPendingServing({ model_id: modelId, version });
    // The reader made by flag is applied to the answer directly, with no table for a single field.
    return flag("HasPendingServing")(answer);
  }

  async getPublishPrefill({ modelId, version }: ModelVersion) {
    const answer = await this.api.modelHub.getModelPublishPrefill({ model_id: modelId, version });
    // Reads one section of the prefill through its table and drops undefined values. A section
    // that is missing or is not a record gives undefined, and the outer compactRecord then leaves
    // its key out.
    const part = <Table extends Fields>(table: Table, key: string) =>
      isRecord(answer[key]) ? compactRecord(read(table, answer[key])) : undefined;
    // The model and version asked for stand in when the answer does not name them.
    return compactRecord({
      modelId: at(modelId, "ModelId")(answer),
      version: at(version, "Version")(answer),
      modelInfo: part(MODEL_INFO, "ModelInfo"),
      technicalSpecs: part(TECHNICAL_SPECS, "TechnicalSpecs"),
      integrationInfo: part(INTEGRATION_INFO, "IntegrationInfo"),
    });
  }

  async getPublishStatus({ modelId, version }: ModelVersion) {
    const answer = await this.api.modelHub.getModelPublishStatus({ model_id: modelId, version });
    // The answer is not asked for its model or version; both are repeated from the input so that
    // the status can be matched to its version.
    return { modelId, version, ...read(PUBLISH_STATUS, answer) };
  }

  async listCreators({ projectId }: { projectId?: string } = {}) {
    const answer = await this.api.modelHub.listModelCreators(compactRecord({ project_id: projectId }));
    return readAll({ creatorId: text("UserId"), creatorName: text("UserName") }, answer);
  }

  async inspect(modelId: string, options: InspectOptions = {}) {
    const { inferenceServingType, servingPage: page, servingPageSize: pageSize } = options;
    // Awaited on its own, so a failure here rejects the inspection. It must come first, because
    // the side queries need the version it settles.
    const repository = await this.get(modelId, options);
    // The caller's version wins; otherwise all side queries but the version list use the current
    // version of the repository just read.
    const version = options.version ?? repository.currentVersion;
    // These queries do not depend on each other. A failed one is listed in failures and its part
    // of the result falls back to an empty list or null.
    const { answers, failures } = await askAside({
      versions: () => this.listVersions(modelId),
      relatedServings: () => this.listRelatedServings({ modelId, version, page, pageSize }),
      compatibility: () => this.checkVllmCompatibility({ modelId, version, inferenceServingType }),
      publishStatus: () => this.getPublishStatus({ modelId, version }),
    });
    // An empty list may mean nothing found or a failed query; partialErrors tells which. A code is
    // given only for a VantrelError, and a thrown value that is not an Error gets the fixed
    // message.
    return {
      repository,
      versions: answers.versions ?? [],
      relatedServings: answers.relatedServings?.servings ?? [],
      compatibility: answers.compatibility ?? null,
      publishStatus: answers.publishStatus ?? null,
      partialErrors: failures.map(([operation, error]) => ({
        operation,
        ...(error instanceof VantrelError && { code: error.code }),
        message: error instanceof Error ? error.message : "Model Hub 辅助查询失败",
      })),
    };
  }

  /** All of it is needed to deploy, so a failure of any part fails the plan. */
  async getDeploymentPlan(options: Deployment) {
    const { modelId, version } = options;
    // Resolved once before the three queries start, so a missing compute group rejects the plan
    // without sending any of them.
    const logicComputeGroupId = this.requireScope("logicComputeGroupId", options.logicComputeGroupId);
    // Promise.all rejects with the first failure; queries already under way are not cancelled, but
    // their results are dropped.
    const [versionOptions, compatibility, recommendedConfig] = await Promise.all([
      this.listVersionOptions(modelId),
      this.checkVllmCompatibility(options),
      this.getRecommendedConfig({ ...options, logicComputeGroupId }),
    ]);
    return { modelId, version, versionOptions, compatibility, recommendedConfig };
  }

  /**
   * Takes an answer of getModelDetail or an item of the model list, which are read through the
   * same table.
   */
  #repository(raw: Wire): PrivateModelRepository {
    const fields = read(REPOSITORY, raw);
    const { modelId, currentVersion } = fields;
    const operations = {
      raw,
      refresh: () => this.get(modelId),
      listVersions: () => this.listVersions(modelId),
      // The caller's options are spread last, so their version replaces the current one.
      inspect: (options?: InspectOptions) => this.inspect(modelId, { version: currentVersion, ...options }),
      // Here modelId comes last, so nothing in the options can point the call at another model,
      // while a given version still wins over the current one.
      listRelatedServings: (options?: PageOptions & { version?: number }) =>
        this.listRelatedServings({ version: currentVersion, ...options, modelId }),
      // The default applies when the argument is undefined, so calling it without one asks about
      // this snapshot's version.
      getPublishStatus: (version = currentVersion) => this.getPublishStatus({ modelId, version }),
    };
    return snapshot(fields, operations);
  }
}

function itemsOf(answer: Wire): Wire[] {
  return listItems(answer, ["Items"]);
}

/**
 * Reads the items of an answer through one table. The results are plain records without raw or
 * operations, unlike repositories and versions.
 */
function readAll<Table extends Fields>(table: Table, answer: Wire): Read<Table>[] {
  return itemsOf(answer).map((item) => read(table, item));
}
