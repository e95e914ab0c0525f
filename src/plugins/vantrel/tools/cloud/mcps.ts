/*
 * Declares the tools for MCP services, which come in two kinds: managed ones run from an image and
 * remote ones reached by a url. Most calls forward their options as they are, with the id split
 * off first. Creation does more: one flat shape accepts the fields of both kinds, check asks for
 * the field that the chosen kind needs, and call builds a separate request for each kind.
 */
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  cloudPage,
  cloudScope,
  cloudWait,
  count,
  flag,
  jsonObject,
  jsonObjects,
  mine,
  oneOf,
  optional,
  requiredString,
  requiredText,
  text,
  textMap,
  texts,
  url,
} from "../fields.ts";

export const cloudMcpToolDefinitions = cloudTools("mcps", {
  mcps_list: {
    title: "查找 MCP",
    description: "查找 Cloud 托管或远程 MCP 服务。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ keyword: text, mcp_ids: texts, project_ids: texts, statuses: texts, creator_ids: texts }),
      mine,
      ...optional({ workspace_id: text }),
    },
    call: ({ mcps }, options) => listed(mcps, options),
  },
  mcps_create: {
    title: "创建 MCP",
    description: "创建 Cloud 托管 MCP 或登记远程 MCP。",
    annotations: CREATE,
    input: {
      kind: oneOf("managed", "remote"),
      name: requiredText,
      ...optional({
        image_id: text,
        command: text,
        exposures: jsonObjects,
        resource_spec: jsonObject,
        replicas: count,
        url,
        headers: textMap,
      }),
      probe_before_create: flag.default(true),
      wait_ready: flag.default(false),
      ...cloudWait,
      ...cloudScope,
    },
    // Both fields are optional in the shape because the need depends on kind. The lookup uses the
    // wire name image_id, not imageId as in call. A managed request with a url but no image_id
    // still lacks what is asked for here.
    check: ({ kind, ...input }) =>
      kind === "managed" ? requiredString(input, "image_id") : requiredString(input, "url"),
    /** Each kind takes only what belongs to it. */
    call({ mcps }, { kind, name, workspaceId, projectId, ...options }) {
      const common = { name, workspaceId, projectId };
      if (kind === "remote") {
        // Fields of the other kind are dropped: a remote request with replicas 2 is sent without
        // replicas. The fallback for url keeps address a plain string for the type, since check
        // already asks for url with this kind.
        const { url: address = "", headers, probeBeforeCreate } = options;
        return mcps.create({ kind, ...common, url: address, headers, probeBeforeCreate });
      }
      // Here url, headers and probeBeforeCreate stay out of the request. Left-out exposures and
      // resourceSpec become an empty list and an empty object.
      const { imageId, exposures = [], resourceSpec = {}, command, replicas, logicComputeGroupId } = options;
      const deployment = { imageId, exposures, resourceSpec, command, replicas, logicComputeGroupId };
      // The second argument carries waitReady and the polling settings, which are not part of the
      // deployment.
      return mcps.create({ kind, ...common, ...deployment }, options);
    },
  },
  mcps_inspect: {
    title: "检查 MCP",
    description: "聚合 MCP 详情、Tool、实例和事件。",
    annotations: READ_ONLY,
    input: { mcp_id: requiredText, include_tools: flag.default(true), ...cloudPage },
    call: ({ mcps }, { mcpId, ...options }) => mcps.inspect(mcpId, options),
  },
  mcps_sync_tools: {
    title: "同步 MCP Tools",
    description: "重新发现并同步 MCP 提供的 Tools。",
    annotations: UPDATE,
    input: { mcp_id: requiredText },
    call: ({ mcps }, { mcpId }) => mcps.syncTools(mcpId),
  },
  mcps_update: {
    title: "更新 MCP",
    description: "更新托管或远程 MCP 配置。",
    annotations: UPDATE,
    input: {
      mcp_id: requiredText,
      ...optional({
        name: text,
        image_id: text,
        command: text,
        exposures: jsonObjects,
        resource_spec: jsonObject,
        replicas: count,
        url,
        headers: textMap,
        probe_before_update: flag,
        logic_compute_group_id: text,
      }),
    },
    // An update names no kind, so fields of both kinds are accepted together. probe_before_update
    // has no default, whereas probing before creation is on unless turned off.
    call: ({ mcps }, { mcpId, ...changes }) => mcps.update(mcpId, changes),
  },
  mcps_control: {
    title: "控制 MCP",
    description: "启动或停止 Cloud 托管 MCP。",
    annotations: UPDATE,
    input: { mcp_id: requiredText, action: oneOf("start", "stop") },
    call: ({ mcps }, { mcpId, action }) => mcps.control(mcpId, action),
  },
  mcps_delete: {
    title: "删除 MCP",
    description: "永久删除 MCP 服务。",
    annotations: DESTRUCTIVE,
    input: { mcp_id: requiredText },
    call: ({ mcps }, { mcpId }) => mcps.delete(mcpId),
  },
});
