/*
 * Manages agent instances on the platform and talks to the program running inside one of them.
 * Platform operations go through `this.executor.execute`; requests to that program first read the
 * instance with `get` and pass the fresh record to `askRunner`. The service itself keeps no
 * instance state, so starting, stopping and updating end with another read to return what the
 * platform now holds. Field updates meet in `#put`, which carries the instance's language-model
 * ids along. Readiness needs both a RUNNING status and a successful probe of the runner endpoint.
 */
import type { RequestInit } from "undici";
import { askRunner, jsonRequest, type RunnerCaller, runnerAddress } from "../../calls/agent-runner.ts";
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byPart } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { messageOf } from "../../core/errors.ts";
import { pathSegment } from "../../core/path-segment.ts";
import { filledText, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId, requireChange } from "../service.ts";

/**
 * Options with these names travel in the nested `filter` of a list request, while those of LIST
 * stay at its top level.
 */
const FILTER = snake("name", "agentId", "projectIds", "userId", "statuses", "runnerStatuses", "workspaceId");
const LIST = snake("page", "pageSize", "orderBy");
/** Only a stopped instance can change them. */
const RUNTIME = snake("imageId", "multiagent", "idleTimeoutSeconds", "envs", "persistenceRoot");
/**
 * These can change whatever state the instance is in, because `hasStoppedOnlyUpdate` doesn't look
 * at them.
 */
const IDENTITY = snake("agentId", "agentVersion", "name", "description");
/**
 * At creation `memoryStores` and `tools` are passed on under their plain names. In an update they
 * are a replace-or-clear choice instead, so they stay out of IDENTITY and RUNTIME and are
 * translated by `replaceOrClear`.
 */
const CREATION = {
  ...IDENTITY,
  ...RUNTIME,
  ...snake("runtimeProvider", "environmentType", "memoryStores", "tools"),
};

/**
 * In these states `waitReady` gives up. STOPPED is among them, so waiting on a stopped instance
 * throws instead of polling until the timeout.
 */
const ENDED = ["FAILED", "ERROR", "STOPPED", "DELETED"];

type ListOptions = Given<typeof FILTER> & Given<typeof LIST>;

interface LlmServices {
  platformLlmServiceIds?: string[];
  thirdPartyLlmServiceIds?: string[];
}

interface InstanceCreation extends Given<typeof CREATION>, LlmServices, CloudScope, WaitOptions {
  resourceSpec?: Wire;
  /**
   * With "ready", creation returns after the runner has answered its probe; otherwise it returns a
   * single read of the new instance, which may still be starting.
   */
  waitFor?: "none" | "ready";
}

/** An empty list would be ambiguous: emptying one is said in so many words. */
export type ReplaceOrClear = { mode: "replace"; items: unknown[] } | { mode: "clear" };

interface InstanceChange extends Given<typeof IDENTITY>, Given<typeof RUNTIME>, LlmServices {
  resourceSpec?: Wire;
  /**
   * May be given without `resourceSpec`; then just the group id is sent and no spec is built.
   */
  logicComputeGroupId?: string;
  memoryStores?: ReplaceOrClear;
  tools?: ReplaceOrClear;
}

interface InspectOptions extends PageOptions, WaitOptions {
  waitFor?: "none" | "ready";
  includeEvents?: boolean;
  /**
   * Off unless asked for: the catalog comes from the instance's runner, not from the platform, so
   * it needs a runner that can answer.
   */
  includeToolCatalog?: boolean;
}

/** One version of an agent at work, with the program through which it is reached. */
export class CloudManagedAgentInstancesService extends CloudService {
  get(instanceId: string): Promise<Wire> {
    return this.executor.execute("managedAgentInstancesGet", { path: { instance_id: instanceId } });
  }

  async list(options: ListOptions = {}): Promise<Wire[]> {
    const body = { ...named(LIST, options), filter: named(FILTER, options) };
    return listItems(await this.executor.execute("managedAgentInstancesList", { body }));
  }

  /**
   * The current user's id comes after the spread, so it replaces a `userId` given by the caller.
   */
  async listMine(options: ListOptions = {}): Promise<Wire[]> {
    return this.list({ ...options, userId: await this.currentUserId() });
  }

