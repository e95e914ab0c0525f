/** A plug-in that exists only for tests: it adds one thing to each place beside a conversation. */
import { Fish } from "lucide-react";
import { useEffect, useState } from "react";
import { FileBrowser } from "#file/browser/file-browser.tsx";
import { FileSystemScope } from "#file/file-system.ts";
import type { PluginUi } from "#plugin-ui/plugin-ui.ts";
import type { FileSystemProvider } from "#service-client/file-system.ts";

/**
 * ReefMap stands further down, yet may be named here, because a function declaration is hoisted.
 */
const reefs: PluginUi = {
  id: "reefs",
  uiSlots: {
    envRow: { useRow: ({ conversationId }) => (conversationId ? () => <p>Tide: low</p> : null) },
    turnObserver: {
      // The effect names no dependencies, so it runs after each render. While a turn is being
      // processed and holds a call titled "Draw a map", each of those runs hands turnOnce a
      // callback, so a single opening of the app rests on turnOnce.
      useTurnObserver({ isProcessing, toolCalls, turnOnce, autoOpenApp }) {
        useEffect(() => {
          const drewMap = toolCalls.some(({ title }) => title === "Draw a map");
          if (isProcessing && drewMap) turnOnce(() => autoOpenApp("/apps/reefs/map"));
        });
      },
    },
    referenceRows: {
      useRows: () => ({
        labelKey: "Charts",
        rows: [
          { id: "north", title: "North side", url: "https://charts.reefs.org/north" },
          { id: "south", title: "South side", hint: "Not surveyed" },
        ],
      }),
    },
  },
  appUi: {
    entries: [
      { id: "map", titleKey: "Reef map", icon: Fish, showAddInPanel: () => true, Component: ReefMap },
    ],
  },
  fileUi: { viewers: [{ kinds: ["notebook"], Component: ({ fileName }) => <p>Pages of {fileName}</p> }] },
};

/**
 * Without embedded the button has no text, since React draws nothing for undefined. With subPath
 * "/a" and two clicks it reads "Buoys/a: 2".
 */
function ReefMap({ embedded, subPath }: { embedded?: true; subPath: string }) {
  const [buoys, setBuoys] = useState(0);
  return (
    <>
      <button type="button" onClick={() => setBuoys(buoys + 1)}>
        {embedded && `Buoys${subPath}: ${buoys}`}
      </button>
      <FileSystemScope value={buoyFiles}>
        <FileBrowser onSelectFile={() => {}} />
      </FileSystemScope>
    </>
  );
}

/** Files that lie elsewhere than on the disk, and take others. */
const stored = ["tides.csv"];
/**
 * The list lives at module level, so uploads outlast an unmounted ReefMap and show up at the next
 * call of list.
 */
const buoyFiles: FileSystemProvider = {
  workspaceId: "buoys",
  list: async () => stored.map((name) => ({ name, path: name, kind: "file" as const })),
  search: async () => [],
  readText: async () => "",
  rawUrl: () => "",
  rename: async () => {},
  remove: async () => {},
  // The throw comes before the push, so a refused upload rejects and leaves the list as it was.
  async upload(path) {
    if (path === "too-large.bin") throw new Error("The buoy is full.");
    stored.push(path);
  },
};

export const pluginUis = [reefs];
