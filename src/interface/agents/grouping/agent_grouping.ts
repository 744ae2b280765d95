import type { AgentGroup } from '../../stores/agent_groups';

/** How the user has arranged the agents of a space. Ids of agents that are gone may linger in it. */
export interface AgentGrouping {
  groups: readonly AgentGroup[];
  /** The agents without a group; empty as long as the daemon's order will do. */
  ungroupedOrder: readonly string[];
}

interface PlacedAgent {
  id: string;
  groupId: string | null;
}

type AgentIds = readonly string[];

const unique = (ids: Iterable<string>) => [...new Set(ids)];

/** The agents as the list shows them: group by group, then those without one. */
export function placeAgents(agentIds: AgentIds, { groups, ungroupedOrder }: AgentGrouping): PlacedAgent[] {
  const left = new Set(agentIds);
  const grouped = groups.flatMap(({ id: groupId, agentIds: members }) =>
    members.filter((id) => left.delete(id)).map((id) => ({ id, groupId })),
  );
  const ungrouped = unique([...ungroupedOrder.filter((id) => left.has(id)), ...left]);
  return [...grouped, ...ungrouped.map((id) => ({ id, groupId: null }))];
}

const membersOf = (agentIds: AgentIds, grouping: AgentGrouping, groupId: string | null) =>
  placeAgents(agentIds, grouping)
    .filter((agent) => agent.groupId === groupId)
    .map(({ id }) => id);

const without = (ids: AgentIds, id: string) => ids.filter((other) => other !== id);

const withMembers = (groups: readonly AgentGroup[], groupId: string, agentIds: string[]) =>
  groups.map((group) => (group.id === groupId ? { ...group, agentIds } : group));

const groupOf = (groups: readonly AgentGroup[], agentId: string) =>
  groups.find(({ agentIds }) => agentIds.includes(agentId));

/** The list with an item and its neighbour in each other's place; the same list at its ends. */
function swapped<Item>(items: readonly Item[], index: number, distance: number): readonly Item[] {
  const [item, other] = [items[index], items[index + distance]];
  return item === undefined || other === undefined
    ? items
    : items.with(index, other).with(index + distance, item);
}

export function createAgentGroup(grouping: AgentGrouping, name: string): AgentGrouping {
  const { groups } = grouping;
  const group = { id: `agent-group-${crypto.randomUUID()}`, name, order: groups.length, agentIds: [] };
  return { ...grouping, groups: [...groups, group] };
}

export function renameAgentGroup(grouping: AgentGrouping, groupId: string, name: string): AgentGrouping {
  const newName = name.trim();
  if (newName === '') return grouping;
  const groups = grouping.groups.map((group) => (group.id === groupId ? { ...group, name: newName } : group));
  return { ...grouping, groups };
}

/** Its agents stand behind the others without a group. */
export function deleteAgentGroup(
  grouping: AgentGrouping,
  agentIds: AgentIds,
  groupId: string,
): AgentGrouping {
  const { groups, ungroupedOrder } = grouping;
  const freed = groups.find(({ id }) => id === groupId)?.agentIds ?? [];
  return {
    groups: groups.filter(({ id }) => id !== groupId),
    ungroupedOrder:
      freed.length > 0 ? unique([...membersOf(agentIds, grouping, null), ...freed]) : ungroupedOrder,
  };
}

export function moveAgentGroup(grouping: AgentGrouping, groupId: string, distance: number): AgentGrouping {
  const { groups } = grouping;
  const moved = swapped(
    groups,
    groups.findIndex(({ id }) => id === groupId),
    distance,
  );
  return moved === groups ? grouping : { ...grouping, groups: moved };
}

/** Puts an agent at the end of a group, or of those without one. */
export function assignAgentToGroup(
  grouping: AgentGrouping,
  agentIds: AgentIds,
  agentId: string,
  groupId: string | null,
): AgentGrouping {
  const target = grouping.groups.find(({ id }) => id === groupId);
  const groups = grouping.groups.map((group) => {
    const members = without(group.agentIds, agentId);
    return { ...group, agentIds: group === target ? [...members, agentId] : members };
  });
  const { ungroupedOrder } = grouping;
  if (target) return { groups, ungroupedOrder: without(ungroupedOrder, agentId) };
  if (ungroupedOrder.length === 0 || ungroupedOrder.includes(agentId)) return { groups, ungroupedOrder };
  return { groups, ungroupedOrder: [...without(membersOf(agentIds, grouping, null), agentId), agentId] };
}

/** Moves an agent within its group, or among those without one. */
export function moveAgent(
  grouping: AgentGrouping,
  agentIds: AgentIds,
  agentId: string,
  distance: number,
): AgentGrouping {
  const groupId = placeAgents(agentIds, grouping).find(({ id }) => id === agentId)?.groupId ?? null;
  const shown = membersOf(agentIds, grouping, groupId);
  const moved = swapped(shown, shown.indexOf(agentId), distance);
  if (moved === shown) return grouping;
  if (groupId === null) return { ...grouping, ungroupedOrder: moved };
  const known = grouping.groups.find(({ id }) => id === groupId)?.agentIds ?? [];
  const members = [...moved, ...known.filter((id) => !moved.includes(id))];
  return { ...grouping, groups: withMembers(grouping.groups, groupId, members) };
}

/** Puts an agent beside another one: behind it when it comes from above, else before it. */
export function dropAgentOnAgent(
  grouping: AgentGrouping,
  agentIds: AgentIds,
  agentId: string,
  targetId: string,
): AgentGrouping {
  if (agentId === targetId || !agentId || !targetId) return grouping;
  const { groups, ungroupedOrder } = grouping;
  const target = groupOf(groups, targetId);
  const source = groupOf(groups, agentId);
  const before = target ? target.agentIds : membersOf(agentIds, grouping, null);
  const place = before.indexOf(agentId);
  const isFromAbove = place >= 0 && place < before.indexOf(targetId);
  const others = without(before, agentId);
  const index = others.indexOf(targetId);
  if (index < 0) return grouping;
  const members = others.toSpliced(isFromAbove ? index + 1 : index, 0, agentId);

  const left =
    source && source !== target ? withMembers(groups, source.id, without(source.agentIds, agentId)) : groups;
  return target
    ? { groups: withMembers(left, target.id, members), ungroupedOrder: without(ungroupedOrder, agentId) }
    : { groups: left, ungroupedOrder: members };
}

/** Forgets agents that the space no longer has, and places that another group took before. */
export function pruneAgentGrouping(grouping: AgentGrouping, agentIds: AgentIds): AgentGrouping {
  const left = new Set(agentIds);
  const groups = grouping.groups.map((group) => ({
    ...group,
    agentIds: group.agentIds.filter((id) => left.delete(id)),
  }));
  return { groups, ungroupedOrder: unique(grouping.ungroupedOrder.filter((id) => left.has(id))) };
}
