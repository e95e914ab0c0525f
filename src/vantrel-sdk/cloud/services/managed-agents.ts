/*
 * Creates, reads, changes and deletes agent definitions through the platform's executor. Option
 * names are translated to wire names by the tables below, and MCP references are brought into one
 * shape before they are sent. Creating and updating both finish with `get`, so callers receive the
 * stored definition instead of the raw answer to the write.
 */
import { compactRecord, type Given, listItems, named, snake } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { askAside, byPart } from "../../calls/side-queries.ts";
import type { Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId, requireChange } from "../service.ts";

const FILTER = snake("name", "projectIds", "userId", "workspaceId");
const LIST = snake("page", "pageSize", "orderBy");
/**
 * The default model policy can be set here but isn't among the fields that UPDATE sends.
 */
const CREATION = snake("name", "systemPrompt", "description", "skills", "tags", "defaultModelPolicy");
/**
 * The prompt's input type and file info, and the description of the change, belong to updates
 * alone; creation doesn't send them.
 */
const UPDATE = {
  ...snake("name", "description", "systemPrompt", "promptInputType", "promptFileInfo", "skills"),
  ...snake("changeDescription", "tags"),
};

type ListOptions = Given<typeof FILTER> & Given<typeof LIST>;
/** Each by its id, or as the platform's own record. */
type McpReferences = { mcps?: readonly (string | Wire)[] };

/** What an agent is; the platform keeps every version of it. */
export class CloudManagedAgentsService extends CloudService {
  get(agentId: string): Promise<Wire> {
    return this.executor.execute("managedAgentsGet", { path: { agent_id: agentId } });
  }

  async list(options: ListOptions = {}): Promise<Wire[]> {
    const body = { ...named(LIST, options), filter: named(FILTER, options) };
    return listItems(await this.executor.execute("managedAgentsList", { body }));
  }

  async listMine(options: ListOptions = {}): Promise<Wire[]> {
    // The current user's id replaces a `userId` in the options, because it is spread last.
    return this.list({ ...options, userId: await this.currentUserId() });
  }

  async create(options: Given<typeof CREATION> & McpReferences & CloudScope): Promise<Wire> {
    const body = { ...this.place(options), ...named(CREATION, options), ...mcpReferences(options) };
    const answer = await this.executor.execute("managedAgentsCreate", { body });
    const agentId = createdId(answer, "agent_id", "响应中缺少 agent_id");
    // By now the agent exists, so an error from this read concerns the lookup and not the
    // creation.
    return afterCreation(agentId, () => this.get(agentId));
  }

  async listVersions(agentId: string): Promise<Wire[]> {
    return listItems(
      await this.executor.execute("managedAgentsListVersions", { path: { agent_id: agentId } }),
    );
  }

  getVersion(agentId: string, version: number): Promise<Wire> {
    return this.executor.execute("managedAgentsGetVersion", { path: { agent_id: agentId, version } });
  }

  /**
   * Versions are listed unless switched off, and one version's details are added on request.
   * Failures of either are reported in `partialErrors`, but the agent itself must be readable.
   */
  async inspect(agentId: string, options: { includeVersions?: boolean; version?: number } = {}) {
    const detail = await this.get(agentId);
    const { includeVersions = true, version } = options;
    const { answers, failures } = await askAside({
      versions: includeVersions ? () => this.listVersions(agentId) : undefined,
      selectedVersion: version === undefined ? undefined : () => this.getVersion(agentId, version),
    });
    return { detail, partialErrors: byPart(failures), ...answers };
  }

  async update(agentId: string, changes: Given<typeof UPDATE> & McpReferences): Promise<Wire> {
    // Refuses an empty change before any request is made.
    requireChange(changes, "Managed Agent 更新至少需要一个配置字段");
    const body = { ...named(UPDATE, changes), ...mcpReferences(changes) };
    await this.executor.execute("managedAgentsUpdate", { path: { agent_id: agentId }, body });
    return this.get(agentId);
  }

  delete(agentId: string): Promise<Wire> {
    return this.executor.execute("managedAgentsDelete", { path: { agent_id: agentId } });
  }
}

/**
 * A plain string is shorthand for a record with just the id: `["a", { mcp_id: "b" }]` becomes `[{
 * mcp_id: "a" }, { mcp_id: "b" }]`. When `mcps` is undefined the key is left out, so an update
 * doesn't mention the references.
 */
function mcpReferences({ mcps }: McpReferences): Wire {
  return compactRecord({ mcps: mcps?.map((mcp) => (typeof mcp === "string" ? { mcp_id: mcp } : mcp)) });
}
