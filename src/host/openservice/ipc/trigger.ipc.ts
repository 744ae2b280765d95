/*
 * Connects the trigger members of the bridge to the daemon in three groups: scheduled triggers,
 * event sources and channels. All of them work through one FeatureRequests, which carries the gate
 * and the way to the daemon. A handler receives the window's binding and the caller's input,
 * checks the input where a check is given, and then asks the daemon of that window. The checks
 * come before the request, so refused input is not sent.
 */
import { triggerBridge } from '../../../shared/api/bridge/trigger.bridge';
import { askDaemon, queryOf } from '../../call/daemon_http/daemon_request';
import { requireFilledId, requireIdentified, requireToggle } from '../dto/trigger.dto';
import { FeatureRequests } from './feature_requests';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { ScheduledTriggers } from './scheduled_triggers';

/**
 * Eight seconds for a request about a scheduled trigger; event sources and channels are not handed
 * this limit.
 */
const TIME_LIMIT_MS = 8000;

function registerScheduledTriggers(requests: FeatureRequests, timeLimitMs: number): void {
  const { gate } = requests;
  const triggers = new ScheduledTriggers(requests, timeLimitMs);
  gate.handle(triggerBridge.listTriggers, (binding) => triggers.list(binding));
  gate.handle(triggerBridge.createTrigger, (binding, trigger) =>
    triggers.save(binding, 'create trigger', trigger),
  );
  // Shares `save` with creating, but an update has to name its trigger first: { id: 3 } is refused
  // here.
  gate.handle(triggerBridge.updateTrigger, (binding, input) =>
    triggers.save(binding, 'update trigger', requireIdentified(input, 'UpdateTriggerInput')),
  );
  gate.handle(triggerBridge.deleteTrigger, (binding, id) =>
    triggers.delete(binding, requireFilledId(id, 'trigger')),
  );
  // The caller gives only an id and no wanted state, so each request that arrives flips the
  // trigger. Repeating one is not harmless.
  gate.handle(triggerBridge.toggleTrigger, (binding, id) =>
    triggers.toggle(binding, requireFilledId(id, 'trigger')),
  );
  gate.handle(triggerBridge.fireTrigger, (binding, id) =>
    triggers.fire(binding, requireFilledId(id, 'trigger')),
  );
}

function registerEventSources(sources: FeatureRequests): void {
  const { gate, rpc } = sources;
  const route = '/api/v1/trigger-events/sources';
  gate.handle(triggerBridge.listEventSources, async (binding) => {
    // Awaited before the connection is used for the request below.
    await rpc.requireHub(binding);
    const answer = await askDaemon(binding.connection, { path: `${route}/list` });
    // The raw status is needed here, because `accept` would turn a 404 into a failure. A 404 means
    // a daemon without these addresses and gives an empty list; a 500 with the text 'down' still
    // fails with "Failed to list event sources (500): down".
    return answer.status === 404 ? [] : JSON.parse(sources.accept(answer, 'list event sources'));
  });
  gate.handle(triggerBridge.getEventSource, (binding, input) => {
    const id = requireFilledId(input, 'event source');
    // `queryOf` escapes the id, so 'a /' becomes ?id=a%20%2F.
    return sources.askJson(binding, 'get event source', { path: `${route}/get${queryOf({ id })}` });
  });
  sources.post(triggerBridge.createEventSource, 'create event source', `${route}/create`);
  gate.handle(triggerBridge.updateEventSource, (binding, input) => {
    const body = requireIdentified(input, 'UpdateEventSourceInput');
    return sources.askJson(binding, 'update event source', { method: 'POST', path: `${route}/update`, body });
  });
  gate.handle(triggerBridge.toggleEventSource, (binding, input) => {
    // Unlike a scheduled trigger, an event source is told its new state, and `enabled` has to be a
    // boolean: the text 'true' is refused.
    const body = requireToggle(input);
    return sources.askJson(binding, 'toggle event source', { method: 'POST', path: `${route}/toggle`, body });
  });
  gate.handle(triggerBridge.deleteEventSource, (binding, input) => {
    // The bridge passes a bare id, while the daemon takes a record.
    const body = { id: requireFilledId(input, 'event source') };
    return sources.askJson(binding, 'delete event source', { method: 'POST', path: `${route}/delete`, body });
  });
}

function registerChannels(channels: FeatureRequests): void {
  const route = '/api/v1/trigger-channels/configs';
  channels.get(triggerBridge.listTriggerChannels, 'list trigger channels', route);
  channels.gate.handle(triggerBridge.getTriggerChannel, (binding, id) =>
    channels.askJson(binding, 'get trigger channel', { path: `${route}/get${queryOf({ id })}` }),
  );
  channels.post(triggerBridge.createTriggerChannel, 'create trigger channel', `${route}/create`);
  channels.post(triggerBridge.updateTriggerChannel, 'update trigger channel', `${route}/update`);
  channels.post(triggerBridge.toggleTriggerChannel, 'toggle trigger channel', `${route}/toggle`);
  channels.gate.handle(triggerBridge.deleteTriggerChannel, async (binding, id) => {
    // Nothing is returned, so the caller gets undefined whatever the daemon wrote in its answer.
    await channels.command(binding, 'delete trigger channel', `${route}/delete`, { id });
  });
  // Stands beside the configs, not beneath them, so it cannot be built from `route`.
  const health = '/api/v1/trigger-channels/health';
  channels.get(triggerBridge.getTriggerChannelsHealth, 'query trigger channels health', health);
}

interface TriggerIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  /** How long each request about a scheduled trigger may take. */
  timeLimitMs?: number;
}

/** Everything that starts an agent without the user: the clock, events outside and messages on channels. */
export function registerTriggerIpc({ gate, rpc, timeLimitMs = TIME_LIMIT_MS }: TriggerIpcOptions): void {
  // One instance for all three groups; they take the gate back out of it to register their
  // handlers.
  const requests = new FeatureRequests(gate, rpc);
  registerScheduledTriggers(requests, timeLimitMs);
  registerEventSources(requests);
  registerChannels(requests);
}
