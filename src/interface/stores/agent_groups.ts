import { isRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { inLocale } from '../texts/bilingual_text';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_PREFIX = 'tessarin.space.agent-groups.v1:';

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
  const known = new Map<string, AgentGroup[]>();

  return {
    getAgentGroups(spaceId: string): AgentGroup[] {
      const space = spaceId.trim();
      if (space === '') return [];
      let groups = known.get(space);
      if (!groups) {
        try {
          groups = normalizeAgentGroups(JSON.parse(storage.read(STORAGE_PREFIX + space) ?? '[]'));
        } catch {
          return [];
        }
        known.set(space, groups);
      }
      return groups;
    },

    saveAgentGroups(spaceId: string, groups: readonly AgentGroup[]): void {
      const space = spaceId.trim();
      if (space === '') return;
      const normalized = normalizeAgentGroups(groups);
      known.set(space, normalized);
      storage.write(STORAGE_PREFIX + space, JSON.stringify(normalized));
    },
  };
}

export const { getAgentGroups, saveAgentGroups } = createAgentGroupStore(pageStorage);
