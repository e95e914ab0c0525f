/** The variable in which an agent finds the service that keeps the states of files before and after its edits. */
export const FILE_HISTORY_ORIGIN_ENV = "ORVEK_FILE_HISTORY_ORIGIN";
const CALLBACK_TIMEOUT_MS = 5000;

/**
 * OpenCode loads this module from a file of its own. It waits for the service before an edit, so that the old state can
 * still be read, but an edit must never fail or hang because of it.
 */
export const FILE_HISTORY_PLUGIN_SOURCE = `// Written anew at every start of OpenCode; changes are lost.
const EDITING_TOOLS = ["edit", "write"];

export const OrvekFileHistoryPlugin = async ({ client } = {}) => {
  const origin = process.env.${FILE_HISTORY_ORIGIN_ENV};
  if (!origin) return {};

  // Sub-agents work in sessions of their own, below the one that the service has opened.
  const rootOf = async (session) => {
    const found = await client?.session.get({ path: { id: session } }).catch(() => undefined);
    const parent = found?.data?.parentID;
    return parent ? rootOf(parent) : session;
  };

  const report = async (moment, call, args) => {
    const path = args?.filePath;
    if (!EDITING_TOOLS.includes(call.tool) || typeof path !== "string" || !path) return;
    try {
      const session = encodeURIComponent(await rootOf(call.sessionID));
      await fetch(origin + "/api/file-history/" + moment + "?session=" + session, {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ tool_input: { file_path: path } }),
        signal: AbortSignal.timeout(${CALLBACK_TIMEOUT_MS}),
      });
    } catch {
      // The edit matters more than its history.
    }
  };

  return {
    "tool.execute.before": (call, output) => report("pre-edit", call, output.args),
    "tool.execute.after": (call) => report("post-edit", call, call.args),
  };
};
`;
