import { create } from "zustand";

/** Whether the service is away, as the stream of its events tells. */
export const useServiceConnectionStore = create<{ isLost: boolean }>()(() => ({ isLost: false }));
