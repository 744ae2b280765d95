import type { QueueItem, QueueState } from '../../../shared/api/sessions/types';
import { QUEUE_HOLD_REASON_KEYS } from '../../messages/records/queue_hold_reasons';
import type { FormatMessage } from '../../texts/message_formatter';

/** The messages that still wait, in the order in which they will be sent. */
export function listWaitingItems(state: QueueState | null): QueueItem[] {
  return (state?.items ?? [])
    .filter(({ status }) => status === 'pending' || status === 'delivering')
    .sort((left, right) => (left.position ?? 0) - (right.position ?? 0));
}

/** Why the queue or a message is held; the empty text without a reason. */
export function describeHoldReason(reason: string | null | undefined, t: FormatMessage): string {
  const code = reason?.trim() ?? '';
  const key = QUEUE_HOLD_REASON_KEYS.get(code);
  return key ? t(key) : code;
}

/** The ids after a message has changed places with its neighbour; nothing at the end of the list. */
export function swapNeighbours(items: readonly QueueItem[], index: number, step: 1 | -1): string[] | null {
  const ids = items.map(({ queueItemId = '' }) => queueItemId);
  const [moved, neighbour] = [ids[index], ids[index + step]];
  if (moved === undefined || neighbour === undefined) return null;
  ids[index] = neighbour;
  ids[index + step] = moved;
  return ids;
}
