/*
 * Lets two stores over one storage change the same space in turn, to show that a change starts
 * from what is stored, not from what its own window last showed.
 */
import { expect, it } from 'vitest';
import { createAgentGroupStore } from '../../stores/agent_groups';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { assignAgentToGroup, createAgentGroup, moveAgent } from './agent_grouping';
import { createAgentGroupingStore } from './agent_grouping_store';

it('keeps what another window has arranged meanwhile', () => {
  const storage = createMemoryPageStorage();
  // Nothing is sent through these event targets, so a window learns of the other's changes when it
  // reads the storage.
  const openWindow = () =>
    createAgentGroupingStore('s', storage, new EventTarget(), createAgentGroupStore(storage));
  const [one, other] = [openWindow(), openWindow()];
  one.change((current) => createAgentGroup(current, 'First'));
  one.change((current) => moveAgent(current, ['a', 'b', 'c'], 'a', 1));
  other.change((current) => createAgentGroup(current, 'Second'));
  const [, second] = other.grouping.get().groups;
  other.change((current) => assignAgentToGroup(current, ['a', 'b', 'c'], 'c', second?.id ?? ''));
  // Moving a gave b, a, c; the other window then took c into its group, which leaves b, a.
  one.reload();
  expect(one.grouping.get()).toEqual({
    groups: [
      expect.objectContaining({ name: 'First', agentIds: [] }),
      expect.objectContaining({ name: 'Second', agentIds: ['c'] }),
    ],
    ungroupedOrder: ['b', 'a'],
  });
  expect(other.grouping.get()).toEqual(one.grouping.get());
});
