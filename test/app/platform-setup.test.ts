import { afterAll, beforeAll, expect, test } from "vitest";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";
import { openPages, type Pages } from "./pages.ts";

let platform: StandInPlatform;
let pages: Pages;
beforeAll(async () => {
  platform = await startPlatform();
  // Both records belong to the same user. The serving is the one service that the settings count
  // later.
  platform.records.create("key", { value: "key" }, "user-1");
  platform.records.create("serving", { name: "corals-7b", workspace_id: "space-main" }, "user-1");
  pages = await openPages({ home: scratchFolder() });
});
afterAll(async () => {
  await pages?.close();
  await platform?.close();
});

test("a user is let in by the platform's page, after it was away and has refused once, sees its models and leaves", async () => {
  const page = await pages.open("/plugins");
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const openDialog = () => page.getByRole("heading", { name: "Vantrel" }).click();
  const decide = async (answer: string) => {
    // Waiting has to begin before the click, or a popup that opens at once would be missed. The
    // promise is therefore stored and awaited only afterwards.
    const popup = page.waitForEvent("popup");
    await press("Start login");
    await (await popup).getByRole("button", { name: answer }).click();
  };
  const dialog = page.getByRole("dialog", { name: "Vantrel" });
  const enabled = page.getByRole("switch", { name: "Vantrel", exact: true });

  await openDialog();
  await press("Install");
  await press("Next");
  await dialog.getByLabel("Vantrel platform URL").fill(platform.cloudUrl);
  await platform.goAway();
  await press("Start login");
  await dialog.getByText("Cannot reach the Vantrel platform").waitFor();
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  // The dialog has kept the address, so Retry goes on without typing it again.
  await platform.comeBack();
  await press("Retry");
  await decide("拒绝");
  await dialog.getByText("Authorization failed").waitFor();
  await press("Retry");
  await decide("允许");
  await dialog.getByText("hi, 练习用户").waitFor();
  expect(await seriousFaults(page, "[role=dialog]")).toEqual([]);
  await press("Done");
  await dialog.waitFor({ state: "hidden" });
  expect(await enabled.isChecked()).toBe(true);

  // A new window has its own browser context, so what it shows of the login comes from the service
  // and not from the first window.
  const settings = await pages.open("/setting/model");
  await settings.getByRole("tab", { name: "Platform-hosted" }).click();
  await settings.getByText("1 service in use").waitFor();
  await settings.getByRole("switch", { name: "corals-7b" }).click();
  await settings.getByText("0 services in use").waitFor();
  expect(await seriousFaults(settings, "main")).toEqual([]);
  await settings.context().close();

  // Disconnecting leads back to the field for the address. Once that is cancelled, the switch is
  // gone altogether, not just off.
  await openDialog();
  await press("Disconnect");
  await dialog.getByLabel("Vantrel platform URL").waitFor();
  await press("Cancel");
  await enabled.waitFor({ state: "detached" });
  await page.context().close();
});
