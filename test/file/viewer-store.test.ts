/*
 * Drives the store of the file viewer through its own actions and reads the tabs back, without
 * drawing anything. The page globals are imported first, so that they are in place when the module
 * of the store is evaluated. The store is one object for the whole file, so each test starts from
 * its initial state with the root "/w". Tests that need no root, or a saved state, reset it once
 * more themselves. Tabs are compared by id, which is made of a kind and a path or address.
 */
import "../agent/page-globals.ts";
import { beforeEach, expect, test } from "vitest";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { isWorkspacePath, toWorkspaceRelative } from "#file/workspace-path.ts";

/**
 * Asks for the state anew at each use, because a snapshot kept from before an action still shows
 * the old tabs.
 */
const viewer = () => useFileViewerStore.getState();
const ids = () => viewer().tabs.map(({ id }) => id.replace("file:", ""));

beforeEach(() => {
  // With true the state is replaced and not merged, so nothing from the last test stays. The root
  // is part of that state and has to be set afterwards.
  useFileViewerStore.setState(useFileViewerStore.getInitialState(), true);
  viewer().setWorkspaceRoot("/w");
});

// Eight tabs are the limit. With a to h open and a active, opening i drops b: a is older, but it
// is the one being looked at.
test("the ninth tab takes the place of the oldest that nobody looks at", () => {
  for (const name of "abcdefgh") viewer().openFile(`/w/${name}`);
  viewer().setActiveTab("file:a");
  viewer().openFile("i");
  expect(ids().join("")).toBe("acdefghi");
  viewer().close();
  // The tab is there already, so it keeps its place, second in the row, and takes on the new call
  // id. Opening also shows the viewer that close had hidden.
  viewer().openFile("/w/c", { streamingToolCallId: "call" });
  expect(ids().join("")).toBe("acdefghi");
  expect(viewer()).toMatchObject({ activeTabId: "file:c", visible: true });
  expect(viewer().tabs[1]?.target).toMatchObject({ streamingToolCallId: "call" });
});

// Closing c, the last in the row, falls back to b on its left; closing a, the first, moves on to b
// on its right. When the last tab goes, the viewer stays visible with no active tab.
test("closing the shown tab shows its neighbour", () => {
  for (const name of "abc") viewer().openFile(name);
  viewer().closeFileTab("/w/c");
  expect(viewer().activeTabId).toBe("file:b");
  viewer().setActiveTab("file:a");
  viewer().closeTab("file:a");
  expect(viewer().activeTabId).toBe("file:b");
  viewer().closeTab("file:b");
  expect(viewer()).toMatchObject({ activeTabId: null, tabs: [], visible: true });
});

// A folder matches by whole path parts, so "northern.md" isn't under "north". The names are
// brought to one form first, which is why the relative "north" also catches the tab opened as
// "/w/north/a.md".
test("files take their tabs along when their folder is renamed, and go with it when it is deleted", () => {
  for (const path of ["/w/north/a.md", "northern.md", "north/deep/b.md"]) viewer().openFile(path);
  viewer().renameFileTab("north", "south");
  expect(ids()).toEqual(["south/a.md", "northern.md", "south/deep/b.md"]);
  expect(viewer().activeTabId).toBe("file:south/deep/b.md");
  viewer().closeFileTab("south");
  expect(ids()).toEqual(["northern.md"]);
});

test("a browser tab that goes on to another address keeps its page, and with it the way back", () => {
  viewer().openWebPage("https://a/");
  // The id follows the address, but life stays with the tab. After the move to b, the address a is
  // free again, and the tab opened for it gets a life of its own.
  const [first] = viewer().tabs;
  viewer().replaceTab("web:https://a/", { kind: "web", url: "https://b/" });
  viewer().openWebPage("https://a/");
  const [moved, second] = viewer().tabs;
  expect(moved?.life).toBe(first?.life);
  expect(second?.life).not.toBe(first?.life);
});

test("a browser tab that arrives where another one stands becomes that one", () => {
  viewer().openWebPage("https://a/");
  viewer().openWebPage("https://b/");
  // Two tabs can't share an id, so the one that arrives is merged into the one for that address,
  // which takes the new title and becomes active.
  viewer().replaceTab("web:https://b/", { kind: "web", url: "https://a/", title: "A" });
  expect(viewer()).toMatchObject({
    tabs: [{ id: "web:https://a/", target: { title: "A" } }],
    activeTabId: "web:https://a/",
  });
});

