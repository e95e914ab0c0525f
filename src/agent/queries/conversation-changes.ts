import { useMutation, useQueryClient } from "@tanstack/react-query";
import { useAcpApiClient } from "#service-client/client-context.ts";
import { cacheConfigOptions } from "#service-client/queries/config-options.ts";
import type { ConversationPages } from "#service-client/queries/conversations.ts";
import { acpQueryKeys, invalidateConversationLists } from "#service-client/queries/query-keys.ts";
import { conversationDeleted } from "../events/conversation-state.ts";

export function useCreateConversation() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: api.createConversation,
    onSuccess(conversation) {
      queryClient.setQueryData(acpQueryKeys.conversation(conversation.id), conversation);
      invalidateConversationLists(queryClient);
    },
  });
}

export function useRenameConversation() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: ({ id, name }: { id: string; name: string }) => api.renameConversation(id, name),
    onSuccess(_answer, { id, name }) {
      for (const family of ["workspace-conversations", "conversation-search"]) {
        queryClient.setQueriesData<ConversationPages>({ queryKey: ["acp", family] }, (pages) =>
          renameIn(pages, id, name),
        );
      }
      void queryClient.invalidateQueries({ queryKey: ["acp", "recent-conversations"] });
    },
  });
}

function renameIn(
  data: ConversationPages | undefined,
  id: string,
  name: string,
): ConversationPages | undefined {
  return (
    data && {
      ...data,
      pages: data.pages.map((page) => ({
        ...page,
        items: page.items.map((item) => (item.id === id ? { ...item, name } : item)),
      })),
    }
  );
}

export function useDeleteConversation() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: api.deleteConversation,
    onSuccess(_answer, id) {
      conversationDeleted(id);
      invalidateConversationLists(queryClient);
    },
  });
}

export function useSetConfigOption(id: string) {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: ({ configId, value }: { configId: string; value: string }) =>
      api.setConfigOption(id, configId, value),
    onSuccess: ({ configOptions }) => cacheConfigOptions(queryClient, id, configOptions),
  });
}
