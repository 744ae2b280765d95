import { join } from 'node:path';
import { isRecord, parseRecord } from '../../shared/api/json_record';
import { sum } from '../../shared/sum';
import type { Turn, TurnEnd } from '../chat/turn';
import { estimateTokens, type measureContext } from '../models/context_usage';
import type { OrderedPart, SessionHistory } from '../sessions/session_records';
import { JsonFile, type OnDamaged } from '../state/json_file';

const KEPT_CALLS = 2000;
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
  outcome: (typeof outcomes)[TurnEnd];
  tools: ToolUse[];
  /** What the input was made of. */
  context?: Record<ContextSource, number>;
}

interface UsageDocument {
  calls: ModelCall[];
}

const isDocument = (value: unknown): value is UsageDocument => isRecord(value) && Array.isArray(value.calls);

/** What the turns took: the latest ones, the oldest first. */
export class UsageLog {
  private readonly file: JsonFile<UsageDocument>;

  constructor(folder: string, onDamaged: OnDamaged) {
    this.file = new JsonFile(join(folder, 'usage.json'), isDocument, () => ({ calls: [] }), onDamaged);
  }

  get calls(): readonly ModelCall[] {
    return this.file.value.calls;
  }

  add(turn: Turn, end: TurnEnd, history: SessionHistory, usage: ReturnType<typeof measureContext>): void {
    const ownMessages = history.messages.filter(({ turnId }) => turnId === turn.id);
    const parts = ownMessages.flatMap((message) => message.orderedParts ?? []);
    const tokensIn = (type: 'text' | 'reasoning') =>
      estimateTokens(parts.map((part) => (part.type === type ? part.text : '')).join(''));
    const answerTokens = tokensIn('text');
    const counted = (name: 'input' | 'output' | 'reasoning') =>
      turn.counts.length > 0 ? sum(turn.counts.map((count) => count[name])) : null;
    const cached = turn.counts.filter(({ cacheRead }) => cacheRead !== null);
    const thinkingTokens = counted('reasoning') ?? tokensIn('reasoning');
    const outputTokens = counted('output') ?? answerTokens + thinkingTokens;
    const asked = ownMessages.filter(({ role }) => role === 'user').map(({ content }) => content);
    const currentUser = estimateTokens(asked.join(''));
    const countOf = (source: 'system' | 'history' | 'tools' | 'reference') =>
      usage.breakdown?.[source]?.count ?? 0;
    const call: ModelCall = {
      id: turn.id,
      timestampUnixMs: turn.startedAtUnixMs,
      sessionId: turn.session.sessionId,
      agentId: turn.session.projectId,
      providerName: turn.model.providerInstanceId,
      modelId: turn.model.modelId,
      category: turn.model.category,
      inputTokens: counted('input') ?? Math.max(0, usage.usedTokens - outputTokens),
      outputTokens,
      thinkingTokens,
      ...(cached.length > 0 && {
        cacheReadTokens: sum(cached.map(({ cacheRead }) => cacheRead ?? 0)),
        cacheCreationTokens: sum(cached.map(({ cacheWrite }) => cacheWrite ?? 0)),
      }),
      durationMs: turn.ageMs,
      outcome: outcomes[end],
      tools: parts.flatMap((part) => (part.type === 'tool' ? describeUse(part) : [])),
      context: {
        system: countOf('system'),
        history: Math.max(0, countOf('history') - answerTokens - currentUser),
        tools: countOf('tools'),
        reference: countOf('reference'),
        currentUser,
      },
    };
    this.file.replace({ calls: [...this.calls, call].slice(-KEPT_CALLS) });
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
