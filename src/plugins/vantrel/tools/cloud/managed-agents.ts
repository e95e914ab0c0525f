/*
 * Declares the tools for managed agent definitions, for the instances made from them and for the
 * sessions inside an instance, as three groups built by cloudTools. Each entry pairs an input
 * shape with a call that takes its client by property name and forwards the parsed values. Shapes
 * use snake_case keys while call receives them in camelCase, so agent_id arrives as agentId. Ids
 * link the groups: creating an instance needs an agent_id and an agent_version, and the session
 * tools need an instance_id.
 */
import { z } from "zod";
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  amount,
  cloudPage,
  cloudWait,
  count,
  flag,
  jsonObject,
  jsonObjects,
  mine,
  oneOf,
  optional,
  requiredText,
  text,
  textMap,
  texts,
} from "../fields.ts";

/** By their ids, or with all that belongs to them. */
const mcps = z.array(text.or(jsonObject));

/** An update without the field leaves a list as it is, so emptying it has a word of its own. */
const replaceOrClear = z.discriminatedUnion("mode", [
  z.object({ mode: z.literal("replace"), items: jsonObjects }),
  z.object({ mode: z.literal("clear") }),
]);

/**
 * In these shapes optional(...) and cloudPage are spread in, while mine and mcps are shorthand
 * properties. The constant's own name is therefore the input key, and renaming the mcps constant
 * alone would rename the field that callers send.
 */
export const cloudManagedAgentToolDefinitions = cloudTools("managed_agents", {
  managed_agents_list: {
    title: "查找 Managed Agent",
    description: "按名称、项目或创建人查找 Managed Agent 定义。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ name: text, project_ids: texts, user_id: text }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // The client itself goes to listed, not one of its methods, together with the filters, the
    // paging fields and mine.
    call: ({ managedAgents }, options) => listed(managedAgents, options),
  },
  managed_agents_create: {
    title: "创建 Managed Agent",
    description: "用系统提示词、Skill、MCP 和默认模型策略创建定义。",
    annotations: CREATE,
    input: {
      name: requiredText,
      system_prompt: requiredText,
      ...optional({
        description: text,
        skills: jsonObjects,
        mcps,
        tags: texts,
        default_model_policy: jsonObject,
        workspace_id: text,
        project_id: text,
      }),
    },
    // Only name and system_prompt are required. Each entry of mcps is judged by itself, so one
    // list may mix id strings with whole objects.
    call: ({ managedAgents }, options) => managedAgents.create(options),
  },
  managed_agents_inspect: {
    title: "检查 Managed Agent",
    description: "聚合定义详情、版本历史和可选指定版本。",
    annotations: READ_ONLY,
    input: {
      agent_id: requiredText,
      include_versions: flag.default(true),
      ...optional({ version: count }),
    },
    // The rest pattern takes agentId out, so the id travels once, as the first argument. For
    // example, { agent_id: "a1", version: 3 } becomes inspect("a1", { includeVersions: true,
    // version: 3 }), as include_versions defaults to true.
    call: ({ managedAgents }, { agentId, ...options }) => managedAgents.inspect(agentId, options),
  },
  managed_agents_update: {
    title: "更新 Managed Agent",
    description: "更新定义并生成服务端版本。",
    annotations: UPDATE,
    input: {
      agent_id: requiredText,
      ...optional({
        name: text,
        description: text,
        system_prompt: text,
        prompt_input_type: oneOf("manual", "file_upload"),
        prompt_file_info: text,
        skills: jsonObjects,
        mcps,
        change_description: text,
        tags: texts,
      }),
    },
    // Everything but agent_id is optional in this shape, so an id alone satisfies it and leaves
    // changes with no field to alter. A field added to the shape reaches the client through the
    // rest pattern without a change here.
    call: ({ managedAgents }, { agentId, ...changes }) => managedAgents.update(agentId, changes),
  },
  managed_agents_delete: {
    title: "删除 Managed Agent",
    description: "永久删除 Managed Agent 定义。",
    annotations: DESTRUCTIVE,
    input: { agent_id: requiredText },
    call: ({ managedAgents }, { agentId }) => managedAgents.delete(agentId),
  },
});

