/*
 * Describes the requests for trigger channels, scheduled triggers and event sources, three groups
 * with much the same set of steps: list, create, update, toggle and delete. The changes are
 * `unannounced`, so the page has to read the matching list again after any of them. No entry
 * carries the daemon mark of byDaemon, though most answers are relayed from the daemon.
 */
import type { JsonRecord } from '../json_record';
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

/**
 * The groups look alike but differ in their payloads and answers. toggleTrigger takes a bare
 * string, whereas toggleTriggerChannel and toggleEventSource take a ToggleInput. Deleting a
 * channel or a trigger answers nothing, but deleting an event source answers a JsonRecord.
 * updateTriggerChannel wants a whole TriggerChannel, so a caller passes on the fields it doesn't
 * change. fireTrigger counts as a change as well, and a shown trigger is stale until it is read
 * again.
 */
export const triggerBridge = {
  listTriggerChannels: relayedRequest<void, TriggerChannel[]>('desktop:trigger-channels-list', 'reads'),
  getTriggerChannel: relayedRequest<string, TriggerChannel>('desktop:trigger-channels-get', 'reads'),
  createTriggerChannel: relayedRequest<JsonRecord, TriggerChannel>(
    'desktop:trigger-channels-create',
    'unannounced',
  ),
  updateTriggerChannel: relayedRequest<TriggerChannel, TriggerChannel>(
    'desktop:trigger-channels-update',
    'unannounced',
  ),
  toggleTriggerChannel: relayedRequest<ToggleInput, TriggerChannel>(
    'desktop:trigger-channels-toggle',
    'unannounced',
  ),
  deleteTriggerChannel: request<string, void>('desktop:trigger-channels-delete', 'unannounced'),
  getTriggerChannelsHealth: relayedRequest<void, JsonRecord>('desktop:trigger-channels-health', 'reads'),
  listTriggers: relayedRequest<void, ScheduledTrigger[]>('desktop:triggers-list', 'reads'),
  createTrigger: relayedRequest<CreateTriggerInput, ScheduledTrigger>(
    'desktop:triggers-create',
    'unannounced',
  ),
  updateTrigger: relayedRequest<UpdateTriggerInput, ScheduledTrigger>(
    'desktop:triggers-update',
    'unannounced',
  ),
  deleteTrigger: request<string, void>('desktop:triggers-delete', 'unannounced'),
  toggleTrigger: relayedRequest<string, ScheduledTrigger>('desktop:triggers-toggle', 'unannounced'),
  fireTrigger: relayedRequest<string, ScheduledTrigger>('desktop:triggers-fire', 'unannounced'),
  listEventSources: relayedRequest<void, TriggerEventSource[]>('desktop:trigger-events-list', 'reads'),
  getEventSource: relayedRequest<string, TriggerEventSource>('desktop:trigger-events-get', 'reads'),
  createEventSource: relayedRequest<CreateEventSourceInput, TriggerEventSource>(
    'desktop:trigger-events-create',
    'unannounced',
  ),
  updateEventSource: relayedRequest<UpdateEventSourceInput, TriggerEventSource>(
    'desktop:trigger-events-update',
    'unannounced',
  ),
  toggleEventSource: relayedRequest<ToggleInput, TriggerEventSource>(
    'desktop:trigger-events-toggle',
    'unannounced',
  ),
  deleteEventSource: relayedRequest<string, JsonRecord>('desktop:trigger-events-delete', 'unannounced'),
};
