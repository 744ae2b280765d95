/*
 * Gathers the cache, calls, stores and page that the analytics screen works with into one object
 * of the type that the screen declares. Connection and space are derived stores, so they follow
 * their sources after creation.
 */
import { computed } from 'nanostores';
import { onChatStreamEvent } from '../data/chat_operations';
import { getSessionHistory } from '../data/session_operations';
import { getUsageBreakdown, getUsageOverview, getUsageTimeseries } from '../data/usage_operations';
import { activeRoute } from '../navigation/active_route';
import { daemonStatus } from '../stores/daemon_status_store';
import { setUsageSnapshot } from '../stores/usage_snapshot_store';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';
import type { AnalyticsSurroundings } from './analytics_screen';
import { perfMonitorStore } from './performance/monitor/start_perf_monitor';
import { analyticsCache } from './query/usage_cache';

/**
 * A missing daemon status counts as connected, and a missing active space as the local one.
 */
export const createAnalyticsSurroundings = (): AnalyticsSurroundings => ({
  cache: analyticsCache,
  getUsageOverview,
  getUsageTimeseries,
  getUsageBreakdown,
  getSessionHistory,
  setUsageSnapshot,
  onChatStreamEvent,
  page: document,
  // Asks on each call, so the answer follows the route instead of being fixed at creation.
  isRouteActive: () => activeRoute.isRouteActive('data'),
  isConnected: computed(daemonStatus, (status) => !status || status.state === 'connected'),
  spaceId: computed(workspaceStore.state, ({ activeSpaceId }) => activeSpaceId ?? LOCAL_SPACE_ID),
  hasUnreadPerfDegrade: perfMonitorStore.hasUnreadPerfDegrade,
  markPerfDegradeRead: () => perfMonitorStore.markPerfDegradeRead(),
});
