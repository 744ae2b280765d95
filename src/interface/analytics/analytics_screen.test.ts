/*
 * Tests the state logic of the analytics screen without drawing it, under fake timers. A helper
 * opens a started screen whose surroundings are atoms and mock functions; the tests then change an
 * atom, call a method or move the clock, and look at the state or count the overview reads.
 * Answers arrive through promises, so a change usually has to settle before its result can be
 * seen.
 */
import { atom } from 'nanostores';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatStreamEnvelope } from '../../shared/api/sessions/chat_stream_envelope';
import type { UsageBreakdown, UsageOverview, UsageQuery } from '../../shared/api/usage_records';
import { emptyUsageBreakdown, emptyUsageOverview, emptyUsageTimeseries } from '../data/usage_operations';
import { createAnalyticsScreen } from './analytics_screen';
import { createAnalyticsCache } from './query/usage_cache';

beforeEach(() => {
  // The clock starts at 14:00 local time, so advancing it by seconds never crosses midnight; the
  // test that needs another day sets it.
  vi.useFakeTimers({ now: new Date(2026, 4, 20, 14) });
});
afterEach(() => {
  vi.useRealTimers();
});

const overviewOf = (requestCount: number): UsageOverview => ({
  ...emptyUsageOverview(),
  requestCount,
  storeStatus: 'ok',
});

/**
 * The screen is already started when this returns, so the first question, today without filters,
 * is out but not yet answered. answer supplies or rejects the overview, and breakdownOf replaces
 * parts of an otherwise empty breakdown.
 */
function openScreen(
  answer: (query: UsageQuery) => Promise<UsageOverview>,
  breakdownOf: (query: UsageQuery) => Partial<UsageBreakdown> = () => ({}),
) {
  const isConnected = atom(true);
  const spaceId = atom('first');
  const hasUnreadPerfDegrade = atom(false);
  const getUsageOverview = vi.fn(answer);
  const setUsageSnapshot = vi.fn();
  // Does nothing until the screen subscribes to the chat stream; from then on endTurn reaches the
  // screen's listener.
  let pushEnvelope = (_envelope: ChatStreamEnvelope) => {};
  const screen = createAnalyticsScreen({
    cache: createAnalyticsCache(() => null),
    getUsageOverview,
    getUsageTimeseries: async () => emptyUsageTimeseries(),
    getUsageBreakdown: async (query) => ({ ...emptyUsageBreakdown(), ...breakdownOf(query) }),
    getSessionHistory: async () => ({}),
    setUsageSnapshot,
    page: Object.assign(new EventTarget(), { hidden: false }),
    isRouteActive: () => true,
    onChatStreamEvent(listener) {
      pushEnvelope = listener;
      return () => {};
    },
    isConnected,
    spaceId,
    hasUnreadPerfDegrade,
    markPerfDegradeRead: () => hasUnreadPerfDegrade.set(false),
  });
  return {
    screen,
    isConnected,
    spaceId,
    getUsageOverview,
    setUsageSnapshot,
    stop: screen.start(),
    endTurn: () =>
      pushEnvelope({ type: 'event', event: { eventType: 'turn_completed' }, requestId: 'r', sessionId: 's' }),
    // Advancing by zero lets waiting promises finish without moving the clock, so no periodic
    // refresh falls due.
    settle: () => vi.advanceTimersByTimeAsync(0),
    shown: () => screen.state.get().records.overview.requestCount,
  };
}

test('shows the answer to the latest question, whichever comes first', async () => {
  // Keeps the resolver of each question under its model id, or 'all' without a filter, so the test
  // decides which answer comes first.
  const finish: Record<string, (overview: UsageOverview) => void> = {};
  const { screen, settle, shown, setUsageSnapshot } = openScreen(
    ({ modelId = 'all' }) => new Promise((resolve) => (finish[modelId] = resolve)),
  );
  // This overtakes the question that start asked. Its answer comes first and must survive the
  // later arrival of the older one.
  screen.setFilter('modelId', 'm1');
  finish.m1?.(overviewOf(1));
  await settle();
  finish.all?.(overviewOf(9));
  await settle();
  expect(shown()).toBe(1);
  // The answer that came too late isn't lost.
  screen.setFilter('modelId', undefined);
  // The 9 appears without settling, so it comes from the cache. The overtaken load stored its
  // answer there but ended before passing on a snapshot, hence the zero.
  expect([shown(), setUsageSnapshot.mock.calls.length]).toEqual([9, 0]);
});

