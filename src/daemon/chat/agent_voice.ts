import { setTimeout as wait } from 'node:timers/promises';
import { newId } from '../state/new_id';
import type { Turn } from './turn';

const CHUNK_PAUSE_MS = 12;

/** Words with their blanks, so a chunk never consists of blanks alone. */
function splitIntoChunks(text: string): string[] {
  return text.match(/\s*(?:[\u3400-\u9fff，。！？、；：]{1,4}|[^\s\u3400-\u9fff]+)\s*/g) ?? [text];
}

/** What a script lets the agent do. Every step ends the script when the turn has been stopped. */
export class AgentVoice {
  constructor(readonly turn: Turn) {}

  pause(milliseconds: number): Promise<void> {
    return wait(milliseconds, undefined, { signal: this.turn.signal });
  }

  async say(text: string, pauseMs = CHUNK_PAUSE_MS): Promise<void> {
    const messageId = newId('msg');
    for (const delta of splitIntoChunks(text)) {
      this.turn.signal.throwIfAborted();
      this.turn.addText('text', delta);
      await this.turn.emit('text_delta', { messageId, delta, textDelta: delta });
      if (pauseMs > 0) await this.pause(pauseMs);
    }
  }
}
