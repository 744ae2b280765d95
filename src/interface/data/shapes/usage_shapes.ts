/*
 * Shapes the daemon's usage figures: the overview, the series over time and the detailed
 * breakdown, along with feedback on tools. The three usage answers share the members on the
 * store's status and the time of the answer, and sets for cache figures, models and calls are
 * spread into the records that need them. What a missing figure becomes depends on the member: 0,
 * null or undefined, and readers have to keep these apart.
 */
import type { ToolFeedback } from '../../../shared/api/task_records';
import type {
  CollaborationUsage,
  CompactionStats,
  CompactionUsage,
  ContextComposition,
  ContextItem,
  ExecutionUsage,
  MemoryUsage,
  ModelShare,
  ModelUsageRow,
  RecentModelCall,
  RecentSkillCall,
  RecentToolCall,
  SkillUsageRow,
  ToolUsageRow,
  UsageBreakdown,
  UsageOverview,
  UsagePoint,
  UsageTimeseries,
} from '../../../shared/api/usage_records';
import { anyRecord, each, flag, list, nullable, number, oneOf, record, required, text } from './record_shape';

const name = required(text, '');
const texts = list(text);
/**
 * For figures where missing may be read as none: undefined, null and '5' all become 0.
 */
const count = required(number, 0);

/**
 * Also used for the feedbacks in the breakdown. Nothing has a fallback, so a missing
 * sameTitleHistory isn't the same as false.
 */
export const feedback = record<ToolFeedback>({
  ...each(
    text,
    'feedbackId',
    'toolName',
    'title',
    'problem',
    'suggestion',
    'status',
    'category',
    'resolution',
  ),
  createdAtUnixMs: number,
  sameTitleHistory: flag,
});

/** An answer that doesn't say so is no sign of a store that is out of reach. */
const answerMembers = {
  storeStatus: required(oneOf('ok', 'unavailable'), 'ok' as const),
  generatedAtUnixMs: count,
};
/**
 * Null stays null in the first group, so a rate that isn't known doesn't look like 0. The overview
 * and the context composition both spread these members.
 */
const cacheMembers = {
  ...each(
    nullable(number),
    'cacheReadTokens',
    'cacheCreationTokens',
    'uncachedInputTokens',
    'cacheHitRate',
    'cacheCoverage',
  ),
  ...each(number, 'cacheReportedRequestCount', 'runtimeRequestCount'),
};

/**
 * The order of the spreads matters: cacheHitRate is among the cache members too, and the later
 * entry wins, so here a missing rate becomes null instead of undefined. The same holds for success
 * rate, speed and cost, which keeps an unknown cost from being shown as 0. A missing
 * priceCoverage, however, does become 0.
 */
export const usageOverview = record<UsageOverview>({
  ...answerMembers,
  ...cacheMembers,
  ...each(count, 'requestCount', 'tokenReportedRequestCount', 'priceCoverage', 'unpricedRequestCount'),
  ...each(required(number, null), 'successRate', 'tps', 'cacheHitRate', 'estimatedCostUsd'),
  ...each(
    nullable(number),
    'avgDurationMs',
    'toolErrorRate',
    'toolAvgDurationMs',
    'skillErrorRate',
    'skillAvgDurationMs',
  ),
  ...each(
    number,
    'tokenTotal',
    'successCount',
    'errorCount',
    'cancelledCount',
    'inputTokens',
    'outputTokens',
    'thinkingTokens',
    'activeModelCount',
    'activeAgentCount',
    'contextWindowTokens',
    'maxContextTokens',
    'contextWindow',
    'toolCallTotal',
    'toolSuccessCount',
    'toolErrorCount',
    'toolAsyncTaskTotal',
    'toolAsyncTaskErrorCount',
    'skillCallTotal',
    'skillSuccessCount',
    'skillErrorCount',
    'activeSkillCount',
    'boundSkillCount',
    'feedbackTotal',
  ),
});

/**
 * The list of shares has no key, so a share without a modelId still counts with its tokens.
 */
const modelShare = record<ModelShare>({ modelId: name, tokenTotal: count });
/**
 * Points are keyed by their hour, and an hour of 0 is falsy. From [{ hourUnixMs: 3600000 }, {
 * tokenTotal: 5 }] the first point stays and gets tokenTotal 0, while the second gets hour 0 and
 * is dropped. In a point that stays, byModel may be undefined. Points are neither sorted nor
 * filled up, so gaps are left to the reader.
 */
export const usageTimeseries = record<UsageTimeseries>({
  ...answerMembers,
  points: required(
    list(
      record<UsagePoint>({ hourUnixMs: count, tokenTotal: count, byModel: list(modelShare) }),
      'hourUnixMs',
    ),
    [],
  ),
});

/**
 * Members common to the rows by model and the recent calls. The modelId has no fallback, so
 * readers have to expect rows that name no model.
 */
