/**
 * Everything that can be said to the cloud edition, by name. The client and the stand-in platform both read this table,
 * so no address is written twice.
 */
export type CloudRow = readonly [
  method: "GET" | "POST" | "PUT" | "DELETE",
  path: string,
  /** Absent: JSON where the method has a body at all. */
  form?: "multipart" | "empty",
];

/**
 * The method and path can't be derived from a name, so read the row: `modelsDelete` is a POST
 * without a placeholder, `skillsDelete` a DELETE with `{skill_id}`. Braces mark the part of a path
 * that differs by call. "multipart" stands on the four upload calls, "empty" on POSTs such as
 * `rayJobApiStart` whose path already says everything; `hpcJobsApiStop` has no id in its path and
 * so keeps a JSON body. `as const` preserves each literal method, path and form for the types,
 * while `satisfies` still checks every row against `CloudRow`.
 */
export const CLOUD_OPERATIONS = {
  // sign-in
  authProxyToken: ["POST", "/api/v1/nologin/auth/token"],
  authProxyDeviceCode: ["POST", "/api/v1/nologin/auth/device-code"],
  authProxyRefresh: ["POST", "/api/v1/nologin/auth/refresh"],
  // user and working context
  usersGetCurrent: ["GET", "/api/v1/user/detail"],
  contextOptionsListTenants: ["GET", "/api/v1/user/tenants"],
  contextOptionsListRegions: ["POST", "/api/v1/regions/list"],
  workspaceApiGetMineWorkspaces: ["GET", "/api/v1/workspace/mine"],
  logicComputeGroupsListLogicComputeGroups: ["POST", "/api/v1/logic_compute_groups/list"],
  // API keys
  keysList: ["GET", "/api/v1/user/my-api-key/list"],
  keysGenerate: ["POST", "/api/v1/user/my-api-key/generate"],
  keysShow: ["GET", "/api/v1/user/my-api-key/show/{api_key_id}"],
  keysDelete: ["DELETE", "/api/v1/user/my-api-key/{api_key_id}"],
  // files
  filesList: ["POST", "/api/v1/file/list"],
  filesDownload: ["GET", "/api/v1/file/download/{token}"],
  filesCheckBeforeUpload: ["POST", "/api/v1/file/check_before_upload", "multipart"],
  filesUploadChunk: ["POST", "/api/v1/file/upload", "multipart"],
  filesUploadComplete: ["POST", "/api/v1/file/upload_complete", "multipart"],
  filesCheckUploadStatus: ["POST", "/api/v1/file/check_upload_status", "multipart"],
  // HPC jobs and images
  hpcJobsApiCreate: ["POST", "/api/v1/hpc_jobs"],
  hpcJobsApiList: ["POST", "/api/v1/hpc_jobs/list"],
  hpcJobsApiGet: ["GET", "/api/v1/hpc_jobs/{job_id}"],
  hpcJobsApiDelete: ["DELETE", "/api/v1/hpc_jobs/{job_id}"],
  hpcJobsApiStop: ["POST", "/api/v1/hpc_jobs/stop"],
  hpcJobsApiGetWorkdir: ["POST", "/api/v1/hpc_jobs/working_dir"],
  hpcJobsApiListEvents: ["POST", "/api/v1/hpc_jobs/events/list"],
  hpcJobsApiListInstances: ["POST", "/api/v1/hpc_jobs/instances/list"],
  hpcJobsApiListInstanceEvents: ["POST", "/api/v1/hpc_jobs/instances/events/list"],
  imagesList: ["POST", "/api/v1/image/list"],
  imagesGetByAddress: ["POST", "/api/v1/image/by_address"],
  // inference servings
  inferenceServingsCreate: ["POST", "/api/v1/inference_servings/create"],
  inferenceServingsList: ["POST", "/api/v1/inference_servings/list"],
  inferenceServingsGet: ["GET", "/api/v1/inference_servings/{inference_serving_id}"],
  inferenceServingsUpdate: ["POST", "/api/v1/inference_servings/update"],
  inferenceServingsDelete: ["DELETE", "/api/v1/inference_servings/{inference_serving_id}"],
  inferenceServingsStart: ["POST", "/api/v1/inference_servings/{inference_serving_id}/start", "empty"],
  inferenceServingsStop: ["POST", "/api/v1/inference_servings/{inference_serving_id}/stop", "empty"],
  inferenceServingsRollback: ["POST", "/api/v1/inference_servings/{inference_serving_id}/rollback"],
  inferenceServingsListVersions: ["GET", "/api/v1/inference_servings/{inference_serving_id}/versions"],
  inferenceServingsListEvents: ["POST", "/api/v1/inference_servings/events/list"],
  inferenceServingsListInstances: ["POST", "/api/v1/inference_servings/instances/list"],
  inferenceServingsListScalingEvents: [
    "POST",
    "/api/v1/inference_servings/{inference_serving_id}/scaling_events/list",
  ],
  inferenceServingsGetAnalysisOverview: [
    "POST",
    "/api/v1/inference_servings/{inference_serving_id}/analysis/overview",
  ],
  inferenceServingsGetAnalysisTrend: [
    "POST",
    "/api/v1/inference_servings/{inference_serving_id}/analysis/trend",
  ],
  logApiSearchInferenceServing: ["POST", "/api/v1/logs/inference_serving"],
  // managed agents and instances
  managedAgentsCreate: ["POST", "/api/v1/managed-agents"],
  managedAgentsList: ["POST", "/api/v1/managed-agents/list"],
  managedAgentsGet: ["GET", "/api/v1/managed-agents/{agent_id}"],
  managedAgentsUpdate: ["PUT", "/api/v1/managed-agents/{agent_id}"],
  managedAgentsDelete: ["DELETE", "/api/v1/managed-agents/{agent_id}"],
  managedAgentsListVersions: ["GET", "/api/v1/managed-agents/{agent_id}/versions"],
  managedAgentsGetVersion: ["GET", "/api/v1/managed-agents/{agent_id}/versions/{version}"],
  managedAgentInstancesCreate: ["POST", "/api/v1/managed-agent-instances"],
  managedAgentInstancesList: ["POST", "/api/v1/managed-agent-instances/list"],
  managedAgentInstancesGet: ["GET", "/api/v1/managed-agent-instances/{instance_id}"],
  managedAgentInstancesUpdate: ["PUT", "/api/v1/managed-agent-instances/{instance_id}"],
  managedAgentInstancesDelete: ["DELETE", "/api/v1/managed-agent-instances/{instance_id}"],
  managedAgentInstancesStart: ["POST", "/api/v1/managed-agent-instances/{instance_id}/start", "empty"],
  managedAgentInstancesStop: ["POST", "/api/v1/managed-agent-instances/{instance_id}/stop", "empty"],
  managedAgentInstancesListEvents: ["GET", "/api/v1/managed-agent-instances/{instance_id}/events"],
  // MCP servers
  mcpApiCreate: ["POST", "/api/v1/mcp"],
  mcpApiCreateCustom: ["POST", "/api/v1/mcp/custom"],
  mcpApiProbeCustom: ["POST", "/api/v1/mcp/custom/probe"],
  mcpApiList: ["POST", "/api/v1/mcp/list"],
  mcpApiGet: ["GET", "/api/v1/mcp/{mcp_id}"],
  mcpApiUpdate: ["PUT", "/api/v1/mcp/{mcp_id}"],
  mcpApiUpdateCustom: ["PUT", "/api/v1/mcp/custom/{mcp_id}"],
  mcpApiDelete: ["DELETE", "/api/v1/mcp/{mcp_id}"],
  mcpApiGetTools: ["GET", "/api/v1/mcp/{mcp_id}/tools"],
  mcpApiSyncTools: ["POST", "/api/v1/mcp/{mcp_id}/tools/sync", "empty"],
  mcpApiCountTools: ["POST", "/api/v1/mcp/tools/count"],
  // models
  modelsCreate: ["POST", "/api/v1/model/create"],
  modelsList: ["POST", "/api/v1/model/list"],
  modelsDetail: ["POST", "/api/v1/model/detail"],
  modelsUpdate: ["PUT", "/api/v1/model/edit/{model_id}"],
  modelsDelete: ["POST", "/api/v1/model/delete"],
  modelsListVersions: ["GET", "/api/v1/model/{model_id}/versions"],
  modelsCreateVersion: ["POST", "/api/v1/model/{model_id}/versions"],
  plazaList: ["POST", "/api/v1/model_plaza/list"],
  // notebooks
  notebookApiCreate: ["POST", "/api/v1/notebook/create"],
  notebookApiList: ["POST", "/api/v1/notebook/list"],
  notebookApiGet: ["GET", "/api/v1/notebook/{notebook_id}"],
  notebookApiUpdate: ["PUT", "/api/v1/notebook/{notebook_id}"],
  notebookApiDelete: ["DELETE", "/api/v1/notebook/{notebook_id}"],
  notebookApiOperate: ["POST", "/api/v1/notebook/operate"],
  notebookApiGetAccess: ["GET", "/api/v1/notebook/{notebook_id}/access"],
  notebookApiListEvents: ["POST", "/api/v1/notebook/events"],
  notebookApiListRunIndexes: ["POST", "/api/v1/run_index/list"],
  // Ray jobs
  rayJobApiCreate: ["POST", "/api/v1/ray_jobs"],
  rayJobApiList: ["POST", "/api/v1/ray_jobs/list"],
  rayJobApiGet: ["GET", "/api/v1/ray_jobs/{ray_job_id}"],
  rayJobApiUpdate: ["PUT", "/api/v1/ray_jobs/{ray_job_id}"],
  rayJobApiDelete: ["DELETE", "/api/v1/ray_jobs/{ray_job_id}"],
  rayJobApiStart: ["POST", "/api/v1/ray_jobs/{ray_job_id}/start", "empty"],
  rayJobApiStop: ["POST", "/api/v1/ray_jobs/{ray_job_id}/stop", "empty"],
  rayJobApiListEvents: ["POST", "/api/v1/ray_jobs/{ray_job_id}/events/list"],
  rayJobApiListInstances: ["POST", "/api/v1/ray_jobs/{ray_job_id}/instances/list"],
  rayJobApiListScalingHistories: ["POST", "/api/v1/ray_jobs/{ray_job_id}/scaling_histories/list"],
  logApiSearchRayJob: ["POST", "/api/v1/logs/ray_job"],
  // resource specs
  resourcePricesListLogicComputeGroupSpecs: ["POST", "/api/v1/resource_prices/logic_compute_groups/"],
  // skills
  skillsCreate: ["POST", "/api/v1/skill/create"],
  skillsList: ["POST", "/api/v1/skill/list"],
  skillsGet: ["GET", "/api/v1/skill/{skill_id}"],
  skillsUpdate: ["PUT", "/api/v1/skill/{skill_id}"],
  skillsDelete: ["DELETE", "/api/v1/skill/{skill_id}"],
  skillsCreateVersion: ["PUT", "/api/v1/skill/{skill_id}/version"],
  skillsListVersions: ["GET", "/api/v1/skill/{skill_id}/versions"],
  skillsGetFile: ["GET", "/api/v1/skill/{skill_id}/file"],
  skillsCheckName: ["GET", "/api/v1/skill/check_name"],
  skillsGetCacheDir: ["GET", "/api/v1/skill/cache_dir"],
  // third-party LLM services
  thirdPartyModelServicesCreate: ["POST", "/api/v1/third-party-model-services"],
  thirdPartyModelServicesList: ["POST", "/api/v1/third-party-model-services/list"],
  thirdPartyModelServicesGet: ["GET", "/api/v1/third-party-model-services/{service_id}"],
  thirdPartyModelServicesUpdate: ["PUT", "/api/v1/third-party-model-services/{service_id}"],
  thirdPartyModelServicesDelete: ["DELETE", "/api/v1/third-party-model-services/{service_id}"],
  thirdPartyModelServicesProbe: ["POST", "/api/v1/third-party-model-services/probe"],
  thirdPartyModelServicesRevealApiKey: [
    "POST",
    "/api/v1/third-party-model-services/{service_id}/api-key:reveal",
    "empty",
  ],
  // training jobs
  trainJobApiCreate: ["POST", "/api/v1/train_job/create"],
  trainJobApiList: ["POST", "/api/v1/train_job/list"],
  trainJobApiDetail: ["POST", "/api/v1/train_job/detail"],
  trainJobApiDelete: ["POST", "/api/v1/train_job/delete"],
  trainJobApiStop: ["POST", "/api/v1/train_job/stop"],
  trainJobApiWorkdir: ["POST", "/api/v1/train_job/workdir"],
  trainJobApiListEvents: ["POST", "/api/v1/train_job/events/list"],
  trainJobApiListInstances: ["POST", "/api/v1/train_job/instance_list"],
  logApiSearchTrain: ["POST", "/api/v1/logs/train"],
  // web agents
  agentCreate: ["POST", "/api/v1/agent"],
  agentList: ["POST", "/api/v1/agent/list"],
  agentGet: ["GET", "/api/v1/agent/{agent_id}"],
  agentEdit: ["PUT", "/api/v1/agent/{agent_id}"],
  agentDelete: ["DELETE", "/api/v1/agent/{agent_id}"],
} as const satisfies Record<string, CloudRow>;

