/*
 * Registers tool servers and manages them, whether they are remote ones known by a URL or hosted
 * ones that run behind an inference serving. Creation branches on the caller's `kind`, but an
 * update goes by the `mcp_type` of the stored record, and each branch refuses the other's fields.
 * Records read through `get` and `list` have their headers masked, and header input passes
 * `refuseMasks` before it is written. Starting and stopping work on the serving behind a hosted
 * server, so remote ones can't be controlled.
 */
import { compactRecord, type Given, listItems, named, snake } from "../../calls/body.ts";
import { maskedHeaders, refuseMasks, requireHttpUrl } from "../../calls/connection.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byPart } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { isRecord, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId } from "../service.ts";
import { controlServing, servingSides } from "../serving-sides.ts";

/**
 * `statuses` is spelled out because its wire name isn't the snake-case form of the option.
 */
const FILTER = {
  ...snake("keyword", "mcpIds", "projectIds", "creatorIds", "workspaceId"),
  statuses: "mcp_servers_status",
};
/**
 * The name and the image are called differently on the wire, so they are mapped by hand.
 */
const HOSTED = {
  name: "mcp_server_name",
  imageId: "mirror_id",
  ...snake("command", "exposures", "replicas"),
};
const REMOTE = { name: "mcp_server_name", url: "mcp_url", headers: "headers" };
/**
 * Any of these in the update of a remote server is an error. `name` isn't listed, since both kinds
 * have one.
 */
const HOSTED_ONLY = [
  "imageId",
  "command",
  "exposures",
  "logicComputeGroupId",
  "resourceSpec",
  "replicas",
] as const;
/**
 * `waitReady` throws on these instead of polling on.
 */
const ENDED = ["FAILED", "ERROR", "STOPPED", "DELETED"];

type ListFilter = Given<typeof FILTER>;

interface HostedMcp extends Given<typeof HOSTED>, CloudScope {
  kind: "managed";
  resourceSpec: Wire;
}

interface RemoteMcp extends CloudScope {
  kind: "remote";
  name: string;
  url: string;
  headers?: Record<string, string>;
  probeBeforeCreate?: boolean;
}

type HostedOptions = WaitOptions & { waitReady?: boolean };

/**
 * Serves both kinds of server; which fields are accepted is known only after `update` has read the
 * stored record.
 */
interface McpChange extends Given<typeof HOSTED> {
  resourceSpec?: Wire;
  logicComputeGroupId?: string;
  url?: string;
  headers?: Record<string, string>;
  probeBeforeUpdate?: boolean;
}

/** Tool servers for managed agents: elsewhere, by their address, or run by the platform behind an inference serving. */
export class CloudMcpsService extends CloudService {
  async create(spec: HostedMcp | RemoteMcp, options: HostedOptions = {}): Promise<Wire> {
    // `options` matters to hosted servers alone; a remote one has nothing to wait for.
    if (spec.kind === "managed") return this.createServer(spec, options);
    requireHttpUrl(spec.url);
    refuseMasks(spec.headers);
    // Probing is the default, and only an explicit false skips it. It comes before creation so
    // that an unreachable address isn't registered.
    if (spec.probeBeforeCreate !== false)
      requireReachableProbe(await this.probeRemote(spec.url, spec.headers));
    const body = { ...this.place(spec), ...named(REMOTE, spec) };
    const answer = await this.executor.execute("mcpApiCreateCustom", { body });
    const id = createdId(answer, "mcp_id", "创建远程 MCP 的响应中缺少 mcp_id");
    return afterCreation(id, () => this.get(id));
  }

  async createServer(spec: HostedMcp, options: HostedOptions = {}): Promise<Wire> {
    const { resourceSpec } = spec;
    // `||` lets an empty group id fall back to the one in the resource spec. The resolved group is
    // sent both inside the spec and beside it.
    const group = this.requireScope(
      "logicComputeGroupId",
      spec.logicComputeGroupId || resourceSpec.logic_compute_group_id,
    );
    const body = {
      ...this.place(spec),
      ...named(HOSTED, spec),
      logic_compute_group_id: group,
      resource_spec: resourceSpecBody("mcp", resourceSpec, group),
    };
    const answer = await this.executor.execute("mcpApiCreate", { body });
    const id = createdId(answer, "mcp_id", "创建岚序托管 MCP 服务的响应中缺少 mcp_id");
    return afterCreation(id, () => (options.waitReady ? this.waitReady(id, options) : this.get(id)));
  }

  /**
   * Reads inside this class go through here as well, so records returned after a create, wait or
   * update are masked too. Their headers can't simply be passed back to `update`.
   */
  async get(mcpId: string): Promise<Wire> {
    return redactMcpHeaders(await this.executor.execute("mcpApiGet", { path: { mcp_id: mcpId } }));
  }

  async list(options: ListFilter & PageOptions = {}): Promise<Wire[]> {
    const body = { ...named(snake("page", "pageSize"), options), filter_by: named(FILTER, options) };
    return listItems(await this.executor.execute("mcpApiList", { body })).map(redactMcpHeaders);
  }

  async listMine(options: ListFilter & PageOptions = {}): Promise<Wire[]> {
    // Replaces any `creatorIds` given by the caller.
    return this.list({ ...options, creatorIds: [await this.currentUserId()] });
  }

  waitReady(mcpId: string, options: WaitOptions = {}): Promise<Wire> {
    // Shared between the polls and the timeout message, which reports the last status seen.
    let lastStatus = "UNKNOWN";
    const look = async () => {
      const record = await this.get(mcpId);
      // A missing status becomes an empty string, which is neither RUNNING nor an ended state, so
      // polling continues.
      const status = String(record.mcp_server_status ?? "").toUpperCase();
      lastStatus = status || "UNKNOWN";
      if (status === "RUNNING") return record;
      if (ENDED.includes(status)) throw new Error(`岚序托管 MCP 服务未能就绪：${mcpId} status=${status}`);
    };
    const timedOut = () => `等待岚序托管 MCP 服务就绪超时：${mcpId} last_status=${lastStatus}`;
    return waitUntil("hosted", options, look, timedOut);
  }

