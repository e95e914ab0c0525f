/*
 * Asks the file history which files a turn has edited, puts the list on the turn's answer in the
 * transcript and returns it. A failed lookup is logged and leaves the list unknown.
 */
import type { AssistantMessage, EditedFile } from "#service-api/messages.ts";
import { findTurnAnswer } from "#transcript/turn-end.ts";
import type { FileHistory } from "../file-history/file-history.ts";
import type { Log } from "../process/log.ts";
import type { TranscriptSaver } from "../transcripts/saver.ts";
import type { TranscriptStore } from "../transcripts/store.ts";
import type { Transcript } from "../transcripts/transcript.ts";

export interface EditedFilesOptions {
  fileHistory: Pick<FileHistory, "editedFiles">;
  transcripts: TranscriptStore;
  saver: TranscriptSaver;
  log: Log;
}

/** Notes on the turn's answer which files the turn has changed, where that is known. */
export function noteEditedFiles(
  transcript: Transcript,
  { conversation, turnId }: { conversation: { id: string; number: number }; turnId: string },
  { fileHistory, transcripts, saver, log }: EditedFilesOptions,
): EditedFile[] | undefined {
  let files: EditedFile[] | undefined;
  try {
    files = fileHistory.editedFiles({ conversationId: conversation.id, turnId }, () => {
      // Saved first, because the edits are then read from the store, not from this object.
      saver.save(transcript);
      return transcripts.editsOfTurn(conversation.number, turnId);
    });
  } catch (error) {
    // Pages can still look into the tool calls.
    log.warn({ conversation: conversation.id, error }, "turn.editedFilesUnknown");
  }
  transcript.settle((entries) => {
    const index = findTurnAnswer(entries);
    const answer = entries[index] as AssistantMessage | undefined;
    // With no answer to carry the list, the caller gets undefined too, even if the lookup
    // succeeded.
    if (!answer) files = undefined;
    if (!answer || (!files && !answer.editedFiles)) return entries;
    // An earlier list is dropped even when the files are now unknown. An empty list is truthy, so
    // it is noted.
    const { editedFiles: _, ...others } = answer;
    return entries.with(index, { ...others, ...(files && { editedFiles: files }) });
  });
  return files;
}
