/*
 * Serves the platform's tools to agents over an MCP route and gives a conversation the entry with
 * which to reach it. The entry's headers come from the same proof object that later tells the
 * route which conversation a request belongs to. The route then settles the workspace, whether the
 * plugin is active and the root folder, and only after that loads and builds the tool server. What
 * goes wrong on the way leaves as an HTTP error whose status tells the stages apart.
 */
import { existsSync, lstatSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Hono } from "hono";
import { builtinHttpMcpEntry, pluginsMcpMountPath } from "#harness/tool-servers/entry.ts";
import { patienceHeaders, patienceOf } from "#harness/tool-servers/patience.ts";
import { McpSessionProof } from "#harness/tool-servers/session-proof.ts";
import { createStatelessMcpApp, StatelessMcpHttpError } from "#harness/tool-servers/stateless.ts";
import { ToolListNews } from "#harness/tool-servers/tool-list-news.ts";
import type { ToolServerPart } from "#harness-contract/plugins.ts";
import { VantrelError } from "#vantrel-sdk/core/errors.ts";
import type { VantrelNeeds, VantrelRuntimePort } from "./needs.ts";
import type { VantrelSignIn } from "./sign-in/sign-in.ts";

const NAME = "vantrel";
/** For conversations without a folder: their agents may write somewhere, but reach nobody's files. */
const SENTINEL_ROOT_DIR = "vantrel-no-workspace";
const RELOGIN_GUIDANCE = "若为凭证问题,请到「设置 → 平台互连」重新授权岚序后重试。";

export function vantrelToolServer(signIn: VantrelSignIn): ToolServerPart<VantrelNeeds> {
  // Shared by both halves: `inject` has it write the headers, the route has it read the
  // conversation back from them.
  const proof = new McpSessionProof(NAME);
  return {
    name: NAME,
    mountSegment: NAME,
    createRoute({ vantrel: port }) {
      // Fails while the route is being set up, not at an agent's first call.
      if (!port) throw new Error("vantrel tool MCP requires ports.vantrel (VantrelRuntimePort)");
      return createVantrelMcpRoute({ port, proof, signIn });
    },
    inject({ origin, conversationId, httpSupported, warn, extra }) {
      const url = `${origin}${pluginsMcpMountPath(NAME)}/mcp`;
      const headers = [...proof.headers(conversationId), ...patienceHeaders({ extra })];
      return builtinHttpMcpEntry(NAME, url, headers, httpSupported, warn);
    },
  };
}

interface RouteOptions {
  port: VantrelRuntimePort;
  proof: McpSessionProof;
  signIn: VantrelSignIn;
}

function createVantrelMcpRoute({ port, proof, signIn }: RouteOptions): Hono {
  // Belongs to the route and not to a request, so it outlives the servers built below, which all
  // get the same one.
  const news = new ToolListNews();
  return createStatelessMcpApp("/mcp", async (request) => {
    const conversationId = proof.conversationOf(request);
    const workspace = port.workspaceOf(conversationId);
    // Only null means an unknown conversation. An empty workspace passes here and gets the sandbox
    // folder below, as does one whose folder no longer exists.
    if (workspace === null) throw new StatelessMcpHttpError(401, "unknown conversation");
    if (!(await port.isActive())) throw new StatelessMcpHttpError(403, "vantrel plugin is disabled");
    const root = workspace && existsSync(workspace) ? workspace : sandboxRoot(port.orvekDir);
    try {
      // Who never uses the platform pays nothing for its hundred tools.
      const { createVantrelMcpServer } = await import("./tools/server.ts");
      // The `await` matters: without it a rejected promise would leave the `try` block, and the
      // catch below would miss it.
      return await createVantrelMcpServer({
        conversationId,
        root,
        signIn,
        news,
        patienceMs: patienceOf((name) => request.headers.get(name)),
        handOver: (answer, link) => port.handOver(conversationId, answer, link),
      });
    } catch (error) {
      // The agent reads just the error code or a general sentence, followed by the advice to sign
      // in again; the stack goes to stderr.
      const reason =
        error instanceof VantrelError
          ? `vantrel mcp unavailable: ${error.code}. `
          : "vantrel mcp initialization failed. ";
      process.stderr.write(
        `[vantrel] mcp server init failed: ${error instanceof Error ? error.stack : error}\n`,
      );
      throw new StatelessMcpHttpError(503, reason + RELOGIN_GUIDANCE);
    }
  });
}

function sandboxRoot(orvekDir: string): string {
  const folder = join(orvekDir, SENTINEL_ROOT_DIR);
  try {
    mkdirSync(folder, { recursive: true });
    // `lstatSync` doesn't follow links, so a symbolic link of that name is refused even if it
    // leads to a folder. It then ends in the same 500 as a failed `mkdirSync`.
    if (lstatSync(folder).isDirectory()) return folder;
  } catch {
    // A file of that name, or no right to write there.
  }
  throw new StatelessMcpHttpError(500, "vantrel sandbox root is unusable");
}
