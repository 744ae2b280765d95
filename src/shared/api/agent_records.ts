/** How an agent's model begins that is a group of models. */
export const MODEL_GROUP_PREFIX = 'group:';

/** A skill, tool or role model that the daemon has found for an agent. */
export interface AgentReference {
  id: string;
  kind?: string;
  name?: string;
  source?: string;
  description?: string;
  nameZh?: string;
  nameEn?: string;
}

export interface Agent {
  id: string;
  name?: string;
  /** A web address, or the path of a project resource. */
  avatar?: string;
  signature?: string;
  desiredWork?: string;
  systemPrompt?: string;
  /** Empty, `group:` and a model group's id, or a provider, `/` and a model. */
  model?: string;
  likeness?: string;
  roleModels?: string[];
  skills?: string[];
  tools?: string[];
  skillRefs?: AgentReference[];
  toolRefs?: AgentReference[];
  roleModelRefs?: AgentReference[];
  /** Other agents' words for this one. */
  peerTags?: { tag: string; fromName?: string; fromAvatar?: string }[];
  [member: string]: unknown;
}

export interface AgentInput {
  agentId: string;
  spaceId?: string;
}

export interface SaveAgentInput {
  agent: Agent;
  spaceId?: string;
}

export interface AgentSessionInput extends AgentInput {
  title?: string;
}

export interface AgentSession {
  sessionId: string;
  projectId?: string;
}

export const MEMORY_TIERS = ['episodic', 'semantic', 'procedural'] as const;
export type AgentMemoryTier = (typeof MEMORY_TIERS)[number];

/** One entry of an agent's long-term memory. */
export interface AgentMemory {
  id: string;
  tier: AgentMemoryTier;
  content: string;
  taskCategory?: string;
  contributionScore?: number;
  recallCount?: number;
  firstWrittenAtMs?: number | null;
  lastRecalledAtMs?: number | null;
  keySteps?: { step: string; contribution: number; toolOrSkill?: string; rationale?: string }[];
}

/** With an id an entry is changed, without one a new one written. */
export interface SaveAgentMemoryInput extends AgentInput {
  id?: string;
  tier: AgentMemoryTier;
  content: string;
}
