/*
 * Registers the team channels of the bridge and turns their calls into HTTP requests to the
 * daemon. All of them share one `TeamRequests`, which is also passed to the registrars for files
 * and knowledge. Channels that post their input as it came, or after one conversion, use `relay`.
 * Those that need a query string, a choice of fields or a check have their own handler around
 * `get` or `post`. The name given after the path or body picks the field of the answer to hand
 * back, and without it the whole answer is returned.
 */
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { expandHome } from '../../common/data_dir';
import { requiredId, trimmedText } from '../dto/request_checks';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { registerTeamFilesIpc } from './team_files.ipc';
import { registerTeamKnowledgeIpc } from './team_knowledge.ipc';
import { TeamRequests } from './team_requests';

const ROUTE = '/api/v1/teams';

/** The daemon may give the address at which a connector is called relative to its own. */
function withWebhookUrl(connector: unknown, daemonUrl: string): unknown {
  const { webhookUrl } = recordOf(connector);
  // An empty address, one that is not text, and one with an http or https scheme in any case leave
  // the connector as it is. Resolving an empty one would yield the daemon's own address.
  if (typeof webhookUrl !== 'string' || webhookUrl === '' || /^https?:\/\//i.test(webhookUrl)) {
    return connector;
  }
  // An address such as '/hook?a=1' takes scheme, host and port from the daemon's URL and keeps its
  // own path and query. The connector is copied, so the received object stays unchanged.
  return { ...recordOf(connector), webhookUrl: new URL(webhookUrl, daemonUrl).href };
}

/** The daemon knows no tilde. */
function withFullPath(input: unknown): unknown {
  const group = recordOf(input);
  const { assetFolder } = group;
  // Only a textual folder leads to a copy. Any other input passes through untouched, including one
  // that is not a record.
  return typeof assetFolder === 'string' ? { ...group, assetFolder: expandHome(assetFolder) } : input;
}

function registerGroups(team: TeamRequests): void {
  team.gate.handle(teamBridge.listTeams, (binding, spaceId) => {
    // Trimming serves only the check. The id is sent as received, so ' a&b ' becomes
    // 'spaceId=%20a%26b%20'.
    if (typeof spaceId !== 'string' || spaceId.trim() === '') {
      throw new Error('desktop:team-list: spaceId must be a non-empty string');
    }
    return team.get(binding, `${ROUTE}${queryOf({ spaceId })}`, 'teams');
  });
  team.gate.handle(teamBridge.getTeam, (binding, input) => {
    // Neither id is checked here, so a request without them still goes out and the daemon's
    // refusal is what the caller sees.
    const { spaceId, teamId } = recordOf(input);
    return team.get(binding, `${ROUTE}/get${queryOf({ spaceId, teamId })}`);
  });
  team.gate.handle(teamBridge.deleteTeam, (binding, input) => {
    // A blank space id becomes undefined and so drops out of the JSON body: `{ spaceId: ' ',
    // teamId: ' t ' }` is sent as `{ teamId: 't' }`.
    const spaceId = trimmedText(input, 'spaceId') || undefined;
    return team.post(binding, `${ROUTE}/delete`, { spaceId, teamId: requiredId(input, 'teamId') });
  });
  team.gate.handle(teamBridge.setTeamLead, (binding, input) => {
    const { spaceId, teamId, memberId } = recordOf(input);
    // Only these three fields are sent, and extra ones in the input are dropped. An empty space id
    // is left out, but unlike in `deleteTeam` nothing is trimmed.
    return team.post(binding, `${ROUTE}/member/lead`, { spaceId: spaceId || undefined, teamId, memberId });
  });
  // The undefined argument asks for the whole answer and only holds the place before the
  // conversion, which is applied to the input before it is posted.
  team.relay(teamBridge.createTeam, `${ROUTE}/create`, undefined, withFullPath);
  team.relay(teamBridge.updateTeam, `${ROUTE}/update`, undefined, withFullPath);
  team.relay(teamBridge.copyTeam, `${ROUTE}/copy`, undefined, withFullPath);
  team.relay(teamBridge.addTeamMember, `${ROUTE}/member/add`);
  team.relay(teamBridge.removeTeamMember, `${ROUTE}/member/remove`);
  team.relay(teamBridge.createTeamConversation, `${ROUTE}/conversation`);
  team.relay(teamBridge.sendTeamMessage, `${ROUTE}/message`);
  team.relay(teamBridge.triggerTeamReflection, `${ROUTE}/reflect`);
  team.gate.handle(teamBridge.listTeamAgentSessions, (binding, input) => {
    const { teamId, agentId } = recordOf(input);
    return team.get(binding, `${ROUTE}/agent_sessions${queryOf({ teamId, agentId })}`, 'sessions');
  });
}

