import { join } from 'node:path';
import { isRecord, parseRecord } from '../../shared/api/json_record';
import type { Turn, TurnEnd } from '../chat/turn';
import { estimateTokens, type measureContext } from '../models/context_usage';
import type { OrderedPart, SessionHistory } from '../sessions/session_records';
import { JsonFile, type OnDamaged } from '../state/json_file';

const KEPT_CALLS = 6000;
export const contextSources = ['system', 'history', 'tools', 'reference', 'currentUser'] as const;
type ContextSource = (typeof contextSources)[number];
const outcomes = { completed: 'success', failed: 'error', canceled: 'cancelled' } as const;

export interface ToolUse {
  id: string;
  toolName: string;
  status: string;
  durationMs: number;
  /** The call went on in the background. */
  isAsync?: boolean;
  argumentTokens?: number;
  resultTokens?: number;
  resultBytes?: number;
  error?: string;
}

export interface ModelCall {
  id: string;
  timestampUnixMs: number;
  sessionId: string;
  /** The project, or the agent, that the session belongs to. */
  agentId: string;
  providerName: string;
  modelId: string;
  category: string;
  inputTokens: number;
  /** With the thinking. */
  outputTokens: number;
  thinkingTokens: number;
  /** Parts of the input; absent when the service tells nothing of its cache. */
  cacheReadTokens?: number;
  cacheCreationTokens?: number;
  durationMs: number;
  /** Where another model has gone on after a failure, `fallback_error`. */
  outcome: (typeof outcomes)[TurnEnd] | 'fallback_error';
  tools: ToolUse[];
  /** What the input was made of. */
  context?: Record<ContextSource, number>;
}

interface UsageDocument {
  calls: ModelCall[];
}

const isDocument = (value: unknown): value is UsageDocument => isRecord(value) && Array.isArray(value.calls);

/** What the calls of models took: the latest ones, the oldest first. */
export class UsageLog {
  private readonly file: JsonFile<UsageDocument>;

  constructor(folder: string, onDamaged: OnDamaged) {
    this.file = new JsonFile(join(folder, 'usage.json'), isDocument, () => ({ calls: [] }), onDamaged);
  }

  get calls(): readonly ModelCall[] {
    return this.file.value.calls;
  }

  /** Keeps each call of a turn; what the turn did besides stands with the last one. */
  add(turn: Turn, end: TurnEnd, history: SessionHistory, usage: ReturnType<typeof measureContext>): void {
    const ownMessages = history.messages.filter(({ turnId }) => turnId === turn.id);
    const parts = ownMessages.flatMap((message) => message.orderedParts ?? []);
    const tokensIn = (type: 'text' | 'reasoning') =>
      estimateTokens(parts.map((part) => (part.type === type ? part.text : '')).join(''));
    const [answerTokens, thoughtTokens] = [tokensIn('text'), tokensIn('reasoning')];
    const outputTokens = answerTokens + thoughtTokens;
    const isCounted = turn.calls.some(({ tokens }) => tokens !== null);
    const asked = ownMessages.filter(({ role }) => role === 'user').map(({ content }) => content);
    const currentUser = estimateTokens(asked.join(''));
    const countOf = (source: 'system' | 'history' | 'tools' | 'reference') =>
      usage.breakdown?.[source]?.count ?? 0;

    const { session, model: ownModel, startedAtUnixMs, ageMs } = turn;
    const ofScript = { model: ownModel, startedAtUnixMs, durationMs: ageMs, isAnswered: false, tokens: null };
    const calls = turn.calls.length > 0 ? turn.calls : [ofScript];
    const described = calls.map((call, index): ModelCall => {
      const { model, tokens, isAnswered } = call;
      const isLast = index === calls.length - 1;
      const isEstimated = isLast && !isCounted;
      const unanswered = isLast ? outcomes[end] : 'fallback_error';
      return {
        id: isLast ? turn.id : `${turn.id}_${index + 1}`,
        timestampUnixMs: call.startedAtUnixMs,
        sessionId: session.sessionId,
        agentId: session.projectId,
        providerName: model.providerInstanceId,
        modelId: model.modelId,
        category: model.category,
        inputTokens: tokens?.input ?? (isEstimated ? Math.max(0, usage.usedTokens - outputTokens) : 0),
        outputTokens: tokens?.output ?? (isEstimated ? outputTokens : 0),
        thinkingTokens: tokens?.reasoning ?? (isEstimated ? thoughtTokens : 0),
        ...(typeof tokens?.cacheRead === 'number' && {
          cacheReadTokens: tokens.cacheRead,
          cacheCreationTokens: tokens.cacheWrite ?? 0,
        }),
        durationMs: call.durationMs,
        outcome: isAnswered ? 'success' : unanswered,
        tools: isLast ? parts.flatMap((part) => (part.type === 'tool' ? describeUse(part) : [])) : [],
        ...(isLast && {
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
    this.file.replace({ calls: [...this.calls, ...described].slice(-KEPT_CALLS) });
  }
}

function describeUse(part: Extract<OrderedPart, { type: 'tool' }>): ToolUse {
  const result = part.resultText ?? '';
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
