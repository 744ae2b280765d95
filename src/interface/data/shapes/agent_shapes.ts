/*
 * Describes the shapes that agent, memory and agent session answers are brought into. Small shapes
 * for ids, text lists and references are built first and combined into the larger records, which
 * answer_shapes.ts assigns to bridge members.
 */
import type { Agent, AgentMemory, AgentReference, AgentSession } from '../../../shared/api/agent_records';
import { each, list, nullable, number, oneOf, record, required, text, title } from './record_shape';

/**
 * Gives '' for an unusable value. In a list keyed by such a field the item is then dropped, as the
 * tests show for agents with the id {} or ''.
 */
const name = required(text, '');
const texts = list(text);

const reference = record<AgentReference>({
  id: name,
  ...each(text, 'kind', 'name', 'source', 'description', 'nameZh', 'nameEn'),
});

export const agent = record<Agent>({
  id: name,
  name: title,
  ...each(text, 'avatar', 'signature', 'desiredWork', 'systemPrompt', 'model', 'likeness'),
  ...each(texts, 'roleModels', 'skills', 'tools'),
  ...each(list(reference, 'id'), 'skillRefs', 'toolRefs', 'roleModelRefs'),
  peerTags: list(record({ tag: name, fromName: text, fromAvatar: text }), 'tag'),
});

type KeyStep = NonNullable<AgentMemory['keySteps']>[number];

/**
 * A tier outside the three known ones becomes 'episodic', so readers can rely on having one of
 * them.
 */
export const memory = record<AgentMemory>({
  id: name,
  tier: required(oneOf('episodic', 'semantic', 'procedural'), 'episodic'),
  content: name,
  taskCategory: text,
  ...each(number, 'contributionScore', 'recallCount'),
  ...each(nullable(number), 'firstWrittenAtMs', 'lastRecalledAtMs'),
  keySteps: list(
    record<KeyStep>({
      step: name,
      contribution: required(number, 0),
      toolOrSkill: text,
      rationale: text,
    }),
    'step',
  ),
});

export const agentSession = record<AgentSession>({ sessionId: name, projectId: text });
