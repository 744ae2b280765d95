import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import type { Turn, TurnEnd } from '../chat/turn';
import { estimateTokens } from '../models/context_usage';
import type { SessionHistory } from '../sessions/session_records';
import { JsonFile } from '../state/json_file';

const KEPT_CALLS = 2000;
const outcomes = { completed: 'success', failed: 'error', canceled: 'cancelled' } as const;

export interface ToolUse {
  id: string;
  toolName: string;
  status: string;
  durationMs: number;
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
  durationMs: number;
  outcome: (typeof outcomes)[TurnEnd];
  tools: ToolUse[];
}

interface UsageDocument {
  calls: ModelCall[];
}

const isDocument = (value: unknown): value is UsageDocument => isRecord(value) && Array.isArray(value.calls);

/** What the turns took: the latest ones, the oldest first. */
export class UsageLog {
  private readonly file: JsonFile<UsageDocument>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'usage.json'), isDocument, () => ({ calls: [] }));
  }

  get calls(): readonly ModelCall[] {
    return this.file.value.calls;
  }

  add(turn: Turn, end: TurnEnd, history: SessionHistory, contextTokens: number): void {
    const answers = history.messages.filter(({ role, turnId }) => role === 'assistant' && turnId === turn.id);
    const parts = answers.flatMap((answer) => answer.orderedParts ?? []);
    const tokensIn = (type: 'text' | 'reasoning') =>
      estimateTokens(parts.map((part) => (part.type === type ? part.text : '')).join(''));
    const thinkingTokens = tokensIn('reasoning');
    const outputTokens = tokensIn('text') + thinkingTokens;
    this.file.value.calls.push({
      id: turn.id,
      timestampUnixMs: turn.startedAtUnixMs,
      sessionId: turn.session.sessionId,
      agentId: turn.session.projectId,
      providerName: turn.model.providerInstanceId,
      modelId: turn.model.modelId,
      category: turn.model.category,
      inputTokens: Math.max(0, contextTokens - outputTokens),
      outputTokens,
      thinkingTokens,
      durationMs: Date.now() - turn.startedAtUnixMs,
      outcome: outcomes[end],
      tools: parts.flatMap((part) =>
        part.type === 'tool'
          ? [{ id: part.callId, toolName: part.name, status: part.status, durationMs: part.durationMs ?? 0 }]
          : [],
      ),
    });
    this.file.value.calls = this.file.value.calls.slice(-KEPT_CALLS);
    this.file.save();
  }
}
