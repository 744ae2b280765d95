/*
 * Checks which steps a retry takes and that its answer is read after them. The fake connection
 * reports the steps done so far as its error text, so one comparison shows both their order and
 * the moment at which the status was taken.
 */
import { expect, test } from 'vitest';
import { connectionBridge } from '../../../shared/api/bridge/connection.bridge';
import { createTestBinding, createTestGate } from '../testing/test_binding';
import { registerConnectionIpc } from './connection.ipc';

test.each([
  [true, []],
  [false, ['forget', 'discard', 'connect']],
])(
  'a retry with a full connection %s runs %j and answers the status after it',
  async (isFullyConnected, steps) => {
    const done: string[] = [];
    const status = () => ({ state: 'error' as const, daemonUrl: 'u', error: done.join(), daemonInfo: null });
    const binding = createTestBinding({
      connection: {
        isFullyConnected,
        statusPayload: status,
        // push returns the new length; void discards it, so the fake returns nothing.
        discardDisconnectedChannel: () => void done.push('discard'),
        connect: async () => void done.push('connect'),
      },
    });
    const gate = createTestGate();
    registerConnectionIpc({
      gate,
      ownedDaemon: { forgetFailures: () => void done.push('forget') },
      dataDir: '~/data',
    });
    // For the broken connection the error has to read 'forget,discard,connect'; a status taken
    // before connecting would lack the last step.
    expect(await gate.request(binding, connectionBridge.retryConnection.channel)).toEqual({
      ...status(),
      error: steps.join(),
      dataDir: '~/data',
    });
  },
);
