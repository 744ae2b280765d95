import type { JsonRecord } from '../../shared/api/json_record';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import { HOUR_MS } from '../../shared/durations';
import { sum } from '../../shared/sum';
import { inSystemLanguage } from '../common/language';
import { optionalNumber, optionalText } from '../common/request_fields';
import type { FeedbackStore } from '../feedback/feedback_store';
import { listModels } from '../models/model_catalog';
import type { ProjectStore } from '../projects/project_store';
import type { ProviderStore } from '../providers/provider_store';
import type { MethodTable } from '../wire/method_table';
import {
  type ContextParts,
  composeContext,
  summariseCollaboration,
  summariseCompactions,
  summariseExecutions,
  summariseMemories,
} from './usage_context';
import type { ModelCall, ToolUse, UsageLog } from './usage_log';

interface Parts extends ContextParts {
  feedback: FeedbackStore;
  projects: ProjectStore;
  providers: ProviderStore;
  usage: UsageLog;
}

const RECENT_CALLS = 50;

const share = (part: number, whole: number): number | null => (whole === 0 ? null : part / whole);
const tokensOf = (call: Pick<ModelCall, 'inputTokens' | 'outputTokens'>): number =>
  call.inputTokens + call.outputTokens;

const periodOf = (query: JsonRecord) => ({
  from: optionalNumber(query, 'fromUnixMs') ?? 0,
  to: optionalNumber(query, 'toUnixMs') ?? Number.POSITIVE_INFINITY,
});

/** The context window of the models that were called, when it is the same for all. */
function sharedContextWindow(daemon: Parts, calls: readonly ModelCall[]): number | undefined {
  const models = listModels(daemon.providers);
  const windowOf = ({ providerName, modelId }: ModelCall) =>
    models.find((model) => model.providerInstanceId === providerName && model.modelId === modelId)
      ?.maxContextTokens;
  const windows = new Set(calls.map(windowOf));
  return windows.size === 1 ? [...windows][0] : undefined;
}

/** Who a session belongs to, by the name that the user knows. */
function ownerName(daemon: Parts, id: string): string {
  if (id === ASSISTANT_PROJECT_ID) return inSystemLanguage({ zh: '系统助理', en: 'Assistant' });
  if (daemon.agents.has(id)) return daemon.agents.require(id).name || id;
  return daemon.projects.list().find((project) => project.id === id)?.name ?? id;
}

function callsInPeriod(daemon: Parts, query: JsonRecord): ModelCall[] {
  const { from, to } = periodOf(query);
  return daemon.usage.calls.filter((call) => call.timestampUnixMs >= from && call.timestampUnixMs <= to);
}

/** The calls in the time and with the properties that a query asks for. */
function selectCalls(daemon: Parts, query: JsonRecord): ModelCall[] {
  const filters = (['providerName', 'modelId', 'agentId', 'category', 'outcome'] as const)
    .map((name) => ({ name, value: optionalText(query, name) }))
    .filter(({ value }) => value !== null);
  return callsInPeriod(daemon, query).filter((call) =>
    filters.every(({ name, value }) => call[name] === value),
  );
}

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): [string, Item[]][] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups];
}

/** What the services had kept of the inputs, as far as they tell. */
function summariseCache(
  calls: readonly Pick<ModelCall, 'inputTokens' | 'cacheReadTokens' | 'cacheCreationTokens'>[],
) {
  const reported = calls.filter((call) => call.cacheReadTokens !== undefined);
  if (reported.length === 0) {
    return {
      cacheHitRate: null,
      cacheReadTokens: null,
      cacheCreationTokens: null,
      uncachedInputTokens: null,
      cacheReportedRequestCount: 0,
    };
  }
  const inputTokens = sum(reported.map((call) => call.inputTokens));
  const cacheReadTokens = sum(reported.map((call) => call.cacheReadTokens ?? 0));
  return {
    cacheHitRate: share(cacheReadTokens, inputTokens),
    cacheReadTokens,
    cacheCreationTokens: sum(reported.map((call) => call.cacheCreationTokens ?? 0)),
    uncachedInputTokens: inputTokens - cacheReadTokens,
    cacheReportedRequestCount: reported.length,
  };
}

function summarise(calls: readonly ModelCall[]): object {
  const outputTokens = sum(calls.map((call) => call.outputTokens));
  const durationMs = sum(calls.map((call) => call.durationMs));
  return {
    requestCount: calls.length,
    successCount: calls.filter((call) => call.outcome === 'success').length,
    inputTokens: sum(calls.map((call) => call.inputTokens)),
    outputTokens,
    tokenTotal: sum(calls.map(tokensOf)),
    avgDurationMs: share(durationMs, calls.length),
    tps: share(outputTokens * 1000, durationMs),
    ...summariseCache(calls),
  };
}

function summariseTools(uses: readonly ToolUse[]) {
  const errorCount = uses.filter((use) => use.status === 'error').length;
  return {
    callCount: uses.length,
    successCount: uses.filter((use) => use.status === 'success').length,
    errorCount,
    errorRate: share(errorCount, uses.length),
    avgDurationMs: share(sum(uses.map((use) => use.durationMs)), uses.length),
  };
}

