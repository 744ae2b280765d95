/*
 * Holds the state of the analytics screen and decides when usage is read and which answer is
 * shown. Changes of range, filter, connection or space and refreshes go through one load function.
 * It works out the time window, shows a cached copy if there is one, reads three sets of records
 * together and shows them only if no later load has begun. Nothing is read until start is called,
 * and the function it returns ends listeners and refreshes. The performance tab reads no usage;
 * there only the window moves.
 */
import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { SessionHistoryInput, SessionHistoryPage } from '../../shared/api/sessions/session_records';
import type {
  UsageBreakdown,
  UsageOverview,
  UsageQuery,
  UsageTimeseries,
} from '../../shared/api/usage_records';
import { emptyUsageBreakdown, emptyUsageOverview, emptyUsageTimeseries } from '../data/usage_operations';
import { describeReadFailure } from '../design/notify';
import { changerOf } from '../stores/change_state';
import { createRuns } from '../stores/latest_run';
import { createReadRepeats } from '../stores/read_repeats';
import type { UsageSnapshot, UsageWindow } from '../stores/usage_snapshot_store';
import { type AnalyticsTab, type PerfScope, type RefreshIntervalId, refreshPeriods } from './analytics_tabs';
import { sessionIdOf } from './context/context_sessions';
import { createSessionHistories } from './context/session_histories';
import { followRefreshes, type RefreshSurroundings } from './query/refresh_clock';
import { resolveRangeWindow } from './query/time_ranges';
import {
  type AnalyticsCache,
  analyticsCacheKey,
  type UsageFilterName,
  type UsageRecords,
  type UsageSelection,
} from './query/usage_cache';

/**
 * The inherited range, custom and filters make up the question and form the cache key. The fields
 * below describe the view and the latest answer.
 */
export interface AnalyticsState extends UsageSelection {
  tab: AnalyticsTab;
  scope: PerfScope;
  refreshInterval: RefreshIntervalId;
  /** The time of the latest query. */
  window: UsageWindow;
  records: UsageRecords;
  /** Nothing can be shown yet. */
  isLoading: boolean;
  /**
   * Set by a cached copy, an answer, a failure or an empty state without a connection, so it
   * doesn't prove that a read succeeded. A change of space resets it.
   */
  hasLoaded: boolean;
  /** Why the latest load failed. */
  failure: string | null;
  selectedTool: string | null;
  selectedSession: string | null;
}

/**
 * The two omitted members are supplied by the screen itself when it starts following refreshes.
 */
export interface AnalyticsSurroundings extends Omit<RefreshSurroundings, 'refresh' | 'keepCurrent'> {
  cache: AnalyticsCache;
  getUsageOverview(query: UsageQuery): Promise<UsageOverview>;
  getUsageTimeseries(query: UsageQuery): Promise<UsageTimeseries>;
  getUsageBreakdown(query: UsageQuery): Promise<UsageBreakdown>;
  getSessionHistory(input: SessionHistoryInput): Promise<SessionHistoryPage>;
  setUsageSnapshot(snapshot: UsageSnapshot): void;
  isConnected: ReadableAtom<boolean>;
  spaceId: ReadableAtom<string>;
  hasUnreadPerfDegrade: ReadableAtom<boolean>;
  markPerfDegradeRead(): void;
}

const defaultSelection: UsageSelection = { range: 'today', custom: {}, filters: {} };
/**
 * Marks the one question, today without filters, whose answer is exchanged with the shared usage
 * snapshot.
 */
const DEFAULT_KEY = analyticsCacheKey(defaultSelection);

const emptyRecords = (): UsageRecords => ({
  overview: emptyUsageOverview(),
  series: emptyUsageTimeseries(),
  breakdown: emptyUsageBreakdown(),
});

/** The filters still offer what they did. */
function withoutFigures({ breakdown }: UsageRecords): UsageRecords {
  const { availableProviders, availableModels, availableAgents } = breakdown;
  const empty = emptyRecords();
  return {
    ...empty,
    breakdown: { ...empty.breakdown, availableProviders, availableModels, availableAgents },
  };
}

/**
 * One kind of figure is enough, and absent optional fields count as none. The load uses this to
 * decide whether what is on show is worth keeping.
 */
function holdsFigures({ overview, series, breakdown }: UsageRecords): boolean {
  return (
    overview.requestCount > 0 ||
    (overview.toolCallTotal ?? 0) > 0 ||
    series.points.length > 0 ||
    (breakdown.recentCalls ?? []).length > 0 ||
    (breakdown.byTool ?? []).length > 0
  );
}

