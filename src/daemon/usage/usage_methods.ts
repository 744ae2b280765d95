import type { JsonRecord } from '../../shared/api/json_record';
import type { Daemon } from '../daemon';
import type { MethodTable } from '../server/method_table';
import { optionalNumber, optionalText } from '../server/request_fields';
import type { ModelCall, ToolUse } from './usage_log';

const HOUR_MS = 3_600_000;
const RECENT_CALLS = 50;

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);
const share = (part: number, whole: number): number | null => (whole === 0 ? null : part / whole);
const tokensOf = (call: Pick<ModelCall, 'inputTokens' | 'outputTokens'>): number =>
  call.inputTokens + call.outputTokens;

/** The calls in the time and with the properties that a query asks for. */
function selectCalls(daemon: Daemon, query: JsonRecord): ModelCall[] {
  const from = optionalNumber(query, 'fromUnixMs') ?? 0;
  const to = optionalNumber(query, 'toUnixMs') ?? Number.POSITIVE_INFINITY;
  const filters = (['providerName', 'modelId', 'agentId', 'category', 'outcome'] as const)
    .map((name) => ({ name, value: optionalText(query, name) }))
    .filter(({ value }) => value !== null);
  return daemon.usage.calls.filter(
    (call) =>
      call.timestampUnixMs >= from &&
      call.timestampUnixMs <= to &&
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

const distinct = (values: readonly string[]): string[] => [...new Set(values)];
const asked = () => ({ storeStatus: 'ok', generatedAtUnixMs: Date.now() });

export const usageMethods: MethodTable = {
  GetUsageOverview(daemon, query) {
    const calls = selectCalls(daemon, query);
    const tools = summariseTools(calls.flatMap((call) => call.tools));
    const countOf = (outcome: ModelCall['outcome']) =>
      calls.filter((call) => call.outcome === outcome).length;
    return {
      ...summarise(calls),
      successRate: share(countOf('success'), calls.length),
      errorCount: countOf('error'),
      cancelledCount: countOf('cancelled'),
      tokenReportedRequestCount: calls.length,
      thinkingTokens: sum(calls.map((call) => call.thinkingTokens)),
      activeModelCount: distinct(calls.map((call) => call.modelId)).length,
      activeAgentCount: distinct(calls.map((call) => call.agentId)).length,
      cacheHitRate: null,
      cacheReadTokens: null,
      cacheCreationTokens: null,
      uncachedInputTokens: null,
      cacheReportedRequestCount: 0,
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
      feedbackTotal: 0,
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
    const recent = calls.slice(-RECENT_CALLS).reverse();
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
      recentCalls: recent.map(({ tools: _tools, ...call }) => ({ ...call, tokenTotal: tokensOf(call) })),
      availableProviders: distinct(calls.map((call) => call.providerName)),
      availableModels: distinct(calls.map((call) => call.modelId)),
      availableAgents: distinct(calls.map((call) => call.agentId)),
      byTool: groupBy(
        calls.flatMap((call) => call.tools),
        (use) => use.toolName,
      ).map(([toolName, uses]) => ({ toolName, ...summariseTools(uses) })),
      recentToolCalls: recent.flatMap(({ tools, sessionId, timestampUnixMs }) =>
        tools.map((use) => ({ ...use, sessionId, timestampUnixMs })),
      ),
      bySkill: [],
      recentSkillCalls: [],
      feedbacks: daemon.feedback.list(),
      ...asked(),
    };
  },
};
