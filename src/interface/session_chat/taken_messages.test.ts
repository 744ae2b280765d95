import { expect, it } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { getPendingSteers } from '../stores/pending_steer_store';
import { wasTaken } from './taken_messages';

it('shows what a running turn may have yet to hear, until its end tells', async () => {
  let isRunning = true;
  scriptBridge({
    getSessionHistory: async () => ({
      messages: [{ id: 'a', role: 'assistant', content: 'So', metadataJson: `{"streaming":${isRunning}}` }],
    }),
    queueState: async () => ({ items: [] }),
  });
  const waiting = () => getPendingSteers('s').map(({ content }) => content);
  const look = () => wasTaken('p', { sessionId: 's', text: 'And more', sentAtUnixMs: 1 });
  for (const _time of ['first', 'second']) {
    await expect(look()).rejects.toThrow();
    expect(waiting()).toEqual(['And more']);
  }
  isRunning = false;
  expect([await look(), waiting()]).toEqual([false, []]);
});
