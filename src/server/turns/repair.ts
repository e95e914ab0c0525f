import { Transcript } from "../transcripts/transcript.ts";
import { type EditedFilesOptions, noteEditedFiles } from "./edited-files.ts";
import type { TurnStore } from "./store.ts";
import { SERVICE_STOPPED, settleTranscript, statusAfter, stopReasonOf } from "./turn-end.ts";

export interface RepairOptions extends EditedFilesOptions {
  turns: TurnStore;
}

/**
 * Ends the turns that were running when the last run of the program broke off. Pages would otherwise wait for them for
 * ever, and ask again what nobody wants to know any more. Answers how many there were.
 */
export function endBrokenTurns({ turns, ...options }: RepairOptions): number {
  const { transcripts, saver } = options;
  turns.resolveAllRequests();
  const broken = turns.unfinished();
  for (const { id, conversation, conversationId } of broken) {
    const transcript = new Transcript(transcripts, conversation);
    transcript.reopen(id);
    settleTranscript(transcript, SERVICE_STOPPED);
    const turn = { conversation: { id: conversationId, number: conversation }, turnId: id };
    noteEditedFiles(transcript, turn, options);
    saver.save(transcript, () => {
      turns.end(id, stopReasonOf(SERVICE_STOPPED));
      turns.setStatus(conversation, statusAfter(SERVICE_STOPPED));
      transcripts.indexTurn(conversation, id);
    });
  }
  return broken.length;
}
