import type { JsonRecord } from './json_record';
import type { ToolFeedback } from './task_records';

export interface UsageQuery {
  fromUnixMs?: number;
  toUnixMs?: number;
  providerName?: string;
  modelId?: string;
  agentId?: string;
  category?: string;
  outcome?: string;
}

interface UsageAnswer {
  storeStatus: 'ok' | 'unavailable';
  generatedAtUnixMs: number;
}

/** The figures of a period; those that are optional depend on the daemon's version and data. */
export interface UsageOverview extends UsageAnswer {
  requestCount: number;
  tokenTotal?: number;
  /** The older name of `tokenTotal`. */
  totalTokens?: number;
  tokenReportedRequestCount: number;
  successRate: number | null;
  tps: number | null;
  cacheHitRate: number | null;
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
  cacheReadTokens?: number | null;
  cacheCreationTokens?: number | null;
  cacheReportedRequestCount?: number;
  uncachedInputTokens?: number | null;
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

export interface UsagePoint {
  /** The start of the hour. */
  hourUnixMs: number;
  tokenTotal: number;
}

export interface UsageTimeseries extends UsageAnswer {
  points: UsagePoint[];
}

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
  timestampUnixMs?: number;
  sessionId?: string;
  agentId?: string;
  agentName?: string;
  durationMs?: number;
  outcome?: string;
}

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

export interface UsageBreakdown extends UsageAnswer {
  composition: JsonRecord;
  byModel: ModelUsageRow[];
  byAgent?: JsonRecord[];
  byCategory?: JsonRecord[];
  recentCalls?: RecentModelCall[];
  availableProviders?: string[];
  availableModels?: string[];
  availableAgents?: { id: string; name?: string }[];
  byTool?: ToolUsageRow[];
  recentToolCalls?: RecentToolCall[];
  bySkill?: SkillUsageRow[];
  recentSkillCalls?: RecentSkillCall[];
  feedbacks?: ToolFeedback[];
  contextComposition?: JsonRecord[];
  compactionStats?: JsonRecord;
  collaborationObservability?: JsonRecord;
  executionObservability?: JsonRecord;
  memoryObservability?: JsonRecord;
}
