/*
 * Passes word of an agent's edit on to the history, through one handler that serves both moments.
 */
import { type Context, Hono } from "hono";
import { z } from "zod";
import { plainText, readJson, readQuery } from "../http/input.ts";
import type { FileHistory } from "./file-history.ts";

const edit = z.object({ tool_input: z.object({ file_path: plainText.min(1, "This must name a file.") }) });
const place = z.object({ session: z.string() });

/** Agents call these around every edit. They learn nothing from the answers. */
export function fileHistoryRoutes(history: FileHistory) {
  const note = (moment: "before" | "after") => async (c: Context) => {
    const { tool_input } = await readJson(c, edit);
    // The session comes from the query, the path from the body. If reading either throws, nothing
    // is noted.
    history.note(readQuery(c, place).session, moment, tool_input.file_path);
    return c.body(null, 204);
  };
  return new Hono().post("/pre-edit", note("before")).post("/post-edit", note("after"));
}
