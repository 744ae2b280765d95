import { setTimeout as wait } from 'node:timers/promises';
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { type DaemonChannel, PROMPT_ANSWER_MS } from '../../call/connect_rpc/daemon_channel';
import type { DaemonRpc } from './handler_ports';

const LATE_MS = 1000;

/** Calls a method of the calling window's daemon, as soon as it is connected. */
export const daemonCall =
  (rpc: DaemonRpc) =>
  async (binding: WindowBinding, ...request: Parameters<DaemonChannel['invoke']>): Promise<unknown> =>
    (await rpc.requireHub(binding)).invoke(...request);

/** A stop waits behind a message whose files are slow to come, and fails where the daemon answers nothing else, either. */
export async function stopTurn(channel: Pick<DaemonChannel, 'invoke'>, target: object): Promise<JsonRecord> {
  const answer = channel.invoke('StopChatAsync', target);
  const isLate = await Promise.race([answer.then(() => false), wait(LATE_MS, true)]);
  if (isLate) await Promise.race([answer, channel.invoke('GetDaemonInfoAsync', undefined, PROMPT_ANSWER_MS)]);
  return recordOf(await answer);
}
