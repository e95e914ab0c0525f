/*
 * Translates between the notification kinds and keys used outside and the fields of the desktop
 * settings, which are read afresh on each call. A field that was never set counts as on; only a
 * stored false turns it off.
 */
import type { NotificationPreferences } from "#bridge/desktop.ts";
import { readDesktopSettings, writeDesktopSettings } from "../desktop-settings.ts";

/** The switch for each kind of notification; other kinds have none. */
const SETTING_FIELD_BY_KIND = {
  waiting_approval: "notifyWaitingApproval",
  conversation_done: "notifyConversationDone",
  conversation_failed: "notifyConversationDone",
} as const;

/**
 * Through "satisfies", a new preference without a field here fails to compile.
 */
const SETTING_FIELD_BY_KEY = {
  waitingApproval: "notifyWaitingApproval",
  conversationDone: "notifyConversationDone",
} as const satisfies Record<keyof NotificationPreferences, string>;

export function isKindEnabled(kind: string): boolean {
  // A kind without a switch can't be turned off.
  if (!isMember(SETTING_FIELD_BY_KIND, kind)) return true;
  return readDesktopSettings()[SETTING_FIELD_BY_KIND[kind]] !== false;
}

export function readNotificationSettings(): NotificationPreferences {
  const { notifyWaitingApproval, notifyConversationDone } = readDesktopSettings();
  return {
    waitingApproval: notifyWaitingApproval !== false,
    conversationDone: notifyConversationDone !== false,
  };
}

export function writeNotificationSetting(key: string, enabled: boolean): void {
  // The key arrives from a page as any string, so it is checked before it picks a field to write.
  if (!isMember(SETTING_FIELD_BY_KEY, key)) throw new Error(`There is no notification setting "${key}".`);
  writeDesktopSettings({ [SETTING_FIELD_BY_KEY[key]]: enabled });
}

function isMember<Table extends object>(table: Table, key: PropertyKey): key is keyof Table {
  // Own members only: "toString" would pass an "in" test through the prototype.
  return Object.hasOwn(table, key);
}