/**
 * The same field can differ in form between create and update. Create takes tools and
 * memory_stores as plain lists, such as tools: [{...}], while update takes a tagged object, such
 * as { mode: "replace", items: [{...}] } or { mode: "clear" }.
 */
export const cloudManagedAgentInstanceToolDefinitions = cloudTools("managed_agent_instances", {
  managed_agent_instances_list: {
    title: "查找 Agent 实例",
    description: "按 Agent、项目、状态或创建人查找实例。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({
        name: text,
        agent_id: text,
        user_id: text,
        project_ids: texts,
        statuses: texts,
        runner_statuses: texts,
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    call: ({ managedAgentInstances }, options) => listed(managedAgentInstances, options),
  },
  managed_agent_instances_create: {
    title: "创建 Agent 实例",
    description: "创建 Claude、Codex 或 OpenCode Managed Agent 实例。",
    annotations: CREATE,
    input: {
      agent_id: requiredText,
      agent_version: count,
      name: requiredText,
      runtime_provider: requiredText,
      resource_spec: jsonObject,
      ...optional({
        image_id: text,
        platform_llm_service_ids: texts,
        third_party_llm_service_ids: texts,
        description: text,
        environment_type: text,
        multiagent: jsonObjects,
        idle_timeout_seconds: amount,
        envs: textMap,
        persistence_root: text,
        memory_stores: jsonObjects,
        tools: jsonObjects,
      }),
      wait_for: oneOf("none", "ready").default("none"),
      ...cloudWait,
      ...optional({ project_id: text, logic_compute_group_id: text }),
    },
    // Configuration, wait settings and placement travel in one object. The caller has to name
    // agent_version, as nothing here fills in a latest one, and waitFor is "none" unless "ready"
    // is asked for.
    call: ({ managedAgentInstances }, options) => managedAgentInstances.create(options),
  },
  managed_agent_instances_inspect: {
    title: "检查 Agent 实例",
    description: "聚合实例详情、事件和 Tool catalog，也可等待 Runner 就绪。",
    annotations: READ_ONLY,
    input: {
      instance_id: requiredText,
      wait_for: oneOf("none", "ready").default("none"),
      include_events: flag.default(true),
      include_tool_catalog: flag.default(true),
      ...cloudPage,
      ...cloudWait,
    },
    // With only an instance_id, the client is asked for events and the tool catalog and told not
    // to wait, because both include flags default to true and wait_for to "none".
    call: ({ managedAgentInstances }, { instanceId, ...options }) =>
      managedAgentInstances.inspect(instanceId, options),
  },
  managed_agent_instances_update: {
    title: "更新 Agent 实例",
    description: "统一更新实例配置；Tools 与 memory stores 支持 replace 或 clear。",
    annotations: UPDATE,
    input: {
      instance_id: requiredText,
      ...optional({
        agent_id: text,
        agent_version: count,
        name: text,
        description: text,
        image_id: text,
        resource_spec: jsonObject,
        logic_compute_group_id: text,
        platform_llm_service_ids: texts,
        third_party_llm_service_ids: texts,
        multiagent: jsonObjects,
        idle_timeout_seconds: amount,
        envs: textMap,
        persistence_root: text,
        memory_stores: replaceOrClear,
        tools: replaceOrClear,
      }),
    },
    // tools and memoryStores arrive still tagged, so the client has to look at mode before it
    // reads items, which "clear" does not have. multiagent and the two service id lists stay plain
    // lists.
    call: ({ managedAgentInstances }, { instanceId, ...changes }) =>
      managedAgentInstances.update(instanceId, changes),
  },
  managed_agent_instances_control: {
    title: "控制 Agent 实例",
    description: "启动或停止 Managed Agent 实例。",
    annotations: UPDATE,
    input: { instance_id: requiredText, action: oneOf("start", "stop") },
    // This shape has no wait fields. A caller who needs a started instance to be ready can follow
    // up with the inspect tool and wait_for "ready".
    call: ({ managedAgentInstances }, { instanceId, action }) =>
      managedAgentInstances.control(instanceId, action),
  },
  managed_agent_instances_delete: {
    title: "删除 Agent 实例",
    description: "永久删除 Managed Agent 实例。",
    annotations: DESTRUCTIVE,
    input: { instance_id: requiredText },
    call: ({ managedAgentInstances }, { instanceId }) => managedAgentInstances.delete(instanceId),
  },
});