/** Calls that the platform offers beside its published operations. */
export const CLOUD_UNLISTED_OPERATIONS = {
  projectListMine: ["POST", "/api/v1/project/mine"],
  filesListSystemStorages: ["POST", "/api/v1/file/get_system_storage_type_list"],
  filesListDirectories: ["POST", "/api/v1/file/dir/list"],
  metricsOverview: ["POST", "/api/v1/cluster_metric/overview_resource_metric"],
  metricsListUserDimension: ["POST", "/api/v1/cluster_metric/list_user_dimension"],
} as const satisfies Record<string, CloudRow>;

/**
 * One lookup for both tables, with the literal row types kept. The later spread wins where a name
 * stands in both, so a name added to `CLOUD_UNLISTED_OPERATIONS` must not repeat one above, or it
 * would silently replace that row. At present the two share none.
 */
export const ALL_CLOUD_OPERATIONS = { ...CLOUD_OPERATIONS, ...CLOUD_UNLISTED_OPERATIONS };

/**
 * Follows the tables by itself: "usersGetCurrent" from the first and "projectListMine" from the
 * second both fit, and a misspelt name fails to compile. Renaming a key therefore shows up at each
 * place that is typed with it.
 */
export type CloudOperation = keyof typeof ALL_CLOUD_OPERATIONS;
