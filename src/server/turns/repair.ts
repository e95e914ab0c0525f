import type { TranscriptSaver } from "../transcripts/saver.ts";
import type { TranscriptStore } from "../transcripts/store.ts";
import { Transcript } from "../transcripts/transcript.ts";
import type { TurnStore } from "./store.ts";
import { SERVICE_STOPPED, settleTranscript, statusAfter, stopReasonOf } from "./turn-end.ts";

export interface RepairOptions {
  turns: TurnStore;
  transcripts: TranscriptStore;
  saver: TranscriptSaver;
}

/**
 * Ends the turns that were running when the last run of the program broke off. Pages would otherwise wait for them for
 * ever, and ask again what nobody wants to know any more. Answers how many there were.
 */
export function endBrokenTurns({ turns, transcripts, saver }: RepairOptions): number {
  turns.resolveAllRequests();
  const broken = turns.unfinished();
  for (const { id, conversation } of broken) {
    const transcript = new Transcript(transcripts, conversation);
    transcript.reopen(id);
    settleTranscript(transcript, SERVICE_STOPPED);
    saver.save(transcript, () => {
      turns.end(id, stopReasonOf(SERVICE_STOPPED));
      turns.setStatus(conversation, statusAfter(SERVICE_STOPPED));
      transcripts.indexTurn(conversation, id);
    });
  }
  return broken.length;
}
