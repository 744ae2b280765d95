/**
 * Declares the tabs and refresh intervals of the analytics screen, each as a type and as values to
 * loop over.
 */
export type AnalyticsTab =
  | 'model_statistic'
  | 'context_statistic'
  | 'tool_call_statistic'
  | 'skill_statistic'
  | 'feedback_statistic'
  | 'performance_statistic';

/** The application itself, or the service behind it. */
export type PerfScope = 'dapp' | 'daemon';

/**
 * The testid is written out because it doesn't always follow from the id: feedback_statistic has
 * data-tab-feedback.
 */
export const analyticsTabs: readonly { id: AnalyticsTab; testid: string }[] = [
  { id: 'model_statistic', testid: 'data-tab-model_statistic' },
  { id: 'context_statistic', testid: 'data-tab-context_statistic' },
  { id: 'tool_call_statistic', testid: 'data-tab-tool_call_statistic' },
  { id: 'skill_statistic', testid: 'data-tab-skill_statistic' },
  { id: 'feedback_statistic', testid: 'data-tab-feedback' },
  { id: 'performance_statistic', testid: 'data-tab-performance' },
];

export const refreshIntervalIds = ['realtime', '1s', '5s', '30s', '1m'] as const;
export type RefreshIntervalId = (typeof refreshIntervalIds)[number];
/**
 * The Record type demands a period in milliseconds for each id; realtime and 1s both give 1000.
 */
export const refreshPeriods: Readonly<Record<RefreshIntervalId, number>> = {
  realtime: 1000,
  '1s': 1000,
  '5s': 5000,
  '30s': 30_000,
  '1m': 60_000,
};
