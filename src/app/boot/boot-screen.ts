import type { ThemeSource } from "#bridge/desktop.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import { resolveScheme } from "#ui/scheme.ts";

/** On the document as long as the boot screen is all there is; the host looks for it. */
export const BOOT_MARKER_ATTRIBUTE = "data-orvek-boot";

const BOOT_BACKGROUND_LIGHT = "#ffffff";
const BOOT_BACKGROUND_DARK = "#0a0a0a";

const BOOT_PALETTES = {
  light: { background: BOOT_BACKGROUND_LIGHT, ring: "rgba(0, 0, 0, 0.12)", ringHead: "rgba(0, 0, 0, 0.45)" },
  dark: {
    background: BOOT_BACKGROUND_DARK,
    ring: "rgba(255, 255, 255, 0.16)",
    ringHead: "rgba(255, 255, 255, 0.5)",
  },
};

const TURN_MS = 700;
const CALM_TURN_MS = 2400;

/** Stands before anything else can, so it brings its own styles and needs neither a file nor a library. */
export function showBootScreen(place: Element | null): void {
  if (!place) return;
  const { background, ring, ringHead } = BOOT_PALETTES[resolveScheme(readSavedThemeSource() ?? "system")];
  place.innerHTML = `
    <div class="boot-screen">
      <style>
        .boot-screen { position: fixed; inset: 0; display: grid; place-items: center; background: ${background}; }
        [data-vibrancy="sidebar"] .boot-screen { background: transparent; }
        .boot-spinner {
          width: 28px; height: 28px; box-sizing: border-box; border-radius: 50%;
          border: 2px solid ${ring}; border-top-color: ${ringHead};
          animation: boot-turn ${TURN_MS}ms linear infinite;
        }
        @keyframes boot-turn { to { transform: rotate(1turn); } }
        @media (prefers-reduced-motion: reduce) { .boot-spinner { animation-duration: ${CALM_TURN_MS}ms; } }
      </style>
      <div class="boot-spinner" role="status" aria-label="Starting Orvek"></div>
    </div>`;
}

/** The user's choice as the last page has left it; undefined where there is none. */
export function readSavedThemeSource(): ThemeSource | undefined {
  try {
    const { theme } = JSON.parse(localStorage.getItem(STORAGE_KEYS.appState) ?? "").state;
    return ["light", "dark", "system"].includes(theme) ? theme : undefined;
  } catch {
    return undefined;
  }
}
