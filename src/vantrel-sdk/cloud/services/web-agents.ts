/*
 * Looks after web agents of two kinds, told apart by create_mode: registered ones, which are
 * little more than an address, and hosted ones, which have a serving behind them. register and
 * create share one private helper and then read the new agent back. Waiting, instances, events and
 * control work on the serving, so they first take its id from the agent record through
 * requireServing, which throws for a registered agent. update also reads the agent first, because
 * its kind decides which fields a patch may hold.
 */
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { requireHttpUrl } from "../../calls/connection.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byPart } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { recordOf, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId } from "../service.ts";
import { controlServing, servingSides } from "../serving-sides.ts";

/**
 * Written out because the filter has names of its own: projectIds goes out as the singular
 * project_id, and creatorIds as user_id.
 */
const FILTER = {
  keyword: "keyword",
  projectIds: "project_id",
  statuses: "status",
  creatorIds: "user_id",
  servingTypes: "inference_serving_type",
};
/**
 * The deployment fields that create passes on as they are. Replicas, compute group and resources
 * are added there separately, as they need a default or a check.
 */
const DEPLOYMENT = {
  imageId: "mirror_id",
  ...snake("exposures", "command", "port", "customMounts", "nodeNumPerReplica"),
};
/** What only an agent has that the platform itself runs. */
const HOSTED = {
  ...DEPLOYMENT,
  ...snake("version", "modelId", "modelVersion", "replicas", "minReplicas", "maxReplicas"),
  ...snake("enableAutoScaling", "autoScalingConfig", "rollingUpdateConfig", "modelSource"),
};
/**
 * What both kinds share in an update, except that `url` is refused for hosted agents before this
 * table is used.
 */
const ANY = { url: "business_entrypoint", ...snake("name", "projectId", "description", "tags") };

interface AgentTexts {
  name: string;
  tags?: unknown[];
  description?: string;
}

type ListOptions = Given<typeof FILTER> &
  PageOptions &
  Pick<CloudScope, "workspaceId"> & { orderBy?: unknown };

interface HostedAgent extends AgentTexts, Given<typeof DEPLOYMENT>, CloudScope, WaitOptions {
  resourceSpec: Wire;
  replicas?: number;
  waitFor?: "none" | "ready";
}

/**
 * Covers the fields of both kinds; the type can't tell which agent is meant, so update checks that
 * at run time.
 */
interface AgentChange extends Given<typeof HOSTED>, Given<typeof ANY> {
  url?: string;
  resourceSpec?: Wire;
  logicComputeGroupId?: string;
}

/** Agents with a page of their own: at an address that the user runs, or run by the platform as an inference serving. */
export class CloudWebAgentsService extends CloudService {
  get(agentId: string): Promise<Wire> {
    return this.executor.execute("agentGet", { path: { agent_id: agentId } });
  }

  list(options: ListOptions = {}): Promise<Wire[]> {
    return this.#list(options, {});
  }

  listMine(options: ListOptions = {}): Promise<Wire[]> {
    return this.#list(options, { my_serving: true });
  }

