/*
 * Answers the usage page's requests from the log of model calls. A request's query first picks
 * records by period, kind and outcome; the picked records are then added up whole, by hour, or by
 * model, agent, category and tool. A record may stand for one call or for many alike, so counts
 * come from `requestCount` and `callCount`, not from the number of records. Averages and rates are
 * worked out last, from totals, and are null where there is nothing to divide by. Nothing here
 * changes the stores.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import { startOfHour } from '../../shared/start_of_hour';
import { sum } from '../../shared/sum';
import { inSystemLanguage } from '../common/language';
import { optionalNumber, optionalText } from '../common/request_fields';
import type { FeedbackStore } from '../feedback/feedback_store';
import { listModels } from '../models/model_catalog';
import type { ProjectStore } from '../projects/project_store';
import type { ProviderStore } from '../providers/provider_store';
import { currentNameOf } from '../providers/scripted_models';
import type { MethodTable } from '../wire/method_table';
import type { ModelCall } from './model_call';
import {
  type ContextParts,
  composeContext,
  summariseCollaboration,
  summariseCompactions,
  summariseExecutions,
  summariseMemories,
} from './usage_context';
import type { UsageLog } from './usage_log';
import { groupBy, sumOfCall, sumOfTools, type ToolSum, type UsageSum } from './usage_sums';

interface Parts extends ContextParts {
  feedback: FeedbackStore;
  projects: ProjectStore;
  providers: ProviderStore;
  usage: UsageLog;
}

/**
 * Limits the single calls listed in a breakdown; the sums beside them still cover the whole
 * selection.
 */
const RECENT_CALLS = 50;

/**
 * Null tells "nothing to measure" apart from a true zero: 3 errors in 12 uses give 0.25, no errors
 * in 12 give 0, and no uses at all give null instead of NaN.
 */
const share = (part: number, whole: number): number | null => (whole === 0 ? null : part / whole);
/**
 * Thinking tokens are not added here; the overview reports them in a field of their own.
 */
const tokensOf = (call: Pick<ModelCall, 'inputTokens' | 'outputTokens'>): number =>
  call.inputTokens + call.outputTokens;
const tokensIn = (sums: readonly UsageSum[]): number => sum(sums.map(tokensOf));
const totalOf = <Name extends string>(records: readonly Record<Name, number>[], name: Name): number =>
  sum(records.map((record) => record[name]));

/**
 * A missing bound leaves that side open, so an empty query covers all time. The upper bound may
 * therefore be infinite, also where the breakdown hands it on to the compaction statistics.
 */
const periodOf = (query: JsonRecord) => ({
  from: optionalNumber(query, 'fromUnixMs') ?? 0,
  to: optionalNumber(query, 'toUnixMs') ?? Number.POSITIVE_INFINITY,
});

/** The context window of the models that were called, when it is the same for all. */
function sharedContextWindow(daemon: Parts, calls: readonly UsageSum[]): number | undefined {
  const models = listModels(daemon.providers);
  // Keeps each pair of provider and model once, so the catalog is searched per model and not per
  // record. The JSON key keeps the two names apart whatever characters they contain.
  const calledModels = new Map(
    calls.map(({ providerName, modelId }) => [
      JSON.stringify([providerName, modelId]),
      { providerName, modelId },
    ]),
  );
  // The log holds the provider's name as it was at the call, so it goes through `currentNameOf`
  // before it is compared with the catalog. A model that is not listed gives undefined.
  const windowOf = ({ providerName, modelId }: Pick<ModelCall, 'providerName' | 'modelId'>) =>
    models.find(
      (model) => model.providerInstanceId === currentNameOf(providerName) && model.modelId === modelId,
    )?.maxContextTokens;
  // An unlisted model counts as a window of its own: one model with 200000 and one unknown make
  // two entries, and the answer is undefined. Without calls the set is empty, with the same
  // answer.
  const windows = new Set([...calledModels.values()].map(windowOf));
  return windows.size === 1 ? [...windows][0] : undefined;
}

/** Who a session belongs to, by the name that the user knows. */
function ownerName(daemon: Parts, id: string): string {
  if (id === ASSISTANT_PROJECT_ID) return inSystemLanguage({ zh: '系统助理', en: 'Assistant' });
  // An agent with an empty name is shown by its id. An id that is neither an agent nor a project,
  // such as one since removed, also falls through to the id itself.
  if (daemon.agents.has(id)) return daemon.agents.require(id).name || id;
  return daemon.projects.list().find((project) => project.id === id)?.name ?? id;
}

