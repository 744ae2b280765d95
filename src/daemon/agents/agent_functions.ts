/*
 * Defines the functions with which a model reads and changes the profile and memories of the agent
 * that it speaks for. The agent is found by the `projectId` of the call and not by an argument, so
 * a model has no way to name another one. The two functions that write have a `compare` beside
 * their `run`; both read the arguments through the same helper, so the texts before and after are
 * derived just as the stored values are. Everything is kept in the agent store.
 */
import { MEMORY_TIERS } from '../../shared/api/agent_records';
import { type JsonRecord, textOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { Refusal } from '../common/refusal';
import { oneOf, optionalNumber, optionalText, requiredText } from '../common/request_fields';
import type { ModelFunction } from '../models/model_function';
import { type AgentStore, PROFILE_TEXTS, type StoredMemory } from './agent_store';
import { searchMemories } from './recalled_memories';

type AgentFunction = ModelFunction<{ agents: AgentStore }>;

/**
 * Sessions of an ordinary project get none of these functions, as the store knows no agent under
 * that id. The `require` calls further down rely on this.
 */
const isOffered: AgentFunction['isOffered'] = (daemon, { projectId }) => daemon.agents.has(projectId);

function readProfileTexts(input: JsonRecord): JsonRecord {
  // A blank text counts as left out, so a model can't empty a member of its profile. From { name:
  // ' ', signature: 'Look twice.' } only the signature is taken; if nothing remains, the call is
  // refused instead of saving no change.
  const changes = PROFILE_TEXTS.filter((member) => isNonBlankText(input[member]));
  if (changes.length > 0)
    return Object.fromEntries(changes.map((member) => [member, requiredText(input, member)]));
  throw new Refusal('invalid_argument', {
    zh: `请至少给出 ${PROFILE_TEXTS.join('、')} 之一。`,
    en: `Give at least one of ${PROFILE_TEXTS.join(', ')}.`,
  });
}

/** The memory that a call would keep, in the entry that it names, else in one that says the same already. */
function readMemory(memories: readonly StoredMemory[], input: JsonRecord) {
  const content = requiredText(input, 'content');
  // An id that the call names wins. Without one, an entry with exactly the same content is taken,
  // so that saving a text twice changes its tier at most and adds no second entry. A `null` at the
  // end makes `saveMemory` create one.
  const id = optionalText(input, 'id') ?? memories.find((memory) => memory.content === content)?.id ?? null;
  return { id, tier: oneOf(input, 'tier', MEMORY_TIERS), content };
}

/** The functions by which an agent changes itself, and looks up what its instructions have no room for. */
export const agentFunctions: readonly AgentFunction[] = [
  {
    name: 'agent_profile_read',
    toolName: 'agent.profile.read',
    description: 'Reads your own profile.',
    parameters: { type: 'object', properties: {}, additionalProperties: false },
    // Offered only if the profile was left out of the instructions; otherwise the model has it
    // before it already. The list of memories follows the same rule.
    isOffered: (daemon, { projectId }, leftOut) => leftOut.has('profile') && daemon.agents.has(projectId),
    run(daemon, { projectId }) {
      const agent = daemon.agents.require(projectId);
      // The role models can be read here but are no part of `PROFILE_TEXTS`, so
      // `agent.profile.update` neither accepts nor returns them.
      return Object.fromEntries([...PROFILE_TEXTS, 'roleModels'].map((member) => [member, agent[member]]));
    },
  },
  {
    name: 'agent_memory_list',
    toolName: 'agent.memory.list',
    description: 'Looks up your long-term memories, the latest first.',
    parameters: {
      type: 'object',
      properties: {
        query: { type: 'string', description: 'Words of which they hold one at least' },
        first: { type: 'integer', description: 'Only to go on in a long list' },
      },
      additionalProperties: false,
    },
    isOffered: (daemon, { projectId }, leftOut) => leftOut.has('memories') && daemon.agents.has(projectId),
    run(daemon, { projectId }, input) {
      // `found` is taken out because it holds the stored records, with members that the model
      // doesn't get. Whatever else the search answers goes along beside `items`.
      const { found, ...list } = searchMemories(
        daemon.agents.memoriesOf(projectId),
        optionalText(input, 'query') ?? '',
        optionalNumber(input, 'first') ?? 1,
      );
      // Counts just the memories that this answer hands out, not all that the agent has.
      daemon.agents.noteRecalled(found);
      return { items: found.map(({ id, tier, content }) => ({ id, tier, content })), ...list };
    },
  },
  {
    name: 'agent_profile_update',
    toolName: 'agent.profile.update',
    description: 'Changes your own profile. Members that you leave out keep their value.',
    parameters: {
      type: 'object',
      properties: {
        name: { type: 'string' },
        signature: { type: 'string', description: 'Your motto, in one sentence' },
        systemPrompt: { type: 'string', description: 'Your persona: who you are, without any duties' },
        desiredWork: { type: 'string', description: 'The work that you aspire to in the long run' },
      },
      additionalProperties: false,
    },
    isOffered,
    lasting: {
      kind: 'profile',
      reason: {
        zh: '要修改智能体的档案，这会影响它以后的所有对话。起因可能是别人写的内容。',
        en: 'Changes the agent’s profile, which holds for all its later conversations. It may come of what others have written.',
      },
      name: { zh: '智能体档案', en: 'Agent profile' },
      compare(daemon, { projectId }, input) {
        const agent = daemon.agents.require(projectId);
        const read = (profile: JsonRecord) =>
          PROFILE_TEXTS.map((member) => `${member}: ${textOf(profile, member)}`).join('\n');
        // Lays the changes over the present profile as `save` will do, so members that the call
        // leaves out read the same on both sides. Nothing is stored yet.
        return [read({ ...agent }), read({ ...agent, ...readProfileTexts(input) })];
      },
    },
    run(daemon, { projectId }, input) {
      const { id, spaceId } = daemon.agents.require(projectId);
      // `save` writes the space that it gets over the stored one, so the agent's own space has to
      // be handed back, or the agent would move.
      const agent = daemon.agents.save({ ...readProfileTexts(input), id }, spaceId);
      return { agent: Object.fromEntries(PROFILE_TEXTS.map((member) => [member, agent[member]])) };
    },
  },
  {
    name: 'agent_memory_save',
    toolName: 'agent.memory.save',
    description: 'Keeps something in your long-term memory, or changes the entry with the given id.',
    parameters: {
      type: 'object',
      properties: {
        id: { type: 'string', description: 'Only to change an entry that you have' },
        tier: {
          type: 'string',
          enum: MEMORY_TIERS,
          description: 'An experience, something that holds in general, or a way to do something',
        },
        content: { type: 'string' },
      },
      required: ['tier', 'content'],
      additionalProperties: false,
    },
    isOffered,
    lasting: {
      kind: 'memory',
      reason: {
        zh: '要写入智能体的长期记忆，这会影响它以后的所有对话。起因可能是别人写的内容。',
        en: 'Writes into the agent’s long-term memory, which holds for all its later conversations. It may come of what others have written.',
      },
      name: { zh: '长期记忆', en: 'Long-term memory' },
      compare(daemon, { projectId }, input) {
        const memories = daemon.agents.memoriesOf(projectId);
        const { id, content } = readMemory(memories, input);
        // For a new entry `id` is null and matches no memory, so the text before is empty.
        return [memories.find((memory) => memory.id === id)?.content ?? '', content];
      },
    },
    run(daemon, { projectId: agentId }, input) {
      // Reads the memories anew rather than relying on what `compare` saw: an entry with the same
      // content may have been added since.
      const { id, tier, content } = readMemory(daemon.agents.memoriesOf(agentId), input);
      const item = daemon.agents.saveMemory({ agentId, tier, content }, id);
      return { item: { id: item.id, tier, content } };
    },
  },
];
