/*
 * Holds the side panel's tabs and saves them across runs. A tab's id is computed from its target
 * and the workspace root, and opening, replacing and changing the workspace all go through helpers
 * that keep these ids unique. At the start the saved state becomes both the live state and
 * lastRun; entering a conversation then takes lastRun up again or drops it, and entering a
 * workspace renames or clears the tabs. Helpers return just the fields that change, and an empty
 * object where nothing does.
 */
import { create } from "zustand";
import { persist } from "zustand/middleware";
import { resolveArtifactUri } from "#plugin-ui/look-ups.ts";
import { savedStorage } from "#service-client/saved-storage.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import { type EditedFileDiff, type FileViewerTarget, fileViewerTabId } from "./viewer-target.ts";

/**
 * The id changes with the target or the workspace root, and every lookup goes by it, so no two
 * tabs may share one.
 */
export interface FileViewerTab {
  id: string;
  target: FileViewerTarget;
  /** Stays the same when the tab goes on to another address or its file gets another name. */
  life?: string;
}

/**
 * What goes into storage. The rest of the state starts from its initial values in each run.
 */
interface SavedViewer {
  activeConversationId: string | null;
  tabs: FileViewerTab[];
  activeTabId: string | null;
  visible: boolean;
  /** The folder that the tabs' files lie in. */
  tabsWorkspaceRoot: string | null;
}

interface ViewerState extends SavedViewer {
  /** What was open when the program ended last, until its conversation is opened again. */
  lastRun: SavedViewer | null;
  /**
   * The workspace open now. It can be null while tabsWorkspaceRoot still remembers the folder, as
   * it is right after a start.
   */
  workspaceRoot: string | null;
  /** Plug-ins that have opened something by themselves in this turn. */
  autoOpenedPlugins: string[];
  /** A plug-in's page starts anew when its number rises. */
  pluginAppEpochs: Record<string, number>;
  subAgentSelectedToolCallId: string | null;
}

interface ViewerActions {
  setActiveConversation(id: string | null): void;
  setWorkspaceRoot(root: string | null): void;
  openFile(path: string, options?: { streamingToolCallId?: string }): void;
  openDiff(files: EditedFileDiff[], selectedPath?: string): void;
  openWebPage(url: string, text?: string): void;
  openPluginUri(uri: string, title?: string): void;
  openPluginApp(route: string, title: string, options?: { remount?: boolean }): void;
  openCommit(cwd: string, sha: string): void;
  openGitDiff(cwd: string, path: string, staged: boolean): void;
  openSubAgentFleet(toolCallId?: string): void;
  selectSubAgent(toolCallId: string | null): void;
  setActiveTab(id: string): void;
  closeTab(id: string): void;
  /** Also closes the tabs of what lay in the folder, if it was one. */
  closeFileTab(path: string): void;
  renameFileTab(path: string, newPath: string): void;
  replaceTab(id: string, target: FileViewerTarget): void;
  setWebPageTitle(id: string, title: string): void;
  markAutoOpenedPlugin(pluginId: string): void;
  resetAutoOpenedPlugins(): void;
  toggleVisible(): void;
  close(): void;
}

type Viewer = ViewerState & ViewerActions;

/**
 * A ninth tab pushes out the oldest one that is neither active nor new.
 */
const MAX_TABS = 8;
const VERSION = 2;
/** The window's storage takes five million for everything, and each change of a tab writes all of them. */
const MAX_SAVED_LETTERS = 200_000;
/** A browser's empty tab waits to be typed into, which is nothing to come back to. */
const BLANK_ID = fileViewerTabId({ kind: "web", url: "" }, null);

/**
 * Shared by all resets. It leaves out the conversation, both roots and lastRun, so whoever uses it
 * must set those that should change as well.
 */
const EMPTY = {
  tabs: [],
  activeTabId: null,
  visible: false,
  pluginAppEpochs: {},
  subAgentSelectedToolCallId: null,
  autoOpenedPlugins: [],
} satisfies Partial<ViewerState>;