type Selectable = Pick<UsageSum, 'timestampUnixMs' | 'outcome' | (typeof filterNames)[number]>;

/**
 * Each name is both a field of the query and a property of the record, so a new filter needs the
 * same name in both.
 */
const filterNames = ['providerName', 'modelId', 'agentId', 'category'] as const;

/**
 * Both bounds are inclusive. A sum of several calls bears the middle of its quarter of an hour and
 * is taken whole or not at all: a period from 10:05 includes the sum for 10:00 to 10:15, which is
 * dated 10:07:30.
 */
function selectPeriod<Call extends Selectable>(calls: readonly Call[], query: JsonRecord): Call[] {
  const { from, to } = periodOf(query);
  return calls.filter(({ timestampUnixMs }) => timestampUnixMs >= from && timestampUnixMs <= to);
}

/** A call whose model failed is a failure, also where another model has gone on. */
const hasOutcome = (wanted: string, outcome: ModelCall['outcome']): boolean =>
  outcome === wanted || (wanted === 'error' && outcome === 'fallback_error');

/** The calls in the time and with the properties that a query asks for. */
export function selectCalls<Call extends Selectable>(calls: readonly Call[], query: JsonRecord): Call[] {
  // Filters that the query leaves out are dropped here, since comparing a record with null would
  // reject every one.
  const filters = filterNames
    .map((name) => ({ name, value: optionalText(query, name) }))
    .filter(({ value }) => value !== null);
  const outcome = optionalText(query, 'outcome');
  return selectPeriod(calls, query).filter(
    (call) =>
      filters.every(({ name, value }) => call[name] === value) &&
      (outcome === null || hasOutcome(outcome, call.outcome)),
  );
}

/** The part of the inputs that services had kept from before, as far as they tell. */
function summariseCache(calls: readonly UsageSum[]) {
  // Calls whose service said nothing of its cache are left out, not counted as zero.
  const reported = calls.flatMap(({ cache }) => cache ?? []);
  if (reported.length === 0) {
    return {
      cacheHitRate: null,
      cacheReadTokens: null,
      cacheCreationTokens: null,
      uncachedInputTokens: null,
      cacheReportedRequestCount: 0,
    };
  }
  // Only the input of reporting calls is the base. Of two calls with 1000 input tokens each, where
  // one reports 400 read and the other nothing, the rate is 0.4 and 600 tokens are uncached.
  const inputTokens = totalOf(reported, 'inputTokens');
  const cacheReadTokens = totalOf(reported, 'readTokens');
  return {
    cacheHitRate: share(cacheReadTokens, inputTokens),
    cacheReadTokens,
    cacheCreationTokens: totalOf(reported, 'creationTokens'),
    uncachedInputTokens: inputTokens - cacheReadTokens,
    cacheReportedRequestCount: totalOf(reported, 'requestCount'),
  };
}

/**
 * Adds up before dividing, so that large sums weigh more than single calls: three requests of 6000
 * ms together and one of 2000 ms average 2000 ms. Durations are in milliseconds, hence the factor
 * in `tps`: 300 output tokens in 6000 ms are 50 a second.
 */
export function summarise(calls: readonly UsageSum[]) {
  const requestCount = totalOf(calls, 'requestCount');
  const outputTokens = totalOf(calls, 'outputTokens');
  const durationMs = totalOf(calls, 'durationMs');
  return {
    requestCount,
    successCount: countOf(calls, 'success'),
    inputTokens: totalOf(calls, 'inputTokens'),
    outputTokens,
    tokenTotal: tokensIn(calls),
    avgDurationMs: share(durationMs, requestCount),
    tps: share(outputTokens * 1000, durationMs),
    ...summariseCache(calls),
  };
}

/**
 * Counts requests, not records. Asked for `error`, it includes `fallback_error`, as the outcome
 * filter does.
 */
const countOf = (calls: readonly UsageSum[], wanted: string): number =>
  totalOf(
    calls.filter(({ outcome }) => hasOutcome(wanted, outcome)),
    'requestCount',
  );

/**
 * Successes and errors need not add up to `callCount`: a use with another status counts in
 * neither.
 */
