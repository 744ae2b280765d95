/*
 * Checks that a slow stop is waited for while the daemon answers its info call, and fails once
 * that call fails.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { stopTurn } from './daemon_call';

it('waits for a late stop as long as the daemon answers anything', async () => {
  const stopWith = (answerInfo: () => Promise<unknown>) => {
    // 1500 ms outlasts the 1000 ms after which stopTurn asks for the info.
    const invoke = (method: string) =>
      method === 'StopChatAsync' ? wait(1500, { outcome: 'stopped' }) : answerInfo();
    return stopTurn({ invoke }, { sessionId: 's' });
  };
  const hanging = stopWith(() => Promise.reject(new Error('no answer')));
  await Promise.all([
    expect(hanging).rejects.toThrow('no answer'),
    expect(stopWith(async () => ({}))).resolves.toEqual({ outcome: 'stopped' }),
  ]);
});
