/*
 * Gathers what a turn has produced, its outputs and edited files, and draws a card for each of the
 * two that isn't empty. An undefined result counts as having nothing.
 */
import type { ConversationMessage } from "#service-api/messages.ts";
import { deriveEditedFiles, type EditedFileDiff, editedFilesFromTurn } from "./edited-files.ts";
import { EditedFilesCard } from "./edited-files-card.tsx";
import { deriveOutputs, type OutputItem } from "./outputs.ts";
import { OutputsSummary } from "./outputs-summary.tsx";

/** What a finished turn leaves behind. */
export interface TurnResults {
  outputs: OutputItem[];
  editedFiles: EditedFileDiff[];
}

export function deriveTurnResults(messages: readonly ConversationMessage[]): TurnResults {
  // The last assistant message with a non-empty list of edited files wins, and lists are not
  // merged: if two messages carry one, the earlier is ignored. If none does, the files are worked
  // out from the messages themselves.
  const told = messages.findLast((message) => message.type === "assistant" && message.editedFiles?.length);
  const files = told?.type === "assistant" ? told.editedFiles : undefined;
  return {
    outputs: deriveOutputs(messages),
    editedFiles: files ? editedFilesFromTurn(files) : deriveEditedFiles(messages),
  };
}

export function hasResults(results?: TurnResults): boolean {
  return results !== undefined && results.outputs.length + results.editedFiles.length > 0;
}

/** Stands under the turn's last words. */
export function TurnResultCards({ outputs, editedFiles }: TurnResults) {
  return (
    <>
      {outputs.length > 0 && <OutputsSummary outputs={outputs} />}
      {editedFiles.length > 0 && <EditedFilesCard files={editedFiles} />}
    </>
  );
}
