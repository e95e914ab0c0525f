import { resolve } from "node:path";
import { Server } from "@modelcontextprotocol/sdk/server/index.js";
import { CallToolRequestSchema, ListToolsRequestSchema } from "@modelcontextprotocol/sdk/types.js";
import { AjvJsonSchemaValidator } from "@modelcontextprotocol/sdk/validation/ajv";
import type { ToolListNews } from "#harness/tool-servers/tool-list-news.ts";
import { LocalPathPolicy } from "#vantrel-sdk/core/local-path-policy.ts";
import { VANTREL_SDK_VERSION } from "#vantrel-sdk/operations/vocabulary.ts";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import type { VantrelSignIn } from "../sign-in/sign-in.ts";
import { errorToolResult, successToolResult } from "./answers.ts";
import { authToolDefinitions } from "./catalogue.ts";
import type { ResourceLink, ToolDefinition } from "./definition.ts";
import { offeredTools } from "./offer.ts";

export interface VantrelServerOptions {
  conversationId: string;
  /** The one folder in which tools read and write. */
  root: string;
  signIn: VantrelSignIn;
  news: ToolListNews;
  /** How long the agent waits for a call, where that is shorter than a wait may last. */
  patienceMs?: number;
  /** Agents rarely pass on the link in a tool's answer. */
  handOver(answer: string, link: ResourceLink): void;
}

/** Making one takes longer than most calls. */
const jsonSchemaValidator = new AjvJsonSchemaValidator();

/** Answers one request of a conversation's agent. */
export async function createVantrelMcpServer({
  conversationId,
  root,
  signIn,
  news,
  patienceMs,
  handOver,
}: VantrelServerOptions) {
  const server = new Server(
    { name: "vantrel", version: VANTREL_SDK_VERSION },
    { capabilities: { tools: { listChanged: true } }, jsonSchemaValidator },
  );
  const offer = await offeredTools(signIn);
  const namesOf = (tools: readonly ToolDefinition[]) => tools.map(({ name }) => name);

  server.setRequestHandler(ListToolsRequestSchema, () => {
    news.note(conversationId, namesOf(offer.tools));
    return { tools: offer.tools.map(({ listing }) => listing) };
  });

  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal, sendNotification }) => {
    const tool = offer.callable.find(({ name }) => name === params.name);
    if (!tool) return errorToolResult(new Error(`Tool ${params.name} is not available now`));
    // Each call sees the sign-in as it is on the disk.
    const provider = new ToolClientProvider();
    const context = {
      signIn,
      client: () => provider.getCloudClient(),
      privateClient: () => provider.getPrivateClient(),
      pathPolicy: () => new LocalPathPolicy([root]),
      localPath: (path: string) => resolve(root, path),
      signal,
      patienceMs,
    };
    const result = await tool.execute(params.arguments, context).then(
      (found) => successToolResult(tool, found),
      (error) => errorToolResult(error),
    );
    const [answer, link] = result.content;
    if (answer?.type === "text" && link?.type === "resource_link")
      handOver(answer.text, link as ResourceLink);
    const changesSignIn = authToolDefinitions.includes(tool);
    const { tools } = changesSignIn ? await offeredTools(signIn, { force: true }).catch(() => offer) : offer;
    await news.tell(conversationId, namesOf(tools), sendNotification);
    return result;
  });
  return server;
}