  async getTools(mcpId: string): Promise<Wire[]> {
    const answer = await this.executor.execute("mcpApiGetTools", { path: { mcp_id: mcpId } });
    // Names the keys under which the answer may hold its list.
    return listItems(answer, ["tools", "list", "items"]);
  }

  async syncTools(mcpId: string) {
    const mutation = await this.executor.execute("mcpApiSyncTools", { path: { mcp_id: mcpId } });
    // Starts after the sync has answered, so both reads follow it; they don't depend on each other
    // and run together. If either fails the call rejects, although the sync has already been
    // requested.
    const [detail, tools] = await Promise.all([this.get(mcpId), this.getTools(mcpId)]);
    return { mutation, detail, tools, toolCount: tools.length };
  }

  /**
   * `mcpId` is passed when the probe concerns a server already registered, as in `update`; before
   * creation there is none and the key is left out.
   */
  probeRemote(url: string, headers?: Record<string, string>, mcpId?: string): Promise<Wire> {
    const body = compactRecord({ mcp_url: url, headers, mcp_id: mcpId });
    return this.executor.execute("mcpApiProbeCustom", { body });
  }

  async inspect(mcpId: string, options: PageOptions & { includeTools?: boolean } = {}) {
    const detail = await this.get(mcpId);
    const servingId = servingOf(detail);
    const page = paged("cloudSideLists", options);
    // A remote server has no serving, so its instances and events aren't asked for and just the
    // tools remain.
    const sides = servingId ? servingSides(this.executor, servingId, page) : undefined;
    const { answers, failures } = await askAside({
      tools: options.includeTools === false ? undefined : () => this.getTools(mcpId),
      instances: sides?.instances,
      events: sides?.events,
    });
    return { detail, partialErrors: byPart(failures), ...answers };
  }

  async update(mcpId: string, changes: McpChange): Promise<Wire> {
    refuseMasks(changes.headers);
    const path = { mcp_id: mcpId };
    // The stored type decides, not the shape of the change, so this read has to come before either
    // kind of check.
    if ((await this.get(mcpId)).mcp_type === "custom") {
      if (HOSTED_ONLY.some((field) => changes[field] !== undefined))
        throw new Error("远程 MCP update 不接受托管部署字段");
      const { url, headers } = changes;
      // A change of name or headers alone isn't probed; the address must be part of the change.
      if (url) {
        requireHttpUrl(url);
        if (changes.probeBeforeUpdate !== false)
          requireReachableProbe(await this.probeRemote(url, headers, mcpId));
      }
      await this.executor.execute("mcpApiUpdateCustom", { path, body: named(REMOTE, changes) });
      return this.get(mcpId);
    }
    if (changes.url !== undefined || changes.headers !== undefined)
      throw new Error("托管 MCP update 不接受远程连接字段 url/headers");
    const { resourceSpec } = changes;
    // With a spec a group is required, taken from the change or else from the spec. Without one,
    // the given group is passed on as it is, or left out when undefined.
    const group = resourceSpec
      ? this.requireScope(
          "logicComputeGroupId",
          changes.logicComputeGroupId || resourceSpec.logic_compute_group_id,
        )
      : changes.logicComputeGroupId;
    const body = compactRecord({
      ...named(HOSTED, changes),
      logic_compute_group_id: group,
      resource_spec: resourceSpec && resourceSpecBody("mcp", resourceSpec, group),
    });
    await this.executor.execute("mcpApiUpdate", { path, body });
    return this.get(mcpId);
  }

  async control(mcpId: string, action: string): Promise<Wire> {
    // The action applies to the inference serving, so its id has to be looked up first.
    const servingId = servingOf(await this.get(mcpId));
    if (!servingId) throw new Error("远程 MCP 不支持 start/stop 控制");
    await controlServing(this.executor, servingId, action);
    return this.get(mcpId);
  }

  delete(mcpId: string): Promise<Wire> {
    return this.executor.execute("mcpApiDelete", { path: { mcp_id: mcpId } });
  }

  countTools(options: ListFilter = {}): Promise<Wire> {
    return this.executor.execute("mcpApiCountTools", { body: { filter_by: named(FILTER, options) } });
  }

  async countToolsMine(options: ListFilter = {}): Promise<Wire> {
    return this.countTools({ ...options, creatorIds: [await this.currentUserId()] });
  }
}

/**
 * Undefined unless the server is platform-hosted and has a non-empty serving id; `inspect` and
 * `control` both rely on this to tell whether there is a serving to address.
 */
function servingOf({ mcp_type: type, inference_serving_id: id }: Wire): string | undefined {
  return type === "platform_hosted" && typeof id === "string" && id ? id : undefined;
}

/**
 * Returns a copy with masked headers and leaves the given record untouched. A record without
 * headers is returned as it is.
 */
function redactMcpHeaders(record: Wire): Wire {
  const { custom_info: info } = record;
  return isRecord(info) && info.headers ? { ...record, custom_info: maskedHeaders(info) } : record;
}

/**
 * Only the boolean true passes: a missing field or the string "true" throws. The probe's own
 * reason is added to the message when there is one.
 */
function requireReachableProbe({ reachable, error_message: reason }: Wire): void {
  if (reachable !== true) throw new Error(`远程 MCP 连通性探测失败${reason ? `：${reason}` : ""}`);
}
