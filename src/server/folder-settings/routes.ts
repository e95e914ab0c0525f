/*
 * Lists the settings files withheld from an agent in a folder, and takes back those that the user
 * allows.
 */
import { Hono } from "hono";
import { z } from "zod";
import { fullPath, readJson, readQuery } from "../http/input.ts";
import type { FolderSettings } from "./folder-settings.ts";

const place = z.object({ agent: z.string(), cwd: fullPath });
const choice = z.object({ files: z.array(z.object({ path: fullPath, digest: z.string() })) });

export function folderSettingsRoutes(folderSettings: FolderSettings) {
  return new Hono()
    .get("/withheld", (c) => {
      const { agent, cwd } = readQuery(c, place);
      return c.json({ files: folderSettings.withheld(agent, cwd) });
    })
    .post("/allowed", async (c) => {
      // The digests are those the page sends, not computed anew: a file changed since it was
      // listed doesn't match and stays withheld.
      await folderSettings.allow((await readJson(c, choice)).files);
      return c.body(null, 204);
    });
}
