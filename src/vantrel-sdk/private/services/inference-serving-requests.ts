/*
 * Builds the request bodies for creating and updating an inference serving and checks their input
 * first. A creation resolves its scope and resource specification, then takes one of two shapes,
 * one for SERVERLESS and one for everything else, and names the action that fits. An update reads
 * the serving as it stands and lays the changes over it, so that the body is complete. Both paths
 * look up a specification through the service's resourceSpecs; an update can fall back on the
 * price the platform has stored. Input checks throw configuration errors before the first request
 * goes out.
 */
import { compactRecord, type Given, named, pascal } from "../../calls/body.ts";
import { privatePositiveInteger } from "../../calls/paging.ts";
import { filledText, isRecord, recordOf, type Wire } from "../../core/values.ts";
import { configurationError, type PrivateScope } from "../service.ts";
import type { PrivateInferenceServing, PrivateInferenceServingsService } from "./inference-servings.ts";
import type { PrivatePurpose, PrivateResourceSpec } from "./resource-specs.ts";

/**
 * Optional creation settings, from input name to wire name; both body shapes take them in through
 * named.
 */
const EXTRAS = {
  ...pascal("taskPriority", "customDomain", "isPublicpathReadonly"),
  ...pascal("trafficConfig", "portConfigs", "runtimeAttributes"),
};

/** Settings that stay as the platform has them, unless they change. */
const KEPT = {
  ...pascal("description", "customMounts", "nodeNumPerReplica", "enableAutoScaling", "modelSource"),
  sharedMemoryGi: "ShmGi",
  ...pascal("trafficConfig", "isPublicpathReadonly", "runtimeAttributes"),
};

/**
 * Either the id of a specification, which is looked up, or the specification itself, which is used
 * without a lookup.
 */
type Spec = string | PrivateResourceSpec;
type Scope = Required<PrivateScope>;

export interface PrivateServingCreation extends Given<typeof EXTRAS>, PrivateScope {
  name: string;
  modelId: string;
  modelVersion: number;
  resourceSpec: Spec;
  taskPriority?: number;
  /** SERVERLESS brings its own image and command. */
  inferenceServingType?: "CUSTOM" | "SERVERLESS";
  imageAddress?: string;
  imageType?: string;
  command?: string;
  port?: number;
  replicas?: number;
  nodeNumPerReplica?: number;
}

export interface PrivateServingUpdate extends Given<typeof KEPT> {
  version?: number;
  modelId?: string;
  modelVersion?: number;
  /** The image's id, not its address. */
  mirrorId?: string;
  command?: string;
  port?: number;
  resourceSpec?: Spec;
  replicas?: number;
  taskPriority?: number;
  portConfigs?: unknown;
}

export async function servingCreation(
  service: PrivateInferenceServingsService,
  input: PrivateServingCreation,
): Promise<{ action: "CreateServing" | "CreateServingConsole"; body: Wire }> {
  // Compared exactly, so an input without a type takes the custom path.
  const isServerless = input.inferenceServingType === "SERVERLESS";
  requireText(input.name, "name");
  requireText(input.modelId, "modelId");
  privatePositiveInteger(input.modelVersion, "modelVersion");
  // The same three fields are required on one path and refused on the other. A SERVERLESS input
  // with a command fails here instead of having the command silently dropped.
  for (const field of ["imageAddress", "imageType", "command"] as const) {
    if (!isServerless) requireText(input[field], field);
    else if (input[field] !== undefined)
      throw configurationError(`SERVERLESS 推理服务不接受 ${field}`, { field });
  }
  // SERVERLESS may leave the port out, but a port that is given must be valid on either path.
  if (!isServerless || input.port !== undefined) requirePort(input.port);
  if (input.replicas !== undefined) privatePositiveInteger(input.replicas, "replicas");

  const scope = service.resolveScope(input);
  // The purpose narrows the list in which a specification id is looked up, so an id offered only
  // for the other purpose is not found.
  const purpose = isServerless ? "inference_serving_dynamic" : "inference_serving";
  const spec = await resolveResourceSpec(service, input.resourceSpec, scope, input.taskPriority, purpose);
  const common = {
    Name: input.name,
    WorkspaceId: scope.workspaceId,
    ProjectId: scope.projectId,
    LogicComputeGroupId: scope.logicComputeGroupId,
    ModelId: input.modelId,
    ModelVersion: input.modelVersion,
    Port: input.port,
    ...named(EXTRAS, input),
  };
  // This shape carries the whole price record instead of a SpecId, and both counts are fixed: an
  // input with replicas 4 still sends Replicas 1.
  if (isServerless) {
    const body = {
      ...common,
      InferenceServingType: "SERVERLESS",
      ResourceSpecPrice: priceOf(spec, scope),
      Replicas: 1,
      NodeNumPerReplica: 1,
    };
    return { action: "CreateServingConsole", body: compactRecord(body) };
  }
  // Image and type were checked above to hold text, and are trimmed here; the command goes out
  // exactly as given.
  const body = {
    ...common,
    SpecId: spec.specId,
    Image: input.imageAddress?.trim(),
    ImageType: input.imageType?.trim(),
    Command: input.command,
    Replicas: input.replicas,
    NodeNumPerReplica: input.nodeNumPerReplica,
  };
  return { action: "CreateServing", body: compactRecord(body) };
}