/**
 * Shared by inspect, cancel and delete, which all need both ids. The run tool spells out its own
 * fields because session_id is optional there; its field called session is a separate JSON object,
 * not this shape.
 */
const session = { instance_id: requiredText, session_id: requiredText };
/**
 * Accepts up to 1000, so 1001 is rejected. When it is left out no default is filled in here,
 * unlike limit in the list tool.
 */
const eventLimit = optional({ event_limit: count.max(1000) });

/**
 * The calls of this group pass options whole, with the ids inside, where the two groups above pass
 * the id as a separate first argument. Keep that difference when copying an entry from one group
 * to another.
 */
export const cloudManagedAgentSessionToolDefinitions = cloudTools("managed_agent_sessions", {
  managed_agent_sessions_list: {
    title: "列出 Agent Sessions",
    description: "列出指定 Managed Agent 实例的 Sessions。",
    annotations: READ_ONLY,
    input: { instance_id: requiredText, limit: count.max(500).default(100) },
    // There are no paging fields here, only limit: 100 when left out and at most 500.
    call: ({ managedAgentSessions }, options) => managedAgentSessions.list(options),
  },
  managed_agent_sessions_run: {
    title: "运行 Agent Session",
    description: "创建或复用 Session，发送用户消息并按需等待本轮完成。",
    annotations: CREATE,
    input: {
      instance_id: requiredText,
      ...optional({ session_id: text }),
      message: requiredText,
      ...optional({
        session: jsonObject,
        max_turn_requests: count,
        continue_latest: flag,
        resume_runtime_session_id: text,
        fork: flag,
        metadata: jsonObject,
      }),
      wait_for_completion: flag.default(true),
      ...eventLimit,
      ...cloudWait,
    },
    // Waiting is on by default here, the reverse of the instance tools. For example, {
    // instance_id: "i1", message: "hi" } reaches run with waitForCompletion: true and no
    // sessionId.
    call: ({ managedAgentSessions }, options) => managedAgentSessions.run(options),
  },
  managed_agent_sessions_inspect: {
    title: "检查 Agent Session",
    description: "聚合 Session、事件、Agent events 和有效 Tools。",
    annotations: READ_ONLY,
    input: {
      ...session,
      include_tools: flag.default(true),
      include_agent_events: flag.default(false),
      ...eventLimit,
    },
    // Tools are asked for by default, agent events only when include_agent_events is set.
    call: ({ managedAgentSessions }, options) => managedAgentSessions.inspect(options),
  },
  managed_agent_sessions_cancel: {
    title: "取消 Agent Session",
    description: "取消指定 Session 当前运行轮次。",
    annotations: UPDATE,
    input: { ...session, ...optional({ reason: text }) },
    call: ({ managedAgentSessions }, options) => managedAgentSessions.cancel(options),
  },
  managed_agent_sessions_delete: {
    title: "删除 Agent Session",
    description: "永久删除指定 Managed Agent Session。",
    annotations: DESTRUCTIVE,
    input: session,
    // The input is the session shape itself, so a field added to that constant becomes part of
    // this tool too.
    call: ({ managedAgentSessions }, options) => managedAgentSessions.delete(options),
  },
});
