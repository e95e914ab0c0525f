/*
 * Leads every way of ending the program to `#end`. A signal calls `quit`, which asks the listeners
 * and, unless one holds it, calls `exit`; that closes the windows and then ends the process or
 * replaces it with a new run.
 */
import type { ShellApp, ShellSettings } from "../port.ts";
import { Signal } from "../signal.ts";
import { isProgram } from "./find-program.ts";

const QUIT_SIGNALS = ["SIGTERM", "SIGINT", "SIGHUP"] as const;

/** How the program ends: asked first, at once, or to start again. */
export class Quitting implements Pick<ShellApp, "onBeforeQuit" | "quit" | "exit" | "relaunch"> {
  readonly #beforeQuit = new Signal<[{ hold(): void }]>();
  readonly onBeforeQuit = this.#beforeQuit.listen;
  readonly #successor: ShellSettings["relaunchCommand"];
  readonly #closeAll: () => Promise<void>;
  #relaunch = false;
  #exiting: Promise<never> | undefined;

  constructor(successor: ShellSettings["relaunchCommand"], closeAll: () => Promise<void>) {
    this.#successor = successor;
    this.#closeAll = closeAll;
    for (const signal of QUIT_SIGNALS) process.on(signal, () => this.quit());
  }

  readonly quit = (): void => {
    if (this.#exiting) return;
    let held = false;
    this.#beforeQuit.emit({
      hold() {
        held = true;
      },
    });
    // Read right after the listeners were told, so a later `hold` has no effect.
    if (!held) this.exit(0);
  };

  readonly exit = (code: number): Promise<never> => {
    // Later calls get the first one's promise, and the first exit code stands.
    this.#exiting ??= this.#closeAll().then(
      () => this.#end(code),
      (error) => {
        console.error("The windows could not be closed in order:", error);
        return this.#end(code);
      },
    );
    return this.#exiting;
  };

  readonly relaunch = (): void => {
    // Only a mark; it takes effect when the program ends.
    this.#relaunch = true;
  };

  #end(code: number): never {
    if (this.#relaunch) this.#startAgain();
    process.exit(code);
  }

  /** The new run takes over this process, so that whoever started the program goes on waiting for it. */
  #startAgain(): void {
    const { path, args } = this.#successor;
    if (!process.execve || !isProgram(path)) {
      console.error(`The program could not be started again: ${path}`);
      return;
    }
    // `execve` runs no exit listeners, so they are called by hand, such as the one that ends open
    // dialogs.
    process.emit("exit", 0);
    process.execve(path, [path, ...args], process.env);
  }
}
