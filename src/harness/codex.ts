import { chmodSync, copyFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { AgentHarness } from "#harness-contract/agents.ts";
import { executableFileName, probePaths, resolvePackageFile, resolvePlatformFile } from "./agent-files.ts";
import { orvekPaths, resolveOrvekDir } from "./data-folder.ts";
import { writeOwnedFile } from "./owned-file.ts";
import { rootRequire } from "./packaging/package-manifest.ts";

export const CODEX_AGENT_ID = "codex";

const PACKAGE = "@zed-industries/codex-acp";
const PROGRAM = "codex-acp";
const OPENER = "open-address.sh";
const OPENER_SOURCE = `#agent-programs/${OPENER}`;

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
    const opener = context.packaged
      ? join(context.runtimeDepsDir, OPENER)
      : resolvePackageFile(OPENER_SOURCE, context.requireBase);
    return { id: CODEX_AGENT_ID, name: "Codex", command: adapter, args: [], env: browserVariables(opener) };
  },
  backfill: (record) => record,
  // It says so in every turn with a model that its makers don't offer.
  asides: /^Model metadata for `[^`]*` not found\./,
  binary: {
    fileName: PROGRAM,
    resolveBuildSource() {
      const adapter = resolveCodexAcpBinary();
      if (!adapter) throw new Error("codex-acp platform binary not resolvable");
      return adapter;
    },
    prepareExtras: (destination) =>
      copyFileSync(rootRequire.resolve(OPENER_SOURCE), join(destination, OPENER)),
  },
};

/** Only the browser that Codex opens is told where its user signs in. */
function browserVariables(opener: string | undefined): Record<string, string> {
  const browser = opener && plainlyNamed(opener);
  // Codex looks for a browser itself when it is told of none.
  return browser ? { BROWSER: browser, ORVEK_USER_BROWSER: process.env.BROWSER ?? "" } : {};
}

/** BROWSER is a list of command lines without quotes. Where the program's folder doesn't fit in, a copy may. */
function plainlyNamed(script: string): string | undefined {
  const isPlain = (path: string) => !/[\s:%]/.test(path);
  if (isPlain(script)) return script;
  const copy = join(orvekPaths(resolveOrvekDir()).runtimeDir, OPENER);
  if (!isPlain(copy)) return undefined;
  try {
    writeOwnedFile(copy, readFileSync(script, "utf8"));
    chmodSync(copy, 0o700);
    return copy;
  } catch {
    // A sign-in page that can't be copied is no reason to do without Codex.
    return undefined;
  }
}

export function resolveCodexAcpBinary(base?: string): string | undefined {
  return resolvePlatformFile(PACKAGE, `${PACKAGE}-${process.platform}-${process.arch}/bin/${PROGRAM}`, base);
}
