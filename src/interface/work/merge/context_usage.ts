/*
 * Works out how full a session's context is from its stored records. When an assistant record
 * carries token counts in its metadata, the newest such record is used and its counts are fitted
 * to the prompt size it reports; otherwise the counts are estimated from character lengths. Either
 * way they travel as one list in the fixed order system, history, tools, reference, other, and the
 * caller's lookup gives the capacity for the provider and model that were settled on.
 */
import type { Agent } from '../../../shared/api/agent_records';
import { isRecord, type JsonRecord, parseRecord, textOf } from '../../../shared/api/json_record';
import { finiteOrNull } from '../../../shared/api/json_value';
import type { ContextStats } from '../../../shared/api/model_records';

const IMAGE_TOKENS = 768;
const CHARACTERS_A_TOKEN = 3;
const DEFAULT_PROMPT_LENGTH = 800;
const LEAST_SYSTEM_TOKENS = 200;
const DEFAULT_PROVIDER = 'cpa';
const DEFAULT_MODEL = 'gemini-3.8-flash-high';

export interface ModelCapacity {
  capacityTokens: number;
  reservedOutputTokens: number;
}

export type FindCapacity = (providerName: string, modelId: string) => ModelCapacity;

export interface ContextOwner {
  agentId?: string;
  sessionId: string;
  agent?: Agent | null;
}

/**
 * A count that is missing or negative reads as 0, so no part can lower the sums below.
 */
const countOf = (metadata: JsonRecord, name: string): number =>
  Math.max(0, finiteOrNull(metadata[name]) ?? 0);
const sumOf = (counts: readonly number[]): number => counts.reduce((sum, count) => sum + count, 0);
/**
 * Rounds up, so 10 characters make 4 tokens and an empty text makes none.
 */
const tokensOf = (length: number): number => Math.ceil(length / CHARACTERS_A_TOKEN);

function metadataOf({ metadataJson, metadata_json }: JsonRecord): JsonRecord | null {
  const value = metadataJson || metadata_json;
  if (typeof value === 'string') return parseRecord(value) ?? null;
  return isRecord(value) ? value : null;
}

/** What the latest turn says of its prompt. */
function findTurnMetadata(records: readonly JsonRecord[]): JsonRecord | undefined {
  // Expects the oldest record first and walks back from the newest. An assistant record without
  // any of the three counts is passed over, so the answer may stem from an earlier turn.
  for (const record of records.toReversed()) {
    if (record.role !== 'assistant') continue;
    const metadata = metadataOf(record);
    const isMeasured = ['systemTokens', 'historyTokens', 'toolTokens'].some(
      (name) => finiteOrNull(metadata?.[name]) !== null,
    );
    if (metadata && isMeasured) return metadata;
  }
  return undefined;
}

/** The images of a record stand in one of three places, or in several at once. */
function countImages(record: JsonRecord): number {
  const countIn = (list: unknown, isImage = (part: unknown) => isRecord(part) && part.type === 'image') =>
    Array.isArray(list) ? list.filter(isImage).length : 0;
  const inMetadata = metadataOf(record)?.contentParts;
  // Takes the largest count and not the sum, since one image may be listed in several places: two
  // in images and the same two in orderedParts stay 2.
  return Math.max(
    countIn(record.images, () => true),
    countIn(record.orderedParts),
    countIn(inMetadata),
  );
}

/** Scales the counts to a total without losing a token to rounding. */
function scaleTo(total: number, counts: readonly number[]): number[] {
  // Must not be 0, or the division fails; the caller scales only when the sum exceeds a total
  // above 0.
  const sum = sumOf(counts);
  const exact = counts.map((count) => (count * total) / sum);
  const scaled = exact.map(Math.floor);
  // Rounding down leaves a few tokens over, which go to the largest remainders. Counts 5, 5, 5
  // scaled to 10 give 3.33 each, so 3, 3, 3 with one missing, and the result is 4, 3, 3.
  const missing = total - sumOf(scaled);
  const byRemainder = exact
    .map((value, index) => ({ index, remainder: value - Math.floor(value) }))
    .sort((left, right) => right.remainder - left.remainder);
  for (const { index } of byRemainder.slice(0, missing)) scaled[index] = (scaled[index] ?? 0) + 1;
  return scaled;
}