  async create(options: InstanceCreation): Promise<Wire> {
    const { resourceSpec, platformLlmServiceIds = [], thirdPartyLlmServiceIds = [] } = options;
    // The explicit option comes before the group named inside the resource spec. The result is
    // used twice, inside the spec and at the top level of the body, so that the two can't
    // disagree.
    const group = this.requireScope(
      "logicComputeGroupId",
      filledText(options.logicComputeGroupId) ?? resourceSpec?.logic_compute_group_id,
    );
    const answer = await this.executor.execute("managedAgentInstancesCreate", {
      body: {
        ...named(CREATION, options),
        resource_spec: resourceSpecBody("agentInstance", resourceSpec, group),
        project_id: this.requireScope("projectId", options.projectId),
        logic_compute_group_id: group,
        platform_llm_service_ids: platformLlmServiceIds,
        third_party_llm_service_ids: thirdPartyLlmServiceIds,
      },
    });
    const id = createdId(answer, "instance_id", "创建 Managed Agent 实例的响应中缺少 instance_id");
    // The instance exists from here on. A failing read or wait below therefore doesn't mean that
    // nothing was created, which is why the id goes along.
    return afterCreation(id, () =>
      options.waitFor === "ready" ? this.waitReady(id, options) : this.get(id),
    );
  }

  /** Running isn't enough: what counts is that the instance's own program answers. */
  waitReady(instanceId: string, options: WaitOptions = {}): Promise<Wire> {
    // Kept outside `look` so that they outlive a single poll and the timeout message can report
    // the last state seen.
    let [status, runnerStatus, probeError] = ["UNKNOWN", "UNKNOWN", ""];
    // A missing or empty state becomes "UNKNOWN" and case is ignored: "running" gives "RUNNING",
    // null gives "UNKNOWN".
    const stateOf = (value: unknown) => String(value ?? "").toUpperCase() || "UNKNOWN";
    const look = async () => {
      const instance = await this.get(instanceId);
      status = stateOf(instance.status);
      runnerStatus = stateOf(instance.runner_status);
      // An instance can be RUNNING with no endpoint yet; it is then not probed, and the next poll
      // looks again.
      if (status === "RUNNING" && typeof instance.runner_endpoint === "string" && instance.runner_endpoint) {
        try {
          await this.probeRunnerReady(instance.runner_endpoint);
          // Reads once more, so the caller gets the record as it stands after the probe. If this
          // read fails, the catch below treats it like a failed probe and polling goes on.
          return await this.get(instanceId);
        } catch (error) {
          // A failed probe isn't final, since the program may still be starting. Its message is
          // kept for the timeout text.
          probeError = messageOf(error);
        }
      }
      // Comes after the probe, so a RUNNING instance whose program answers counts as ready
      // whatever `runner_status` says. If the probe failed, a FAILED or ERROR runner ends the wait
      // even though the instance itself is RUNNING.
      if (["FAILED", "ERROR"].includes(runnerStatus) || ENDED.includes(status)) {
        throw new Error(
          `Managed Agent 实例未能就绪：${instanceId} status=${status} runner_status=${runnerStatus}`,
        );
      }
    };
    return waitUntil("hosted", options, look, () => {
      const last = `last_status=${status} last_runner_status=${runnerStatus}`;
      const probe = probeError && ` last_runner_probe_error=${probeError}`;
      return `等待 Managed Agent 实例就绪超时：${instanceId} ${last}${probe}`;
    });
  }

  async start(instanceId: string): Promise<Wire> {
    await this.executor.execute("managedAgentInstancesStart", { path: { instance_id: instanceId } });
    return this.get(instanceId);
  }

  async stop(instanceId: string): Promise<Wire> {
    await this.executor.execute("managedAgentInstancesStop", { path: { instance_id: instanceId } });
    return this.get(instanceId);
  }

  control(instanceId: string, action: string): Promise<Wire> {
    return action === "start" ? this.start(instanceId) : this.stop(instanceId);
  }

  async inspect(instanceId: string, options: InspectOptions = {}) {
    const { waitFor = "none", includeEvents = true } = options;
    // The instance itself must be readable: an error here rejects the whole call, whereas failures
    // of the side queries below are reported in `partialErrors`.
    const detail = await (waitFor === "ready" ? this.waitReady(instanceId, options) : this.get(instanceId));
    const query = paged("cloudSideLists", options);
    const { answers, failures } = await askAside({
      events: includeEvents
        ? () =>
            this.executor.execute("managedAgentInstancesListEvents", {
              path: { instance_id: instanceId },
              query,
            })
        : undefined,
      toolCatalog: options.includeToolCatalog ? () => this.listTools(instanceId) : undefined,
    });
    return { detail, partialErrors: byPart(failures), ...answers };
  }

