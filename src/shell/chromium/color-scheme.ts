import type { Session } from "./pipe.ts";

export type ColorSchemeSource = "system" | "light" | "dark";

/** Makes all pages light or dark, or lets them follow the desktop. */
export class ColorScheme {
  #source: ColorSchemeSource = "system";
  readonly #sessions = new Set<Session>();

  get source(): ColorSchemeSource {
    return this.#source;
  }

  set(source: ColorSchemeSource): void {
    this.#source = source;
    for (const session of this.#sessions) this.#emulate(session).catch(() => undefined);
  }

  /** Holds for this page from now on; frames from elsewhere don't follow the page around them. */
  applyTo(session: Session): Promise<unknown> {
    this.#sessions.add(session);
    session.ended.then(() => this.#sessions.delete(session));
    return this.#emulate(session);
  }

  #emulate(session: Session): Promise<unknown> {
    const value = this.#source === "system" ? "" : this.#source;
    return session.send("Emulation.setEmulatedMedia", {
      features: [{ name: "prefers-color-scheme", value }],
    });
  }
}