function summariseTools(uses: readonly ToolSum[]) {
  const callCount = totalOf(uses, 'callCount');
  const errorCount = totalOf(uses, 'errorCount');
  return {
    callCount,
    successCount: totalOf(uses, 'successCount'),
    errorCount,
    errorRate: share(errorCount, callCount),
    avgDurationMs: share(totalOf(uses, 'durationMs'), callCount),
  };
}

function describeToolContext({ argumentTokens, resultTokens, callCount }: ToolSum) {
  const contextTokens = argumentTokens + resultTokens;
  // Without calls this gives 0 where `share` would give null. With 700 argument and 300 result
  // tokens over 3 calls it gives 333.
  const avgContextTokens = Math.round(contextTokens / Math.max(1, callCount));
  return { argumentTokens, resultTokens, contextTokens, avgContextTokens };
}

const distinct = (values: readonly string[]): string[] => [...new Set(values)];

/** The values to which a filter can be set: a choice in one of them takes nothing from the others, nor from itself. */
const listChoices = (
  daemon: Parts,
  query: JsonRecord,
  name: 'providerName' | 'modelId' | 'agentId',
): string[] =>
  distinct([
    ...selectPeriod(daemon.usage.all, query).map((call) => call[name]),
    optionalText(query, name) ?? '',
  ]).filter((value) => value !== '');

const describeReport = () => ({ storeStatus: 'ok', generatedAtUnixMs: Date.now() });

export const usageMethods: MethodTable<Parts> = {
  GetUsageOverview(daemon, query) {
    // Tool figures follow the selected model calls, as uses are stored within their call; the
    // feedback total ignores the query.
    const calls = selectCalls(daemon.usage.all, query);
    const tools = summariseTools(calls.flatMap((call) => call.tools));
    const summary = summarise(calls);
    return {
      ...summary,
      successRate: share(summary.successCount, summary.requestCount),
      errorCount: countOf(calls, 'error'),
      cancelledCount: countOf(calls, 'cancelled'),
      tokenReportedRequestCount: summary.requestCount,
      thinkingTokens: totalOf(calls, 'thinkingTokens'),
      activeModelCount: distinct(calls.map((call) => call.modelId)).length,
      activeAgentCount: distinct(calls.map((call) => call.agentId)).length,
      contextWindowTokens: sharedContextWindow(daemon, calls),
      estimatedCostUsd: null,
      priceCoverage: 0,
      unpricedRequestCount: summary.requestCount,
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
      ...describeReport(),
    };
  },

  GetUsageTimeseries(daemon, query) {
    // Keys of `groupBy` are strings, so the hour is turned into text here and back into a number
    // below.
    const hours = groupBy(selectCalls(daemon.usage.all, query), ({ timestampUnixMs }) =>
      String(startOfHour(timestampUnixMs)),
    );
    const points = hours.map(([hour, calls]) => ({
      hourUnixMs: Number(hour),
      tokenTotal: tokensIn(calls),
      byModel: groupBy(calls, ({ modelId }) => modelId).map(([modelId, own]) => ({
        modelId,
        tokenTotal: tokensIn(own),
      })),
    }));
    // Groups come in the order in which their first record was met, so they are sorted by time
    // here. Hours without calls get no point.
    return { points: points.sort((left, right) => left.hourUnixMs - right.hourUnixMs), ...describeReport() };
  },

  GetUsageBreakdown(daemon, query) {
    const calls = selectCalls(daemon.usage.all, query);
    const { from, to } = periodOf(query);
    // Reads `calls` and not `all`, because the list needs single calls with their session and tool
    // uses, which sums no longer have. The last fifty are taken in the log's order, then turned
    // round.
    const recent = selectCalls(daemon.usage.calls, query).slice(-RECENT_CALLS).reverse();
    const uses = calls.flatMap((call) => call.tools);
    // The same model id can come from several providers or serve several categories, and each
    // combination gets its own row. `groupBy` makes no empty group, so the first member speaks for
    // all.
    const byModel = groupBy(calls, (call) =>
      JSON.stringify([call.providerName, call.modelId, call.category]),
    );
    // In `recentCalls` the cache fields are spread after the call's own, so an unreported cache
    // shows as null. Context is left out and tool uses become a count; the uses themselves appear
    // in `recentToolCalls`, which covers the same fifty calls at most.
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
        ...summariseCache([sumOfCall({ ...call, tools })]),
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
      byTool: sumOfTools(uses).map((tool) => ({
        toolName: tool.toolName,
        ...summariseTools([tool]),
        ...describeToolContext(tool),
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
      ...describeReport(),
    };
  },
};
