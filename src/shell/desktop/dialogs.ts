/*
 * Shows dialogs by running zenity or kdialog and reading what it prints. Each public method picks
 * one question from the table, and `#ask` finds an installed program, runs it with that question's
 * arguments and tells an answer from a cancelled dialog and a failure. Failures reach the caller
 * when a path is to be chosen; messages to the user only log them, as their text is on the error
 * output already.
 */
import { homedir } from "node:os";
import type { ShellDialogs } from "../port.ts";
import { runDesktopProgram } from "./desktop-program.ts";
import { findProgram } from "./find-program.ts";

/**
 * Builds the arguments for each kind of dialog. They go to the program as a list without a shell,
 * so titles and paths need no quoting.
 */
interface DialogProgram {
  folder(title: string, start: string): string[];
  save(title: string, path: string): string[];
  error(title: string, text: string): string[];
  field(title: string, text: string, value: string): string[];
}

/** The desktops' own programs for dialogs, and how each is asked. */
const PROGRAMS: Record<string, DialogProgram> = {
  zenity: {
    // The slash at the end makes zenity open inside the folder instead of selecting it in its
    // parent.
    folder: (title, start) => ["--file-selection", "--directory", `--title=${title}`, `--filename=${start}/`],
    save: (title, path) => [
      "--file-selection",
      "--save",
      "--confirm-overwrite",
      `--title=${title}`,
      `--filename=${path}`,
    ],
    // zenity reads backslash escapes in this text: without the doubling, the `\n` in `C:\new`
    // would become a line break.
    error: (title, text) => [
      "--error",
      "--no-markup",
      `--title=${title}`,
      `--text=${text.replaceAll("\\", "\\\\")}`,
    ],
    field: (title, text, value) => [
      "--entry",
      "--width=600",
      `--title=${title}`,
      `--text=${text}`,
      `--entry-text=${value}`,
    ],
  },
  kdialog: {
    folder: (title, start) => ["--title", title, "--getexistingdirectory", start],
    save: (title, path) => ["--title", title, "--getsavefilename", path],
    error: (title, text) => ["--title", title, "--error", text],
    field: (title, text, value) => ["--title", title, "--inputbox", text, value],
  },
};

/**
 * Both a cancelled dialog and a missing display can end with code 1; only the error output tells
 * them apart.
 */
const NO_DISPLAY = /cannot open display|could not connect to display/i;

export class DesktopDialogs implements ShellDialogs {
  readonly #programName: string;

  constructor(programName: string) {
    this.#programName = programName;
  }

  selectFolder(): Promise<string | null> {
    return this.#choosePath((program) => program.folder(this.#programName, homedir()));
  }

  saveFile(suggestedPath: string): Promise<string | null> {
    return this.#choosePath((program) => program.save(this.#programName, suggestedPath));
  }

  showError(title: string, text: string): Promise<void> {
    return this.#tell(`${title}: ${text}`, (program) => program.error(title, text));
  }

  showToCopy(title: string, text: string, value: string): Promise<void> {
    return this.#tell(`${title}: ${text} ${value}`, (program) => program.field(title, text, value));
  }

  async #tell(line: string, dialog: (program: DialogProgram) => string[]): Promise<void> {
    // Whoever started the program in a terminal, or reads its output later, learns of it as well.
    console.error(line);
    try {
      await this.#ask(dialog);
    } catch (error) {
      console.error(error instanceof Error ? error.message : error);
    }
  }

  async #choosePath(question: (program: DialogProgram) => string[]): Promise<string | null> {
    // Takes off just the one line break that the program adds, as a path may itself end in white
    // space. An empty answer, from a cancelled dialog, becomes null.
    return (await this.#ask(question)).replace(/\n$/, "") || null;
  }

  /** What the user chose; nothing when the dialog was cancelled. */
  async #ask(question: (program: DialogProgram) => string[]): Promise<string> {
    const isKde = /KDE/i.test(process.env.XDG_CURRENT_DESKTOP ?? "");
    // Puts kdialog first on KDE and zenity first elsewhere. Looking at `a` alone is enough because
    // there are just two names.
    const names = Object.keys(PROGRAMS).sort((a) => ((a === "kdialog") === isKde ? -1 : 1));
    for (const name of names) {
      const path = findProgram(name);
      // Only a program that isn't installed leads on to the next name; the first one found decides
      // the outcome.
      if (!path) continue;
      const { code, output, errors } = await runDesktopProgram(
        path,
        question(PROGRAMS[name] as DialogProgram),
      );
      if (code === 0) return output;
      if (code === 1 && !NO_DISPLAY.test(errors)) return "";
      throw new Error(`The dialog could not be shown: ${errors.trim() || `${name} ended with ${code}`}`);
    }
    throw new Error(
      `${this.#programName} needs zenity or kdialog to show dialogs. ` +
        `On Debian or Ubuntu, install it with "apt-get install zenity".`,
    );
  }
}