/** One visit to the analytics screen: the figures on show, and when it asks for them. */
export function createAnalyticsScreen(surroundings: AnalyticsSurroundings) {
  const { cache, isConnected, spaceId, hasUnreadPerfDegrade, markPerfDegradeRead } = surroundings;
  // The cache learns the current space before the first lookup below.
  cache.trackAnalyticsSpace(spaceId.get());
  // With any copy, even an old one, the screen opens on figures instead of a loading line; start
  // still runs a load afterwards.
  const firstCopy = cache.get(DEFAULT_KEY, Date.now()) ?? findOlderCopy(DEFAULT_KEY);
  const state = atom<AnalyticsState>({
    ...defaultSelection,
    tab: hasUnreadPerfDegrade.get() ? 'performance_statistic' : 'model_statistic',
    scope: 'dapp',
    refreshInterval: '30s',
    window: resolveRangeWindow('today', Date.now()),
    records: firstCopy ?? emptyRecords(),
    isLoading: !firstCopy,
    hasLoaded: firstCopy !== undefined,
    failure: null,
    selectedTool: null,
    selectedSession: null,
  });
  // Each entry stores the tick it was read under as its nonce. After a refresh an entry with nonce
  // 0 no longer matches tick 1, so it is read again although the cache still counts it as fresh.
  let refreshTick = 0;
  /** An answer that a later question has overtaken is not shown. */
  const startLoad = createRuns();
  const repeats = createReadRepeats(state, loadUsageData);

  function findOlderCopy(key: string) {
    // The shared snapshot covers only the default question; under any other key its figures would
    // answer something that wasn't asked.
    return cache.peekStale(key) ?? (key === DEFAULT_KEY ? cache.usageSnapshotEntry() : undefined);
  }

  const change = changerOf(state);
  /** The question that was answered last. */
  let answeredKey = DEFAULT_KEY;

  /** A conversation that another question excludes is chosen no more, which takes its figures along. */
  function keepChoice(key: string, { breakdown }: UsageRecords): Pick<AnalyticsState, 'selectedSession'> {
    // Also records the key as answered, so call it only for an answer that will be shown.
    // Repeating the same question keeps the choice even if its conversation has dropped out of the
    // recent calls.
    const { selectedSession } = state.get();
    const isAnotherQuestion = key !== answeredKey;
    answeredKey = key;
    const isExcluded = !breakdown.recentCalls?.some((call) => sessionIdOf(call) === selectedSession);
    return { selectedSession: isAnotherQuestion && isExcluded ? null : selectedSession };
  }

  async function loadUsageData(): Promise<void> {
    // Comes before the early returns, so that moving to the performance tab or losing the
    // connection also overtakes a read still under way.
    const isLatest = startLoad();
    const { range, custom, filters, tab, records } = state.get();
    const now = Date.now();
    const window = resolveRangeWindow(range, now, custom);
    if (tab === 'performance_statistic') return change({ window, isLoading: false });
    if (!isConnected.get()) {
      // Without a connection, figures already on show stay. If there are none, the empty state
      // counts as loaded, or the page would wait for an answer nobody was asked for.
      const isEmpty = !holdsFigures(records);
      return change({
        window,
        failure: null,
        isLoading: false,
        ...(isEmpty && { records: withoutFigures(records), hasLoaded: true }),
      });
    }

    const key = analyticsCacheKey({ range, custom, filters });
    // Taken before the read: a refresh during it raises the tick, and this answer then doesn't
    // pass for the one that refresh asked for.
    const nonce = refreshTick;
    const fresh = cache.get(key, now);
    const copy = fresh ?? findOlderCopy(key);
    // A copy is shown while the read runs. Without one the previous question's figures stay up,
    // and loading shows only if there were none.
    if (copy) change({ window, records: copy, isLoading: false, hasLoaded: true });
    else change({ window, isLoading: !holdsFigures(records) });
    // A fresh entry from the current tick needs no read, as when a filter is set and taken back
    // between two refreshes.
    if (fresh?.nonce === nonce) return change(keepChoice(key, fresh));

    const query = { ...window, ...filters };
    try {
      // The cache keeps the answer under its own key even if a later question overtakes it. The
      // three reads are awaited together, so one failure rejects them all and figures from
      // different loads never mix.
      const entry = await cache.start(key, async () => {
        const [overview, series, breakdown] = await Promise.all([
          surroundings.getUsageOverview(query),
          surroundings.getUsageTimeseries(query),
          surroundings.getUsageBreakdown(query),
        ]);
        return { overview, series, breakdown, ts: Date.now(), nonce };
      });
      if (!isLatest()) return;
      repeats.end();
      change({
        records: entry,
        failure: null,
        isLoading: false,
        hasLoaded: true,
        ...keepChoice(key, entry),
      });
      // Only the default question feeds the shared snapshot, together with the window it was asked
      // for.
      if (key === DEFAULT_KEY) {
        const { overview, series, breakdown, ts: updatedAtUnixMs } = entry;
        surroundings.setUsageSnapshot({ overview, series, breakdown, ...window, updatedAtUnixMs });
      }
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      // With a copy, its figures stay beside the failure. Without one, those on show belong to an
      // earlier question, so they are emptied and only the filter choices remain.
      change({
        ...(!copy && { records: withoutFigures(records) }),
        failure: describeReadFailure({ zh: '用量', en: 'the usage figures' }, error),
        isLoading: false,
        hasLoaded: true,
      });
    }
  }

  /** Shows what the changes ask for. A failure stays on show only while the same question is repeated. */
  function requery(changes: Partial<AnalyticsState>): void {
    change({ failure: null, ...changes });
    void loadUsageData();
  }

  function refresh(): void {
    refreshTick += 1;
    void loadUsageData();
  }

  /** The tab that reads no usage: a move has its history read anew, so it waits for a tenth of the range. */
  function moveWindow(): void {
    const { range, custom, window } = state.get();
    const next = resolveRangeWindow(range, Date.now(), custom);
    const movedMs = Math.abs(next.fromUnixMs - window.fromUnixMs);
    // A six-hour window moves once its start has shifted by 36 minutes. Today's start stays put
    // until midnight, so that window isn't moved during the day.
    if (movedMs * 10 >= next.toUnixMs - next.fromUnixMs) change({ window: next });
  }

  // The period is read when this is called, so a changed interval takes effect only after stopping
  // and calling it again.
  const followPeriod = () =>
    followRefreshes(refreshPeriods[state.get().refreshInterval], {
      ...surroundings,
      refresh,
      keepCurrent: () => (state.get().tab === 'performance_statistic' ? moveWindow() : refresh()),
    });
  let stopRefreshes: (() => void) | undefined;

  function readDegradations(): void {
    // Runs when a tab is chosen and when the flag changes, so a degradation that arrives while the
    // performance tab is open is marked as read at once.
    if (state.get().tab === 'performance_statistic' && hasUnreadPerfDegrade.get()) markPerfDegradeRead();
  }

  function selectTab(tab: AnalyticsTab): void {
    // The tab has to be in the state first, because readDegradations looks it up there.
    requery({ tab });
    readDegradations();
  }

  return {
    state: readonlyType(state),
    histories: createSessionHistories(surroundings.getSessionHistory),
    refresh,

    start(): () => void {
      stopRefreshes = followPeriod();
      void loadUsageData();
      // listen waits for the next change, which is why the first load is called explicitly.
      // subscribe also runs at once, so a flag already raised at opening is handled.
      const removals = [
        isConnected.listen(() => void loadUsageData()),
        spaceId.listen((id) => {
          // The cache switches space before the refresh looks anything up. The old space's figures
          // go first, so they are never shown as the new one's; range and filters stay.
          cache.trackAnalyticsSpace(id);
          change({ records: emptyRecords(), isLoading: true, hasLoaded: false, selectedSession: null });
          refresh();
        }),
        hasUnreadPerfDegrade.subscribe(readDegradations),
      ];
      return () => {
        // Starting a run with no load behind it overtakes any read still under way, so its answer
        // no longer changes the state.
        startLoad();
        stopRefreshes?.();
        stopRefreshes = undefined;
        for (const remove of removals) remove();
      };
    },

    selectTab,
    showModels: () => selectTab('model_statistic'),

    /** Shows the calls of one tool. */
    inspectTool: (selectedTool: string) => requery({ selectedTool, tab: 'tool_call_statistic' }),
    // A chosen tool, conversation or scope isn't part of the question, so these change the state
    // without a read.
    selectTool: (selectedTool: string | null) => change({ selectedTool }),
    selectSession: (selectedSession: string | null) => change({ selectedSession }),
    setScope: (scope: PerfScope) => change({ scope }),
    showApplication: () => change({ scope: 'dapp' }),
    setRange: (range: AnalyticsState['range']) => requery({ range }),

    /** A bound that is missing here stays as it was. */
    applyCustomRange(bounds: Partial<UsageWindow>): void {
      requery({ range: 'custom', custom: { ...state.get().custom, ...bounds } });
    },

    setFilter(name: UsageFilterName, value: string | undefined): void {
      // Taking the name out first makes undefined remove the filter: from modelId 'm1' and outcome
      // 'success', clearing modelId leaves just the outcome.
      const { [name]: _previous, ...others } = state.get().filters;
      requery({ filters: value === undefined ? others : { ...others, [name]: value } });
    },

    setRefreshInterval(refreshInterval: RefreshIntervalId): void {
      // The new interval must be in the state before followPeriod reads it; stopping the old
      // refreshes first keeps two periods from running side by side.
      change({ refreshInterval });
      stopRefreshes?.();
      stopRefreshes = followPeriod();
    },
  };
}

export type AnalyticsScreen = ReturnType<typeof createAnalyticsScreen>;
