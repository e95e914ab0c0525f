/*
 * Kills real browser processes with SIGKILL and checks that the window gets its page back, then
 * loads an address that refuses connections and checks the reported error. The victims are found
 * by their command lines under /proc, so the tests need a system that has it. Recovery relies on
 * the handler the first test installs: it reloads the window when its page is gone. Both tests
 * share one program.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { givenProgram } from "./given-program.ts";

const program = givenProgram();

/** Ends processes of this test's own browser. */
function kill(kind: "renderer" | "gpu-process" | "browser"): void {
  for (const pid of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    let command: string;
    try {
      command = readFileSync(`/proc/${pid}/cmdline`, "utf8");
    } catch {
      // A process may end between the listing and this read, so an unreadable one is passed over.
      continue;
    }
    // The closing slash keeps out a home folder whose name merely begins with this one.
    const isMine = command.includes(`--user-data-dir=${process.env.HOME}/`);
    const isBrowser = command.includes("--app=");
    if (isMine && (kind === "browser" ? isBrowser : command.includes(`--type=${kind}`))) {
      process.kill(Number(pid), "SIGKILL");
    }
  }
}

test("a window comes back with its page, whatever part of the browser died", async () => {
  program.pages["/"] = "<title>Alive</title>";
  const window = await program.open("test-app://bundle/#/chat");
  const gone = vi.fn();
  const helperGone = vi.fn();
  window.onPageGone((how) => {
    gone(how);
    window.reload();
  });
  program.shell.app.onChildProcessGone(helperGone);

  for (const [kind, reason] of [
    ["renderer", "killed"],
    ["browser", "crashed"],
  ] as const) {
    kill(kind);
    // The mock isn't cleared between rounds; the differing reasons make each round wait for its
    // own call.
    await vi.waitFor(() => expect(gone).toHaveBeenCalledWith(expect.objectContaining({ reason })));
    await vi.waitFor(async () => expect(await window.evaluate("document.title")).toBe("Alive"));
    expect(window.url()).toBe("test-app://bundle/#/chat");
  }
  expect(program.shell.windows.all()).toEqual([window]);

  kill("gpu-process");
  const helper = expect.objectContaining({ type: "GPU", reason: "killed" });
  await vi.waitFor(() => expect(helperGone).toHaveBeenCalledWith(helper));
  // Asked once, without waiting: the page must have lived through the loss of its helper.
  expect(await window.evaluate("document.title")).toBe("Alive");
});

test("a page that can't be loaded tells why", async () => {
  const window = await program.open("test-app://bundle/");
  const failed = vi.fn();
  window.onLoadFailed(failed);
  await window.load("http://127.0.0.1:65000/");
  await vi.waitFor(() =>
    expect(failed).toHaveBeenCalledWith({
      errorCode: -102,
      errorDescription: "net::ERR_CONNECTION_REFUSED",
      validatedURL: "http://127.0.0.1:65000/",
      isMainFrame: true,
    }),
  );
});
