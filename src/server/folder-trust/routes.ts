/*
 * Tells which settings in or above a folder still await the user's trust, and records it.
 */
import { Hono } from "hono";
import { z } from "zod";
import { fullPath, readJson, readQuery } from "../http/input.ts";
import type { FolderTrust } from "./folder-trust.ts";

const place = z.object({ cwd: fullPath });

export function folderTrustRoutes(folderTrust: FolderTrust) {
  return new Hono()
    .get("/", (c) => c.json({ unapproved: folderTrust.unapproved(readQuery(c, place).cwd) }))
    .post("/", async (c) => {
      // Folders inside are covered too: after /a/b, /a/b/c needs no question.
      folderTrust.trust((await readJson(c, place)).cwd);
      return c.body(null, 204);
    });
}
