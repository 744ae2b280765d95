import { isRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { inLocale } from '../texts/bilingual_text';
import { type PageStorage, pageStorage } from './page_storage';
import { createStoredValue } from './stored_value';

export const agentGroupsKey = (space: string) => `tessarin.space.agent-groups.v1:${space}` as const;

/** The user's own grouping of a space's agents. */
export interface AgentGroup {
  id: string;
  name: string;
  order: number;
  agentIds: string[];
}

/** Makes clean groups of whatever is given; an agent is in one group at most. */
export function normalizeAgentGroups(value: unknown): AgentGroup[] {
  const groups = new Map<string, AgentGroup>();
  const placed = new Set<string>();
  for (const [index, item] of (Array.isArray(value) ? value : []).entries()) {
    if (!isRecord(item)) continue;
    const givenId = isNonBlankText(item.id) ? item.id.trim() : '';
    const id = givenId && !groups.has(givenId) ? givenId : `group_${index + 1}`;
    if (groups.has(id)) continue;
    const agentIds: string[] = [];
    for (const agentId of Array.isArray(item.agentIds) ? item.agentIds : []) {
      if (!isNonBlankText(agentId) || placed.has(agentId.trim())) continue;
      placed.add(agentId.trim());
      agentIds.push(agentId.trim());
    }
    groups.set(id, {
      id,
      name: isNonBlankText(item.name)
        ? item.name.trim()
        : inLocale({ zh: `分组 ${index + 1}`, en: `Folder ${index + 1}` }),
      order: typeof item.order === 'number' && Number.isFinite(item.order) ? item.order : index,
      agentIds,
    });
  }
  return [...groups.values()]
    .sort((left, right) => left.order - right.order)
    .map((group, order) => ({ ...group, order }));
}

export function createAgentGroupStore(storage: PageStorage) {
  const createSpaceGroups = (space: string) =>
    createStoredValue(storage, agentGroupsKey(space), normalizeAgentGroups);
  const spaces = new Map<string, ReturnType<typeof createSpaceGroups>>();

  function findSpace(spaceId: string) {
    const space = spaceId.trim();
    if (space === '') return undefined;
    const groups = spaces.get(space) ?? createSpaceGroups(space);
    spaces.set(space, groups);
    return groups;
  }

  return {
    /** As any window has stored them last. */
    getAgentGroups: (spaceId: string): AgentGroup[] => findSpace(spaceId)?.get() ?? [],
    saveAgentGroups: (spaceId: string, groups: readonly AgentGroup[]): void =>
      findSpace(spaceId)?.set(normalizeAgentGroups(groups)),
  };
}

export const { getAgentGroups, saveAgentGroups } = createAgentGroupStore(pageStorage);
