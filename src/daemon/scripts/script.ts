import type { AgentVoice } from '../chat/agent_voice';
import type { Wording } from '../language';
import type { Refusal } from '../server/refusal';

export interface Scene {
  agent: AgentVoice;
  /** The wording in the language of the message. */
  word(wording: Wording): string;
  /** The number behind the word that brought the script out, as in "silence 5". */
  amount: number | null;
}

export interface Script {
  /** The words that bring it out, an English and a Chinese one. */
  word: Wording;
  shows: Wording;
  play(scene: Scene): Promise<void>;
}

/** Ends the caller's stream without saying that the turn is over; with a reason, as a failed stream. */
export class BrokenStream extends Error {
  constructor(readonly reason?: Refusal) {
    super(reason?.message ?? 'The answer broke off.');
  }
}
