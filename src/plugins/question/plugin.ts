/*
 * Offers the question tool to agents over HTTP. inject puts the conversation id and the patience
 * headers into the entry that an agent gets, and the route's handler turns what arrives with a
 * call into the arguments of askUserQuestion.
 */
import {
  builtinHttpMcpEntry,
  CONVERSATION_HEADER,
  pluginsMcpMountPath,
} from "#harness/tool-servers/entry.ts";
import { createToolServerRoute } from "#harness/tool-servers/json-rpc.ts";
import { patienceHeaders, patienceOf } from "#harness/tool-servers/patience.ts";
import { ELICITATION_CLIENT_TIMEOUT_MS } from "#harness/tool-servers/user-form.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { askUserQuestion, QUESTION_MCP_TOOLS } from "./ask-user-question.ts";
import type { QuestionNeeds } from "./needs.ts";

/**
 * The presenter in screens/index.tsx names this server too, so both change together.
 */
const NAME = "orvek-question";
const SEGMENT = "question";

/** Lets agents ask their user, who answers in a form of the conversation. */
export const questionPlugin: HarnessPlugin<QuestionNeeds> = {
  id: "question",
  toolMcp: {
    name: NAME,
    mountSegment: SEGMENT,
    tools: QUESTION_MCP_TOOLS,
    createRoute({ question: port }) {
      // Fails when the route is made, not at the first question.
      if (!port) throw new Error("question tool MCP requires ports.question (QuestionRuntimePort)");
      return createToolServerRoute({
        name: NAME,
        version: "0.1.0",
        tools: QUESTION_MCP_TOOLS,
        call: ({ input, conversationId, signal, header }) => {
          // A patience of zero is left out like a missing one; passed on, it would replace the
          // default cap.
          const capMs = patienceOf(header);
          return askUserQuestion(port, input, { conversationId, signal, ...(capMs && { capMs }) });
        },
      });
    },
    inject({ origin, conversationId, httpSupported, warn, extra }) {
      const headers = [{ name: CONVERSATION_HEADER, value: conversationId }, ...patienceHeaders({ extra })];
      const url = `${origin}${pluginsMcpMountPath(SEGMENT)}/mcp`;
      return builtinHttpMcpEntry(NAME, url, headers, httpSupported, warn, {
        requestTimeoutMs: ELICITATION_CLIENT_TIMEOUT_MS,
      });
    },
  },
};
