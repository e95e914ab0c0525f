import type { ExtensionAPI } from "@earendil-works/pi-coding-agent";
import { toolPath } from "../../pi-path.ts";

const EDITING_TOOLS = ["edit", "write"];
const REPORT_LIMIT_MS = 5000;

/**
 * Tells the service of every edit, before and after, so that it can keep both states of the file. Pi waits for the
 * answer, but an edit must never fail or hang because of it. The edits of sub-agents belong to the session that started
 * them.
 */
export function reportEdits(pi: ExtensionAPI, sessionId?: string): void {
  const origin = process.env.ORVEK_FILE_HISTORY_ORIGIN;
  if (!origin) return;

  const report = async (
    moment: "pre-edit" | "post-edit",
    { toolName, input }: { toolName: string; input: Record<string, unknown> },
    { cwd, sessionManager }: { cwd: string; sessionManager: { getSessionId(): string } },
  ) => {
    if (!EDITING_TOOLS.includes(toolName) || typeof input.path !== "string") return;
    const session = encodeURIComponent(sessionId ?? sessionManager.getSessionId());
    try {
      await fetch(`${origin}/api/file-history/${moment}?session=${session}`, {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ tool_input: { file_path: toolPath(input.path, cwd) } }),
        signal: AbortSignal.timeout(REPORT_LIMIT_MS),
      });
    } catch {
      // The edit matters more than its history.
    }
  };

  pi.on("tool_call", async (event, context) => {
    await report("pre-edit", event, context);
    return undefined;
  });
  pi.on("tool_result", async (event, context) => {
    await report("post-edit", event, context);
    return undefined;
  });
}
