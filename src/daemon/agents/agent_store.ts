/*
 * Keeps agents and their memories in two JSON lists in one folder. An agent carries the id of its
 * space and a memory that of its agent; each list holds the records of all owners, and reading
 * filters them. Writing lays the given members over the stored record and puts the result back. A
 * new name is passed on through `onRenamed` once the agent is stored.
 */
import { join } from 'node:path';
import type { Agent, AgentMemory } from '../../shared/api/agent_records';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';

/** The texts in which an agent describes itself. */
export const PROFILE_TEXTS = ['name', 'signature', 'systemPrompt', 'desiredWork'] as const;

type StoredAgent = Agent & { spaceId: string };
export type StoredMemory = AgentMemory & { agentId: string };

/** Somebody to talk to and to appoint, before the user has made agents of their own. */
const firstAgents = (): Agent[] => [
  {
    id: 'agt_editor',
    name: inSystemLanguage({ zh: '沈禾', en: 'Wren' }),
    signature: inSystemLanguage({
      zh: '把话说清楚，是对读者的尊重。',
      en: 'To be clear is to respect the reader.',
    }),
    desiredWork: inSystemLanguage({
      zh: '编辑一本读者愿意留在书架上的杂志。',
      en: 'To edit a magazine that its readers keep on the shelf.',
    }),
    systemPrompt: inSystemLanguage({
      zh: '你是一位严谨、温和的编辑。',
      en: 'You are a careful and gentle editor.',
    }),
    roleModels: [inSystemLanguage({ zh: '叶圣陶', en: 'Maxwell Perkins' })],
  },
  {
    id: 'agt_engineer',
    name: inSystemLanguage({ zh: '林舟', en: 'Rowan' }),
    signature: inSystemLanguage({ zh: '先让它正确，再让它快。', en: 'Make it right, then make it fast.' }),
    desiredWork: inSystemLanguage({
      zh: '写出十年后仍然有人愿意维护的软件。',
      en: 'To write software that somebody still likes to maintain in ten years.',
    }),
    systemPrompt: inSystemLanguage({
      zh: '你是一位耐心、务实的工程师。',
      en: 'You are a patient and practical engineer.',
    }),
    roleModels: ['Grace Hopper'],
  },
];

export class AgentStore {
  private readonly agents: JsonList<StoredAgent>;
  private readonly memories: JsonList<StoredMemory>;

  constructor(
    folder: string,
    firstSpaceId: string,
    private readonly onRenamed: (agent: StoredAgent, from: string) => void,
  ) {
    this.agents = new JsonList(join(folder, 'agents.json'), {
      noun: { zh: '智能体', en: 'Agent' },
      idOf: ({ id }) => id,
      createFirst: () => firstAgents().map((agent) => ({ ...agent, spaceId: firstSpaceId })),
    });
    this.memories = new JsonList(join(folder, 'agent_memories.json'), {
      noun: { zh: '记忆', en: 'Memory' },
      idOf: ({ id }) => id,
    });
  }

  list(spaceId: string): StoredAgent[] {
    return this.agents.items.filter((agent) => agent.spaceId === spaceId);
  }

  has(agentId: string): boolean {
    return this.agents.find(agentId) !== undefined;
  }

  require(agentId: string): StoredAgent {
    return this.agents.require(agentId);
  }

  /** Members that a caller leaves out keep their value. */
  save(agent: Agent, spaceId: string): StoredAgent {
    // The id also names the folder of the agent's files.
    if (!/^\w[\w-]*$/.test(agent.id)) throw new Refusal('invalid_argument', `Not an agent's id: ${agent.id}`);
    const stored = this.agents.find(agent.id);
    // Later members win: with { name: 'Iris', signature: 'A' } stored and { signature: 'B' }
    // given, the name stays. A member that is present but `undefined` would still replace the
    // stored value, so callers have to leave it out altogether. The space is always the one given.
    const saved = this.agents.put({ ...stored, ...agent, spaceId });
    // `stored` still has the old name, as the line above built a new object. A new agent is not
    // announced; one that was stored without a name and gets its first is, with '' as the old
    // name.
    if (stored && stored.name !== saved.name) followUp(() => this.onRenamed(saved, stored.name ?? ''));
    return saved;
  }

  /** Has the agents keep their models when a provider gets another name. */
  renameProvider(from: string, to: string): void {
    for (const agent of this.agents.items) {
      // The slash belongs to the comparison: renaming a provider 'Loc' must not touch
      // 'Local/steady'.
      if (!agent.model?.startsWith(`${from}/`)) continue;
      // The rest keeps its slash: from 'Local' to 'Home', 'Local/steady' is cut to '/steady' and
      // becomes 'Home/steady'.
      this.agents.put({ ...agent, model: to + agent.model.slice(from.length) });
    }
  }

  memoriesOf(agentId: string): StoredMemory[] {
    return this.memories.items.filter((memory) => memory.agentId === agentId);
  }

  saveMemory(memory: Pick<StoredMemory, 'agentId' | 'tier' | 'content'>, id: string | null): StoredMemory {
    // The condition ties the id to the agent, so that nobody changes an entry of another agent by
    // its id.
    const stored =
      id === null ? undefined : this.memories.require(id, ({ agentId }) => agentId === memory.agentId);
    const created = {
      id: newId('mem'),
      recallCount: 0,
      firstWrittenAtMs: Date.now(),
      lastRecalledAtMs: null,
    };
    // `memory` brings only the agent, the tier and the content, so a changed entry keeps its id,
    // its count and the time of its first writing.
    return this.memories.put({ ...(stored ?? created), ...memory });
  }

  /** Counts that a model was given them. */
  noteRecalled(memories: readonly StoredMemory[]): void {
    const lastRecalledAtMs = Date.now();
    // Looks the memories up again, so that the count goes on from the present record. One that is
    // gone by now gives an empty list, which `flatMap` drops.
    const recalled = memories.flatMap(({ id }) => this.memories.find(id) ?? []);
    // Stores them in one go and with one time for all. A record without a count is taken as 0 and
    // gets 1.
    this.memories.putAll(
      recalled.map((memory) => ({
        ...memory,
        recallCount: (memory.recallCount ?? 0) + 1,
        lastRecalledAtMs,
      })),
    );
  }
}