  async register(input: AgentTexts & CloudScope & { url: string }): Promise<Wire> {
    // Checked first, so a bad address never creates an agent.
    requireHttpUrl(input.url);
    const id = await this.#create(input, {
      create_mode: "INFO_ONLY",
      business_entrypoint: input.url,
      ...this.place(input),
      logic_compute_group_id: "",
    });
    // The agent exists from here on, even if reading it back fails, which is why the id is handed
    // over together with the step.
    return afterCreation(id, () => this.get(id));
  }

  async create(input: HostedAgent): Promise<Wire> {
    // Needed twice below: as a field of its own and for working out the resources.
    const group = this.requireScope("logicComputeGroupId", input.logicComputeGroupId);
    const id = await this.#create(input, {
      create_mode: "DEPLOY_SERVING",
      ...this.place(input),
      logic_compute_group_id: group,
      resource_spec_price: resourceSpecBody("webAgent", input.resourceSpec, group),
      replicas: input.replicas ?? 1,
      ...named(DEPLOYMENT, input),
    });
    // Both branches answer with the agent detail; "ready" only delays it until the serving runs.
    return afterCreation(id, () => (input.waitFor === "ready" ? this.waitReady(id, input) : this.get(id)));
  }

  waitReady(agentId: string, options: WaitOptions = {}): Promise<Wire> {
    let lastStatus = "UNKNOWN";
    const look = async () => {
      const agent = await this.get(agentId);
      // Checked on each look, so a registered agent ends the wait with an error at the first one
      // instead of polling until the timeout.
      requireServing(agent);
      // The status of the serving counts here, not one of the agent. A missing one becomes empty
      // text and polling goes on.
      const status = String(recordOf(agent.serving).status ?? "").toUpperCase();
      lastStatus = status || "UNKNOWN";
      if (status === "RUNNING") return agent;
      // STOPPED ends the wait just as FAILED does, with an error rather than a timeout.
      if (["FAILED", "STOPPED"].includes(status))
        throw new Error(`Web Agent 未能就绪：${agentId} status=${status}`);
    };
    const timedOut = () => `等待 Web Agent 就绪超时：${agentId} last_status=${lastStatus}`;
    return waitUntil("hosted", options, look, timedOut);
  }

  /**
   * Takes the agent record and not its id, since the serving id is read from it. Being async, it
   * turns the throw of requireServing into a rejected promise.
   */
  async listInstances(agent: Wire, options: PageOptions = {}): Promise<Wire> {
    return this.#sides(agent, options).instances();
  }

  async listEvents(agent: Wire, options: PageOptions = {}): Promise<Wire> {
    return this.#sides(agent, options).events();
  }

  async inspect(agentId: string, options: PageOptions = {}) {
    const detail = await this.get(agentId);
    const urls = accessUrls(detail);
    // Asks servingOf and not requireServing: an agent without a serving is no error here. Both
    // queries are then undefined, and instances and events come back as null.
    const sides = servingOf(detail) ? this.#sides(detail, options) : undefined;
    const { answers, failures } = await askAside({ instances: sides?.instances, events: sides?.events });
    return {
      detail,
      instances: answers.instances ?? null,
      events: answers.events ?? null,
      access_urls: urls,
      access_url: urls[0] ?? null,
      partialErrors: byPart(failures),
    };
  }

  async update(agentId: string, patch: AgentChange): Promise<Wire> {
    const agent = await this.get(agentId);
    const isHosted = agent.create_mode === "DEPLOY_SERVING";
    const { url, resourceSpec } = patch;
    if (isHosted && url !== undefined) throw new Error("平台托管 Web Agent update 不接受外部 url");
    // Built from the keys of HOSTED, so a field added to that table is refused for registered
    // agents without a change here.
    const hostedOnly = [
      ...Object.keys(HOSTED),
      "resourceSpec",
      "logicComputeGroupId",
    ] as (keyof AgentChange)[];
    // Only undefined counts as not given. A null does count, so { replicas: null } is refused for
    // a registered agent too.
    if (!isHosted && hostedOnly.some((field) => patch[field] !== undefined))
      throw new Error("外部登记 Web Agent update 不接受托管部署字段");
    if (url !== undefined) requireHttpUrl(url);
    // Resources are worked out for a particular group, so a new spec requires one. Without a spec
    // the group is passed on as given and may be absent.
    const group = resourceSpec
      ? this.requireScope("logicComputeGroupId", patch.logicComputeGroupId)
      : patch.logicComputeGroupId;
    // Building the body calls requireServing for a hosted agent, so one without a serving id
    // throws before anything is sent.
    await this.executor.execute("agentEdit", {
      path: { agent_id: agentId },
      body: compactRecord({
        ...named(ANY, patch),
        ...named(HOSTED, patch),
        inference_serving_id: isHosted ? requireServing(agent) : "",
        resource_spec_price: resourceSpec && resourceSpecBody("webAgent", resourceSpec, group),
        logic_compute_group_id: group,
        call_type: "Web",
      }),
    });
    return this.get(agentId);
  }

  async control(agentId: string, action: string): Promise<Wire> {
    // The operation is addressed by serving id, not agent id, so the agent must be read first. It
    // is read again afterwards to show the result.
    await controlServing(this.executor, requireServing(await this.get(agentId)), action);
    return this.get(agentId);
  }

  delete(agentId: string): Promise<Wire> {
    return this.executor.execute("agentDelete", { path: { agent_id: agentId } });
  }

  async #list(options: ListOptions, mine: Wire): Promise<Wire[]> {
    const answer = await this.executor.execute("agentList", {
      body: compactRecord({
        ...paged("cloudWebAgents", options),
        workspace_id: this.requireScope("workspaceId", options.workspaceId),
        filter_by: { ...named(FILTER, options), ...mine },
        order_by: options.orderBy,
      }),
    });
    return listItems(answer);
  }

  async #create({ name, tags = [], description }: AgentTexts, fields: Wire): Promise<string> {
    const common = { call_type: "Web", name, tags, description };
    const noModel = { inference_serving_type: "CUSTOM", model_id: "", model_version: 0 };
    // Later spreads win: `fields` could replace the defaults for an agent without a model, and
    // those could replace the common part.
    const body = compactRecord({ ...common, ...noModel, ...fields });
    const answer = await this.executor.execute("agentCreate", { body });
    return createdId(answer, "agent_id", "创建 Web Agent 的响应中缺少 agent_id");
  }

  #sides(agent: Wire, options: PageOptions) {
    // Instances and events are paged under a key of their own, apart from the one for the agent
    // list.
    return servingSides(this.executor, requireServing(agent), paged("cloudWebAgentSides", options));
  }
}

/**
 * The one place that decides whether an agent has a serving. It takes both the hosted mode and an
 * id that is non-empty text; a hosted record without such an id gives undefined, as a registered
 * one does.
 */
function servingOf({ create_mode: mode, serving }: Wire): string | undefined {
  const id = recordOf(serving).inference_serving_id;
  return mode === "DEPLOY_SERVING" && typeof id === "string" && id ? id : undefined;
}

function requireServing(agent: Wire): string {
  const id = servingOf(agent);
  if (id) return id;
  throw new Error(
    `Web Agent ${agent.agent_id} 是外部登记服务；实例、事件和等待就绪仅适用于平台托管 Web Agent`,
  );
}

function accessUrls(agent: Wire): string[] {
  // A hosted agent can have several addresses, one for each exposed domain. A registered one has
  // only its own, and the record is wrapped in a list so that textsOf serves both.
  return agent.create_mode === "DEPLOY_SERVING"
    ? textsOf(listItems(recordOf(agent.serving).exposed_domains), "address")
    : textsOf([agent], "business_entrypoint");
}
