/*
 * Gives the interface its calls for agents, their sessions and their memories, each sent over the
 * bridge under its own name. Lists of agents are shared between callers through `agentLists`,
 * which saving an agent involves as well; the other reads ask anew at each call.
 */
import type {
  Agent,
  AgentMemory,
  AgentSession,
  AgentSessionInput,
  SaveAgentMemoryInput,
} from '../../shared/api/agent_records';
import { refusal, requireRequest } from './bridge_operation';
import { changeOf, createSharedResults, requestCacheKey, withSingleFlightCache } from './shared_reads';

const agentsUnavailable = refusal({
  zh: '智能体服务仅可通过 tessarin 桌面端访问。',
  en: 'Agents can only be used in the tessarin desktop application.',
});

const agentLists = createSharedResults<Agent[]>();

/**
 * Leaves the key out when no space is given, instead of sending it as undefined.
 */
const inSpace = (spaceId?: string) => (spaceId === undefined ? {} : { spaceId });

/**
 * One `input` makes both the cache key and the request, so each space has its own entry. The
 * function is async, so a refusal arrives here as a rejected promise.
 */
export async function listAgents(spaceId?: string): Promise<Agent[]> {
  const input = spaceId ? { spaceId } : {};
  return withSingleFlightCache(agentLists, requestCacheKey('listAgents', input), () =>
    requireRequest('listAgents', agentsUnavailable)(input),
  );
}

/** The next `listAgents` asks the daemon again. */
export function invalidateAgentListCache(): void {
  agentLists.clear();
}

// The following refuse at the moment of the call, not in their promise.

export function getAgent(agentId: string, spaceId?: string): Promise<Agent> {
  return requireRequest('getAgent', agentsUnavailable)({ agentId, ...inSpace(spaceId) });
}

export function saveAgent(agent: Agent, spaceId?: string): Promise<Agent> {
  const save = requireRequest('saveAgent', agentsUnavailable);
  // The running save is handed over with the lists, since a saved agent can make them outdated.
  return changeOf(agentLists, save({ agent, ...inSpace(spaceId) }));
}

export function createAgentSession(input: AgentSessionInput): Promise<AgentSession> {
  return requireRequest('createAgentSession', agentsUnavailable)(input);
}

export function listAgentMemories(agentId: string, spaceId?: string): Promise<AgentMemory[]> {
  return requireRequest('listAgentMemories', agentsUnavailable)({ agentId, ...inSpace(spaceId) });
}

export function saveAgentMemory(memory: SaveAgentMemoryInput): Promise<AgentMemory> {
  return requireRequest('saveAgentMemory', agentsUnavailable)(memory);
}