/** The tabs beside the conversation. Whoever wants to show something there opens it here. */
export const useFileViewerStore = create<Viewer>()(
  persist(
    (set, get) => {
      const open = (target: FileViewerTarget) => set((state) => openViewerTab(state, target));
      return {
        ...EMPTY,
        activeConversationId: null,
        tabsWorkspaceRoot: null,
        workspaceRoot: null,
        lastRun: null,

        setActiveConversation: (id) => set((state) => enterConversation(state, id)),
        setWorkspaceRoot: (root) => set((state) => enterWorkspace(state, root)),

        openFile: (path, { streamingToolCallId } = {}) =>
          open({ kind: "file", path, ...(streamingToolCallId && { streamingToolCallId }) }),
        // Without a chosen path the first file is selected, and an empty list gives an empty path.
        openDiff: (files, selectedPath = files[0]?.path ?? "") => open({ kind: "diff", files, selectedPath }),
        openWebPage: (url, text) => open({ kind: "web", url, text }),
        // A URI that can't be resolved opens nothing.
        openPluginUri(uri, title = uri) {
          const resolved = resolveArtifactUri(uri);
          if (resolved) get().openPluginApp(resolved.route, title);
        },
        openPluginApp: (url, title, { remount = true } = {}) =>
          set((state) => {
            // The panel puts the epoch into the page's key, so raising it restarts a page that is
            // open already: the first opening sets 1, the next 2. With remount false the tab comes
            // forward and its page runs on.
            const opened = openViewerTab(state, { kind: "pluginUri", url, title });
            if (!remount) return opened;
            const id = opened.activeTabId;
            const epochs = state.pluginAppEpochs;
            return { ...opened, pluginAppEpochs: { ...epochs, [id]: (epochs[id] ?? 0) + 1 } };
          }),
        openCommit: (cwd, sha) => open({ kind: "commit", cwd, sha }),
        openGitDiff: (cwd, path, staged) => open({ kind: "gitDiff", cwd, path, staged }),
        openSubAgentFleet: (toolCallId) =>
          set((state) => ({
            ...openViewerTab(state, { kind: "subAgent" }),
            subAgentSelectedToolCallId: toolCallId ?? null,
          })),
        selectSubAgent: (subAgentSelectedToolCallId) => set({ subAgentSelectedToolCallId }),

        // An id without a tab is ignored, so the former tab stays active.
        setActiveTab: (id) =>
          set(({ tabs }) => (tabs.some((tab) => tab.id === id) ? { activeTabId: id } : {})),
        closeTab: (id) =>
          set(({ tabs, activeTabId }) => {
            const index = tabs.findIndex((tab) => tab.id === id);
            if (index < 0) return {};
            const left = tabs.toSpliced(index, 1);
            if (activeTabId !== id) return { tabs: left };
            // With the tab gone, its index holds the neighbour on its right. Closing B of A, B, C
            // activates C; closing C finds nothing there and takes B; closing the only tab gives
            // null.
            return { tabs: left, activeTabId: (left[index] ?? left[index - 1])?.id ?? null };
          }),
        closeFileTab(path) {
          // The list is made before the first tab closes, while each closeTab reads the state
          // afresh, so removing tabs on the way doesn't disturb the loop.
          for (const { id } of tabsBelow(get(), path)) get().closeTab(id);
        },
        renameFileTab(path, newPath) {
          // Renaming "/w/src" to "/w/lib" turns the tab of "/w/src/a.ts", whose rest is "/a.ts",
          // into "/w/lib/a.ts". Going through replaceTab keeps its life and thus its content.
          for (const { id, rest } of tabsBelow(get(), path))
            get().replaceTab(id, { kind: "file", path: newPath + rest });
        },
        replaceTab: (id, target) => set((state) => replaceViewerTab(state, id, target)),
        setWebPageTitle: (id, title) =>
          set(({ tabs }) => {
            const target = tabs.find((tab) => tab.id === id)?.target;
            // A title may arrive after the tab has closed or turned to something other than a web
            // page; it is then dropped.
            if (target?.kind !== "web" || target.title === title) return {};
            return { tabs: withTarget(tabs, id, { ...target, title }) };
          }),

        markAutoOpenedPlugin: (pluginId) =>
          set(({ autoOpenedPlugins }) => ({ autoOpenedPlugins: [...autoOpenedPlugins, pluginId] })),
        resetAutoOpenedPlugins: () =>
          set(({ autoOpenedPlugins }) => (autoOpenedPlugins.length > 0 ? { autoOpenedPlugins: [] } : {})),
        toggleVisible: () => set(({ visible }) => ({ visible: !visible })),
        close: () => set({ visible: false }),
      };
    },
    {
      name: STORAGE_KEYS.fileViewer,
      version: VERSION,
      storage: savedStorage,
      partialize: ({ lastRun, ...state }): SavedViewer => {
        const { activeConversationId, tabs, activeTabId, visible, tabsWorkspaceRoot } = state;
        // Before the last conversation is entered again, the live tabs may have been cleared.
        // Writing lastRun back keeps that from wiping what was saved. As soon as a tab is open,
        // the live state is saved instead.
        if (lastRun && tabs.length === 0) return lastRun;
        // The active id is saved as it is, even if its tab is filtered out here.
        const kept = tabs.filter(
          ({ id, target }) => id !== BLANK_ID && lettersIn(target) <= MAX_SAVED_LETTERS,
        );
        return { activeConversationId, tabs: kept, activeTabId, visible, tabsWorkspaceRoot };
      },
      migrate: (saved, version) => (version < VERSION ? migrateFileViewerState(saved) : saved) as SavedViewer,
      merge(saved, initial) {
        // Saved fields win over the initial ones, and the actions come from the initial state,
        // since storage can't hold functions. With nothing saved the tabs are an empty list.
        const state = { ...initial, ...trimPersistedTabs(saved as Partial<SavedViewer>) };
        const { activeConversationId, tabs, activeTabId, visible, tabsWorkspaceRoot } = state;
        return {
          ...state,
          lastRun: { activeConversationId, tabs, activeTabId, visible, tabsWorkspaceRoot },
        };
      },
    },
  ),
);

