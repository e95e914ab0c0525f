import { create } from "zustand";
import type { ConversationStatus } from "#service-api/conversations.ts";

interface ConversationStatusState {
  statusByConversation: Record<string, ConversationStatus>;
  setStatus(id: string, status: ConversationStatus): void;
  /** For when reports may have been missed: from then on the records count. */
  forgetStatuses(): void;
}

/** What the service last reported of each conversation, newer than any record that a page has loaded. */
export const useConversationStatusStore = create<ConversationStatusState>()((set) => ({
  statusByConversation: {},
  setStatus: (id, status) =>
    set((state) => ({ statusByConversation: { ...state.statusByConversation, [id]: status } })),
  forgetStatuses: () => set({ statusByConversation: {} }),
}));