const usedModel = {
  ...each(text, 'providerName', 'modelId', 'category'),
  ...each(number, 'inputTokens', 'outputTokens', 'tokenTotal', 'tps', 'cacheReportedRequestCount'),
  ...each(nullable(number), 'cacheRate', 'cacheHitRate'),
  cacheRateAnomaly: flag,
};
/**
 * Spread into the rows of tools and of skills, so that both count calls alike. The counts aren't
 * checked against each other: successes and errors needn't add up to callCount.
 */
const calls = each(number, 'callCount', 'successCount', 'errorCount', 'avgDurationMs');
/**
 * One shape for both lists in the compaction stats, recent and records. Token figures before and
 * after may be null, and savedTokens is taken as sent rather than worked out from them.
 */
const compactions = list(
  record<CompactionUsage>({
    ...each(text, 'compactionId', 'sessionId', 'strategy'),
    ...each(number, 'createdAtUnixMs', 'savedTokens'),
    ...each(nullable(number), 'tokensBefore', 'tokensAfter'),
  }),
);

/**
 * Only composition and byModel have fallbacks, so these two can be read without a check; the other
 * lists and the blocks of statistics may be undefined. Rows by agent and by category are only
 * checked to be records. Available agents and context items are keyed and lose entries with an
 * empty key, whereas recent calls are kept even without an id, so an id there may not be unique.
 * The rates in the last blocks may be null, which isn't the same as 0.
 */
export const usageBreakdown = record<UsageBreakdown>({
  ...answerMembers,
  composition: required(anyRecord, {}),
  byModel: required(
    list(
      record<ModelUsageRow>({
        ...usedModel,
        ...each(number, 'requestCount', 'successCount', 'avgDurationMs'),
      }),
    ),
    [],
  ),
  ...each(list(anyRecord), 'byAgent', 'byCategory'),
  recentCalls: list(
    record<RecentModelCall>({
      ...usedModel,
      id: name,
      ...each(nullable(number), 'cacheReadTokens', 'cacheCreationTokens'),
      ...each(number, 'runtimeRequestCount', 'toolCallCount', 'timestampUnixMs', 'durationMs'),
      ...each(text, 'sessionId', 'agentId', 'agentName', 'outcome'),
    }),
  ),
  ...each(texts, 'availableProviders', 'availableModels'),
  availableAgents: list(record({ id: name, name: text }), 'id'),
  byTool: list(
    record<ToolUsageRow>({
      ...calls,
      ...each(text, 'toolName', 'source'),
      ...each(
        number,
        'asyncTaskTotal',
        'asyncTaskErrorCount',
        'syncErrorCount',
        'schemaTokens',
        'argumentTokens',
        'resultTokens',
        'contextTokens',
        'avgContextTokens',
      ),
    }),
  ),
  recentToolCalls: list(
    record<RecentToolCall>({
      id: name,
      ...each(text, 'toolName', 'status', 'source'),
      ...each(nullable(text), 'agentName', 'error'),
      ...each(number, 'timestampUnixMs', 'durationMs'),
    }),
  ),
  bySkill: list(
    record<SkillUsageRow>({
      ...calls,
      ...each(text, 'skillId', 'skillName'),
      boundAgentCount: number,
      boundAgents: texts,
    }),
  ),
  recentSkillCalls: list(
    record<RecentSkillCall>({
      id: name,
      ...each(text, 'skillId', 'skillName', 'triggerKind', 'agentName', 'status'),
      ...each(number, 'timestampUnixMs', 'durationMs'),
    }),
  ),
  feedbacks: list(feedback),
  contextComposition: record<ContextComposition>({
    ...cacheMembers,
    items: list(record<ContextItem>({ key: name, label: name, tokens: count, shareRate: number }), 'key'),
    ...each(number, 'systemTokens', 'historyTokens', 'toolTokens', 'referenceTokens', 'currentUserTokens'),
  }),
  compactionStats: record<CompactionStats>({
    ...each(number, 'totalCompactions', 'totalSavedTokens'),
    byStrategy: list(record({ strategy: text, count: number, savedTokens: number })),
    ...each(compactions, 'recent', 'records'),
  }),
  collaborationObservability: record<CollaborationUsage>({
    planCompletionRate: nullable(number),
    ...each(
      number,
      'completedPlanItems',
      'totalPlanItems',
      'activePlanItems',
      'blockedPlanItems',
      'routerSessionCount',
      'workerSessionCount',
      'totalChannels',
      'scheduleChannelCount',
      'channelMessageTotal',
    ),
  }),
  executionObservability: record<ExecutionUsage>({
    ...each(
      number,
      'totalExecutions',
      'syncCount',
      'asyncCount',
      'interactiveCount',
      'truncatedCount',
      'savedContextBytes',
      'totalBytes',
    ),
    truncationRate: nullable(number),
  }),
  memoryObservability: record<MemoryUsage>({
    ...each(
      number,
      'agentsWithMemory',
      'totalMemories',
      'episodicCount',
      'semanticCount',
      'proceduralCount',
      'totalRecalls',
      'recalledMemories',
      'neverRecalledMemories',
    ),
    recallCoverageRate: nullable(number),
  }),
});
