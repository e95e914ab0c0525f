/*
 * Turns session updates into a common notice of why the user is waiting and whether that wait is
 * over. readHarnessNotice tries the readers in list order and returns the first notice found, or
 * undefined when no reader recognises the update. One reader translates the kind found in the
 * update's metadata through a table; the other reads back the entry that signInNotice writes, so
 * those two must keep the same key and shape.
 */
import type { SessionUpdate } from "#service-api/messages.ts";
import { metaEntry, PI_ACP_META_KEY } from "./harness-meta.ts";
import { isPlainObject, pickFields } from "./values.ts";

/** What an agent says about itself while it makes the user wait. */
export interface HarnessNotice {
  kind: "retrying" | "compacting" | "signingIn";
  ended: boolean;
  text?: string;
  attempt?: number;
  maxAttempts?: number;
  delayMs?: number;
}

export const PI_NOTICE_KINDS: Readonly<Record<string, Pick<HarnessNotice, "kind" | "ended">>> = {
  auto_retry_start: { kind: "retrying", ended: false },
  auto_retry_end: { kind: "retrying", ended: true },
  auto_compaction_start: { kind: "compacting", ended: false },
  auto_compaction_end: { kind: "compacting", ended: true },
};

export type HarnessNoticeReader = (update: unknown) => HarnessNotice | undefined;

export const HARNESS_NOTICE_READERS: readonly HarnessNoticeReader[] = [piNoticeReader, signInNoticeReader];

export function readHarnessNotice(update: unknown): HarnessNotice | undefined {
  for (const read of HARNESS_NOTICE_READERS) {
    const notice = read(update);
    if (notice) return notice;
  }
  return undefined;
}

export function piNoticeReader(update: unknown): HarnessNotice | undefined {
  const notice = readPiNotice(update);
  // The own-property check keeps inherited names such as "toString" from passing as a known kind.
  if (typeof notice?.kind !== "string" || !Object.hasOwn(PI_NOTICE_KINDS, notice.kind)) return undefined;
  return {
    ...(PI_NOTICE_KINDS[notice.kind] as Pick<HarnessNotice, "kind" | "ended">),
    ...pickFields(notice, ["text"], ["attempt", "maxAttempts", "delayMs"]),
  };
}

const SIGN_IN_META_KEY = "signIn";

/** No agent says this itself: the service tells it of one that waits for its user in a browser. */
export function signInNotice(isWaiting: boolean): SessionUpdate {
  return { sessionUpdate: "session_info_update", _meta: { [SIGN_IN_META_KEY]: { isWaiting } } };
}

function signInNoticeReader(update: unknown): HarnessNotice | undefined {
  const told = metaEntry(update, SIGN_IN_META_KEY);
  // Only a literal true keeps the wait open; a missing or different isWaiting counts as ended.
  return told && { kind: "signingIn", ended: told.isWaiting !== true };
}

export function readPiNotice(record: unknown): Record<string, unknown> | undefined {
  const notice = metaEntry(record, PI_ACP_META_KEY)?.notice;
  return isPlainObject(notice) ? notice : undefined;
}
