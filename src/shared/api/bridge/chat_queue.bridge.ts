/*
 * Declares the operations on queues of chat messages, each of them twice: once for ordinary chats
 * and once, with the prefix `assistant`, for the assistant. The two of a pair have the same input
 * and answer types and differ only in their channel, so a change to one type argument belongs in
 * both. All of them go through `relayedRequest`, and only the two that fetch the state are marked
 * as reading.
 */
import type { JsonRecord } from '../json_record';
import type {
  QueueEditInput,
  QueueEnqueueInput,
  QueueItem,
  QueueItemInput,
  QueueModeInput,
  QueueReleaseInput,
  QueueReorderInput,
  QueueReserveInput,
  QueueResumeInput,
  QueueState,
  QueueStateInput,
} from '../sessions/types';
import { relayedRequest } from './table_entry';

/**
 * The answers fall into three groups. Cancelling and editing give back the single item; setting
 * the mode, reordering and resuming give back the whole `QueueState`, the type that `queueState`
 * also answers, so a window can replace its copy. Enqueuing, reserving and releasing answer only a
 * `JsonRecord`, whose fields the compiler doesn't know, so callers have to check them before use.
 */
export const chatQueueBridge = {
  queueState: relayedRequest<QueueStateInput, QueueState>('desktop:queue-state', 'reads'),
  assistantQueueState: relayedRequest<QueueStateInput, QueueState>('desktop:assistant-queue-state', 'reads'),
  queueEnqueue: relayedRequest<QueueEnqueueInput, JsonRecord>('desktop:queue-enqueue', 'announced'),
  assistantQueueEnqueue: relayedRequest<QueueEnqueueInput, JsonRecord>(
    'desktop:assistant-queue-enqueue',
    'announced',
  ),
  queueCancel: relayedRequest<QueueItemInput, QueueItem>('desktop:queue-cancel', 'announced'),
  assistantQueueCancel: relayedRequest<QueueItemInput, QueueItem>(
    'desktop:assistant-queue-cancel',
    'announced',
  ),
  queueEdit: relayedRequest<QueueEditInput, QueueItem>('desktop:queue-edit', 'announced'),
  assistantQueueEdit: relayedRequest<QueueEditInput, QueueItem>('desktop:assistant-queue-edit', 'announced'),
  queueReserve: relayedRequest<QueueReserveInput, JsonRecord>('desktop:queue-reserve', 'announced'),
  assistantQueueReserve: relayedRequest<QueueReserveInput, JsonRecord>(
    'desktop:assistant-queue-reserve',
    'announced',
  ),
  queueRelease: relayedRequest<QueueReleaseInput, JsonRecord>('desktop:queue-release', 'announced'),
  assistantQueueRelease: relayedRequest<QueueReleaseInput, JsonRecord>(
    'desktop:assistant-queue-release',
    'announced',
  ),
  queueSetConsumptionMode: relayedRequest<QueueModeInput, QueueState>('desktop:queue-mode', 'announced'),
  assistantQueueSetConsumptionMode: relayedRequest<QueueModeInput, QueueState>(
    'desktop:assistant-queue-mode',
    'announced',
  ),
  queueReorder: relayedRequest<QueueReorderInput, QueueState>('desktop:queue-reorder', 'announced'),
  assistantQueueReorder: relayedRequest<QueueReorderInput, QueueState>(
    'desktop:assistant-queue-reorder',
    'announced',
  ),
  queueResume: relayedRequest<QueueResumeInput, QueueState>('desktop:queue-resume', 'announced'),
  assistantQueueResume: relayedRequest<QueueResumeInput, QueueState>(
    'desktop:assistant-queue-resume',
    'announced',
  ),
};
