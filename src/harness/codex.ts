import { join } from "node:path";
import type { AgentHarness } from "#harness-contract/agents.ts";
import { executableFileName, probePaths, resolvePlatformFile } from "./agent-files.ts";

export const CODEX_AGENT_ID = "codex";

const PACKAGE = "@zed-industries/codex-acp";
const PROGRAM = "codex-acp";

export const codexHarness: AgentHarness = {
  id: CODEX_AGENT_ID,
  displayName: "Codex",
  // Only the host knows whether it ships.
  buildServerDefault: () => undefined,
  probeDesktopBuiltin(context) {
    const adapter = context.packaged
      ? join(context.runtimeDepsDir, executableFileName(PROGRAM))
      : resolveCodexAcpBinary(context.requireBase);
    if (!adapter || !probePaths(context, [[adapter, "executable"]])) return undefined;
    return { id: CODEX_AGENT_ID, name: "Codex", command: adapter, args: [], env: {} };
  },
  backfill: (record) => record,
  binary: {
    fileName: PROGRAM,
    resolveBuildSource() {
      const adapter = resolveCodexAcpBinary();
      if (!adapter) throw new Error("codex-acp platform binary not resolvable");
      return adapter;
    },
  },
};

export function resolveCodexAcpBinary(base?: string): string | undefined {
  return resolvePlatformFile(PACKAGE, `${PACKAGE}-${process.platform}-${process.arch}/bin/${PROGRAM}`, base);
}
