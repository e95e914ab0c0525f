/*
 * Opens a new conversation that carries on from a given one: same backend, same project, and the
 * question as its first message. The hook hands out one callback whose identity stays fixed, while
 * a ref behind it leads to the newest version of the inner function. A call creates the
 * conversation, sends the question with the new id, tells the plug-ins and then moves the window
 * there. If creation fails, none of the later steps run and a toast appears instead.
 */
import { useNavigate } from "@tanstack/react-router";
import { useEffect, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { useCreateConversation } from "#agent/queries/conversation-changes.ts";
import { sendConversationMessage, useSendContext } from "#agent/queries/send-message.ts";
import type { Presentation } from "#agent/view/tool-calls/presentation.tsx";
import { useOnConversationCreatedHooks } from "#plugin-ui/look-ups.ts";
import type { Conversation } from "#service-api/conversations.ts";
import { deriveConversationName } from "#transcript/conversation-name.ts";
import { toast } from "#ui/toast.tsx";

/**
 * Lets the cards of a conversation propose a question for one of its own, which the same agent answers in the same
 * project. The answer stays the same object: everything in the transcript reads it.
 */
export function useStartConversation(
  conversation: Conversation | undefined,
): Required<Pick<Presentation, "startConversation">> {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const { mutateAsync: createConversation, isPending } = useCreateConversation();
  const sendContext = useSendContext();
  const tellPlugins = useOnConversationCreatedHooks();

  async function start(question: string) {
    // Without a conversation to copy from, or while a creation is still pending, the question is
    // dropped without a message.
    if (!conversation || isPending) return;
    const { backend, workspace, workspaceId } = conversation.extra;
    try {
      // The project id decides the folder. With id "p1" and workspace "/work/a" the new
      // conversation gets cwd "/work/a" and no extra; without an id it gets an empty cwd and
      // noProject, so the old conversation's folder isn't passed on.
      const { id } = await createConversation({
        backend,
        cwd: workspaceId ? workspace : "",
        workspaceId,
        mcpServers: [],
        name: deriveConversationName(question) || conversation.name,
        extra: workspaceId ? undefined : { noProject: true },
      });
      // Not awaited, so the window moves on while the message is still on its way, and a rejection
      // of this promise doesn't reach the catch below.
      void sendConversationMessage(sendContext, id, { prompt: [{ type: "text", text: question }] });
      tellPlugins(id);
      await navigate({ to: "/conversation/$conversationId", params: { conversationId: id } });
    } catch {
      toast.error(t("errors.createFailed"));
    }
  }

  const latest = useRef(start);
  // Runs after every render, as it has no dependency list. Otherwise the fixed callback would keep
  // the conversation and pending state of the first render.
  useEffect(() => {
    latest.current = start;
  });
  return useMemo(() => ({ startConversation: ({ question }) => void latest.current(question) }), []);
}
