/*
 * Types the usage figures that the daemon tells. A `UsageQuery` narrows what is asked for, and the
 * figures come as totals, as points by the hour or as a breakdown; these three share
 * `UsageAnswer`, which carries the state of the store. The breakdown gathers the row, recent call
 * and statistics types into one answer and takes `ToolFeedback` from the task records. Being
 * types, they check nothing at run time, so a reader has to cope with optional members that are
 * absent.
 */
import type { JsonRecord } from './json_record';
import type { ToolFeedback } from './task_records';

/**
 * Each member can be left out, so an empty object is a valid query. Times are Unix milliseconds:
 * from 0 to 86,400,000 is 1 January 1970 in UTC.
 */
export interface UsageQuery {
  fromUnixMs?: number;
  toUnixMs?: number;
  providerName?: string;
  modelId?: string;
  agentId?: string;
  category?: string;
  outcome?: string;
}

/**
 * The types that extend this keep their required members even when the store is `unavailable`, so
 * look at `storeStatus` before you take a `requestCount` of 0 or an empty `points` for no usage.
 */
interface UsageAnswer {
  storeStatus: 'ok' | 'unavailable';
  generatedAtUnixMs: number;
}

/** The figures of a period; those that are optional depend on the daemon's version and data. */
export interface UsageOverview extends UsageAnswer, CacheUsage {
  requestCount: number;
  tokenTotal?: number;
  tokenReportedRequestCount: number;
  successRate: number | null;
  tps: number | null;
  /**
   * Repeats an optional member of `CacheUsage` as a required one: here it may be null, but not
   * missing. TypeScript accepts that because it only narrows the inherited type; a wider type here
   * would not compile.
   */
  cacheHitRate: number | null;
  /**
   * Null means that there is no amount, while 0 is an amount. Compare with null, since a test for
   * truthiness would merge the two.
   */
  estimatedCostUsd: number | null;
  priceCoverage: number;
  unpricedRequestCount: number;
  successCount?: number;
  errorCount?: number;
  cancelledCount?: number;
  inputTokens?: number;
  outputTokens?: number;
  thinkingTokens?: number;
  avgDurationMs?: number | null;
  activeModelCount?: number;
  activeAgentCount?: number;
  contextWindowTokens?: number;
  maxContextTokens?: number;
  contextWindow?: number;
  toolCallTotal?: number;
  toolSuccessCount?: number;
  toolErrorCount?: number;
  toolErrorRate?: number | null;
  toolAvgDurationMs?: number | null;
  toolAsyncTaskTotal?: number;
  toolAsyncTaskErrorCount?: number;
  skillCallTotal?: number;
  skillSuccessCount?: number;
  skillErrorCount?: number;
  skillErrorRate?: number | null;
  skillAvgDurationMs?: number | null;
  activeSkillCount?: number;
  boundSkillCount?: number;
  feedbackTotal?: number;
}

export interface ModelShare {
  modelId: string;
  tokenTotal: number;
}

export interface UsagePoint {
  /** The start of the hour. */
  hourUnixMs: number;
  tokenTotal: number;
  /** The tokens of each model, where the daemon tells them. */
  byModel?: ModelShare[];
}

/**
 * The type promises neither sorted points nor one for each hour: two neighbours whose `hourUnixMs`
 * differ by 7,200,000 leave out the hour between them.
 */
export interface UsageTimeseries extends UsageAnswer {
  points: UsagePoint[];
}

/**
 * `UsageOverview` and `ContextComposition` both extend this, so a change to a member reaches both.
 */
interface CacheUsage {
  cacheReadTokens?: number | null;
  cacheCreationTokens?: number | null;
  uncachedInputTokens?: number | null;
  cacheHitRate?: number | null;
  cacheReportedRequestCount?: number;
  /** The share of the requests whose provider told of its cache. */
  cacheCoverage?: number | null;
  /** The requests to models; one call can take several. */
  runtimeRequestCount?: number;
}

/**
 * What a model's row and a single recent call have in common. `cacheRate` and `cacheHitRate` are
 * separate members, and either can be null or missing without the other.
 */
interface ModelUsage {
  providerName?: string;
  modelId?: string;
  category?: string;
  inputTokens?: number;
  outputTokens?: number;
  tokenTotal?: number;
  tps?: number;
  cacheRate?: number | null;
  cacheHitRate?: number | null;
  /** The provider's own figures contradict each other. */
  cacheRateAnomaly?: boolean;
  cacheReportedRequestCount?: number;
}

export interface ModelUsageRow extends ModelUsage {
  requestCount?: number;
  successCount?: number;
  avgDurationMs?: number;
}

