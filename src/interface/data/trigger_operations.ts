/*
 * Binds the page's calls for triggers, event sources and trigger channels to bridge members by
 * name. The second argument decides what happens where the member is missing: the three list calls
 * answer with an empty array, so a screen can still draw, while the others get memberUnavailable,
 * since no made-up record could stand for a real one.
 */
import type { TriggerChannel } from '../../shared/api/trigger_records';
import { memberUnavailable, requestOperation, requireRequest } from './bridge_operation';

export const listTriggers = requestOperation('listTriggers', () => []);
export const createTrigger = requestOperation('createTrigger', memberUnavailable);
export const updateTrigger = requestOperation('updateTrigger', memberUnavailable);
export const deleteTrigger = requestOperation('deleteTrigger', memberUnavailable);
/** Switches the trigger on when it is off, and the other way round. */
export const toggleTrigger = requestOperation('toggleTrigger', memberUnavailable);
/** Runs the trigger now. */
export const fireTrigger = requestOperation('fireTrigger', memberUnavailable);

export const listEventSources = requestOperation('listEventSources', () => []);
export const getEventSource = requestOperation('getEventSource', memberUnavailable);
export const createEventSource = requestOperation('createEventSource', memberUnavailable);
export const updateEventSource = requestOperation('updateEventSource', memberUnavailable);
export const toggleEventSource = requestOperation('toggleEventSource', memberUnavailable);
export const deleteEventSource = requestOperation('deleteEventSource', memberUnavailable);

export const listTriggerChannels = requestOperation('listTriggerChannels', () => []);
export const getTriggerChannel = requestOperation('getTriggerChannel', memberUnavailable);
export const createTriggerChannel = requestOperation('createTriggerChannel', memberUnavailable);
export const updateTriggerChannel = requestOperation('updateTriggerChannel', memberUnavailable);
export const deleteTriggerChannel = requestOperation('deleteTriggerChannel', memberUnavailable);
export const getTriggerChannelsHealth = requestOperation('getTriggerChannelsHealth', memberUnavailable);

/**
 * Takes two plain arguments but sends them as one record, so it asks for the member itself: ('a',
 * false) goes out as { id: 'a', enabled: false }. The caller names the wanted state, so a repeated
 * call asks for the same one.
 */
export async function toggleTriggerChannel(id: string, enabled: boolean): Promise<TriggerChannel> {
  return requireRequest('toggleTriggerChannel', memberUnavailable)({ id, enabled });
}
