/*
 * Keeps the queued prompts by conversation and, apart from them, the ids of items marked as
 * steering.
 */
import { create } from "zustand";
import type { PendingQueueItem } from "#service-api/conversations.ts";
import { liveQueues } from "./live-data-marks.ts";

interface PendingQueueState {
  itemsByConversation: Record<string, PendingQueueItem[]>;
  /**
   * Keyed by item, not by conversation; `setItems` leaves these marks alone, so they stay until
   * `clearSteering`.
   */
  steeringIds: Record<string, true>;
  setItems(id: string, items: PendingQueueItem[]): void;
  markSteering(itemId: string): void;
  clearSteering(itemId: string): void;
}

/** Prompts that wait for the running turn to end, as the service last reported them. */
export const usePendingQueueStore = create<PendingQueueState>()((set) => ({
  itemsByConversation: {},
  steeringIds: {},
  setItems(id, items) {
    // Marked before the items are set, because subscribers run during `set` and should already
    // find the mark.
    liveQueues.add(id);
    set((state) => ({ itemsByConversation: { ...state.itemsByConversation, [id]: items } }));
  },
  markSteering: (itemId) => set((state) => ({ steeringIds: { ...state.steeringIds, [itemId]: true } })),
  clearSteering: (itemId) => set(({ steeringIds: { [itemId]: _, ...steeringIds } }) => ({ steeringIds })),
}));
