import { atom } from 'nanostores';
import { afterEach, expect, it, vi } from 'vitest';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { createPageStorage } from '../../stores/page_storage';
import { createGroupLiveStore } from '../../team_store/group_live_store';
import { createGroupCatalogue } from './group_catalogue';
import { followGroup } from './group_follower';

afterEach(() => {
  vi.useRealTimers();
});

it('does not take a group for empty whose conversations could not be listed, and asks again', async () => {
  vi.useFakeTimers();
  let isAway = true;
  scriptBridge({
    getTeam: async () => ({ id: 't' }),
    listTeamAgentSessions: async () => {
      if (isAway) throw new Error('away');
      return [];
    },
  });
  const store = createGroupLiveStore(createPageStorage(() => undefined));
  store.reset('s', { id: 't' });
  const stop = followGroup('t', {
    spaceId: 's',
    catalogue: createGroupCatalogue('s'),
    store,
    isShown: atom(true),
    isOpen: atom(true),
  });
  await vi.advanceTimersByTimeAsync(7000);
  expect(store.isListed.get()).toBe(false);
  isAway = false;
  await vi.advanceTimersByTimeAsync(8000);
  expect(store.isListed.get()).toBe(true);
  stop();
});
