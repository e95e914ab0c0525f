/*
 * Holds the interface choices in one Zustand store that is written to saved storage and read back
 * at the next start. Components read slices through the hooks and change them through the store's
 * own actions, while code outside React follows the theme with `subscribeThemeChanges`. Each
 * action sets just its own field, as `set` merges what it is given into the state.
 */
import { create } from "zustand";
import { persist } from "zustand/middleware";
import { useShallow } from "zustand/react/shallow";
import type { ThemeSource } from "#bridge/desktop.ts";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { savedStorage } from "#service-client/saved-storage.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import type { ColorTheme } from "#ui/theme.ts";

/**
 * The data half of the store. A new field needs a default in the store below, because the saved
 * state is merged over the defaults and older saves lack the field.
 */
interface SavedAppState {
  /** The project chosen for the next new conversation. */
  selectedWorkspaceId: string;
  sessionInfoOpen: boolean;
  theme: ThemeSource;
  colorTheme: ColorTheme;
  projectsPanelCollapsed: boolean;
  scratchPanelCollapsed: boolean;
  filesPanelCollapsed: boolean;
  gitPanelCollapsed: boolean;
  /** In the order in which they were expanded. */
  expandedProjectIds: string[];
}

interface AppState extends SavedAppState {
  setSelectedWorkspaceId(id: string): void;
  toggleSessionInfo(): void;
  setTheme(theme: ThemeSource): void;
  setColorTheme(id: ColorTheme): void;
  toggleProjectsPanel(): void;
  toggleScratchPanel(): void;
  toggleFilesPanel(): void;
  toggleGitPanel(): void;
  toggleProjectExpanded(id: string): void;
  expandProject(id: string): void;
}

/** The user's choices about the interface. */
export const useAppStateStore = create<AppState>()(
  persist(
    (set) => ({
      selectedWorkspaceId: NO_PROJECT_ID,
      sessionInfoOpen: true,
      theme: "system",
      colorTheme: "neutral",
      projectsPanelCollapsed: false,
      scratchPanelCollapsed: false,
      filesPanelCollapsed: false,
      gitPanelCollapsed: false,
      expandedProjectIds: [],
      setSelectedWorkspaceId: (selectedWorkspaceId) => set({ selectedWorkspaceId }),
      toggleSessionInfo: () => set((state) => ({ sessionInfoOpen: !state.sessionInfoOpen })),
      setTheme: (theme) => set({ theme }),
      setColorTheme: (colorTheme) => set({ colorTheme }),
      toggleProjectsPanel: () => set((state) => ({ projectsPanelCollapsed: !state.projectsPanelCollapsed })),
      toggleScratchPanel: () => set((state) => ({ scratchPanelCollapsed: !state.scratchPanelCollapsed })),
      toggleFilesPanel: () => set((state) => ({ filesPanelCollapsed: !state.filesPanelCollapsed })),
      toggleGitPanel: () => set((state) => ({ gitPanelCollapsed: !state.gitPanelCollapsed })),
      // Expanding appends and folding removes, so the order holds: with `["a", "b"]`, toggling `a`
      // gives `["b"]`, and toggling it again gives `["b", "a"]`.
      toggleProjectExpanded: (id) =>
        set(({ expandedProjectIds: ids }) => ({
          expandedProjectIds: ids.includes(id) ? ids.filter((each) => each !== id) : [...ids, id],
        })),
      // Safe to repeat: an id already in the list keeps its place, and the same array is returned,
      // so readers that compare shallowly see no change.
      expandProject: (id) =>
        set(({ expandedProjectIds: ids }) => ({ expandedProjectIds: ids.includes(id) ? ids : [...ids, id] })),
    }),
    {
      name: STORAGE_KEYS.appState,
      version: 2,
      storage: savedStorage,
      // Runs when the saved version differs from the one above. It drops `selectedAgentId` and
      // keeps the rest: `{ selectedAgentId: "x", theme: "dark" }` becomes `{ theme: "dark" }`. The
      // result may lack fields and has no need of the actions, as the merge takes both from the
      // initial state.
      migrate: (saved) => {
        const { selectedAgentId: _, ...kept } = saved as SavedAppState & { selectedAgentId?: string };
        return kept as AppState;
      },
    },
  ),
);

/** Which sections of the sidebar are folded away. */
export function usePanelCollapse() {
  // The selector builds a new object each time, which a plain comparison would take for a change.
  // `useShallow` compares field by field, so with the toggles staying the same functions, a redraw
  // comes only when one of the four flags changes.
  return useAppStateStore(
    useShallow((state) => ({
      projects: state.projectsPanelCollapsed,
      scratch: state.scratchPanelCollapsed,
      files: state.filesPanelCollapsed,
      git: state.gitPanelCollapsed,
      onToggleProjects: state.toggleProjectsPanel,
      onToggleScratch: state.toggleScratchPanel,
      onToggleFiles: state.toggleFilesPanel,
      onToggleGit: state.toggleGitPanel,
    })),
  );
}

export function useExpandedProjects() {
  return useAppStateStore(
    useShallow((state) => ({
      expandedProjectIds: state.expandedProjectIds,
      onToggleProjectExpanded: state.toggleProjectExpanded,
    })),
  );
}

/** Calls the listener with each new theme; the answer ends that. */
export function subscribeThemeChanges(listener: (theme: ThemeSource) => void): () => void {
  // The store reports every change, a folded panel too, so the themes before and after are
  // compared first.
  return useAppStateStore.subscribe((state, previous) => {
    if (state.theme !== previous.theme) listener(state.theme);
  });
}
