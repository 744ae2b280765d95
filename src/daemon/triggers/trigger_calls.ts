/*
 * Serves the calls that manage triggers and the routes of two lists of records that are merely
 * kept. The trigger calls read their fields from the request and leave the work to
 * `daemon.triggers`. For event sources and trigger channels, `idleRecordRoutes` generates the same
 * five routes over whichever list it is given, while the listing and health routes are written out
 * beside them.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import type { CreateTriggerInput } from '../../shared/api/trigger_records';
import { inSystemLanguage, type Wording } from '../common/language';
import { oneOf, optionalNumber, optionalText, requiredName, requiredText } from '../common/request_fields';
import type { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import type { MethodTable, RecordRouteTable, RpcMethod } from '../wire/method_table';
import type { TriggerService } from './trigger_service';

interface Parts {
  eventSources: JsonList<IdleRecord>;
  triggerChannels: JsonList<IdleRecord>;
  triggers: TriggerService;
}

/**
 * Only an exact `false` switches a trigger off; a missing or null `enabled` leaves it on. The
 * interval, the daily time and the cron expression are read alike whatever `scheduleType` says.
 */
function readTrigger(request: JsonRecord): CreateTriggerInput {
  return {
    name: requiredName(request, 'name'),
    enabled: request.enabled !== false,
    targetScope: oneOf(request, 'targetScope', ['project', 'assistant']),
    targetProjectId: optionalText(request, 'targetProjectId'),
    prompt: requiredText(request, 'prompt'),
    scheduleType: oneOf(request, 'scheduleType', ['interval', 'daily', 'cron']),
    intervalMinutes: optionalNumber(request, 'intervalMinutes'),
    dailyTime: optionalText(request, 'dailyTime'),
    cronExpression: optionalText(request, 'cronExpression'),
    timeZoneId: optionalText(request, 'timeZoneId') ?? 'Local',
  };
}

export const triggerMethods: MethodTable<Parts> = {
  ListTriggers: (daemon) => ({ triggers: daemon.triggers.list() }),

  /** Makes a trigger, changes the one with the given id, or switches that one on or off. */
  CreateTrigger(daemon, request) {
    // Optional here because a new trigger has none. Toggling reads it again as required and skips
    // `readTrigger`, so `{ id, toggle: true }` needs neither name nor prompt.
    const id = optionalText(request, 'id');
    const trigger =
      request.toggle === true
        ? daemon.triggers.toggle(requiredText(request, 'id'))
        : daemon.triggers.save(readTrigger(request), id);
    return { trigger };
  },

  DeleteTrigger(daemon, request) {
    daemon.triggers.remove(requiredText(request, 'id'));
    return { success: true };
  },

  // Waits for the run to settle, so the answer comes after it and a rejected run rejects the call.
  RunTrigger: async (daemon, request) => ({
    trigger: await daemon.triggers.run(requiredText(request, 'id')),
  }),
};

/** A record that the daemon keeps but doesn't act on: it opens no connection to the outside. */
export type IdleRecord = JsonRecord & { id: string; enabled: boolean; lastStatus: string };

/**
 * Put into words once, when a record is created, and stored as its `lastStatus`; the health route
 * later repeats that stored text.
 */
const idleStatus: Wording = {
  zh: '替身守护进程只保存这条记录，不会连接。',
  en: 'The stand-in daemon only keeps this record.',
};

/** The addresses under which such records are kept. */
function idleRecordRoutes(
  route: `/${string}`,
  listOf: (daemon: Parts) => JsonList<IdleRecord>,
): RecordRouteTable<Parts> {
  // Lays the request's fields over the stored record, with `id` last so that it stays the record's
  // own. `names` limits which fields count: a toggle with `{ id: 'a', enabled: false, name: 'x' }`
  // changes `enabled` and ignores the name. Without `names`, every field of the request is taken.
  const change = (daemon: Parts, request: JsonRecord, names?: string[]) => {
    const record = listOf(daemon).require(requiredText(request, 'id'));
    const changes = Object.entries(request).filter(([name]) => !names || names.includes(name));
    return listOf(daemon).put({ ...record, ...Object.fromEntries(changes), id: record.id });
  };
  const routes: Record<string, RpcMethod<Parts>> = {
    [`GET ${route}/get`]: (daemon, request) => listOf(daemon).require(requiredText(request, 'id')),
    // The order of the spread decides who wins: a request may override `enabled`, but not
    // `lastStatus` or `id`. Sending `{ enabled: false, id: 'x' }` keeps the false and still gets a
    // new id.
    [`POST ${route}/create`]: (daemon, request) =>
      listOf(daemon).put({
        enabled: true,
        ...request,
        lastStatus: inSystemLanguage(idleStatus),
        id: newId('src'),
      }),
    [`POST ${route}/update`]: (daemon, request) => change(daemon, request),
    [`POST ${route}/toggle`]: (daemon, request) => change(daemon, request, ['enabled']),
    [`POST ${route}/delete`](daemon, request) {
      const record = listOf(daemon).require(requiredText(request, 'id'));
      // Compares by identity, so this relies on `require` handing out the very object that the
      // list holds, not a copy.
      listOf(daemon).removeWhere((other) => other === record);
      return { success: true, id: record.id };
    },
  };
  return routes;
}

/**
 * The listing paths differ, `/sources/list` against plain `/configs`, which is why they stand
 * outside the generated routes. No channel is ever reported as healthy.
 */
export const triggerRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/trigger-events/sources/list': (daemon) => daemon.eventSources.items,
  ...idleRecordRoutes('/api/v1/trigger-events/sources', (daemon) => daemon.eventSources),

  'GET /api/v1/trigger-channels/configs': (daemon) => daemon.triggerChannels.items,
  ...idleRecordRoutes('/api/v1/trigger-channels/configs', (daemon) => daemon.triggerChannels),

  'GET /api/v1/trigger-channels/health': (daemon) => ({
    channels: daemon.triggerChannels.items.map(({ id, lastStatus }) => ({
      id,
      healthy: false,
      message: lastStatus,
    })),
  }),
};
