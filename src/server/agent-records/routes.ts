/*
 * Offers the agent records over HTTP. Bodies and queries are read against a schema before the
 * records see them, and the rules about which agents may be changed or chosen stay with the
 * records. The two calls that wait for an agent itself also pass through answerFromAgent.
 */
import { Hono } from "hono";
import { z } from "zod";
import { answerFromAgent } from "../http/failures.ts";
import { fullPath, readJson, readQuery } from "../http/input.ts";
import type { AgentRecords } from "./agent-records.ts";
import { agentInput } from "./store.ts";

const place = z.object({ cwd: fullPath.optional() });

export function agentRoutes(agents: AgentRecords) {
  return new Hono()
    .get("/", (c) => c.json(agents.list()))
    .get("/config", (c) => c.json(agents.configs()))
    .post("/", async (c) => c.json(agents.create(await readJson(c, agentInput)), 201))
    .patch("/:id", async (c) => c.json(await agents.update(c.req.param("id"), await readJson(c, agentInput))))
    .delete("/:id", async (c) => {
      await agents.remove(c.req.param("id"));
      return c.body(null, 204);
    })
    .put("/active", async (c) => {
      // Throws before anything is stored when the agent is gone or its program is missing.
      agents.activate((await readJson(c, z.object({ agentId: z.string() }))).agentId);
      return c.body(null, 204);
    })
    .post("/:id/initialize", async (c) => {
      await answerFromAgent(agents.initialize(c.req.param("id")));
      return c.body(null, 204);
    })
    .get("/:id/session-info", async (c) => {
      const { cwd } = readQuery(c, place);
      // The request's own signal goes along to the runner.
      return c.json(await answerFromAgent(agents.sessionInfo(c.req.param("id"), cwd, c.req.raw.signal)));
    });
}