test('keeps the figures through a failure and says why; a refresh repeats the question', async () => {
  let failure: Error | undefined;
  const { screen, settle, shown } = openScreen(async () => {
    if (failure) throw failure;
    return overviewOf(3);
  });
  await settle();
  failure = new Error('The store is locked');
  screen.refresh();
  await settle();
  // The figure 3 from the first load stays beside the message, which names what couldn't be read
  // and the cause.
  expect([shown(), screen.state.get().failure]).toEqual([3, '用量读取失败：The store is locked']);
  failure = undefined;
  screen.refresh();
  await settle();
  expect(screen.state.get().failure).toBeNull();
});

test('drops a conversation that a filter excludes, and offers the same filters after a failure', async () => {
  const availableModels = ['m1', 'm2'];
  const { screen, settle } = openScreen(
    async ({ modelId }) => {
      if (modelId === 'm2') throw new Error('The store is locked');
      return overviewOf(1);
    },
    ({ modelId }) => ({ availableModels, recentCalls: modelId ? [] : [{ id: 'c', sessionId: 's' }] }),
  );
  await settle();
  screen.selectSession('s');
  // This question still returns conversation s, so the choice survives. The one for m1 below
  // returns no calls, which clears it.
  screen.setFilter('outcome', 'success');
  await settle();
  expect(screen.state.get().selectedSession).toBe('s');
  screen.setFilter('modelId', 'm1');
  await settle();
  expect(screen.state.get().selectedSession).toBeNull();
  // The overview fails for m2, so no new breakdown arrives; the models offered must be carried
  // over, or the filter couldn't be changed back.
  screen.setFilter('modelId', 'm2');
  await settle();
  expect(screen.state.get().records.breakdown.availableModels).toEqual(availableModels);
});

test('refreshes at its period and once after finished turns, but not on the performance tab', async () => {
  const { screen, getUsageOverview, endTurn, settle, stop } = openScreen(async () => overviewOf(1));
  // Counts the overview reads that start while the clock moves on by the given time.
  const countIn = async (milliseconds: number) => {
    const before = getUsageOverview.mock.calls.length;
    await vi.advanceTimersByTimeAsync(milliseconds);
    return getUsageOverview.mock.calls.length - before;
  };
  await settle();
  expect(await countIn(30_000)).toBe(1);
  // The next periodic refresh is 30 seconds away, so the single read within 4 seconds comes from
  // the turns, and two of them share it.
  endTurn();
  endTurn();
  expect(await countIn(4000)).toBe(1);
  screen.setRefreshInterval('5s');
  expect(await countIn(10_000)).toBe(2);
  screen.selectTab('performance_statistic');
  expect(await countIn(10_000)).toBe(0);
  // On the performance tab a new day causes no read, but today's window must move to the new
  // midnight.
  vi.setSystemTime(new Date(2026, 4, 21, 14));
  expect(await countIn(10_000)).toBe(0);
  expect(screen.state.get().window.fromUnixMs).toBe(new Date(2026, 4, 21).getTime());
  stop();
  // Any timer left here would go on refreshing after the screen was closed.
  expect(vi.getTimerCount()).toBe(0);
});

test('asks nothing while the daemon is away, and starts anew in another space', async () => {
  const { screen, isConnected, spaceId, getUsageOverview, settle, shown } = openScreen(async () =>
    overviewOf(4),
  );
  await settle();
  isConnected.set(false);
  screen.refresh();
  await settle();
  // Neither the lost connection nor the refresh sends a read: the count stays at the first one and
  // the figure at 4.
  expect([getUsageOverview.mock.calls.length, shown()]).toEqual([1, 4]);
  spaceId.set('second');
  await settle();
  // The old space's figure is gone, and hasLoaded is true although nothing was read, since there
  // is nothing to wait for until the daemon returns.
  expect([shown(), screen.state.get().hasLoaded]).toEqual([0, true]);
  isConnected.set(true);
  await settle();
  expect(shown()).toBe(4);
});
