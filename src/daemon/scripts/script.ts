import type { AgentActions } from '../chat/agent_actions';
import type { Wording } from '../common/language';

export interface Scene {
  agent: AgentActions;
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
