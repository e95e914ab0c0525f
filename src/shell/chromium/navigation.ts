import type { ShellWindows } from "../port.ts";
import type { Schemes } from "./schemes.ts";

/** Where pages may go, and who hears of the addresses at which they may not. */
export class Navigation implements Pick<ShellWindows, "onWindowOpen" | "setNavigationGuard"> {
  readonly #schemes: Schemes;
  #onWindowOpen: (url: string) => void = () => undefined;
  #allows: (url: string) => boolean = () => true;
  #onRefused: (url: string) => void = () => undefined;

  constructor(schemes: Schemes) {
    this.#schemes = schemes;
  }

  onWindowOpen(listener: (url: string) => void): void {
    this.#onWindowOpen = listener;
  }

  setNavigationGuard(guard: (url: string) => boolean, onRefused: (url: string) => void): void {
    this.#allows = guard;
    this.#onRefused = onRefused;
  }

  /** A page wanted a new window for one of the browser's addresses. */
  windowRefused(browserUrl: string): void {
    this.#onWindowOpen(this.#schemes.programUrl(browserUrl));
  }

  /** Whether a top page may go to one of the browser's addresses; the program hears of it when not. */
  allows(browserUrl: string): boolean {
    const allowed = this.#allows(this.#schemes.programUrl(browserUrl));
    if (!allowed) this.refused(browserUrl);
    return allowed;
  }

  refused(browserUrl: string): void {
    this.#onRefused(this.#schemes.programUrl(browserUrl));
  }
}
