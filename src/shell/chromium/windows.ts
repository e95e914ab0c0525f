/*
 * Keeps the set of the program's windows and gives each the same surroundings, to which it adds
 * the channels it owns. A window enters the set once it's open and leaves it when it reports its
 * closing; a crash alone doesn't remove it. Handlers, listeners and the navigation guard go on to
 * the shared channels and navigation.
 */
import type { ShellWindow, ShellWindows, WindowOptions } from "../port.ts";
import { Signal } from "../signal.ts";
import { Channels } from "./channels.ts";
import { ChromiumWindow, type WindowSurroundings } from "./window.ts";

export class ChromiumWindows implements ShellWindows {
  readonly #channels = new Channels();
  readonly #around: WindowSurroundings;
  readonly #windows = new Set<ChromiumWindow>();
  readonly #allClosed = new Signal<[]>();
  readonly onAllClosed = this.#allClosed.listen;

  constructor(around: Omit<WindowSurroundings, "channels">) {
    this.#around = { ...around, channels: this.#channels };
  }

  async create(options: WindowOptions): Promise<ShellWindow> {
    const window = await ChromiumWindow.open(options, this.#around);
    this.#windows.add(window);
    // Listens before the page is prepared, so a window closed during that time still leaves the
    // set.
    window.onClosed(() => {
      this.#windows.delete(window);
      if (this.#windows.size === 0) this.#allClosed.emit();
    });
    await window.prepared();
    return window;
  }

  all(): ShellWindow[] {
    // A copy, so callers can close windows while they go through it.
    return [...this.#windows];
  }

  handle(...handler: Parameters<ShellWindows["handle"]>): void {
    this.#channels.handle(...handler);
  }

  on(...listener: Parameters<ShellWindows["on"]>): void {
    this.#channels.on(...listener);
  }

  onWindowOpen(listener: (url: string) => void): void {
    this.#around.navigation.onWindowOpen(listener);
  }

  setNavigationGuard(...guard: Parameters<ShellWindows["setNavigationGuard"]>): void {
    this.#around.navigation.setNavigationGuard(...guard);
  }
}
