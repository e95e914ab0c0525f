import { setTimeout as pause } from "node:timers/promises";
import { AgentFailure, type AgentSession } from "../agents/port.ts";
import type { ConversationAgent } from "./conversation-agent.ts";
import { agentFailed, agentGone, type TurnEnd } from "./turn-end.ts";

/** Somebody wants the turn to end: the user, the clock or the end of the program. */
export interface StopOrder {
  end: TurnEnd;
  /** How long the agent may take to finish what it is doing. */
  patienceMs: number;
  /** Whether the agent can have finished by itself at that very moment, which then counts. */
  mayBeDone?: boolean;
}

export interface Prompt {
  text: string;
  files: string[];
  /** Asked for when the agent is ready, since only then it is known what it has to be told. */
  reminders(): string[];
}

/** The words of a dying agent arrive a moment after its connection has broken. */
const LAST_WORDS_WAIT_MS = 1000;

/** Takes a prompt through the agent. Whoever ends the turn first decides how it ended. */
export async function runPrompt(
  agent: ConversationAgent,
  prompt: Prompt,
  stopped: Promise<StopOrder>,
): Promise<TurnEnd> {
  const start = agent.session({ isAwaited: true }).then(
    (session) => ({ session }),
    (error) => ({ end: agentFailed(error) }),
  );
  // A start that is no longer waited for goes on: the next prompt will need it.
  const first = await Promise.race([start, stopped]);
  if ("end" in first) return first.end;

  const { session } = first;
  return agent.work(async () => {
    const answered = answer(session, prompt);
    const outcome = await Promise.race([answered, stopped]);
    if (!("patienceMs" in outcome)) return outcome;
    session.cancel();
    const late = await Promise.race([answered, pause(outcome.patienceMs, undefined, { ref: false })]);
    if (!late) void agent.end();
    return outcome.mayBeDone && late && "response" in late ? late : outcome.end;
  });
}

function answer(session: AgentSession, { text, files, reminders }: Prompt): Promise<TurnEnd> {
  const gone = session.exited.then(({ stderr }) => agentGone(stderr));
  const reply = session.prompt({ reminders: reminders(), text, files }).then(
    (response): TurnEnd => ({ response }),
    (error): TurnEnd | Promise<TurnEnd> => {
      if (error instanceof AgentFailure) return agentFailed(error);
      const unexplained = pause(LAST_WORDS_WAIT_MS, agentFailed(error), { ref: false });
      return Promise.race([gone, unexplained]);
    },
  );
  return Promise.race([reply, gone]);
}
