/*
 * Joins two stored values of a space, its groups and the order of the agents without one, into a
 * single grouping that can be watched. A change reads both anew, saves the parts that the update
 * replaced and then refreshes the atom, so the view follows the storage. Until follow is called,
 * what other windows change shows at the next reload or change.
 */
import { atom, readonlyType } from 'nanostores';
import { isNonBlankText } from '../../../shared/api/json_value';
import { agentGroupsKey, getAgentGroups, saveAgentGroups } from '../../stores/agent_groups';
import { onStoredElsewhere } from '../../stores/page_events';
import type { PageStorage } from '../../stores/page_storage';
import { keepSame } from '../../stores/share_unchanged';
import { createStoredValue } from '../../stores/stored_value';
import type { AgentGrouping } from './agent_grouping';

/**
 * Anything but a list counts as empty. Ids are trimmed before they enter the set, so 'a' and ' a '
 * become one.
 */
function readOrder(stored: unknown): readonly string[] {
  const ids = Array.isArray(stored) ? stored.filter(isNonBlankText).map((id) => id.trim()) : [];
  return [...new Set(ids)];
}

/** How the user has arranged the agents of a space, in whichever window. */
export function createAgentGroupingStore(
  spaceId: string,
  storage: PageStorage,
  events: EventTarget,
  groupStore = { getAgentGroups, saveAgentGroups },
) {
  const orderKey = `tessarin.space.agent-ungrouped-order.v1:${spaceId}` as const;
  const order = createStoredValue(storage, orderKey, readOrder);

  const read = (): AgentGrouping => ({
    groups: groupStore.getAgentGroups(spaceId),
    ungroupedOrder: order.get(),
  });
  const grouping = atom(read());
  const reload = () => grouping.set(keepSame(grouping.get(), read()));

  return {
    grouping: readonlyType(grouping),
    reload,

    /** Changes what is stored at this moment. */
    change(update: (current: AgentGrouping) => AgentGrouping): void {
      const current = read();
      const { groups, ungroupedOrder } = update(current);
      // Compared by identity: an update must hand back the same array for a part it leaves alone
      // and a new one for a part it changes, or the change is not saved.
      if (groups !== current.groups) {
        // The position decides: after y has moved above x, y is saved with order 0 and x with 1.
        groupStore.saveAgentGroups(
          spaceId,
          groups.map((group, index) => ({ ...group, order: index })),
        );
      }
      if (ungroupedOrder !== current.ungroupedOrder) {
        order.set(ungroupedOrder, ungroupedOrder.length > 0 ? ungroupedOrder : null);
      }
      reload();
    },

    /** Shows what other windows change, until the answer is called. */
    follow(): () => void {
      const keys = [agentGroupsKey(spaceId), orderKey];
      const removals = keys.map((key) => onStoredElsewhere(events, key, reload));
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}
