/*
 * Runs the arranging functions on one small fixture and compares each outcome with a string that
 * spells out the list. That string comes from placeAgents, so the table checks what a user would
 * see, not how the ids are stored; the last test looks at the stored shape itself.
 */
import { expect, it } from 'vitest';
import {
  type AgentGrouping,
  assignAgentToGroup,
  deleteAgentGroup,
  dropAgentOnAgent,
  moveAgent,
  moveAgentGroup,
  placeAgents,
  pruneAgentGrouping,
} from './agent_grouping';

const agents = ['a', 'b', 'c', 'd', 'e'];
const group = (id: string, ...agentIds: string[]) => ({ id, name: id, order: 0, agentIds });
/**
 * 'gone' is not among the agents, and 'b' stands in both groups: x comes first and claims it,
 * which leaves c to y, and d and e to no group.
 */
const grouping = (ungroupedOrder: string[] = []): AgentGrouping => ({
  groups: [group('x', 'a', 'gone', 'b'), group('y', 'b', 'c')],
  ungroupedOrder,
});

/** The list as it is shown, each group's name before its agents. */
function show(arranged: AgentGrouping): string {
  const placed = placeAgents(agents, arranged);
  const section = (groupId: string | null) =>
    placed
      .filter((agent) => agent.groupId === groupId)
      .map(({ id }) => id)
      .join('');
  // An empty group still shows its prefix, as y does in 'x:ab y: cde'.
  return [...arranged.groups.map(({ id }) => `${id}:${section(id)}`), section(null)].join(' ');
}

// Deleting x, for example, stores d, e, a, gone, b as the order without a group; b then shows in
// y, which also holds it, and 'dea' remains.
it.each<[string, AgentGrouping, shown: string]>([
  ['an agent in the first of its groups', grouping(), 'x:ab y:c de'],
  ['the user’s order, then the others', grouping(['e', 'gone']), 'x:ab y:c ed'],
  ['a group moved up', moveAgentGroup(grouping(), 'y', -1), 'y:bc x:a de'],
  ['the first group where it is', moveAgentGroup(grouping(), 'x', -1), 'x:ab y:c de'],
  ['an agent moved past one that is gone', moveAgent(grouping(), agents, 'a', 1), 'x:ba y:c de'],
  ['an agent moved among those without a group', moveAgent(grouping(), agents, 'e', -1), 'x:ab y:c ed'],
  ['an agent of another group', assignAgentToGroup(grouping(), agents, 'a', 'y'), 'x:b y:ca de'],
  [
    'an agent taken out, in the daemon’s order',
    assignAgentToGroup(grouping(), agents, 'c', null),
    'x:ab y: cde',
  ],
  [
    'an agent taken out, behind the user’s order',
    assignAgentToGroup(grouping(['e']), agents, 'c', null),
    'x:ab y: edc',
  ],
  ['the agents of a deleted group at the end', deleteAgentGroup(grouping(), agents, 'x'), 'y:bc dea'],
  ['an agent dropped from above', dropAgentOnAgent(grouping(), agents, 'a', 'b'), 'x:ba y:c de'],
  ['an agent dropped from below', dropAgentOnAgent(grouping(), agents, 'b', 'a'), 'x:ba y:c de'],
  ['an agent dropped into a group', dropAgentOnAgent(grouping(['e', 'd']), agents, 'e', 'c'), 'x:ab y:ec d'],
  ['an agent dropped out of its group', dropAgentOnAgent(grouping(), agents, 'a', 'e'), 'x:b y:c dae'],
  ['nothing dropped on one that is gone', dropAgentOnAgent(grouping(), agents, 'a', 'nobody'), 'x:ab y:c de'],
])('shows %s', (_what, arranged, shown) => {
  expect(show(arranged)).toBe(shown);
});

it('forgets agents that are gone', () => {
  // Groups claim ids in their order: x takes b, so y keeps c, and 'a' leaves the ungrouped order
  // because x has it.
  expect(pruneAgentGrouping(grouping(['gone', 'e', 'a']), agents)).toEqual({
    groups: [group('x', 'a', 'b'), group('y', 'c')],
    ungroupedOrder: ['e'],
  });
});
