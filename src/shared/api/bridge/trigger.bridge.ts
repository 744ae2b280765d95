import { request } from './table_entry';

export const triggerBridge = {
  listTriggerChannels: request<void, unknown>('desktop:trigger-channels-list'),
  getTriggerChannel: request<unknown, unknown>('desktop:trigger-channels-get'),
  createTriggerChannel: request<unknown, unknown>('desktop:trigger-channels-create'),
  updateTriggerChannel: request<unknown, unknown>('desktop:trigger-channels-update'),
  toggleTriggerChannel: request<unknown, unknown>('desktop:trigger-channels-toggle'),
  deleteTriggerChannel: request<unknown, unknown>('desktop:trigger-channels-delete'),
  getTriggerChannelsHealth: request<void, unknown>('desktop:trigger-channels-health'),
  listTriggers: request<void, unknown>('desktop:triggers-list'),
  createTrigger: request<unknown, unknown>('desktop:triggers-create'),
  updateTrigger: request<unknown, unknown>('desktop:triggers-update'),
  deleteTrigger: request<unknown, unknown>('desktop:triggers-delete'),
  toggleTrigger: request<unknown, unknown>('desktop:triggers-toggle'),
  fireTrigger: request<unknown, unknown>('desktop:triggers-fire'),
  listEventSources: request<void, unknown>('desktop:trigger-events-list'),
  getEventSource: request<unknown, unknown>('desktop:trigger-events-get'),
  createEventSource: request<unknown, unknown>('desktop:trigger-events-create'),
  updateEventSource: request<unknown, unknown>('desktop:trigger-events-update'),
  toggleEventSource: request<unknown, unknown>('desktop:trigger-events-toggle'),
  deleteEventSource: request<unknown, unknown>('desktop:trigger-events-delete'),
};
