import { Hono } from "hono";
import { z } from "zod";
import { answerFromAgent } from "../http/failures.ts";
import { readJson } from "../http/input.ts";
import type { AgentRecords } from "./agent-records.ts";

export function agentRoutes(agents: AgentRecords) {
  return new Hono()
    .get("/", (c) => c.json(agents.list()))
    .put("/active", async (c) => {
      agents.activate((await readJson(c, z.object({ agentId: z.string() }))).agentId);
      return c.body(null, 204);
    })
    .post("/:id/initialize", async (c) => {
      await answerFromAgent(agents.initialize(c.req.param("id")));
      return c.body(null, 204);
    })
    .get("/:id/session-info", async (c) =>
      c.json(await answerFromAgent(agents.sessionInfo(c.req.param("id"), c.req.query("cwd")))),
    );
}
