/*
 * Answers the requests about a project group's schedules and connectors. Each handler reads
 * checked fields out of the loose request, finds the team, schedule or connector that is meant,
 * and leaves the work to the services in Parts. Schedules and connectors that exist already are
 * looked up together with the teamId of the request. Stored connectors go out by way of
 * describeConnector, which gives the secret no field of its own.
 */
import type { WithEveryMember } from '../../shared/api/every_member';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import type {
  ConnectorCapability,
  TeamConnector,
  TeamConnectorInput,
  TeamScheduleInput,
} from '../../shared/api/team_records';
import { optionalText, requestedCount, requiredName, requiredText, textList } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import { type ConnectorParts, followSwitch, pathOfConnector, sessionOfConnector } from './connector_calls';
import type { ScheduleService } from './schedule_service';
import { teamOf } from './team_routes';

interface Parts extends ConnectorParts {
  schedules: ScheduleService;
  webhooks: { addressOf(connectorId: string, secret: string, path: string): string };
}

const scheduleOf = (daemon: Parts, request: JsonRecord) =>
  daemon.schedules.require(requiredText(request, 'teamId'), requiredText(request, 'scheduleId'));
/**
 * The connector's id comes first here, while scheduleOf passes the team's id first. All are
 * strings, so the type check wouldn't notice a swap.
 */
const connectorOf = (daemon: Parts, request: JsonRecord) =>
  daemon.connectors.require(requiredText(request, 'connectorId'), requiredText(request, 'teamId'));

/**
 * The two switches default to opposite sides: a request that names neither gives enabled true and
 * ingressEnabled false. Only a real boolean moves them; the text 'true' doesn't turn
 * ingressEnabled on.
 */
function readConnector(request: JsonRecord): WithEveryMember<TeamConnectorInput> {
  const capabilities = textList(request, 'capabilities');
  // Filtering this list, and not the requested one, drops unknown and repeated values and keeps
  // one order: 'reply', 'other', 'reply', 'tools' becomes 'tools', 'reply'.
  const known: ConnectorCapability[] = ['tools', 'ingress', 'reply'];
  return {
    id: optionalText(request, 'id') ?? undefined,
    teamId: requiredText(request, 'teamId'),
    pluginId: requiredText(request, 'pluginId'),
    name: requiredName(request, 'name'),
    scopeConfig: recordOf(request.scopeConfig),
    enabled: request.enabled !== false,
    ingressEnabled: request.ingressEnabled === true,
    capabilities: known.filter((capability) => capabilities.includes(capability)),
    identityId: optionalText(request, 'identityId'),
  };
}

/** The address holds the secret. */
const describeConnector = (daemon: Parts, stored: ReturnType<typeof connectorOf>): TeamConnector => {
  // Split off so that the spread below doesn't carry the secret along; without a secret there is
  // no address, and webhookUrl is null.
  const { webhookSecret, ...connector } = stored;
  const path = pathOfConnector(stored);
  return {
    ...connector,
    webhookUrl: webhookSecret ? daemon.webhooks.addressOf(connector.id, webhookSecret, path) : null,
    mountedTools: [],
  };
};

export const teamJobRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/teams/schedules': (daemon, request) => ({
    schedules: daemon.schedules.list(teamOf(daemon, request).id),
  }),

  async 'POST /api/v1/teams/schedules/upsert'(daemon, request) {
    // An absent id stays in the record as undefined, since the type wants every member written
    // out. Anything but false leaves the schedule enabled.
    const schedule: WithEveryMember<TeamScheduleInput> = {
      id: optionalText(request, 'id') ?? undefined,
      teamId: teamOf(daemon, request).id,
      name: requiredName(request, 'name'),
      scheduleExpr: requiredText(request, 'scheduleExpr'),
      timezone: requiredText(request, 'timezone'),
      promptTemplate: requiredText(request, 'promptTemplate'),
      enabled: request.enabled !== false,
    };
    return { schedule: await daemon.schedules.save(schedule) };
  },

  async 'POST /api/v1/teams/schedules/remove'(daemon, request) {
    await daemon.schedules.remove(scheduleOf(daemon, request));
    return { ok: true };
  },

  'POST /api/v1/teams/schedules/trigger': async (daemon, request) => ({
    run: await daemon.schedules.run(scheduleOf(daemon, request), 'manual'),
  }),

  'GET /api/v1/teams/schedules/runs': (daemon, request) => ({
    runs: daemon.schedules.listRuns(scheduleOf(daemon, request), requestedCount(request)),
  }),

  'GET /api/v1/teams/connectors': (daemon, request) => ({
    connectors: daemon.connectors
      .list(teamOf(daemon, request).id)
      .map((connector) => describeConnector(daemon, connector)),
  }),

  async 'POST /api/v1/teams/connectors/upsert'(daemon, request) {
    // The result isn't used; the call stands here so that a request which teamOf refuses stops
    // before anything is saved.
    teamOf(daemon, request);
    const input = readConnector(request);
    // Looked up before saving, because followSwitch is given the earlier state along with the new
    // one.
    const known = daemon.connectors.find(input.id ?? '');
    const connector = daemon.connectors.save(input);
    await followSwitch(daemon, connector, known);
    return { connector: describeConnector(daemon, connector) };
  },

  async 'POST /api/v1/teams/connectors/remove'(daemon, request) {
    const connector = connectorOf(daemon, request);
    daemon.connectors.remove(connector);
    // Ends the work that came from this connector, once the connector itself is removed; the
    // record read above still supplies both ids.
    await daemon.teamSessions.endWork({ id: connector.teamId }, { originSourceId: connector.id });
    return { ok: true };
  },

  'POST /api/v1/teams/connectors/session'(daemon, request) {
    const { id, teamId } = connectorOf(daemon, request);
    const { sessionId } = sessionOfConnector(daemon, id);
    // The session is answered as the team's list describes it; if it isn't in that list, the field
    // is undefined.
    const sessions = daemon.teamSessions.list(teamId);
    return { session: sessions.find((session) => session.sessionId === sessionId) };
  },

  'GET /api/v1/teams/connectors/events': (daemon, request) => ({
    events: daemon.connectors.events.list(connectorOf(daemon, request).id, requestedCount(request)),
  }),
};
