/*
 * Records what models' calls took, the latest one by one in `usage.json` and older ones added up
 * in `usage_sums.json`. `add` and `addCall` turn a finished turn or a lone call into records and
 * hand them to `keep`, which appends them and then has `sumUpOlder` move enough old ones into
 * sums. For a while a call may stand in both files; `summedIds` tells which do, so that `all`
 * counts each once. Readers of totals use `all`, readers of single calls use `calls`.
 */
import { join } from 'node:path';
import { isRecord, parseRecord } from '../../shared/api/json_record';
import type { ServiceCall, Turn, TurnEnd } from '../chat/turn';
import { estimateTokens, type measureContext } from '../models/context_usage';
import type { OrderedPart, SessionHistory, SessionRecord } from '../sessions/session_records';
import { followUp } from '../state/follow_up';
import { GrowingFile } from '../state/growing_file';
import type { OnDamaged } from '../state/json_file';
import { newId } from '../state/new_id';
import type { ModelCall, ToolUse } from './model_call';
import { sumOfCall, sumUp, type UsageSum } from './usage_sums';

export interface KeptCalls {
  /** The latest calls, one by one, and up to a batch more. An earlier version keeps so many, and knows nothing of sums. */
  listed: number;
  /** Those of them that are in no sum yet. */
  unsummed: number;
  /** Calls are summed up so many at a time. */
  batch: number;
}
/**
 * The first 1000 are summed at 5000 calls and the next at 6000. At 7000 the third thousand follows
 * and the list is cut to 6000. `listed` must not be below `unsummed`, or the cut would drop calls
 * that are in no sum.
 */
const KEPT_CALLS: KeptCalls = { listed: 6000, unsummed: 4000, batch: 1000 };

/**
 * From the way a turn ends to the outcome of its last call, if that stayed unanswered. Tools
 * borrow the spelling of `cancelled`.
 */
const outcomes = { completed: 'success', failed: 'error', canceled: 'cancelled' } as const;

interface UsageDocument {
  readonly calls: readonly ModelCall[];
}

interface CallChange {
  readonly added: readonly ModelCall[];
}

/**
 * Serves as the whole file and as a change to it. In a change, `sums` holds just the new ones, but
 * `summedIds` is the full list.
 */
interface SumDocument {
  readonly sums: readonly UsageSum[];
  /** The calls that went into the sums and may still be listed. */
  readonly summedIds: readonly string[];
}

/**
 * These checks look at the outer shape, not at the entries of the arrays.
 */
const isDocument = (value: unknown): value is UsageDocument => isRecord(value) && Array.isArray(value.calls);
const isCallChange = (value: unknown): value is CallChange => isRecord(value) && Array.isArray(value.added);
const isSumDocument = (value: unknown): value is SumDocument =>
  isRecord(value) && Array.isArray(value.sums) && Array.isArray(value.summedIds);

/** The tokens and times of models' calls: the latest calls each by itself, and sums of those before. */
export class UsageLog {
  private readonly file: GrowingFile<UsageDocument, CallChange>;
  private readonly sums: GrowingFile<SumDocument, SumDocument>;
  /**
   * The last result of `all`, good as long as `calls` is the very same array.
   */
  private known: { calls: readonly ModelCall[]; all: readonly UsageSum[] } | undefined;

  constructor(
    folder: string,
    onDamaged: OnDamaged,
    private readonly kept = KEPT_CALLS,
  ) {
    this.file = new GrowingFile<UsageDocument, CallChange>(join(folder, 'usage.json'), {
      isValue: isDocument,
      createFirst: () => ({ calls: [] }),
      isChange: isCallChange,
      // Builds a new array instead of pushing to the old one; `all` notices new calls by that.
      apply: ({ calls }, changes) => ({ calls: [...calls, ...changes.flatMap(({ added }) => added)] }),
      onDamaged,
    });
    this.sums = new GrowingFile<SumDocument, SumDocument>(join(folder, 'usage_sums.json'), {
      isValue: isSumDocument,
      createFirst: () => ({ sums: [], summedIds: [] }),
      isChange: isSumDocument,
      // Sums pile up, while the ids of the last change replace the earlier ones.
      apply: ({ sums, summedIds }, changes) => ({
        sums: [...sums, ...changes.flatMap((change) => change.sums)],
        summedIds: changes.at(-1)?.summedIds ?? summedIds,
      }),
      onDamaged,
    });
  }