/** What the session's context holds, as its stored records tell. */
export function computeContextUsage(
  records: readonly JsonRecord[],
  { agentId, sessionId, agent }: ContextOwner,
  findCapacity: FindCapacity,
): ContextStats {
  const images = IMAGE_TOKENS * sumOf(records.map(countImages));
  const metadata = findTurnMetadata(records);
  const model = agent?.model || DEFAULT_MODEL;
  const owner = {
    scope: 'project',
    projectId: agentId || 'default',
    sessionId,
    mode: 'solo',
    draftRevision: null,
    requestId: null,
    stepIndex: null,
  };
  const describe = (
    counts: readonly number[],
    provenance: 'accurate' | 'estimated',
    capacity: ModelCapacity,
  ): Pick<ContextStats, 'usedTokens' | 'provenance' | 'breakdown'> & ModelCapacity => {
    const share = (count = 0) => ({
      count,
      provenance: provenance === 'accurate' ? 'reported' : 'estimated',
    });
    const [system, history, tools, reference, other] = counts;
    return {
      ...capacity,
      usedTokens: sumOf(counts),
      provenance,
      breakdown: {
        system: share(system),
        history: share(history),
        tools: share(tools),
        reference: share(reference),
        other: share(other),
        currentUser: { count: 0, provenance: 'draft' },
      },
    };
  };

  if (!metadata) {
    const { systemPrompt } = agent ?? {};
    // An absent or empty prompt counts as 800 characters, which gives 267 tokens; one of 30
    // characters would give 10 and is raised to 200.
    const system = Math.max(LEAST_SYSTEM_TOKENS, tokensOf(systemPrompt?.length || DEFAULT_PROMPT_LENGTH));
    const length = sumOf(records.map(({ content }) => (typeof content === 'string' ? content.length : 0)));
    return {
      ...describe(
        [system, tokensOf(length), 0, 0, images],
        'estimated',
        findCapacity(DEFAULT_PROVIDER, model),
      ),
      calculationMethod: 'char_ratio',
      owner: { ...owner, perspective: 'draft', providerName: DEFAULT_PROVIDER, modelId: model },
    };
  }

  const providerName = textOf(metadata, 'providerName') || DEFAULT_PROVIDER;
  const modelId = textOf(metadata, 'modelId') || model;
  const completion = countOf(metadata, 'completionTokens');
  // The order must match what describe unpacks. The completion is part of history here because the
  // total below contains it too.
  const counts = [
    countOf(metadata, 'systemTokens'),
    countOf(metadata, 'historyTokens') + countOf(metadata, 'currentUserTokens') + completion,
    countOf(metadata, 'toolTokens'),
    countOf(metadata, 'referenceTokens'),
  ];
  const prompt = countOf(metadata, 'lastPromptTokens') || countOf(metadata, 'promptTokens');
  const sum = sumOf(counts);
  const total = prompt + completion;
  // Without a prompt size the raw counts stand and images are added by estimate. Otherwise the
  // shares add up to the total: for counts of 900, a total of 1000 puts 100 under other, while a
  // total of 800 shrinks the counts to 800 and leaves other at 0.
  const shares =
    prompt === 0
      ? [...counts, images]
      : total >= sum
        ? [...counts, total - sum]
        : [...scaleTo(total, counts), 0];
  const capacity = findCapacity(providerName, modelId);
  return {
    ...describe(shares, prompt > 0 ? 'accurate' : 'estimated', capacity),
    calculationMethod: 'turn_metadata',
    owner: { ...owner, perspective: 'lastActual', providerName, modelId },
  };
}
