import type { Agent } from '../../shared/api/agent_records';
import { isRecord, type JsonRecord, parseRecord, textOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import type { ContextStats } from '../../shared/api/model_records';

const DEFAULT_PROVIDER = 'cpa';
const DEFAULT_MODEL = 'gemini-3.8-flash-high';

interface ModelCapacity {
  capacityTokens: number;
  reservedOutputTokens: number;
}

export type FindCapacity = (providerName: string, modelId: string) => ModelCapacity;

export interface ContextOwner {
  agentId: string;
  sessionId: string;
  agent?: Agent;
}

const countOf = (metadata: JsonRecord, name: string): number =>
  Math.max(0, finiteOrNull(metadata[name]) ?? 0);
const sumOf = (counts: readonly number[]): number => counts.reduce((sum, count) => sum + count, 0);

function metadataOf({ metadataJson }: JsonRecord): JsonRecord {
  const metadata = typeof metadataJson === 'string' ? parseRecord(metadataJson) : metadataJson;
  return isRecord(metadata) ? metadata : {};
}

const promptOf = (metadata: JsonRecord): number =>
  countOf(metadata, 'lastPromptTokens') || countOf(metadata, 'promptTokens');

/** Scales the counts to a total without losing a token to rounding. */
function scaleTo(total: number, counts: readonly number[]): number[] {
  const sum = sumOf(counts);
  const exact = counts.map((count) => (count * total) / sum);
  const scaled = exact.map(Math.floor);
  const missing = total - sumOf(scaled);
  const byRemainder = exact
    .map((value, index) => ({ index, remainder: value - Math.floor(value) }))
    .sort((left, right) => right.remainder - left.remainder);
  for (const { index } of byRemainder.slice(0, missing)) scaled[index] = (scaled[index] ?? 0) + 1;
  return scaled;
}

/** What the session's context held in the latest of the turns that tell; nothing when none does. */
export function computeContextUsage(
  records: readonly JsonRecord[],
  { agentId, sessionId, agent }: ContextOwner,
  findCapacity: FindCapacity,
): ContextStats | null {
  const metadata = records
    .filter(({ role }) => role === 'assistant')
    .map(metadataOf)
    .findLast((turn) => promptOf(turn) > 0);
  if (!metadata) return null;
  const completion = countOf(metadata, 'completionTokens');
  const counts = [
    countOf(metadata, 'systemTokens'),
    countOf(metadata, 'historyTokens') + countOf(metadata, 'currentUserTokens') + completion,
    countOf(metadata, 'toolTokens'),
    countOf(metadata, 'referenceTokens'),
  ];
  const usedTokens = promptOf(metadata) + completion;
  const rest = usedTokens - sumOf(counts);
  const [system, history, tools, reference] = rest < 0 ? scaleTo(usedTokens, counts) : counts;
  const share = (count = 0) => ({ count, provenance: 'reported' });
  const providerName = textOf(metadata, 'providerName') || DEFAULT_PROVIDER;
  const modelId = textOf(metadata, 'modelId') || agent?.model || DEFAULT_MODEL;
  return {
    ...findCapacity(providerName, modelId),
    usedTokens,
    provenance: 'accurate',
    calculationMethod: 'turn_metadata',
    breakdown: {
      system: share(system),
      history: share(history),
      tools: share(tools),
      reference: share(reference),
      other: share(Math.max(0, rest)),
      currentUser: { count: 0, provenance: 'draft' },
    },
    owner: {
      perspective: 'lastActual',
      scope: 'project',
      projectId: agentId,
      sessionId,
      mode: 'solo',
      providerName,
      modelId,
      draftRevision: null,
      requestId: null,
      stepIndex: null,
    },
  };
}