  /** The latest calls, the oldest first. */
  get calls(): readonly ModelCall[] {
    return this.file.value.calls;
  }

  /** All calls that there ever were, the older ones in sums. */
  get all(): readonly UsageSum[] {
    // New sums alone don't make the kept result stale: the same calls are merely divided up
    // differently, and the totals stay equal.
    if (this.known?.calls !== this.calls) {
      const summed = new Set(this.sums.value.summedIds);
      const single = this.calls.filter(({ id }) => !summed.has(id)).map(sumOfCall);
      this.known = { calls: this.calls, all: [...this.sums.value.sums, ...single] };
    }
    return this.known.all;
  }

  private keep(calls: readonly ModelCall[]): void {
    // Must be read before the change. Afterwards `all` would be rebuilt with the new calls in it,
    // and they would be added a second time below.
    const known = this.all;
    this.file.change({ added: calls });
    this.known = { calls: this.calls, all: [...known, ...calls.map(sumOfCall)] };
    followUp(() => this.sumUpOlder());
  }

  /** Now and then there are enough of them; the daemon also looks when it starts, so that nobody waits for it. */
  sumUpOlder(): void {
    const { listed, unsummed, batch } = this.kept;
    const { calls } = this;
    const known = new Set(this.sums.value.summedIds);
    // With no more than `unsummed` calls the slice is empty, and nothing happens.
    const older = calls.slice(0, -unsummed).filter(({ id }) => !known.has(id));
    if (older.length < batch) return;
    const summed = new Set([...known, ...older.map(({ id }) => id)]);
    // Ids of calls that have left the list are dropped, so this list can't grow without end.
    const summedIds = calls.flatMap(({ id }) => (summed.has(id) ? id : []));
    // The sums are written before the list is cut. If the daemon stops in between, the ids keep
    // the calls from counting twice; the other way round they would be lost.
    this.sums.change({ sums: sumUp(older), summedIds });
    if (calls.length >= listed + batch) this.file.replace({ calls: calls.slice(-listed) });
  }

  /** Earlier versions have kept what a service can't have counted, and it would stand in every total for good. */
  dropImpossibleCounts(): void {
    // Above 2^53 - 1 a number is no longer exact.
    const isImpossible = (count: unknown) => typeof count === 'number' && count > Number.MAX_SAFE_INTEGER;
    // The files are rewritten only if something is found. Cache counts lie one level deeper, so
    // they are spread out for the check.
    if (!this.all.some((known) => Object.values({ ...known, ...known.cache }).some(isImpossible))) return;
    // The reviver sees each member at any depth and sets impossible numbers to 0. In a sum, that
    // wipes the count for all its calls, while its other counts stay.
    const mend = <Value>(value: Value): Value =>
      JSON.parse(JSON.stringify(value), (_name, member) => (isImpossible(member) ? 0 : member));
    // Both files are replaced before `all` is read again; a read in between would keep a result
    // with the old sums.
    this.file.replace(mend(this.file.value));
    this.sums.replace(mend(this.sums.value));
  }

  /** Keeps a call that belongs to no turn, such as one for a summary. */
  addCall(session: SessionRecord, call: ServiceCall): void {
    this.keep([describeCall(session, call, { id: newId('call'), unanswered: 'error' })]);
  }

