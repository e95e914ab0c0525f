import type { ShellApp } from "../port.ts";
import type { Session } from "./pipe.ts";

type Source = Parameters<ShellApp["setColorScheme"]>[0];

/** Makes all pages light or dark, or lets them follow the desktop. */
export class ColorScheme {
  /** Whether the user has made the whole desktop dark. */
  isDesktopDark = false;

  readonly #sessions = new Set<Session>();
  #source: Source = "system";
  /** Whether the first window was dark, and with it the browser's own surfaces. */
  #startedDark: boolean | undefined;

  get isDark(): boolean {
    return this.#source === "system" ? this.isDesktopDark : this.#source === "dark";
  }

  set(source: Source): void {
    this.#source = source;
    for (const session of this.#sessions) this.#emulate(session).catch(() => undefined);
  }

  /** Holds for this page from now on; frames from elsewhere don't follow the page around them. */
  applyTo(session: Session): Promise<unknown> {
    this.#startedDark ??= this.isDark;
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
    return this.#startedDark && !this.isDesktopDark ? "light" : "";
  }
}
