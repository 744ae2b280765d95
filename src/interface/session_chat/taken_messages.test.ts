/*
 * Checks with fake timers and a scripted daemon how a message of unknown fate is followed through
 * a running turn.
 */
import { expect, it, vi } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { clearPendingSteers, getPendingSteers } from '../stores/pending_steer_store';
import { learnWhetherTaken } from './taken_messages';

it('shows what a running turn may have yet to hear, and tells soon after its end', async () => {
  vi.useFakeTimers();
  let isRunning = true;
  scriptBridge({
    getSessionHistory: async () => ({
      messages: [{ id: 'a', role: 'assistant', content: 'So', metadataJson: `{"streaming":${isRunning}}` }],
    }),
    queueState: async () => ({ items: [] }),
  });
  const waiting = () => getPendingSteers('s').map(({ content }) => content);
  let answer: boolean | undefined;
  void learnWhetherTaken('p', { sessionId: 's', text: 'And more', sentAtUnixMs: 1 }).then((isTaken) => {
    answer = isTaken;
  });
  // The pauses double from 1 s to at most 30 s, so the history is read at about 0, 1, 3, 7, 15, 31
  // and 61 s, and next at 91 s. An answer by 71 s thus comes from the clearing below.
  await vi.advanceTimersByTimeAsync(70_000);
  expect([answer, waiting()]).toEqual([undefined, ['And more']]);
  isRunning = false;
  clearPendingSteers('s', 't');
  await vi.advanceTimersByTimeAsync(1000);
  expect([answer, waiting()]).toEqual([false, []]);
});
