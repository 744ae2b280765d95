import { request } from './table_entry';

export const chatQueueBridge = {
  queueState: request<unknown, unknown>('desktop:queue-state'),
  assistantQueueState: request<unknown, unknown>('desktop:assistant-queue-state'),
  queueEnqueue: request<unknown, unknown>('desktop:queue-enqueue'),
  assistantQueueEnqueue: request<unknown, unknown>('desktop:assistant-queue-enqueue'),
  queueCancel: request<unknown, unknown>('desktop:queue-cancel'),
  assistantQueueCancel: request<unknown, unknown>('desktop:assistant-queue-cancel'),
  queueEdit: request<unknown, unknown>('desktop:queue-edit'),
  assistantQueueEdit: request<unknown, unknown>('desktop:assistant-queue-edit'),
  queueReserve: request<unknown, unknown>('desktop:queue-reserve'),
  assistantQueueReserve: request<unknown, unknown>('desktop:assistant-queue-reserve'),
  queueRelease: request<unknown, unknown>('desktop:queue-release'),
  assistantQueueRelease: request<unknown, unknown>('desktop:assistant-queue-release'),
  queueSetConsumptionMode: request<unknown, unknown>('desktop:queue-mode'),
  assistantQueueSetConsumptionMode: request<unknown, unknown>('desktop:assistant-queue-mode'),
  queueReorder: request<unknown, unknown>('desktop:queue-reorder'),
  assistantQueueReorder: request<unknown, unknown>('desktop:assistant-queue-reorder'),
  queueResume: request<unknown, unknown>('desktop:queue-resume'),
  assistantQueueResume: request<unknown, unknown>('desktop:assistant-queue-resume'),
};
