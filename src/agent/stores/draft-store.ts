import { create } from "zustand";

export interface Draft {
  text: string;
  files: string[];
}

interface DraftState {
  drafts: Record<string, Draft>;
  getDraft(id: string): Draft;
  setDraft(id: string, draft: Draft): void;
  clearDraft(id: string): void;
}

/** Half-written prompts, so that they survive a look at another conversation. */
export const useDraftStore = create<DraftState>()((set, get) => ({
  drafts: {},
  getDraft: (id) => get().drafts[id] ?? { text: "", files: [] },
  setDraft: (id, draft) => set((state) => ({ drafts: { ...state.drafts, [id]: draft } })),
  clearDraft: (id) => set(({ drafts: { [id]: _, ...drafts } }) => ({ drafts })),
}));