  /**
   * The checks on the arguments alone come first, so a malformed change is refused before any
   * request. The status check needs the current record, which is then reused for the compute group
   * and the model ids.
   */
  async update(instanceId: string, changes: InstanceChange): Promise<Wire> {
    requireChange(changes, "Managed Agent 实例 update 至少需要一个更新字段");
    // Both or neither: `agentId` alone throws, and so does `agentVersion` alone.
    if ((changes.agentId === undefined) !== (changes.agentVersion === undefined))
      throw new Error("agentId 与 agentVersion 必须同时传入");
    validateReplaceOrClear("tools", changes.tools);
    validateReplaceOrClear("memoryStores", changes.memoryStores);
    const current = await this.get(instanceId);
    const status = String(current.status ?? "").toUpperCase();
    // FAILED is accepted beside STOPPED. Changes to name, description or agent version skip this
    // test.
    if (hasStoppedOnlyUpdate(changes) && !["STOPPED", "FAILED"].includes(status)) {
      throw new Error(
        `Managed Agent 实例 ${instanceId} 当前状态 ${status || "UNKNOWN"}，仅 STOPPED/FAILED 状态允许修改运行环境配置`,
      );
    }
    const { resourceSpec, tools, memoryStores } = changes;
    // Resolved just when a spec or a group is part of the change. The instance's present group
    // comes before the one in the spec: with no explicit group, an instance in "a" given a spec
    // that names "b" resolves to "a".
    const group =
      resourceSpec || changes.logicComputeGroupId !== undefined
        ? this.requireScope(
            "logicComputeGroupId",
            changes.logicComputeGroupId ??
              filledText(current.logic_compute_group_id) ??
              resourceSpec?.logic_compute_group_id,
          )
        : undefined;
    // The model ids are compacted on their own because `#put` spreads these fields over the ids it
    // carries along. A key present but undefined would overwrite the current ids, and they would
    // drop out of the request.
    return this.#put(
      instanceId,
      {
        ...named(IDENTITY, changes),
        ...named(RUNTIME, changes),
        resource_spec: resourceSpec && resourceSpecBody("agentInstance", resourceSpec, group),
        logic_compute_group_id: group,
        ...compactRecord({
          platform_llm_service_ids: changes.platformLlmServiceIds,
          third_party_llm_service_ids: changes.thirdPartyLlmServiceIds,
        }),
        ...replaceOrClear("memory_stores", memoryStores),
        ...replaceOrClear("tools", tools),
      },
      current,
    );
  }

  async updateTools(instanceId: string, tools: unknown[]): Promise<Wire> {
    // An empty list is refused because it would read as "no update"; removing the restriction is a
    // separate call, `clearTools`.
    if (tools.length === 0) throw new Error("tools: [] 表示不更新；恢复全开请使用 clearTools()");
    return this.#put(instanceId, { tools });
  }

  clearTools(instanceId: string): Promise<Wire> {
    return this.#put(instanceId, { clear_tools: true });
  }

  updateMemoryStores(instanceId: string, stores: unknown[]): Promise<Wire> {
    return this.#put(instanceId, { memory_stores: stores });
  }

  clearMemoryStores(instanceId: string): Promise<Wire> {
    return this.#put(instanceId, { clear_memory_stores: true });
  }

  updatePersistenceRoot(instanceId: string, root: unknown): Promise<Wire> {
    return this.#put(instanceId, { persistence_root: root });
  }

  delete(instanceId: string): Promise<Wire> {
    return this.executor.execute("managedAgentInstancesDelete", { path: { instance_id: instanceId } });
  }

  listTools(instanceId: string): Promise<unknown> {
    return this.runnerRequest(instanceId, "api/v1/tools");
  }

  listSessions(instanceId: string): Promise<unknown> {
    return this.runnerRequest(instanceId, "api/v1/sessions");
  }

  createSession(instanceId: string, session: Wire = {}): Promise<unknown> {
    return this.runnerRequest(instanceId, "api/v1/sessions", jsonRequest("POST", session));
  }

  /**
   * Being async, it turns an error thrown while the path is built into a rejected promise, so
   * callers handle one kind of failure.
   */
  async getSession(instanceId: string, sessionId: string): Promise<unknown> {
    return this.runnerRequest(instanceId, sessionPath(sessionId));
  }

  async getSessionTools(instanceId: string, sessionId: string): Promise<unknown> {
    return this.runnerRequest(instanceId, `${sessionPath(sessionId)}/tools`);
  }

  async updateSessionTitle(instanceId: string, sessionId: string, title: string): Promise<unknown> {
    return this.runnerRequest(instanceId, sessionPath(sessionId), jsonRequest("PATCH", { title }));
  }

  /** Where the runner is can change at any time, so each request asks the platform first. */
  async runnerRequest(
    instanceId: string,
    path: string,
    request?: RequestInit,
    caller: RunnerCaller = "instances",
  ): Promise<unknown> {
    // `askRunner` receives this as a bare function; without the binding `fetchRaw` would lose its
    // `this`.
    const fetch = this.executor.fetchRaw.bind(this.executor);
    return askRunner(fetch, caller, await this.get(instanceId), instanceId, path, request);
  }

  /**
   * Both paths must answer with a 2xx status, in this order; the first that doesn't throws and the
   * second is then not asked.
   */
  async probeRunnerReady(endpoint: string): Promise<void> {
    for (const path of ["readyz", "api/v1/info"]) {
      const response = await this.executor.fetchRaw(runnerAddress(endpoint, path));
      // Just the status matters. The unread body is cancelled, before the status is judged, so
      // that failed responses release their connection too.
      await response.body?.cancel();
      if (!response.ok) throw new Error(`${path} HTTP ${response.status}`);
    }
  }

  /** Every update names the language models, or the platform forgets them. */
  async #put(instanceId: string, fields: Wire, known?: Wire): Promise<Wire> {
    // `update` passes the record it has already read, which spares a second request.
    const current = known ?? (await this.get(instanceId));
    // `fields` comes last, so ids given by the caller win. With current platform ids ["m1"] and a
    // change to ["m2"], ["m2"] is sent, while the third-party ids still come from the current
    // record.
    const body = compactRecord({ ...llmServiceIdOverrides(current), ...fields });
    await this.executor.execute("managedAgentInstancesUpdate", { path: { instance_id: instanceId }, body });
    return this.get(instanceId);
  }
}