export interface RecentModelCall extends ModelUsage {
  id: string;
  cacheReadTokens?: number | null;
  cacheCreationTokens?: number | null;
  runtimeRequestCount?: number;
  toolCallCount?: number;
  timestampUnixMs?: number;
  sessionId?: string;
  agentId?: string;
  agentName?: string;
  durationMs?: number;
  outcome?: string;
}

/**
 * No member is required, not even `toolName`, so a row has no certain key; a `RecentToolCall` has
 * its `id`.
 */
export interface ToolUsageRow {
  toolName?: string;
  callCount?: number;
  successCount?: number;
  errorCount?: number;
  asyncTaskTotal?: number;
  asyncTaskErrorCount?: number;
  syncErrorCount?: number;
  avgDurationMs?: number;
  schemaTokens?: number;
  argumentTokens?: number;
  resultTokens?: number;
  contextTokens?: number;
  avgContextTokens?: number;
  source?: string;
}

export interface RecentToolCall {
  id: string;
  toolName?: string;
  timestampUnixMs?: number;
  agentName?: string | null;
  durationMs?: number;
  status?: string;
  error?: string | null;
  source?: string;
}

export interface SkillUsageRow {
  skillId?: string;
  skillName?: string;
  boundAgentCount?: number;
  boundAgents?: string[];
  callCount?: number;
  successCount?: number;
  errorCount?: number;
  avgDurationMs?: number;
}

export interface RecentSkillCall {
  id: string;
  timestampUnixMs?: number;
  skillId?: string;
  skillName?: string;
  triggerKind?: string;
  agentName?: string;
  durationMs?: number;
  status?: string;
}

/** A source of a model's context, and how much of it comes from there. */
export interface ContextItem {
  key: string;
  label: string;
  tokens: number;
  /** Its share of the whole. */
  shareRate?: number;
}

export interface ContextComposition extends CacheUsage {
  items?: ContextItem[];
  systemTokens?: number;
  historyTokens?: number;
  toolTokens?: number;
  referenceTokens?: number;
  currentUserTokens?: number;
}

/**
 * `savedTokens` can't always be worked out from the other two: 9,000 before and 4,000 after differ
 * by 5,000, but either of them may be null or missing.
 */
export interface CompactionUsage {
  compactionId?: string;
  sessionId?: string;
  strategy?: string;
  createdAtUnixMs?: number;
  tokensBefore?: number | null;
  tokensAfter?: number | null;
  savedTokens?: number;
}

export interface CompactionStats {
  totalCompactions?: number;
  totalSavedTokens?: number;
  byStrategy?: { strategy?: string; count?: number; savedTokens?: number }[];
  recent?: CompactionUsage[];
  /** Some daemons have these in place of `recent`. */
  records?: CompactionUsage[];
}

export interface CollaborationUsage {
  planCompletionRate?: number | null;
  completedPlanItems?: number;
  totalPlanItems?: number;
  activePlanItems?: number;
  blockedPlanItems?: number;
  routerSessionCount?: number;
  workerSessionCount?: number;
  totalChannels?: number;
  scheduleChannelCount?: number;
  channelMessageTotal?: number;
}

export interface ExecutionUsage {
  totalExecutions?: number;
  syncCount?: number;
  asyncCount?: number;
  interactiveCount?: number;
  truncatedCount?: number;
  truncationRate?: number | null;
  savedContextBytes?: number;
  totalBytes?: number;
}

export interface MemoryUsage {
  agentsWithMemory?: number;
  totalMemories?: number;
  episodicCount?: number;
  semanticCount?: number;
  proceduralCount?: number;
  totalRecalls?: number;
  recalledMemories?: number;
  recallCoverageRate?: number | null;
  neverRecalledMemories?: number;
}

export interface UsageBreakdown extends UsageAnswer {
  /**
   * Required but loosely typed, unlike the optional `contextComposition` below, whose members are
   * spelled out. Check the type of a value before you calculate with it.
   */
  composition: JsonRecord;
  byModel: ModelUsageRow[];
  byAgent?: JsonRecord[];
  byCategory?: JsonRecord[];
  recentCalls?: RecentModelCall[];
  availableProviders?: string[];
  availableModels?: string[];
  /**
   * `name` may be missing, so a list of agents needs the `id` to fall back on.
   */
  availableAgents?: { id: string; name?: string }[];
  byTool?: ToolUsageRow[];
  recentToolCalls?: RecentToolCall[];
  bySkill?: SkillUsageRow[];
  recentSkillCalls?: RecentSkillCall[];
  feedbacks?: ToolFeedback[];
  contextComposition?: ContextComposition;
  compactionStats?: CompactionStats;
  collaborationObservability?: CollaborationUsage;
  executionObservability?: ExecutionUsage;
  memoryObservability?: MemoryUsage;
}
