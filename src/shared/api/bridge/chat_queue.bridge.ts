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

export const chatQueueBridge = {
  queueState: relayedRequest<QueueStateInput, QueueState>('desktop:queue-state'),
  assistantQueueState: relayedRequest<QueueStateInput, QueueState>('desktop:assistant-queue-state'),
  queueEnqueue: relayedRequest<QueueEnqueueInput, JsonRecord>('desktop:queue-enqueue'),
  assistantQueueEnqueue: relayedRequest<QueueEnqueueInput, JsonRecord>('desktop:assistant-queue-enqueue'),
  queueCancel: relayedRequest<QueueItemInput, QueueItem>('desktop:queue-cancel'),
  assistantQueueCancel: relayedRequest<QueueItemInput, QueueItem>('desktop:assistant-queue-cancel'),
  queueEdit: relayedRequest<QueueEditInput, QueueItem>('desktop:queue-edit'),
  assistantQueueEdit: relayedRequest<QueueEditInput, QueueItem>('desktop:assistant-queue-edit'),
  queueReserve: relayedRequest<QueueReserveInput, JsonRecord>('desktop:queue-reserve'),
  assistantQueueReserve: relayedRequest<QueueReserveInput, JsonRecord>('desktop:assistant-queue-reserve'),
  queueRelease: relayedRequest<QueueReleaseInput, JsonRecord>('desktop:queue-release'),
  assistantQueueRelease: relayedRequest<QueueReleaseInput, JsonRecord>('desktop:assistant-queue-release'),
  queueSetConsumptionMode: relayedRequest<QueueModeInput, QueueState>('desktop:queue-mode'),
  assistantQueueSetConsumptionMode: relayedRequest<QueueModeInput, QueueState>(
    'desktop:assistant-queue-mode',
  ),
  queueReorder: relayedRequest<QueueReorderInput, QueueState>('desktop:queue-reorder'),
  assistantQueueReorder: relayedRequest<QueueReorderInput, QueueState>('desktop:assistant-queue-reorder'),
  queueResume: relayedRequest<QueueResumeInput, QueueState>('desktop:queue-resume'),
  assistantQueueResume: relayedRequest<QueueResumeInput, QueueState>('desktop:assistant-queue-resume'),
};
