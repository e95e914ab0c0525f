import type { ShellNotifications } from "../port.ts";
import { hasSessionBus, runDesktopProgram } from "./desktop-program.ts";
import { findProgram } from "./find-program.ts";

const SENDER = "notify-send";
/** What the sender prints when the user clicks. */
const CLICKED = "default";
/**
 * More than desktops show. The system refuses to start a program with very long arguments, and shows arguments to
 * everybody on the machine.
 */
const LONGEST_BODY = 200;

export class DesktopNotifications implements ShellNotifications {
  readonly #programName: string;

  constructor(programName: string) {
    this.#programName = programName;
  }

  async supported(): Promise<boolean> {
    if (!hasSessionBus() || !findProgram(SENDER)) return false;
    const asking = findProgram("gdbus");
    if (!asking) return true;
    // Also starts the desktop's notification service where that runs on demand.
    const { code } = await runDesktopProgram(asking, [
      "call",
      "--session",
      "--dest=org.freedesktop.Notifications",
      "--object-path=/org/freedesktop/Notifications",
      "--method=org.freedesktop.Notifications.GetServerInformation",
    ]);
    return code === 0;
  }

  show({ title, body }: { title: string; body: string }, onClick: () => void): void {
    const args = [
      `--app-name=${this.#programName}`,
      `--action=${CLICKED}=Open`,
      "--",
      title,
      escapeMarkup(body.length > LONGEST_BODY ? `${body.slice(0, LONGEST_BODY)}…` : body),
    ];
    runDesktopProgram(SENDER, args).then(
      ({ code, output, errors }) => {
        if (output.trim() === CLICKED) onClick();
        else if (code !== 0) console.error(`The notification "${title}" failed: ${errors.trim()}`);
      },
      (error) => console.error(`The notification "${title}" failed:`, error),
    );
  }
}

/** Notification services read the body as markup. */
function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
