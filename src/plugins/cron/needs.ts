import type { Hono } from "hono";

export interface CronNeeds {
  cron?: CronPort;
}

export interface CronPort {
  /** Answers pages over the network, and the tools within the service. */
  rest: Hono;
  scheduler: { start(): void; stop(): void };
}
