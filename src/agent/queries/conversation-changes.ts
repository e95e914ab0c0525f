/*
 * Creates, renames and deletes conversations and sets their agent's options, keeping the query
 * cache in step with each answer. Nothing is written to the cache before the service has answered,
 * so a failed call needs no rollback there.
 */
import { useIsMutating, useMutation, useQueryClient } from "@tanstack/react-query";
import type { ConfigOption } from "#service-api/conversations.ts";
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
      // Fills the conversation's own entry, so its page can show it without waiting for a fetch.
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
      // Matched by key prefix, so the cached pages of every workspace and every search are patched
      // in place, without a refetch.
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
  // A query without data yet stays undefined. Changed pages are copied, never mutated, since the
  // cache's objects are shared with the screens.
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

export interface OptionChange {
  configId: string;
  value: string;
}

/**
 * Shared by the mutation and `useIsSettingOption`, which finds running changes by this key.
 */
const settingOptions = (id: string) => ["acp", "set-config-option", id];

/** Takes the changes one by one. A model decides which efforts there are, so one that it doesn't know is left out. */
export function useSetConfigOption(id: string) {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationKey: settingOptions(id),
    async mutationFn(changes: OptionChange[]) {
      // Undefined until the first answer, so the first change is always sent unchecked.
      let offered: ConfigOption[] | undefined;
      for (const { configId, value } of changes) {
        const option = offered?.find((one) => one.id === configId);
        // Given a model and then the effort `high`: if the answer to the model offers only `low`
        // and `medium`, `high` is skipped. An option that is gone altogether is skipped as well.
        if (offered && !option?.options.some((one) => one.value === value)) continue;
        // Awaited one at a time, because each answer replaces the list that the next change is
        // checked against. A failure ends the loop, and the later changes aren't sent.
        ({ configOptions: offered } = await api.setConfigOption(id, configId, value));
        cacheConfigOptions(queryClient, id, offered);
      }
    },
    // Nobody knows how far a change has come that was never answered.
    onError: () => queryClient.invalidateQueries({ queryKey: acpQueryKeys.sessionInfo(id) }),
  });
}

/** A prompt sent meanwhile could reach the agent before the rights that the user has just taken from it. */
export function useIsSettingOption(id: string): boolean {
  // Counts changes started by any component under the same query client, but not those that
  // `sendConversationMessage` makes, as it calls the transport directly.
  return useIsMutating({ mutationKey: settingOptions(id) }) > 0;
}
