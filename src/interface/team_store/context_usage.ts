/*
 * Derives a session's context size from the token counts that assistant turns carry in their
 * metadata. The latest turn with a prompt size supplies the counts, which are fitted to the total,
 * and the model's capacity, looked up through the given function, decides whether the result is
 * called accurate or estimated.
 */
import type { Agent } from '../../shared/api/agent_records';
import { isRecord, type JsonRecord, parseRecord, textOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import type { ContextStats } from '../../shared/api/model_records';
import { divideWhole } from '../../shared/divide_whole';
import { sum } from '../../shared/sum';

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

/**
 * Missing, non-finite and negative values count as 0.
 */
const countOf = (metadata: JsonRecord, name: string): number =>
  Math.max(0, finiteOrNull(metadata[name]) ?? 0);

/**
 * Accepts metadata as JSON text or as a record; anything else becomes an empty record, whose
 * counts are all 0.
 */
function metadataOf({ metadataJson }: JsonRecord): JsonRecord {
  const metadata = typeof metadataJson === 'string' ? parseRecord(metadataJson) : metadataJson;
  return isRecord(metadata) ? metadata : {};
}

/**
 * A lastPromptTokens of 0 counts as missing, hence || instead of ??.
 */
const promptOf = (metadata: JsonRecord): number =>
  countOf(metadata, 'lastPromptTokens') || countOf(metadata, 'promptTokens');

/** Size and make-up of the session's context, from the latest turn that reports them; null when none does. */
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
  // The order must match the destructuring of the shares below.
  const counts = [
    countOf(metadata, 'systemTokens'),
    countOf(metadata, 'historyTokens') + countOf(metadata, 'currentUserTokens') + completion,
    countOf(metadata, 'toolTokens'),
    countOf(metadata, 'referenceTokens'),
  ];
  const usedTokens = promptOf(metadata) + completion;
  // Positive when tokens are unaccounted for: 1200 used with 300 + 600 + 100 known leaves 200 for
  // other.
  const rest = usedTokens - sum(counts);
  // Parts that exceed the total are scaled down to it in whole numbers: three times 100 for 200
  // used gives 67, 67 and 66.
  const [system, history, tools, reference] = rest < 0 ? divideWhole(usedTokens, counts) : counts;
  const share = (count = 0) => ({ count, provenance: 'reported' });
  const providerName = textOf(metadata, 'providerName') || DEFAULT_PROVIDER;
  const modelId = textOf(metadata, 'modelId') || agent?.model || DEFAULT_MODEL;
  const capacity = findCapacity(providerName, modelId);
  // Room for the answer is set aside first, so a context can be too large while still below the
  // full capacity.
  const fits = usedTokens <= capacity.capacityTokens - capacity.reservedOutputTokens;
  return {
    ...capacity,
    usedTokens,
    // A context that is too large will be compacted before the next request.
    provenance: fits ? 'accurate' : 'estimated',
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
