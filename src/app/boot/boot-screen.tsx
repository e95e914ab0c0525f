import { useAppStateStore } from "../stores/app-state.ts";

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

/** Stands before anything else can: it brings its own styles and needs no file. */
export function BootScreen() {
  const { background, ring, ringHead } = BOOT_PALETTES[resolveBootColorScheme()];
  return (
    <div className="boot-screen">
      <style>{`
        .boot-screen { position: fixed; inset: 0; display: grid; place-items: center; background: ${background}; }
        [data-vibrancy="sidebar"] .boot-screen { background: transparent; }
        .boot-spinner {
          width: 28px; height: 28px; box-sizing: border-box; border-radius: 50%;
          border: 2px solid ${ring}; border-top-color: ${ringHead};
          animation: boot-turn 700ms linear infinite;
        }
        @keyframes boot-turn { to { transform: rotate(1turn); } }
        @media (prefers-reduced-motion: reduce) { .boot-spinner { animation-duration: 2400ms; } }
      `}</style>
      <div className="boot-spinner" role="status" aria-label="Starting Orvek" />
    </div>
  );
}

function resolveBootColorScheme(): "light" | "dark" {
  const { theme } = useAppStateStore.getState();
  if (theme === "light" || theme === "dark") return theme;
  return matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";
}
