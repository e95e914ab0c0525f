/*
 * Drives the notification handlers through a fake shell, from the IPC call of a page to the click
 * that leads back to a route. Before each test a new shell gets one open window whose page has
 * reported /here as its route. Calls within a test build on the state that earlier ones left.
 */
import { beforeEach, expect, test, vi } from "vitest";

// vi.hoisted runs this ahead of the static imports, so the fixture does its work before the
// modules under test are loaded.
await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import { IpcChannels } from "../../src/bridge/channels.ts";
import { registerNotificationIpc } from "../../src/main/notifications/notifications.ts";
import { createFakeShell, type FakeShell } from "../fixtures/fake-shell.ts";

let shell: FakeShell;
const openWindow = () => shell.windows.create({} as never);
beforeEach(async () => {
  shell = createFakeShell();
  registerNotificationIpc(shell, async () => {
    if (shell.open().length === 0) await openWindow();
  });
  await openWindow();
  await shell.call(IpcChannels.NotificationSetActiveRoute, "/here");
});

const settled = () => new Promise(setImmediate);
async function notify(kind: string, route?: string): Promise<number> {
  const before = shell.shown.length;
  await shell.call(IpcChannels.NotificationShow, { kind, title: "Done", body: "", route });
  await settled();
  return shell.shown.length - before;
}

test("nobody is told what is before their eyes, or what they don't want to hear", async () => {
  expect(await notify("conversation_done", "/here")).toBe(0);
  expect(await notify("conversation_done")).toBe(0);
  expect(await notify("conversation_done", "/there")).toBe(1);
  for (const window of shell.open()) window.isInFront = false;
  expect(await notify("conversation_done", "/here")).toBe(1);

  await shell.call(IpcChannels.NotificationSetSetting, "conversationDone", false);
  // A failed conversation falls under the conversationDone setting, while a kind without a setting
  // of its own is still shown.
  expect(await notify("conversation_failed", "/there")).toBe(0);
  expect(await notify("waiting_approval", "/there")).toBe(1);
  expect(await notify("something_new", "/there")).toBe(1);
  expect(await shell.call(IpcChannels.NotificationGetSettings)).toEqual({
    waitingApproval: true,
    conversationDone: false,
  });
});

test("a click reaches the page once, also one that isn't there yet", async () => {
  await notify("waiting_approval", "/first");
  await notify("waiting_approval", "/second");
  await shell.open()[0]?.close();
  // Both clicks begin without a ready page: the first opens a window, the second finds it, so one
  // window remains.
  for (const { click } of shell.shown) {
    click();
    await settled();
  }
  expect(shell.open()).toHaveLength(1);

  await shell.call(IpcChannels.NotificationSetRendererReady, true);
  // The later click has replaced the route of the earlier one, and taking it empties the place.
  expect(await shell.call(IpcChannels.NotificationTakePendingActivation)).toEqual({ route: "/second" });
  expect(await shell.call(IpcChannels.NotificationTakePendingActivation)).toBe(null);

  shell.done.length = 0;
  shell.shown[0]?.click();
  await settled();
  // A page that is ready gets the route as an event, so nothing may stay behind to be taken a
  // second time.
  expect(shell.done).toEqual(["focus", 'notification:activated [{"route":"/first"}]']);
  expect(await shell.call(IpcChannels.NotificationTakePendingActivation)).toBe(null);
});
