import type { JsonRecord } from '../json_record';
import type { Repeatable } from '../repeatable';
import type {
  CreateEventSourceInput,
  CreateTriggerInput,
  ScheduledTrigger,
  ToggleInput,
  TriggerChannel,
  TriggerEventSource,
  UpdateEventSourceInput,
  UpdateTriggerInput,
} from '../trigger_records';
import { relayedRequest, request } from './table_entry';

export const triggerBridge = {
  listTriggerChannels: relayedRequest<void, TriggerChannel[]>('desktop:trigger-channels-list'),
  getTriggerChannel: relayedRequest<string, TriggerChannel>('desktop:trigger-channels-get'),
  createTriggerChannel: relayedRequest<JsonRecord, TriggerChannel>('desktop:trigger-channels-create'),
  updateTriggerChannel: relayedRequest<TriggerChannel, TriggerChannel>('desktop:trigger-channels-update'),
  toggleTriggerChannel: relayedRequest<ToggleInput, TriggerChannel>('desktop:trigger-channels-toggle'),
  deleteTriggerChannel: request<string, void>('desktop:trigger-channels-delete'),
  getTriggerChannelsHealth: relayedRequest<void, JsonRecord>('desktop:trigger-channels-health'),
  listTriggers: relayedRequest<void, ScheduledTrigger[]>('desktop:triggers-list'),
  createTrigger: relayedRequest<CreateTriggerInput & Repeatable, ScheduledTrigger>('desktop:triggers-create'),
  updateTrigger: relayedRequest<UpdateTriggerInput, ScheduledTrigger>('desktop:triggers-update'),
  deleteTrigger: request<string, void>('desktop:triggers-delete'),
  toggleTrigger: relayedRequest<string, ScheduledTrigger>('desktop:triggers-toggle'),
  fireTrigger: relayedRequest<string, ScheduledTrigger>('desktop:triggers-fire'),
  listEventSources: relayedRequest<void, TriggerEventSource[]>('desktop:trigger-events-list'),
  getEventSource: relayedRequest<string, TriggerEventSource>('desktop:trigger-events-get'),
  createEventSource: relayedRequest<CreateEventSourceInput & Repeatable, TriggerEventSource>(
    'desktop:trigger-events-create',
  ),
  updateEventSource: relayedRequest<UpdateEventSourceInput, TriggerEventSource>(
    'desktop:trigger-events-update',
  ),
  toggleEventSource: relayedRequest<ToggleInput, TriggerEventSource>('desktop:trigger-events-toggle'),
  deleteEventSource: relayedRequest<string, JsonRecord>('desktop:trigger-events-delete'),
};
