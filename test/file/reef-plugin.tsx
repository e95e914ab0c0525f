/** A plug-in that exists only for tests: it adds one thing to each place beside a conversation. */
import { Fish } from "lucide-react";
import { useState } from "react";
import type { PluginUi } from "#plugin-ui/plugin-ui.ts";

const reefs: PluginUi = {
  id: "reefs",
  uiSlots: {
    envRow: { useRow: ({ conversationId }) => (conversationId ? () => <p>Tide: low</p> : null) },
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

function ReefMap({ embedded, subPath }: { embedded?: true; subPath: string }) {
  const [buoys, setBuoys] = useState(0);
  return (
    <button type="button" onClick={() => setBuoys(buoys + 1)}>
      {embedded && `Buoys${subPath}: ${buoys}`}
    </button>
  );
}

export const pluginUis = [reefs];