/** The platform keeps only what an update sends, so everything that stays is sent along. */
export async function servingUpdate(
  service: PrivateInferenceServingsService,
  servingId: string,
  changes: PrivateServingUpdate,
): Promise<Wire> {
  // These checks come before the read, so bad input costs no request.
  if (changes.replicas !== undefined) privatePositiveInteger(changes.replicas, "replicas");
  if (changes.port !== undefined) requirePort(changes.port);
  if (changes.mirrorId !== undefined) requireText(changes.mirrorId, "mirrorId");
  const current = await service.get(servingId);
  const { raw } = current;
  // The scope is resolved from the serving as read, not from the changes, so an update has no way
  // to move it to another compute group.
  const scope = service.resolveScope(current);
  // A current priority of 0 or less counts as not set and is left undefined, both in the body and
  // in the specification lookup.
  const priority = changes.taskPriority ?? (current.taskPriority > 0 ? current.taskPriority : undefined);
  const portConfigs = changes.portConfigs ?? raw.PortConfigs ?? undefined;
  // The current port is carried over only when there are no port configurations, new or stored.
  // With port 8080 and stored PortConfigs, Port stays undefined unless the changes name one.
  const keepsPort = portConfigs === undefined && current.port > 0;
  // Reads the stored settings by their wire names, the values of KEPT, and turns null into
  // undefined. They are spread before the named changes in the body below, so a change wins over
  // what is stored; swapping the two would undo changes.
  const stored = Object.fromEntries(Object.values(KEPT).map((name) => [name, raw[name] ?? undefined]));
  return compactRecord({
    InferenceServingId: servingId,
    Version: changes.version ?? current.version,
    ModelId: changes.modelId ?? current.modelId,
    ModelVersion: changes.modelVersion ?? current.modelVersion,
    LogicComputeGroupId: scope.logicComputeGroupId,
    MirrorId: changes.mirrorId ?? filledText(raw.MirrorId) ?? filledText(recordOf(raw.Mirror).Id),
    Command: changes.command ?? current.command,
    Port: changes.port ?? (keepsPort ? current.port : undefined),
    ResourceSpecPrice: await resolveUpdateResourceSpecPrice(
      service,
      current,
      scope,
      changes.resourceSpec,
      priority,
    ),
    Replicas: changes.replicas ?? current.replicas,
    TaskPriority: priority,
    PortConfigs: portConfigs,
    ...stored,
    ...named(KEPT, changes),
  });
}

/**
 * Turns an id or a ready specification into a specification for this scope, or throws. Only the id
 * costs a request.
 */
async function resolveResourceSpec(
  service: PrivateInferenceServingsService,
  spec: Spec,
  scope: Scope,
  taskPriority: number | undefined,
  purpose: PrivatePurpose,
): Promise<PrivateResourceSpec> {
  const invalid = () => configurationError("创建或更新推理服务必须提供有效且属于当前 LCG 的 resourceSpec");
  if (isRecord(spec)) {
    // A ready specification that names no compute group is accepted; one that names another group
    // is refused.
    const isOurs = !spec.logicComputeGroupId || spec.logicComputeGroupId === scope.logicComputeGroupId;
    if (!spec.specId || !isOurs) throw invalid();
    return spec as PrivateResourceSpec;
  }
  if (!filledText(spec)) throw invalid();
  const specs = await service.resourceSpecs.list({ ...scope, purpose, taskPriority });
  // The id must match exactly one that is offered for this scope, purpose and priority.
  const found = specs.find(({ specId }) => specId === spec);
  if (!found) throw configurationError(`资源规格 ${spec} 不属于当前推理服务 scope`, { specId: spec });
  return found;
}