/**
 * Null when the active id has no tab; unlike the panel, it doesn't fall back to the first one.
 */
export function selectActiveViewerTarget({ tabs, activeTabId }: ViewerState): FileViewerTarget | null {
  return tabs.find(({ id }) => id === activeTabId)?.target ?? null;
}

export function selectViewerVisible({ visible }: ViewerState): boolean {
  return visible;
}

/** The tab of the path and those of everything in it, each with what its own path has behind this one. */
function tabsBelow({ tabs, workspaceRoot }: ViewerState, path: string): { id: string; rest: string }[] {
  const start = fileViewerTabId({ kind: "file", path }, workspaceRoot);
  return tabs.flatMap(({ id }) => {
    // For "/w/src" the tab of "/w/src/a.ts" leaves "/a.ts" and belongs to it, while "/w/src2"
    // leaves "2" and doesn't. The path's own tab leaves an empty rest. This relies on a file's id
    // beginning with the id of its folder.
    const rest = id.slice(start.length);
    return id.startsWith(start) && (rest === "" || rest.startsWith("/")) ? [{ id, rest }] : [];
  });
}

function openViewerTab({ tabs, activeTabId, workspaceRoot }: ViewerState, target: FileViewerTarget) {
  const id = fileViewerTabId(target, workspaceRoot);
  const shown = { activeTabId: id, visible: true };
  // What is open already keeps its place and life and gets the new target, which may carry other
  // text or another selection.
  if (tabs.some((tab) => tab.id === id)) return { tabs: withTarget(tabs, id, target), ...shown };
  const all = [...tabs, { id, target, life: crypto.randomUUID() }];
  if (all.length > MAX_TABS) {
    // activeTabId is still the tab shown before this call, so both it and the new one are spared.
    // Of nine tabs at most two are spared, so one is always found. New tabs go to the end, which
    // puts older ones first.
    const oldest = all.findIndex((tab) => tab.id !== activeTabId && tab.id !== id);
    all.splice(oldest, 1);
  }
  return { tabs: all, ...shown };
}

function replaceViewerTab(
  { tabs, activeTabId, workspaceRoot }: ViewerState,
  id: string,
  target: FileViewerTarget,
): Partial<ViewerState> {
  if (!tabs.some((tab) => tab.id === id)) return {};
  const newId = fileViewerTabId(target, workspaceRoot);
  // If another tab has the new id already, the replaced one goes and that other takes the target,
  // so the id stays unique. Otherwise the tab changes in place and keeps its life. Either way the
  // new id becomes active if the old one was.
  const isOpenAlready = newId !== id && tabs.some((tab) => tab.id === newId);
  return {
    tabs: isOpenAlready
      ? withTarget(
          tabs.filter((tab) => tab.id !== id),
          newId,
          target,
        )
      : tabs.map((tab) => (tab.id === id ? { ...tab, id: newId, target } : tab)),
    activeTabId: activeTabId === id ? newId : activeTabId,
  };
}

/**
 * The id isn't computed again, so the target must be one that gives the same id.
 */
function withTarget(tabs: FileViewerTab[], id: string, target: FileViewerTarget): FileViewerTab[] {
  return tabs.map((tab) => (tab.id === id ? { ...tab, target } : tab));
}

