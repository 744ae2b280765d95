import type { JsonRecord } from '../json_record';
import type {
  QueueEditInput,
  QueueEnqueueInput,
  QueueItemInput,
  QueueModeInput,
  QueueReleaseInput,
  QueueReorderInput,
  QueueReserveInput,
  QueueResumeInput,
  QueueState,
  QueueStateInput,
} from '../sessions/types';
import { request } from './table_entry';

export const chatQueueBridge = {
  queueState: request<QueueStateInput, QueueState>('desktop:queue-state'),
  assistantQueueState: request<QueueStateInput, QueueState>('desktop:assistant-queue-state'),
  queueEnqueue: request<QueueEnqueueInput, JsonRecord>('desktop:queue-enqueue'),
  assistantQueueEnqueue: request<QueueEnqueueInput, JsonRecord>('desktop:assistant-queue-enqueue'),
  queueCancel: request<QueueItemInput, JsonRecord>('desktop:queue-cancel'),
  assistantQueueCancel: request<QueueItemInput, JsonRecord>('desktop:assistant-queue-cancel'),
  queueEdit: request<QueueEditInput, JsonRecord>('desktop:queue-edit'),
  assistantQueueEdit: request<QueueEditInput, JsonRecord>('desktop:assistant-queue-edit'),
  queueReserve: request<QueueReserveInput, JsonRecord>('desktop:queue-reserve'),
  assistantQueueReserve: request<QueueReserveInput, JsonRecord>('desktop:assistant-queue-reserve'),
  queueRelease: request<QueueReleaseInput, JsonRecord>('desktop:queue-release'),
  assistantQueueRelease: request<QueueReleaseInput, JsonRecord>('desktop:assistant-queue-release'),
  queueSetConsumptionMode: request<QueueModeInput, QueueState>('desktop:queue-mode'),
  assistantQueueSetConsumptionMode: request<QueueModeInput, QueueState>('desktop:assistant-queue-mode'),
  queueReorder: request<QueueReorderInput, QueueState>('desktop:queue-reorder'),
  assistantQueueReorder: request<QueueReorderInput, QueueState>('desktop:assistant-queue-reorder'),
  queueResume: request<QueueResumeInput, QueueState>('desktop:queue-resume'),
  assistantQueueResume: request<QueueResumeInput, QueueState>('desktop:assistant-queue-resume'),
};
