import { type Context, Hono } from "hono";
import { z } from "zod";
import { AUTH_ENV_FIELDS } from "#service-api/models.ts";
import { readJson } from "../http/input.ts";
import type { ModelSlot, Models } from "./models.ts";
import { detectProtocols, fetchModels } from "./provider-probe.ts";

const protocol = z.enum(["anthropic", "openai"]);
const text = z.string().trim().min(1, "This is needed.");
const address = { baseUrl: text, apiKey: text };

const newProvider = z.object({
  ...address,
  name: text,
  apiKeyField: z.enum(AUTH_ENV_FIELDS).optional(),
  protocol: protocol.optional(),
  models: z.array(z.string()).optional(),
  // What isn't usable in it is dropped when it is stored.
  modelOptions: z.record(z.string(), z.any()).optional(),
});
const providerChange = newProvider.partial();
const slotRef = z.object({
  ref: z
    .object({
      providerId: text,
      model: text,
      opus: z.string().optional(),
      sonnet: z.string().optional(),
      haiku: z.string().optional(),
      reasoning: z.string().optional(),
    })
    .nullable(),
});

export interface ModelRoutesOptions {
  models: Models;
  /** Names of agents whose own variables stand above the settings. */
  agentsWithOwnModel(): string[];
}

export function modelRoutes({ models, agentsWithOwnModel }: ModelRoutesOptions) {
  const setSlot = (slot: ModelSlot) => async (c: Context) =>
    c.json(await models.setSlot(slot, (await readJson(c, slotRef)).ref));

  return new Hono()
    .get("/", (c) => c.json(models.read()))
    .get("/effective", (c) => c.json(models.effective()))
    .post("/providers", async (c) => c.json(await models.createProvider(await readJson(c, newProvider)), 201))
    .patch("/providers/:id", async (c) =>
      c.json(await models.updateProvider(c.req.param("id"), await readJson(c, providerChange))),
    )
    .delete("/providers/:id", async (c) => c.json(await models.deleteProvider(c.req.param("id"))))
    .put("/default", setSlot("defaultModel"))
    .put("/small", setSlot("smallModel"))
    .put("/anthropic", setSlot("anthropicModel"))
    .put("/enabled", async (c) => {
      const { ids } = await readJson(c, z.object({ ids: z.array(z.string()) }));
      return c.json({ ...(await models.setEnabled(ids)), shadowedBy: agentsWithOwnModel() });
    })
    .post("/fetch", async (c) => {
      const provider = await readJson(c, z.object({ ...address, protocol }));
      return c.json({ models: await fetchModels(provider, provider.protocol) });
    })
    .post("/detect", async (c) => {
      const provider = await readJson(c, z.object({ ...address, preferredProtocol: protocol.optional() }));
      const supported = await detectProtocols(provider);
      const preferred = supported.find((one) => one === provider.preferredProtocol) ?? supported[0];
      return c.json({ protocol: preferred ?? "unknown", supported });
    });
}
