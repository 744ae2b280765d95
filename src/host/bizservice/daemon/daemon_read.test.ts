/*
 * Runs the reconnecting read against a channel that fails with the listed messages in turn and
 * then answers. Each row gives the failures, whether the window is closing, the number of calls
 * expected and the answer, if there is one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createTestBinding, createTestChannel } from '../../openservice/testing/test_binding';
import { invokeHubReadWithReconnect } from './daemon_read';

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test.each([
  ['closed once', ['System.Threading.TaskCanceledException'], false, 2, 'answer'],
  ['closed each time', Array(5).fill('the underlying connection being closed'), false, 3, undefined],
  ['refused', ['not found'], false, 1, undefined],
  ['closed with its window', ['ConnectionAborted'], true, 1, undefined],
])('a read that is %s', async (_name, failures: string[], isClosing, attempts, answer) => {
  // A copy, since `shift` empties it and the first failure is still needed for the expectation
  // below.
  const remaining = [...failures];
  const channel = createTestChannel({
    GetProjectsAsync() {
      const failure = remaining.shift();
      if (failure) throw new Error(failure);
      return 'answer';
    },
  });
  const { connection } = createTestBinding({
    connection: { isClosing, ensureConnected: async () => channel },
  });
  const read = invokeHubReadWithReconnect(connection, 'GetProjectsAsync');
  if (answer) expect(await read).toBe(answer);
  else await expect(read).rejects.toThrow(failures[0]);
  // Five failures are on offer in the second row, yet the third call is the last.
  expect(channel.calls).toHaveLength(attempts);
});
