/*
 * Binds the queue members of the bridge to callable functions, one set for ordinary sessions and a
 * matching set for assistant sessions. requestOperation gets the member's name as a string, so
 * that string, not the constant's name, picks what is called. The request functions share
 * bridgeNotAvailable as their second argument. Nothing is kept here: callers hold the queue they
 * were answered and follow changes through the one listener.
 */
import { bridgeNotAvailable, listenerOperation, requestOperation } from './bridge_operation';

export const queueState = requestOperation('queueState', bridgeNotAvailable);
export const queueEnqueue = requestOperation('queueEnqueue', bridgeNotAvailable);
/**
 * By the shapes in answer_shapes.ts, cancelling and editing answer one queue item, while
 * queueState, queueSetConsumptionMode, queueReorder and queueResume answer a whole queue.
 */
export const queueCancel = requestOperation('queueCancel', bridgeNotAvailable);
export const queueEdit = requestOperation('queueEdit', bridgeNotAvailable);
export const queueReserve = requestOperation('queueReserve', bridgeNotAvailable);
export const queueRelease = requestOperation('queueRelease', bridgeNotAvailable);
export const queueSetConsumptionMode = requestOperation('queueSetConsumptionMode', bridgeNotAvailable);
export const queueReorder = requestOperation('queueReorder', bridgeNotAvailable);
export const queueResume = requestOperation('queueResume', bridgeNotAvailable);

export const assistantQueueState = requestOperation('assistantQueueState', bridgeNotAvailable);
export const assistantQueueEnqueue = requestOperation('assistantQueueEnqueue', bridgeNotAvailable);
export const assistantQueueCancel = requestOperation('assistantQueueCancel', bridgeNotAvailable);
export const assistantQueueEdit = requestOperation('assistantQueueEdit', bridgeNotAvailable);
export const assistantQueueReserve = requestOperation('assistantQueueReserve', bridgeNotAvailable);
export const assistantQueueRelease = requestOperation('assistantQueueRelease', bridgeNotAvailable);
export const assistantQueueSetConsumptionMode = requestOperation(
  'assistantQueueSetConsumptionMode',
  bridgeNotAvailable,
);
export const assistantQueueReorder = requestOperation('assistantQueueReorder', bridgeNotAvailable);
export const assistantQueueResume = requestOperation('assistantQueueResume', bridgeNotAvailable);

/** Queues of both kinds of session. */
export const onQueueUpdated = listenerOperation('onQueueUpdated');
