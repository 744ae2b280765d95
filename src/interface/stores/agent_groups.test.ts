import { expect, it } from 'vitest';
import { createAgentGroupStore, normalizeAgentGroups } from './agent_groups';
import { createMemoryPageStorage } from './testing/memory_storage';

it('cleans up groups of agents', () => {
  const groups = normalizeAgentGroups([
    { id: 'a', name: ' One ', order: 5, agentIds: ['x', ' x ', ''] },
    { id: 'a', name: 'Two', agentIds: ['x', 'y'] },
    { order: Number.NaN },
    'broken',
    { id: 'group_6' },
    { id: 'a' },
  ]);
  expect(groups).toEqual([
    { id: 'group_2', name: 'Two', order: 0, agentIds: ['y'] },
    { id: 'group_3', name: '分组 3', order: 1, agentIds: [] },
    { id: 'group_6', name: '分组 5', order: 2, agentIds: [] },
    { id: 'a', name: 'One', order: 3, agentIds: ['x'] },
  ]);
});

it('keeps the groups of each space', () => {
  const storage = createMemoryPageStorage({ 'tessarin.space.agent-groups.v1:broken': '{' });
  const store = createAgentGroupStore(storage);
  const group = { id: 'a', name: 'One', order: 0, agentIds: [] };
  store.saveAgentGroups(' s ', [group]);
  expect(createAgentGroupStore(storage).getAgentGroups('s')).toEqual([group]);
  expect([store.getAgentGroups('broken'), store.getAgentGroups(' ')]).toEqual([[], []]);
});
