import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Session } from "./pipe.ts";

const SOURCES = ["system", "light", "dark"] as const;
export type ColorSchemeSource = (typeof SOURCES)[number];

/**
 * Makes all pages light or dark, or lets them follow the desktop. The last choice is kept in a file: at the next start a
 * window needs its colour before any page can say what its user likes.
 */
export class ColorScheme {
  /** Whether the user has made the whole desktop dark. */
  isDesktopDark = false;

  readonly #file: string;
  readonly #first: ColorSchemeSource;
  readonly #sessions = new Set<Session>();
  #source: ColorSchemeSource;

  constructor(file: string) {
    this.#file = file;
    this.#first = lastSource(file);
    this.#source = this.#first;
  }

  get isDark(): boolean {
    return this.#source === "system" ? this.isDesktopDark : this.#source === "dark";
  }

  set(source: ColorSchemeSource): void {
    if (source === this.#source) return;
    this.#source = source;
    for (const session of this.#sessions) this.#emulate(session).catch(() => undefined);
    mkdirSync(dirname(this.#file), { recursive: true });
    writeFileSync(this.#file, source);
  }

  /** Holds for this page from now on; frames from elsewhere don't follow the page around them. */
  applyTo(session: Session): Promise<unknown> {
    this.#sessions.add(session);
    session.ended.then(() => this.#sessions.delete(session));
    return this.#emulate(session);
  }

  #emulate(session: Session): Promise<unknown> {
    return session.send("Emulation.setEmulatedMedia", {
      features: [
        { name: "prefers-color-scheme", value: this.#source === "system" ? this.#ofDesktop : this.#source },
      ],
    });
  }

  /** Nothing lets the browser follow the desktop; but one that was started dark takes the desktop for dark. */
  get #ofDesktop(): string {
    return this.#first === "dark" && !this.isDesktopDark ? "light" : "";
  }
}

function lastSource(file: string): ColorSchemeSource {
  try {
    const text = readFileSync(file, "utf8");
    return SOURCES.find((source) => source === text) ?? "system";
  } catch {
    // The first start.
    return "system";
  }
}