test("another workspace starts empty; a root that was late joins the names of one file", () => {
  viewer().openFile("/w/a.md");
  viewer().setWorkspaceRoot("/other");
  expect(viewer()).toMatchObject({ tabs: [], visible: false, tabsWorkspaceRoot: "/other" });

  // Here no root is known yet, so "/w/a.md" and "a.md" count as two files. Once "/w" is set, both
  // come to "a.md" and one tab remains.
  useFileViewerStore.setState(useFileViewerStore.getInitialState(), true);
  viewer().openFile("/w/a.md");
  viewer().openFile("a.md");
  expect(ids()).toEqual(["/w/a.md", "a.md"]);
  viewer().setWorkspaceRoot("/w");
  expect(ids()).toEqual(["a.md"]);
  expect(viewer().activeTabId).toBe("file:a.md");
});

test("whoever begins at the welcome page finds the tabs again in the conversation that had them", async () => {
  // Plays a start of the program at the welcome page. The saved text goes in after the reset,
  // because the persisted store writes itself out whenever its state is set and would overwrite
  // it. At the end saved takes what this start has left behind, for the next one to read.
  const start = async () => {
    useFileViewerStore.setState(useFileViewerStore.getInitialState(), true);
    localStorage.setItem("orvek:file-viewer", saved);
    await useFileViewerStore.persist.rehydrate();
    viewer().setActiveConversation(null);
    viewer().setWorkspaceRoot("/elsewhere");
    expect(viewer()).toMatchObject({ tabs: [], visible: false });
    saved = localStorage.getItem("orvek:file-viewer") ?? "";
  };
  viewer().setActiveConversation("reefs");
  // What is too large to be kept doesn't take the others along.
  const diffs = [{ oldText: "", newText: "reef ".repeat(100_000) }];
  // The diff holds 500,000 characters. Its tab is missing after the restart, while that of a.md
  // comes back.
  viewer().openDiff([{ path: "b.md", name: "b.md", additions: 1, deletions: 0, diffs }]);
  viewer().openFile("a.md");
  let saved = localStorage.getItem("orvek:file-viewer") ?? "";
  await start();
  // The second start reads what the first one wrote, so an empty welcome page mustn't wipe the
  // tabs of "reefs".
  await start();
  viewer().setActiveConversation("reefs");
  viewer().setWorkspaceRoot("/w");
  expect(viewer()).toMatchObject({ tabs: [{ id: "file:a.md" }], activeTabId: "file:a.md", visible: true });
  await start();
  viewer().setActiveConversation("kelp");
  expect(viewer().tabs).toEqual([]);
});

test("what an earlier version or a fuller window has saved comes back", async () => {
  // Writes a saved state in the form that the persist middleware reads, with its version beside
  // it, and loads it as a start would.
  const load = async (state: object, version: number) => {
    localStorage.setItem("orvek:file-viewer", JSON.stringify({ state, version }));
    await useFileViewerStore.persist.rehydrate();
    return viewer();
  };
  expect(await load({ target: { kind: "file", path: "a.md" }, visible: false }, 1)).toMatchObject({
    tabs: [{ id: "file:a.md" }],
    activeTabId: "file:a.md",
    visible: true,
  });
  // Ten saved tabs are two more than the limit, so 0 and 1 go. The active tab was 1, and the
  // oldest that is left, 2, takes over.
  const tabs = Array.from({ length: 10 }, (_, n) => ({
    id: `file:${n}`,
    target: { kind: "file", path: `${n}` },
  }));
  expect(await load({ tabs, activeTabId: "file:1", visible: true }, 2)).toMatchObject({
    activeTabId: "file:2",
  });
  expect(ids().join("")).toBe("23456789");
});

test("a file of the workspace has one name, and what lies outside is none", () => {
  // Dots are resolved before the comparison, so "/w/../etc/passwd" ends outside the root. "/w2"
  // shares its first letters with "/w" but isn't in it, and the root itself gives an empty name,
  // which can't be opened.
  const cases: [string, string, boolean][] = [
    ["/w/src/a b#1%.md", "src/a b#1%.md", true],
    ["src/./x/../a.md", "src/a.md", true],
    ["/w2/a.md", "/w2/a.md", false],
    ["/w/../etc/passwd", "/etc/passwd", false],
    ["../a.md", "../a.md", false],
    ["/w", "", false],
    ["https://a/b", "https:/a/b", false],
  ];
  for (const [path, relative, opens] of cases) {
    expect(toWorkspaceRelative(path, "/w"), path).toBe(relative);
    expect(isWorkspacePath(path, "/w"), path).toBe(opens);
  }
  expect(toWorkspaceRelative("C:\\w\\src\\a.md", "C:\\w")).toBe("src/a.md");
});