export function sessionPath(sessionId: string): string {
  return `api/v1/sessions/${pathSegment("session_id", sessionId)}`;
}

/**
 * The instance lists its models as records, but an update takes bare ids. The id sits under a
 * different key in each list.
 */
function llmServiceIdOverrides(instance: Wire): Wire {
  return {
    platform_llm_service_ids: textsOf(listItems(instance.platform_llm_services), "inference_serving_id"),
    third_party_llm_service_ids: textsOf(listItems(instance.third_party_llm_services), "service_id"),
  };
}

function hasStoppedOnlyUpdate(changes: InstanceChange): boolean {
  // Built from the keys of RUNTIME, so a name added there becomes stopped-only here as well. A
  // value counts as a change unless it is undefined; null or an empty string counts too.
  const names = [...Object.keys(RUNTIME), "resourceSpec", "logicComputeGroupId", "memoryStores", "tools"];
  return names.some((name) => changes[name as keyof InstanceChange] !== undefined);
}

/**
 * Checks at run time what the type promises, for untyped callers. `{ mode: "replace", items: [] }`
 * throws, and so does `{ mode: "clear", items: [] }`, because an empty list is still a list; `{
 * mode: "clear" }` and undefined pass.
 */
function validateReplaceOrClear(field: string, change: ReplaceOrClear | undefined): void {
  const items = change && "items" in change ? change.items : undefined;
  if (change?.mode === "replace" && !(Array.isArray(items) && items.length > 0))
    throw new Error(`${field}.mode=replace 必须携带非空 items；清空请使用 mode=clear`);
  if (change?.mode === "clear" && items !== undefined) throw new Error(`${field}.mode=clear 不得携带 items`);
}

/**
 * For "tools", a replacement gives `{ tools: items }`, clearing gives `{ clear_tools: true }`, and
 * no change gives an empty record that adds nothing to the body.
 */
function replaceOrClear(field: string, change: ReplaceOrClear | undefined): Wire {
  if (!change) return {};
  return change.mode === "replace" ? { [field]: change.items } : { [`clear_${field}`]: true };
}
