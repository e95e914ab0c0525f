/*
 * Starts the gallery page: mounts it into the root element, wrapped in `Kit`, which receives the
 * interface texts. The query string sets the starting theme and colour, after which the two header
 * controls take over through state. The hash then decides between the full-page frame and the
 * three columns of samples.
 */
import "./gallery.css";
import { useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { Kit } from "../kit.tsx";
import type { Theme } from "../scheme.ts";
import { Select } from "../select.tsx";
import { type ColorTheme, useTheme } from "../theme.ts";
import { ToggleGroup } from "../toggle-group.tsx";
import { Buttons } from "./buttons.tsx";
import { Floating } from "./floating.tsx";
import { Forms } from "./forms.tsx";
import { Frame } from "./frame.tsx";
import { Pieces } from "./pieces.tsx";
import { Surfaces } from "./surfaces.tsx";

const texts = {
  close: "Close",
  clear: "Clear",
  cancel: "Cancel",
  confirm: "Confirm",
  loading: "Loading...",
  noResults: "No results",
  // A function because the label contains the entry's name: "README.md" gives "Remove README.md".
  remove: (entry: string) => `Remove ${entry}`,
  toggleSidebar: "Toggle sidebar",
  expand: "Expand",
  collapse: "Collapse",
  notifications: "Notifications",
};

/**
 * The order here is the order in the select. The type rejects an unknown name but does not report
 * one that is left out.
 */
const COLOR_THEMES: ColorTheme[] = ["neutral", "green", "yellow", "blue", "purple"];

/** Every control in every state. The address chooses the side: #frame, and ?theme=dark&color=blue&lang=zh. */
function Gallery() {
  // Parsed on each render, yet it matters only on the first, since `useState` ignores its argument
  // afterwards.
  const asked = new URLSearchParams(location.search);
  // A missing parameter gives null and so "system". The cast checks nothing at run time, so the
  // address has to spell the theme exactly.
  const [theme, setTheme] = useState((asked.get("theme") ?? "system") as Theme);
  const [colorTheme, setColorTheme] = useState((asked.get("color") ?? "neutral") as ColorTheme);
  // Called before the hash is tested, so the frame gets the theme too.
  useTheme(theme, colorTheme);
  // The empty dependency list makes this run on mount, not on later theme changes.
  useEffect(() => {
    document.documentElement.lang = new URLSearchParams(location.search).get("lang") ?? "en";
  }, []);

  // Has to stay below the hooks, which React needs in the same order on every render.
  if (location.hash === "#frame") return <Frame />;
  return (
    <main className="h-full overflow-y-auto bg-background">
      <div className="mx-auto w-[1440px] px-10 pt-10 pb-14">
        <header className="flex items-end gap-3">
          <div className="flex-1">
            <h1 className="font-semibold text-2xl tracking-[-0.014em]">Controls</h1>
            <p className="text-muted-foreground">Every control of the kit in its states.</p>
          </div>
          <ToggleGroup
            aria-label="Theme"
            value={theme}
            onValueChange={setTheme}
            options={(["light", "dark", "system"] as const).map((value) => ({ value, label: value }))}
          />
          <Select
            aria-label="Colour theme"
            className="w-32"
            value={colorTheme}
            onValueChange={setColorTheme}
            options={COLOR_THEMES.map((value) => ({ value, label: value }))}
          />
        </header>
        <div className="mt-7 grid grid-cols-3 items-start gap-10 *:flex *:min-w-0 *:flex-col *:gap-8">
          <div>
            <Buttons />
            <Forms />
          </div>
          <div>
            <Floating />
            <Surfaces />
          </div>
          <div>
            <Pieces />
          </div>
        </div>
      </div>
    </main>
  );
}

// The page must already contain the "root" element when this module runs.
createRoot(document.getElementById("root") as HTMLElement).render(
  <Kit texts={texts}>
    <Gallery />
  </Kit>,
);
