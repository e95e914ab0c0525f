/*
 * Answers the HTTP routes for git by handing checked input to the `git` object it is given. Input
 * goes through a schema first, so a bad request fails before git is asked to do anything. Reads
 * take their folder from the query, changes from a JSON body. Nothing is kept between requests.
 */
import { Hono } from "hono";
import { z } from "zod";
import { check, fullPath, plainText, readJson, readQuery, wholeNumberQuery } from "../http/input.ts";
import type { Git } from "./git.ts";

const DEFAULT_LOG_LENGTH = 50;

/** Git would take a name that begins like a switch for one. */
const branch = plainText.trim().regex(/^[^-]/, 'A branch needs a name that does not begin with "-".');
/**
 * Only hex digits pass, so a name such as "HEAD" or one that begins with "-" is refused; shortened
 * names pass from four digits on.
 */
const commitName = z.object({
  sha: z.string().regex(/^[0-9a-f]{4,64}$/i, "This is not the name of a commit."),
});

/**
 * Keys that a schema doesn't name are dropped, not refused, so `/log` can read `limit` and `cwd`
 * from one query in two passes.
 */
const place = z.object({ cwd: fullPath });
const change = place.extend({
  path: plainText.min(1, "This must name a file."),
  staged: z.string().optional(),
});
const branchChoice = place.extend({ branch });
/**
 * Trimming comes before the length check, so a message of blanks alone is refused. `paths` may be
 * left out, but an empty list fails.
 */
const commit = place.extend({
  message: plainText.trim().min(1, "The commit needs a message."),
  paths: z.array(plainText.min(1, "This must name a file.")).min(1, "This names no file.").optional(),
});
const worktree = place.extend({ path: fullPath });
const removal = worktree.extend({ force: z.boolean().default(false) });

/** The folder stands in the address, or in the body of what changes something. */
export function gitRoutes(git: Git) {
  return new Hono()
    .get("/status", async (c) => c.json({ status: await git.status(readQuery(c, place).cwd) }))
    .get("/branches", async (c) => c.json({ branches: await git.branches(readQuery(c, place).cwd) }))
    .get("/log", async (c) => {
      // Without `limit` this is 50; "limit=20" gives 20, and "limit=abc" fails with 400.
      const limit = wholeNumberQuery(c, "limit", DEFAULT_LOG_LENGTH);
      return c.json({ entries: await git.log(readQuery(c, place).cwd, limit) });
    })
    .get("/commit-detail/:sha", async (c) => {
      const sha = check({ sha: c.req.param("sha") }, commitName).sha;
      return c.json({ detail: await git.commitDetail(readQuery(c, place).cwd, sha) });
    })
    .get("/diff", async (c) => {
      const { cwd, path, staged } = readQuery(c, change);
      // Query values are texts, so only "1" means staged; "true" or "0" count as not staged.
      return c.json({ diff: await git.diff(cwd, path, staged === "1") });
    })
    .post("/checkout", async (c) => {
      const { cwd, branch } = await readJson(c, branchChoice);
      await git.checkout(cwd, branch);
      return c.body(null, 204);
    })
    .post("/commit", async (c) => {
      const { cwd, message, paths } = await readJson(c, commit);
      await git.commit(cwd, message, paths);
      return c.body(null, 204);
    })
    .post("/push", async (c) => {
      await git.push((await readJson(c, place)).cwd);
      return c.body(null, 204);
    })
    .get("/worktrees", async (c) => c.json({ worktrees: await git.worktrees(readQuery(c, place).cwd) }))
    .post("/worktrees/derive", async (c) => {
      const { cwd, branch } = await readJson(c, branchChoice);
      return c.json(await git.deriveWorktree(cwd, branch), 201);
    })
    .post("/worktrees/open", async (c) => {
      const { cwd, path } = await readJson(c, worktree);
      return c.json(await git.openWorktree(cwd, path));
    })
    .delete("/worktrees", async (c) => {
      const { cwd, path, force } = await readJson(c, removal);
      await git.removeWorktree(cwd, path, force);
      return c.body(null, 204);
    });
}
