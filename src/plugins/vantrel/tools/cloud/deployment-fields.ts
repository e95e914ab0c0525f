import { amount, count, flag, jsonObject, jsonObjects, optional, text } from "../fields.ts";

/** How something that the platform hosts is run. */
export const deploymentFields = {
  image_id: text,
  exposures: jsonObjects,
  resource_spec: jsonObject,
  command: text,
  port: count,
  replicas: count,
  custom_mounts: jsonObjects,
  node_num_per_replica: count,
  logic_compute_group_id: text,
};

/** The same for a model server, which scales. */
export const servingConfig = optional({
  ...deploymentFields,
  model_id: text,
  model_version: amount,
  description: text,
  min_replicas: amount,
  max_replicas: count,
  enable_auto_scaling: flag,
  auto_scaling_config: jsonObject,
  rolling_update_config: jsonObject,
  model_source: text,
});
