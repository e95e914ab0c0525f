/** A page of the program that shows another site, in a real window. */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { resolve } from "node:path";
import type { Page } from "playwright-core";
import { build, type Rolldown } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { IpcChannels } from "#bridge/channels.ts";
import { preloadScript } from "#bridge/preload.ts";
import { givenProgram } from "../shell/given-program.ts";

const program = givenProgram();
/**
 * What the page reports through the desktop's log channel, gathered over all tests of the file.
 */
const logged: { event: string; fields: Record<string, unknown> }[] = [];
let site: Server;
let address: string;
/**
 * The server looks at this on every request, so the same address can be refused first and shown at
 * a retry.
 */
let allowsFrames = true;
let page: Page;

beforeAll(async () => {
  site = createServer((request, response) => {
    response.setHeader("content-type", "text/html");
    if (request.url === "/private" && !allowsFrames) response.setHeader("x-frame-options", "DENY");
    // The title repeats the path, which lets a test tell by the title alone where the frame has
    // arrived.
    response.end(`<title>Reefs ${request.url}</title><h1>${request.url}</h1><a href="/next">On</a>`);
  }).listen(0, "127.0.0.1");
  // Port 0 lets the system pick a free port, so the address can be put together only once the
  // server listens.
  await new Promise((resolve) => site.once("listening", resolve));
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  // The bundle stays in memory, and the project's own Vite configuration is left out.
  const { output } = (await build({
    configFile: false,
    logLevel: "error",
    build: { write: false, target: "esnext", rolldownOptions: { input: "screen.tsx" } },
    plugins: [
      {
        name: "screen",
        // The screen's source is the string SCREEN, but its id lies in the project's test folder,
        // so that its imports are resolved as if it were a file there.
        resolveId: (id) => (id === "screen.tsx" ? resolve("test/app", id) : null),
        load: (id) => (id.endsWith("test/app/screen.tsx") ? SCREEN : null),
      },
    ],
  })) as Rolldown.RolldownOutput;
  // A closing script tag inside the code would end the inline script early. With the backslash a
  // JavaScript string keeps the same value, while the HTML parser no longer sees a tag.
  program.pages["/index.html"] =
    `<body style="height: 90vh"><script type="module">${output[0].code.replaceAll("</script", "<\\/script")}</script>`;
  // Listening starts before the window opens, so that its first messages are heard too.
  program.shell.windows.on(IpcChannels.DesktopLog, (_window, message: (typeof logged)[number]) => {
    logged.push(message);
  });
  page = await program.user(
    await program.open("test-app://bundle/index.html", {
      preload: preloadScript({ rawBase: "", updater: { isActive: false, downloadPageUrl: "" } }),
    }),
  );
});

afterAll(() => site.close());

test("the user reads another site, follows its links and comes back", async () => {
  await show(`${address}/first`);
  await page.frameLocator("iframe").getByRole("link").click();
  // After the link the history is /first, /next with the second one current, so there is a way
  // back and none forward. Going back turns both around.
  await navigation(`Reefs /next`, { canGoBack: true, canGoForward: false });
  await page.evaluate("controls.goBack()");
  await navigation(`Reefs /first`, { canGoBack: false, canGoForward: true });
});

test("a site that can't be shown says why, and is there once it can", async () => {
  allowsFrames = false;
  await show(`${address}/private`);
  const notice = page.getByRole("alert");
  await notice.getByText("This page can't be opened in the app").waitFor();
  expect(await notice.getByRole("button").allTextContents()).toEqual(["Retry", "Open in browser"]);
  const failures = logged.filter(({ event }) => event === "webview.load.failed");
  // An array has to match in length as well, so this also says that the failure was logged once
  // and that the earlier test logged none.
  expect(failures).toMatchObject([{ fields: { url: `${address}/private` } }]);

  allowsFrames = true;
  await notice.getByRole("button", { name: "Retry" }).click();
  await notice.waitFor({ state: "detached" });
  await navigation("Reefs /private", {});
});

/**
 * Calls the state setter that the screen puts on globalThis, so a new address renders the same
 * component again instead of loading the window anew.
 */
const show = (url: string) => page.evaluate((to) => (globalThis as unknown as Screen).show(to), url);

/**
 * Looks at the latest value that onNavigate gave. Properties not named in places are ignored, so
 * an empty object checks the title alone.
 */
async function navigation(title: string, places: object): Promise<void> {
  await expect.poll(() => page.evaluate("lastNavigation")).toMatchObject({ title, ...places });
}

interface Screen {
  show(url: string): void;
}

/** As a screen of the program would use it. */
const SCREEN = `
  import { useState } from "react";
  import { createRoot } from "react-dom/client";
  import { DesktopWebPage } from "#app/web-page/desktop-web-page.tsx";
  import "#app/translations/setup.ts";
  import { Kit } from "#ui/kit.tsx";

  const keep = (name) => (value) => Object.assign(globalThis, { [name]: value });
  const keepControls = keep("controls");
  const keepNavigation = keep("lastNavigation");
  function Screen() {
    const [url, setUrl] = useState("");
    globalThis.show = setUrl;
    return url && <DesktopWebPage url={url} onControlsReady={keepControls} onNavigate={keepNavigation} />;
  }
  createRoot(document.body.appendChild(document.createElement("main"))).render(<Kit texts={{}}><Screen /></Kit>);
`;
