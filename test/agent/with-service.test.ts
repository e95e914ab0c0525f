/*
 * Plays whole turns between the window's message store and a running service, and checks that both
 * end up with the same messages. Each case creates a conversation and sends a script as its
 * prompt; the streamed events fill the store, which is then compared with what the service returns
 * for that conversation. One service and one client serve all cases.
 */
import "./page-globals.ts";
import { QueryClient } from "@tanstack/react-query";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { createAcpEventDispatcher } from "#agent/events/event-dispatcher.ts";
import { answerElicitation, answerPermission } from "#agent/queries/answer-request.ts";
import { sendConversationMessage } from "#agent/queries/send-message.ts";
import { useMessageStore } from "#agent/stores/message-store.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { type AcpApiClient, createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
let transport: AcpApiClient;
beforeAll(async () => {
  service = await startService();
  transport = createAcpApiClient({ baseUrl: service.origin });
});
afterAll(() => service.stop());

/** Window and service number their turns and read their clocks apart. */
function comparable(messages: ConversationMessage[]) {
  // Only tool calls keep their id, which must agree on both sides. Other messages get their type
  // as id, so content and order still count.
  return messages.map((message) => ({
    ...message,
    id: message.type === "tool_call" ? message.id : message.type,
    turnId: "",
    createdAt: 0,
    updatedAt: 0,
  }));
}

test.each([
  "think Hmm\nsay Hello\nsubagent helper I looked\nrun echo hi; sleep 0.1; echo there\nsay Done",
  "ask-permission echo asked\nask Which? / A / B\nsay Thanks",
  "say Half\nstop max_tokens",
])("a window leaves the turn that it has streamed as the service stores it: %s", async (script) => {
  const { id } = await transport.createConversation({
    backend: "stand-in",
    cwd: "",
    mcpServers: [],
    name: "Test",
  });
  const messages = () => useMessageStore.getState().getMessages(id);
  // Waits until the store holds a message of this type and returns it narrowed to that type;
  // expect.fail makes waitFor try again.
  const open = <T extends ConversationMessage["type"]>(type: T) =>
    vi.waitFor(
      () =>
        messages().find((one): one is ConversationMessage & { type: T } => one.type === type) ??
        expect.fail(),
    );
  const queryClient = new QueryClient();
  // Not awaited yet: the script with questions can't finish until they are answered below.
  const turn = sendConversationMessage(
    { transport, queryClient, dispatcher: createAcpEventDispatcher({ queryClient }) },
    id,
    { prompt: [{ type: "text", text: script }] },
  );
  if (script.includes("ask-permission")) {
    const { requestId } = await open("permission");
    await answerPermission(transport, id, { requestId, optionId: "allow" });
    const form = await open("elicitation");
    const content = { question_0: "B" };
    await answerElicitation(transport, id, { requestId: form.requestId, action: "accept", content });
  }
  // Both sides are complete only when the turn has ended, so the comparison has to wait for it.
  expect(await turn).toBeDefined();
  expect(comparable(messages())).toEqual(comparable(await transport.getMessages(id)));
});