function summariseToolContext(uses: readonly ToolUse[]) {
  const argumentTokens = sum(uses.map((use) => use.argumentTokens ?? 0));
  const resultTokens = sum(uses.map((use) => use.resultTokens ?? 0));
  const contextTokens = argumentTokens + resultTokens;
  const avgContextTokens = Math.round(contextTokens / Math.max(1, uses.length));
  return { argumentTokens, resultTokens, contextTokens, avgContextTokens };
}

const distinct = (values: readonly string[]): string[] => [...new Set(values)];

/** What a filter can be set to: a choice in one of them takes nothing from the others, nor from itself. */
const listChoices = (
  daemon: Parts,
  query: JsonRecord,
  name: 'providerName' | 'modelId' | 'agentId',
): string[] =>
  distinct([
    ...callsInPeriod(daemon, query).map((call) => call[name]),
    optionalText(query, name) ?? '',
  ]).filter((value) => value !== '');

const asked = () => ({ storeStatus: 'ok', generatedAtUnixMs: Date.now() });

export const usageMethods: MethodTable<Parts> = {
  GetUsageOverview(daemon, query) {
    const calls = selectCalls(daemon, query);
    const tools = summariseTools(calls.flatMap((call) => call.tools));
    const countOf = (...outcomes: ModelCall['outcome'][]) =>
      calls.filter((call) => outcomes.includes(call.outcome)).length;
    return {
      ...summarise(calls),
      successRate: share(countOf('success'), calls.length),
      errorCount: countOf('error', 'fallback_error'),
      cancelledCount: countOf('cancelled'),
      tokenReportedRequestCount: calls.length,
      thinkingTokens: sum(calls.map((call) => call.thinkingTokens)),
      activeModelCount: distinct(calls.map((call) => call.modelId)).length,
      activeAgentCount: distinct(calls.map((call) => call.agentId)).length,
      contextWindowTokens: sharedContextWindow(daemon, calls),
      estimatedCostUsd: null,
      priceCoverage: 0,
      unpricedRequestCount: calls.length,
      toolCallTotal: tools.callCount,
      toolSuccessCount: tools.successCount,
      toolErrorCount: tools.errorCount,
      toolErrorRate: tools.errorRate,
      toolAvgDurationMs: tools.avgDurationMs,
      skillCallTotal: 0,
      skillSuccessCount: 0,
      skillErrorCount: 0,
      skillErrorRate: null,
      skillAvgDurationMs: null,
      activeSkillCount: 0,
      boundSkillCount: 0,
      feedbackTotal: daemon.feedback.list().length,
      ...asked(),
    };
  },

  GetUsageTimeseries(daemon, query) {
    const hours = groupBy(selectCalls(daemon, query), (call) =>
      String(Math.floor(call.timestampUnixMs / HOUR_MS) * HOUR_MS),
    );
    const points = hours.map(([hour, calls]) => ({
      hourUnixMs: Number(hour),
      tokenTotal: sum(calls.map(tokensOf)),
    }));
    return { points: points.sort((left, right) => left.hourUnixMs - right.hourUnixMs), ...asked() };
  },

  GetUsageBreakdown(daemon, query) {
    const calls = selectCalls(daemon, query);
    const { from, to } = periodOf(query);
    const recent = calls.slice(-RECENT_CALLS).reverse();
    const uses = calls.flatMap((call) => call.tools);
    const byModel = groupBy(calls, (call) =>
      JSON.stringify([call.providerName, call.modelId, call.category]),
    );
    return {
      composition: {},
      byModel: byModel.map(([, group]) => ({
        providerName: group[0]?.providerName,
        modelId: group[0]?.modelId,
        category: group[0]?.category,
        ...summarise(group),
      })),
      byAgent: groupBy(calls, (call) => call.agentId).map(([agentId, group]) => ({
        agentId,
        ...summarise(group),
      })),
      byCategory: groupBy(calls, (call) => call.category).map(([category, group]) => ({
        category,
        ...summarise(group),
      })),
      recentCalls: recent.map(({ tools, context: _context, ...call }) => ({
        ...call,
        ...summariseCache([call]),
        agentName: ownerName(daemon, call.agentId),
        tokenTotal: tokensOf(call),
        toolCallCount: tools.length,
      })),
      availableProviders: listChoices(daemon, query, 'providerName'),
      availableModels: listChoices(daemon, query, 'modelId'),
      availableAgents: listChoices(daemon, query, 'agentId').map((id) => ({
        id,
        name: ownerName(daemon, id),
      })),
      byTool: groupBy(uses, (use) => use.toolName).map(([toolName, own]) => ({
        toolName,
        ...summariseTools(own),
        ...summariseToolContext(own),
      })),
      recentToolCalls: recent.flatMap(({ tools, sessionId, agentId, timestampUnixMs }) =>
        tools.map(({ id, toolName, status, durationMs, error }) => ({
          id,
          toolName,
          status,
          durationMs,
          error,
          sessionId,
          timestampUnixMs,
          agentName: ownerName(daemon, agentId),
        })),
      ),
      contextComposition: composeContext(calls),
      compactionStats: summariseCompactions(daemon, from, to),
      executionObservability: summariseExecutions(uses),
      memoryObservability: summariseMemories(daemon),
      collaborationObservability: summariseCollaboration(daemon),
      bySkill: [],
      recentSkillCalls: [],
      feedbacks: daemon.feedback.list(),
      ...asked(),
    };
  },
};