function registerSchedules(team: TeamRequests): void {
  // The payload is the bare team id, not a record.
  team.gate.handle(teamBridge.listTeamSchedules, (binding, teamId) =>
    team.get(binding, `${ROUTE}/schedules${queryOf({ teamId })}`, 'schedules'),
  );
  team.gate.handle(teamBridge.listScheduleRuns, (binding, input) => {
    // A limit of 0 is kept as 'limit=0', while null or a missing one leaves the parameter out.
    const { teamId, scheduleId, limit } = recordOf(input);
    return team.get(binding, `${ROUTE}/schedules/runs${queryOf({ teamId, scheduleId, limit })}`, 'runs');
  });
  team.relay(teamBridge.upsertTeamSchedule, `${ROUTE}/schedules/upsert`, 'schedule');
  // Naming 'ok' makes the caller receive the bare flag: `{ ok: true }` is handed back as true.
  team.relay(teamBridge.removeTeamSchedule, `${ROUTE}/schedules/remove`, 'ok');
  team.relay(teamBridge.triggerTeamSchedule, `${ROUTE}/schedules/trigger`, 'run');
}

function registerConnectors(team: TeamRequests): void {
  team.gate.handle(teamBridge.listTeamConnectors, async (binding, teamId) => {
    const connectors = await team.get(binding, `${ROUTE}/connectors${queryOf({ teamId })}`, 'connectors');
    // Checked before mapping, so an unexpected answer fails with a message that names the problem
    // and not with a type error.
    if (!Array.isArray(connectors)) throw new Error('The daemon did not answer a list of connectors.');
    // The base address is read after the answer has arrived, so it is the connection's address at
    // that moment.
    return connectors.map((connector) => withWebhookUrl(connector, binding.connection.daemonUrl));
  });
  team.gate.handle(teamBridge.upsertTeamConnector, async (binding, input) => {
    const connector = await team.post(binding, `${ROUTE}/connectors/upsert`, input, 'connector');
    // The saved connector must be a record, because its address is completed in the same way as in
    // the list.
    if (!isRecord(connector)) throw new Error('The daemon did not answer the connector.');
    return withWebhookUrl(connector, binding.connection.daemonUrl);
  });
  team.gate.handle(teamBridge.listConnectorEvents, (binding, input) => {
    const { teamId, connectorId, limit } = recordOf(input);
    return team.get(
      binding,
      `${ROUTE}/connectors/events${queryOf({ teamId, connectorId, limit })}`,
      'events',
    );
  });
  team.relay(teamBridge.removeTeamConnector, `${ROUTE}/connectors/remove`, 'ok');
  team.relay(teamBridge.ensureTeamConnectorSession, `${ROUTE}/connectors/session`, 'session');
}

function registerAgents(team: TeamRequests): void {
  // The space is optional: an empty input asks for the list without a query string.
  team.gate.handle(teamBridge.listAgents, (binding, input) =>
    team.get(binding, `/api/agents/list${queryOf({ spaceId: recordOf(input).spaceId })}`, 'agents'),
  );
  team.gate.handle(teamBridge.getAgent, (binding, input) => {
    const { agentId, spaceId } = recordOf(input);
    return team.get(binding, `/api/agents/get${queryOf({ agentId, spaceId })}`, 'agent');
  });
  team.gate.handle(teamBridge.listAgentMemories, (binding, input) => {
    const { agentId, spaceId } = recordOf(input);
    return team.get(binding, `/api/agents/memory${queryOf({ agentId, spaceId })}`, 'items');
  });
  team.relay(teamBridge.saveAgent, '/api/agents/save', 'agent');
  team.relay(teamBridge.createAgentSession, '/api/agents/session');
  team.relay(teamBridge.saveAgentMemory, '/api/agents/memory/save', 'item');
}

/** Spaces, project groups with all that belongs to them, agents, and the run of a single tool. */
export function registerTeamIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  // The registrars below must get this same instance, since it carries the gate on which they
  // register and the rpc behind their requests.
  const team = new TeamRequests(gate, rpc);
  gate.handle(teamBridge.listSpaces, (binding) => team.get(binding, '/api/v1/space/list', 'spaces'));
  team.relay(teamBridge.ensureSpace, '/api/v1/space/ensure');
  registerGroups(team);
  registerSchedules(team);
  registerConnectors(team);
  registerTeamFilesIpc(team);
  registerTeamKnowledgeIpc(team);
  registerAgents(team);
  gate.handle(teamBridge.runTool, (binding, input) => {
    // The field is renamed because module code cannot bind a variable called `arguments`. The
    // default covers only a missing field, so `{ tool: 'x' }` is sent with `{}`, whereas an
    // explicit null is sent as null.
    const { tool, arguments: toolArguments = {} } = recordOf(input);
    return team.post(binding, '/api/rpc/tool/execution/run', { tool, arguments: toolArguments });
  });
}
