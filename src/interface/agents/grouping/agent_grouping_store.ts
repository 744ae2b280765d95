import { atom, readonlyType } from 'nanostores';
import { isNonBlankText } from '../../../shared/api/json_value';
import { getAgentGroups, saveAgentGroups } from '../../stores/agent_groups';
import type { PageStorage } from '../../stores/page_storage';
import type { AgentGrouping } from './agent_grouping';

const ORDER_PREFIX = 'tessarin.space.agent-ungrouped-order.v1:';

interface AgentGroupStore {
  getAgentGroups: typeof getAgentGroups;
  saveAgentGroups: typeof saveAgentGroups;
}

/** Keeps how the user has arranged the agents of a space. */
export function createAgentGroupingStore(
  spaceId: string,
  storage: PageStorage,
  groupStore: AgentGroupStore = { getAgentGroups, saveAgentGroups },
) {
  const orderKey = ORDER_PREFIX + spaceId;

  function readOrder(): string[] {
    try {
      const stored: unknown = JSON.parse(storage.read(orderKey) ?? '[]');
      const ids = Array.isArray(stored) ? stored.filter(isNonBlankText).map((id) => id.trim()) : [];
      return [...new Set(ids)];
    } catch {
      return [];
    }
  }

  const read = (): AgentGrouping => ({
    groups: groupStore.getAgentGroups(spaceId),
    ungroupedOrder: readOrder(),
  });
  const grouping = atom(read());

  return {
    grouping: readonlyType(grouping),
    /** Takes over what other windows have stored. */
    reload: () => grouping.set(read()),

    change(update: (current: AgentGrouping) => AgentGrouping): void {
      const current = grouping.get();
      const { groups, ungroupedOrder } = update(current);
      if (groups !== current.groups) {
        groupStore.saveAgentGroups(
          spaceId,
          groups.map((group, order) => ({ ...group, order })),
        );
      }
      if (ungroupedOrder.length === 0) storage.remove(orderKey);
      else if (ungroupedOrder !== current.ungroupedOrder)
        storage.write(orderKey, JSON.stringify(ungroupedOrder));
      grouping.set({ groups: groupStore.getAgentGroups(spaceId), ungroupedOrder });
    },
  };
}
