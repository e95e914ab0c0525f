/*
 * Reports edits under the id of the session that makes them.
 */
import type { ExtensionAPI } from "@earendil-works/pi-coding-agent";
import { reportEdits } from "./report-edits.ts";

export default function fileHistory(pi: ExtensionAPI): void {
  reportEdits(pi);
}
