/** The effect of a message on a running turn. */
export type InFlightMode = 'steer' | 'queue';

/**
 * `canSend` and `canQueue` are separate because a text may be sendable while the queue takes no
 * more.
 */
export interface SendConditions {
  isStreaming: boolean;
  canSend: boolean;
  canQueue: boolean;
  isConnected: boolean;
  allowInFlightSubmit: boolean;
  hasSteer: boolean;
  hasQueue: boolean;
  hasStop: boolean;
  /** No model would answer. */
  isModelMissing: boolean;
  inFlightMode: InFlightMode;
}

type SendAction = 'submit' | 'steer' | 'queue';

/**
 * Each of the three is enough to block. Room in the queue is not asked for here.
 */
const isBlocked = ({ canSend, isConnected, isModelMissing }: SendConditions) =>
  !canSend || !isConnected || isModelMissing;

const maySubmitInFlight = ({ allowInFlightSubmit, hasSteer, hasQueue }: SendConditions) =>
  allowInFlightSubmit || hasSteer || hasQueue;

/**
 * Queue mode counts only where there is a queue; without one it falls back to steer.
 */
const modeOf = ({ hasQueue, inFlightMode }: SendConditions): InFlightMode =>
  hasQueue ? inFlightMode : 'steer';

const canSubmitNow = (conditions: SendConditions) =>
  !isBlocked(conditions) && (!conditions.isStreaming || maySubmitInFlight(conditions));

/** The action that sending means now. Queueing and steering leave it to the screen whether anything is to be sent. */
export function findSendAction(conditions: SendConditions): SendAction | null {
  const { canQueue, isStreaming, hasSteer } = conditions;
  // Queueing comes first and needs no running turn, so an idle session in queue mode queues as
  // well. When `canQueue` is false, the steps below decide.
  if (modeOf(conditions) === 'queue' && canQueue) return 'queue';
  if (isStreaming && hasSteer) return 'steer';
  return canSubmitNow(conditions) ? 'submit' : null;
}

export interface SendButton {
  kind: 'send' | 'steer' | 'queue' | 'stop';
  isEnabled: boolean;
}

export function describeSendButton(conditions: SendConditions): SendButton {
  const { isStreaming, hasStop } = conditions;
  // A blocked message, such as an empty draft, falls through to stop, so the user can end the turn
  // while nothing is written.
  if (isStreaming && maySubmitInFlight(conditions) && !isBlocked(conditions)) {
    return { kind: modeOf(conditions), isEnabled: true };
  }
  if (isStreaming && hasStop) return { kind: 'stop', isEnabled: true };
  // Reached without a running turn, or in one that can't be stopped; in the latter case the button
  // is disabled.
  return { kind: 'send', isEnabled: canSubmitNow(conditions) };
}
