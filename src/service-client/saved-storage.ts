import { createJSONStorage } from "zustand/middleware";

/**
 * The window's own storage for `persist`. It writes only what has changed, since a store may change with every piece of
 * an answer; and when it is full, only the saving fails, not the click that led to it.
 */
export const savedStorage = createJSONStorage(() => ({
  getItem: (name) => localStorage.getItem(name),
  setItem(name, text) {
    if (localStorage.getItem(name) === text) return;
    try {
      localStorage.setItem(name, text);
    } catch (error) {
      console.warn(`${name} could not be saved.`, error);
    }
  },
  removeItem: (name) => localStorage.removeItem(name),
}));
