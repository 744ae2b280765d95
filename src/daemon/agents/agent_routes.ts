/*
 * Answers the requests by which clients list, read and save agents, open sessions with them and
 * keep their memories. The handlers read the fields of a request, look up the agent or the space
 * that it names, and leave the storing to the stores in `Parts`.
 */
import { MEMORY_TIERS } from '../../shared/api/agent_records';
import { type JsonRecord, recordOf } from '../../shared/api/json_record';
import { oneOf, optionalName, optionalText, requiredText } from '../common/request_fields';
import type { SessionStore } from '../sessions/session_store';
import type { SpaceStore } from '../spaces/space_store';
import type { RecordRouteTable } from '../wire/method_table';
import type { AgentStore } from './agent_store';

interface Parts {
  agents: AgentStore;
  sessions: SessionStore;
  spaces: SpaceStore;
}

const spaceOf = (daemon: Parts, request: JsonRecord) =>
  daemon.spaces.require(optionalText(request, 'spaceId')).id;
const agentOf = (daemon: Parts, request: JsonRecord) =>
  daemon.agents.require(requiredText(request, 'agentId'));

/** Clients know the talks of an agent with the user by it. In Chinese, whatever the system's language. */
export const TALK_TITLE = '用户对话';

export const agentRoutes: RecordRouteTable<Parts> = {
  'GET /api/agents/list': (daemon, request) => ({ agents: daemon.agents.list(spaceOf(daemon, request)) }),

  'GET /api/agents/get': (daemon, request) => ({ agent: agentOf(daemon, request) }),

  'POST /api/agents/save'(daemon, request) {
    const agent = recordOf(request.agent);
    const id = requiredText(agent, 'id');
    const name = optionalName(agent, 'name');
    // Spreading `false` adds nothing, so an agent sent without a name gets no `name` member here,
    // and the store keeps the name that it has.
    const saved = { ...agent, id, ...(name !== null && { name }) };
    return { agent: daemon.agents.save(saved, spaceOf(daemon, request)) };
  },

  /** The agent itself is the project of its sessions. */
  'POST /api/agents/session': (daemon, request) =>
    daemon.sessions.create(agentOf(daemon, request).id, optionalName(request, 'title') ?? TALK_TITLE),

  'GET /api/agents/memory': (daemon, request) => ({
    items: daemon.agents.memoriesOf(agentOf(daemon, request).id),
  }),

  'POST /api/agents/memory/save'(daemon, request) {
    const memory = {
      agentId: agentOf(daemon, request).id,
      tier: oneOf(request, 'tier', MEMORY_TIERS),
      content: requiredText(request, 'content'),
    };
    // With an id, the entry must belong to the agent of the request. Without one a new entry is
    // made, even if the same text is there already; only the model's own function looks for that.
    return { item: daemon.agents.saveMemory(memory, optionalText(request, 'id')) };
  },
};