/** A specification that is offered no longer may stay, as long as the platform has told all of it. */
async function resolveUpdateResourceSpecPrice(
  service: PrivateInferenceServingsService,
  current: PrivateInferenceServing,
  scope: Scope,
  requested: Spec | undefined,
  taskPriority: number | undefined,
): Promise<Wire> {
  const isServerless = current.inferenceServingType.toUpperCase() === "SERVERLESS";
  const purpose = isServerless ? "inference_serving_dynamic" : "inference_serving";
  // Without a requested specification the current one is looked up again, so the price is rebuilt
  // from what is offered now.
  const reference = requested ?? filledText(current.resourceSpecId);
  let cause: unknown;
  if (reference !== undefined) {
    try {
      return priceOf(await resolveResourceSpec(service, reference, scope, taskPriority, purpose), scope);
    } catch (error) {
      // A specification the caller asked for must resolve, so its error goes out. Only a failed
      // lookup of the current one is held back, to serve as the cause if the stored price is of no
      // use either.
      if (requested !== undefined) throw error;
      cause = error;
    }
  }
  // Reached when the serving has no specification id or its lookup failed, whatever the reason, a
  // failed request included.
  const stored = completePrice(recordOf(current.raw.ResourceSpecPrice));
  if (stored) return stored;
  throw configurationError(
    "当前推理服务的 resource_spec_price 不完整，无法安全组装 UpdateServing 全量请求",
    { inferenceServingId: current.inferenceServingId, resourceSpecId: reference },
    cause,
  );
}

/**
 * The compute group comes from the scope, not from the specification, which may not name one.
 */
function priceOf(spec: PrivateResourceSpec, { logicComputeGroupId }: Scope): Wire {
  return {
    QuotaId: spec.specId,
    LogicComputeGroupId: logicComputeGroupId,
    CpuType: spec.cpuType,
    CpuCount: spec.cpuCount,
    GpuType: spec.gpuType,
    GpuCount: spec.gpuCount,
    MemorySizeGib: spec.memoryGi,
  };
}

/**
 * Returns the stored price only when all seven fields are usable, and then just those seven,
 * without whatever else the record holds.
 */
function completePrice(price: Wire): Wire | undefined {
  const isCount = (value: unknown) => typeof value === "number" && Number.isFinite(value) && value >= 0;
  const { QuotaId, LogicComputeGroupId, CpuType, CpuCount, GpuType, GpuCount, MemorySizeGib } = price;
  // The two types may be empty strings, and a count may be 0, as with GpuCount 0 on a machine
  // without GPUs. MemorySizeGib 0 makes the price incomplete.
  const isComplete =
    filledText(QuotaId) &&
    filledText(LogicComputeGroupId) &&
    typeof CpuType === "string" &&
    typeof GpuType === "string" &&
    [CpuCount, GpuCount, MemorySizeGib].every(isCount) &&
    MemorySizeGib !== 0;
  return isComplete
    ? { QuotaId, LogicComputeGroupId, CpuType, CpuCount, GpuType, GpuCount, MemorySizeGib }
    : undefined;
}

export function requireText(value: unknown, field: string): void {
  if (!filledText(value)) throw configurationError(`${field} 不能为空`, { field });
}

function requirePort(port: number | undefined): void {
  // Number.isInteger is false for undefined, so a missing port fails too. 1 and 65535 pass; 0,
  // 65536 and 80.5 do not.
  if (Number.isInteger(port) && Number(port) >= 1 && Number(port) <= 65_535) return;
  // The value is added only when there was one, so the details of a missing port hold just the
  // field name.
  const details = { field: "port", ...(port !== undefined && { value: port }) };
  throw configurationError("port 必须是 1 到 65535 的整数", details);
}
