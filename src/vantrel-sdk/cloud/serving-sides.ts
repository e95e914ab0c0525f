import type { Wire } from "../core/values.ts";
import type { CloudExecutor } from "./executor.ts";

/** What lies behind a hosted service: it runs as an inference serving, and its instances and events are that one's. */
export function servingSides(executor: CloudExecutor, servingId: string, page: Wire) {
  return {
    instances: () =>
      executor.execute("inferenceServingsListInstances", {
        body: { inference_serving_id: servingId, ...page },
      }),
    events: () =>
      executor.execute("inferenceServingsListEvents", {
        body: { ...page, filter: { object_ids: [servingId], object_type: "INFERENCE_SERVING" } },
      }),
  };
}

export function controlServing(executor: CloudExecutor, servingId: string, action: string): Promise<Wire> {
  const operation = action === "start" ? "inferenceServingsStart" : "inferenceServingsStop";
  return executor.execute(operation, { path: { inference_serving_id: servingId } });
}
