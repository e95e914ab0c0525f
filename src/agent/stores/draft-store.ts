import type { EditorState } from "lexical";
import { create } from "zustand";

/** A file that goes along with the next prompt. */
export interface ComposerAttachment {
  id: string;
  file: File;
  name: string;
  mimeType: string;
  size: number;
  status: "pending" | "uploading" | "error" | "done";
  /** Where the service keeps it, once it has it. */
  storedPath?: string;
}

export interface Draft {
  text: string;
  /** The same with its chips, as the field has left it. */
  document?: EditorState;
  files: readonly ComposerAttachment[];
}

interface DraftState {
  drafts: Record<string, Draft>;
  getDraft(id: string): Draft;
  changeDraft(id: string, change: Partial<Draft>): void;
  /** Empties the composer and answers what was in it, for whoever sends that. */
  takeDraft(id: string): Draft;
  /** What could not be sent comes back, in front of what was written meanwhile. */
  giveBack(id: string, draft: Draft): void;
}

const EMPTY: Draft = { text: "", files: [] };

/** Half-written prompts, so that they survive a look at another conversation. A composer shows whatever becomes of its own. */
export const useDraftStore = create<DraftState>()((set, get) => ({
  drafts: {},
  getDraft: (id) => get().drafts[id] ?? EMPTY,
  changeDraft: (id, change) =>
    set(({ drafts }) => ({ drafts: { ...drafts, [id]: { ...(drafts[id] ?? EMPTY), ...change } } })),
  takeDraft(id) {
    const draft = get().getDraft(id);
    set(({ drafts: { [id]: _, ...drafts } }) => ({ drafts }));
    return draft;
  },
  giveBack(id, { text, files }) {
    const newer = get().getDraft(id);
    get().changeDraft(id, {
      document: undefined,
      text: [text, newer.text].filter(Boolean).join("\n"),
      files: [...files, ...newer.files],
    });
  },
}));