  /** Keeps each call of a turn; what the turn did besides stands with the last one. */
  add(turn: Turn, end: TurnEnd, history: SessionHistory, usage: ReturnType<typeof measureContext>): void {
    const ownMessages = history.messages.filter(({ turnId }) => turnId === turn.id);
    const parts = ownMessages.flatMap((message) => message.orderedParts ?? []);
    // Estimated from the text itself, for turns in which the service reported no tokens.
    const tokensIn = (type: 'text' | 'reasoning') =>
      estimateTokens(parts.map((part) => (part.type === type ? part.text : '')).join(''));
    const [answerTokens, thoughtTokens] = [tokensIn('text'), tokensIn('reasoning')];
    const outputTokens = answerTokens + thoughtTokens;
    // One reported count is enough to rule out the estimate; otherwise the turn's input could be
    // counted twice.
    const isCounted = turn.calls.some(({ tokens }) => tokens !== null);
    const asked = ownMessages.filter(({ role }) => role === 'user').map(({ content }) => content);
    const currentUser = estimateTokens(asked.join(''));
    const countOf = (source: 'system' | 'history' | 'tools' | 'reference') =>
      usage.breakdown?.[source]?.count ?? 0;

    const { session, model, startedAtUnixMs, ageMs } = turn;
    // Stands in when the turn has recorded no call, so that it still counts as one request.
    const ofScript: ServiceCall = {
      model,
      startedAtUnixMs,
      durationMs: ageMs,
      isAnswered: false,
      tokens: null,
    };
    const calls = turn.calls.length > 0 ? turn.calls : [ofScript];
    // False when each call was refused: then neither estimated tokens nor a context are noted.
    const hasWorked = calls.some(({ isRefused }) => !isRefused);
    const described = calls.map((call, index): ModelCall => {
      // Another call followed, so an unanswered one counts as `fallback_error`. Of three calls in
      // turn `t`, the ids are `t_1`, `t_2` and `t`.
      if (index < calls.length - 1)
        return describeCall(session, call, { id: `${turn.id}_${index + 1}`, unanswered: 'fallback_error' });
      // The estimates come after the spread to overwrite its zeros. With 1200 tokens used, 80 of
      // answer and 20 of thinking, output is 100, input 1100 and thinking 20. The history goes
      // without this turn's answer and question, the latter having its own figure; neither result
      // can fall below 0.
      return {
        ...describeCall(session, call, { id: turn.id, unanswered: outcomes[end] }),
        ...(hasWorked &&
          !isCounted && {
            inputTokens: Math.max(0, usage.usedTokens - outputTokens),
            outputTokens,
            thinkingTokens: thoughtTokens,
          }),
        tools: parts.flatMap((part) => (part.type === 'tool' ? describeUse(part) : [])),
        ...(hasWorked && {
          context: {
            system: countOf('system'),
            history: Math.max(0, countOf('history') - answerTokens - currentUser),
            tools: countOf('tools'),
            reference: countOf('reference'),
            currentUser,
          },
        }),
      };
    });
    this.keep(described);
  }
}

function describeCall(
  { sessionId, projectId: agentId }: SessionRecord,
  { model, startedAtUnixMs, durationMs, isAnswered, tokens }: ServiceCall,
  { id, unanswered }: { id: string; unanswered: ModelCall['outcome'] },
): ModelCall {
  // Tokens that weren't reported become 0, but the cache fields are left out unless a read count
  // came, so that "unknown" and "none" stay apart.
  return {
    id,
    timestampUnixMs: startedAtUnixMs,
    sessionId,
    agentId,
    providerName: model.providerInstanceId,
    modelId: model.modelId,
    category: model.category,
    inputTokens: tokens?.input ?? 0,
    outputTokens: tokens?.output ?? 0,
    thinkingTokens: tokens?.reasoning ?? 0,
    ...(typeof tokens?.cacheRead === 'number' && {
      cacheReadTokens: tokens.cacheRead,
      cacheCreationTokens: tokens.cacheWrite ?? 0,
    }),
    durationMs,
    outcome: isAnswered ? 'success' : unanswered,
    tools: [],
  };
}

function describeUse(part: Extract<OrderedPart, { type: 'tool' }>): ToolUse {
  const result = part.resultText ?? '';
  // Bytes are counted in UTF-8, so "é" makes 2. A missing result counts as empty, and the result's
  // text doubles as the message when the tool failed.
  return {
    id: part.callId,
    toolName: part.name,
    status: part.status === 'canceled' ? outcomes.canceled : part.status,
    durationMs: part.durationMs ?? 0,
    isAsync: parseRecord(part.argumentsJson)?.mode === 'async',
    argumentTokens: estimateTokens(part.argumentsJson),
    resultTokens: estimateTokens(result),
    resultBytes: Buffer.byteLength(result),
    ...(part.status === 'error' && { error: result }),
  };
}
