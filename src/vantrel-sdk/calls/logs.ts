import type { Wire } from "../core/values.ts";
import { compactRecord } from "./body.ts";
import { logPageSize } from "./paging.ts";

export interface LogOptions {
  logPageSize?: unknown;
  startTimestampMs?: unknown;
  endTimestampMs?: unknown;
}

/** A search in the logs of some instances, latest line first. Their names are the one key in camel case. */
export function logSearch(podNames: readonly string[], options: LogOptions): Wire {
  return {
    filter: compactRecord({
      podNames,
      start_timestamp_ms: options.startTimestampMs,
      end_timestamp_ms: options.endTimestampMs,
    }),
    page_size: logPageSize(options.logPageSize),
    sorter: [
      { field: "time", sort: "descend" },
      { field: "log-id.keyword", sort: "descend" },
    ],
  };
}
