import { Hono } from "hono";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { PluginRouteContext } from "#harness-contract/plugins.ts";

type Connector = Pick<PluginRouteContext<unknown>, "binaryPath" | "bundleInstalled" | "hooks" | "warn">;

export interface ConnectorOptions {
  pluginId: string;
  /** What the set-up dialog learns beside whether the skills are there. */
  status?(binaryPath: string): Promise<object>;
  /** Comes before the removal, which goes on whatever happens here. */
  signOut?(): Promise<void>;
}

/** What the set-up dialogs of plug-ins ask that drive an outside program and teach agents to use it. */
export function connectorRoutes(
  { binaryPath, bundleInstalled, hooks, warn }: Connector,
  { pluginId, status, signOut }: ConnectorOptions,
): Hono {
  /** The user is not kept from going on by what the service could not do beside. */
  async function attempt<T>(name: string, work: () => Promise<T>): Promise<T | undefined> {
    try {
      return await work();
    } catch (error) {
      warn(`[${pluginId}] ${name} failed`, error);
      return undefined;
    }
  }

  return new Hono()
    .get("/install/status", async (c) => {
      const path = requireBinary(binaryPath);
      const report = await status?.(path);
      return c.json({ ...report, bundleInstalled: await bundleInstalled() });
    })
    .post("/bundle/install", async (c) => {
      requireBinary(binaryPath);
      const installed = await attempt("installBundle hook", hooks.installBundle);
      if (!installed?.ok)
        throw new ServiceFailure(502, "skill install failed", { code: "plugin_skills_not_installed" });
      return c.json({ ok: true, skipped: installed.skipped });
    })
    .delete("/bundle", async (c) => {
      if (signOut) await attempt("sign-out", signOut);
      await attempt("disableSelf hook", hooks.disableSelf);
      const isRemoved = await attempt("removeBundle hook", async () => {
        await hooks.removeBundle();
        return true;
      });
      if (isRemoved) return c.json({ ok: true });
      return c.json({ error: "bundle removal failed", code: "plugin_skills_not_removed" }, 500);
    });
}

/** The path of the plug-in's program, which the user may not have installed. */
export function requireBinary(binaryPath: () => string | null): string {
  const path = binaryPath();
  if (path) return path;
  throw new ServiceFailure(503, "Plugin binary not installed", { code: "plugin_program_missing" });
}