/** How much text a tab holds that can't be read again from elsewhere. */
function lettersIn(target: FileViewerTarget): number {
  // Old and new text both count: diffs with 120,000 and 90,000 letters make 210,000, which is over
  // the limit for saving.
  if (target.kind === "diff")
    return target.files
      .flatMap(({ diffs }) => diffs)
      .reduce((sum, { oldText, newText }) => sum + oldText.length + newText.length, 0);
  return "text" in target ? (target.text?.length ?? 0) : 0;
}

/**
 * Leaving for no conversation clears the tabs, while moving straight from one conversation to
 * another keeps them and hides the panel.
 */
function enterConversation(state: ViewerState, id: string | null): Partial<ViewerState> {
  const { activeConversationId: current, lastRun, tabs } = state;
  if (id === null) {
    // The program begins here, too, and its user may go on where he left off.
    if (current === null) return {};
    // lastRun is left alone here, so the conversation it belongs to can still bring its tabs back.
    return { ...EMPTY, activeConversationId: null, tabsWorkspaceRoot: null };
  }
  // Just an untouched start takes up the last run. Once a tab has been opened, restoring would
  // throw it away, so the next line keeps the live tabs.
  if (current === null && tabs.length === 0 && lastRun?.activeConversationId === id)
    return { ...lastRun, lastRun: null };
  // Tabs opened before there was a conversation go along into it and stay visible. lastRun is
  // dropped, as its chance to return has passed.
  if (current === id || current === null) return { activeConversationId: id, lastRun: null };
  return { activeConversationId: id, visible: false, autoOpenedPlugins: [], lastRun: null };
}

/** Another workspace's tabs go; the same one's get the names that they have there. */
function enterWorkspace(state: ViewerState, root: string | null): Partial<ViewerState> {
  const { tabs, activeTabId, workspaceRoot, tabsWorkspaceRoot } = state;
  if (root === workspaceRoot) return {};
  // A null on either side isn't another workspace: tabs survive while no workspace is known and
  // are compared when the next one arrives.
  if (root !== null && tabsWorkspaceRoot !== null && root !== tabsWorkspaceRoot)
    return { ...EMPTY, workspaceRoot: root, tabsWorkspaceRoot: root };
  const renamed = new Map<string, FileViewerTab>();
  // Two tabs can get the same id under the new root; the first one stays, and its place in the
  // order with it.
  for (const tab of tabs) {
    const id = fileViewerTabId(tab.target, root);
    if (!renamed.has(id)) renamed.set(id, { ...tab, id });
  }
  // The active tab is found by its target, since its old id may no longer exist after the
  // renaming. If there is none, the first tab becomes active.
  const active = selectActiveViewerTarget({ ...state, activeTabId });
  const activeId = active && fileViewerTabId(active, root);
  return {
    workspaceRoot: root,
    tabsWorkspaceRoot: root ?? tabsWorkspaceRoot,
    tabs: [...renamed.values()],
    activeTabId: activeId ?? renamed.keys().next().value ?? null,
  };
}

/** The first version knew a single target. */
function migrateFileViewerState(saved: unknown): Partial<SavedViewer> {
  const empty = { tabs: [], activeTabId: null, visible: false };
  if (typeof saved !== "object" || saved === null) return empty;
  const { target, ...rest } = saved as { target?: FileViewerTarget };
  // Without a target there is nothing to show, so the empty fields are spread last and win over
  // saved ones.
  if (!target) return { ...rest, ...empty };
  // No workspace is known while storage is read. enterWorkspace computes the id again once there
  // is one.
  const id = fileViewerTabId(target, null);
  return { ...rest, tabs: [{ id, target }], activeTabId: id, visible: true };
}

function trimPersistedTabs(saved: Partial<SavedViewer> | undefined): Partial<SavedViewer> {
  // Storage may hold nothing or something that isn't a list, and both count as no tabs.
  const tabs = Array.isArray(saved?.tabs) ? saved.tabs : [];
  if (tabs.length <= MAX_TABS) return { ...saved, tabs };
  // Keeps the newest: of ten saved tabs the first two go. If the active one was among them, the
  // first of those left becomes active.
  const last = tabs.slice(-MAX_TABS);
  const isKept = last.some(({ id }) => id === saved?.activeTabId);
  return { ...saved, tabs: last, activeTabId: isKept ? saved?.activeTabId : last[0]?.id };
}
