import type { ConsoleMessage, LoadFailure } from "../port.ts";
import { Signal } from "../signal.ts";

/** What happens to a window, whichever of its pages it happens to. */
export class WindowEvents {
  readonly closed = new Signal<[]>();
  readonly loadFinished = new Signal<[]>();
  readonly loadFailed = new Signal<[LoadFailure]>();
  readonly pageGone = new Signal<[{ reason: string; exitCode: number }]>();
  readonly unresponsive = new Signal<[]>();
  readonly responsive = new Signal<[]>();
  readonly consoleMessage = new Signal<[ConsoleMessage]>();
}
