/*
 * Declares the tools for web agents, which are either deployed on the platform through create or
 * recorded by their url through register. Both kinds then share the list, inspect, update and
 * delete tools, keyed by agent_id. Part of the create and update shapes comes from
 * deployment-fields.ts, so a change there alters these tools as well.
 */
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  cloudPage,
  cloudScope,
  cloudWait,
  count,
  jsonObject,
  jsonObjects,
  mine,
  oneOf,
  optional,
  requiredText,
  text,
  texts,
  url,
} from "../fields.ts";
import { deploymentFields, servingConfig } from "./deployment-fields.ts";

export const cloudWebAgentToolDefinitions = cloudTools("web_agents", {
  web_agents_list: {
    title: "查找 Web Agent",
    description: "查找平台托管或外部登记的 Web Agent。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({
        keyword: text,
        project_ids: texts,
        statuses: texts,
        creator_ids: texts,
        serving_types: texts,
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // Filters and mine go to listed with the client; serving_types is a list, so several types can
    // be asked for at once.
    call: ({ webAgents }, options) => listed(webAgents, options),
  },
  web_agents_create: {
    title: "创建 Web Agent",
    description: "部署平台托管 Web Agent。",
    annotations: CREATE,
    input: {
      name: requiredText,
      ...optional(deploymentFields),
      image_id: requiredText,
      exposures: jsonObjects.min(1),
      resource_spec: jsonObject,
      ...optional({ tags: texts, description: text }),
      wait_for: oneOf("none", "ready").default("none"),
      ...cloudWait,
      ...cloudScope,
    },
    // The order of the spreads matters in this shape: later keys win, so image_id, exposures and
    // resource_spec stay required even if deploymentFields holds the same names as optional.
    // exposures needs at least one entry, so an empty list is rejected.
    call: ({ webAgents }, options) => webAgents.create(options),
  },
  web_agents_register: {
    title: "登记 Web Agent",
    description: "登记已经部署并可访问的外部 Web Agent URL。",
    annotations: CREATE,
    input: {
      name: requiredText,
      url,
      ...optional({ tags: texts, description: text, workspace_id: text, project_id: text }),
    },
    // Only name and url are required. There is no image, resource spec or wait setting, as the
    // agent already runs elsewhere.
    call: ({ webAgents }, options) => webAgents.register(options),
  },
  web_agents_inspect: {
    title: "检查 Web Agent",
    description: "聚合详情、实例、事件和业务访问地址。",
    annotations: READ_ONLY,
    input: { agent_id: requiredText },
    call: ({ webAgents }, { agentId }) => webAgents.inspect(agentId),
  },
  web_agents_update: {
    title: "更新 Web Agent",
    description: "更新外部登记或平台托管 Web Agent 配置。",
    annotations: UPDATE,
    input: {
      agent_id: requiredText,
      ...optional({ name: text, url, project_id: text, version: count }),
      ...servingConfig,
      ...optional({ tags: texts }),
    },
    // One shape serves both kinds of agent, so url and the serving settings are accepted side by
    // side and nothing here ties them to a kind.
    call: ({ webAgents }, { agentId, ...changes }) => webAgents.update(agentId, changes),
  },
  web_agents_control: {
    title: "控制 Web Agent",
    description: "启动或停止平台托管 Web Agent。",
    annotations: UPDATE,
    input: { agent_id: requiredText, action: oneOf("start", "stop") },
    // Has no wait option, unlike create, which can wait for "ready".
    call: ({ webAgents }, { agentId, action }) => webAgents.control(agentId, action),
  },
  web_agents_delete: {
    title: "删除 Web Agent",
    description: "永久删除 Web Agent。",
    annotations: DESTRUCTIVE,
    input: { agent_id: requiredText },
    call: ({ webAgents }, { agentId }) => webAgents.delete(agentId),
  },
});
