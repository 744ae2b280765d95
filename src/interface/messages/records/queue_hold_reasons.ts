import type { MessageKey } from '../../texts/message_keys';

/** Why the daemon holds a session's queue; an unknown reason is shown as it is. */
export const QUEUE_HOLD_REASON_KEYS: ReadonlyMap<string, MessageKey> = new Map([
  ['turn_stopped', 'chat.queueHoldTurnStopped'],
  ['stopped', 'chat.queueHoldTurnStopped'],
  ['canceled', 'chat.queueHoldTurnStopped'],
  ['turn_failed', 'chat.queueHoldTurnFailed'],
  ['failed', 'chat.queueHoldTurnFailed'],
  ['reservation_lost', 'chat.queueHoldReservationLost'],
  ['dispatch_failed', 'chat.queueHoldReservationLost'],
]);
