import { parseRecord } from '../../shared/api/json_record';
import type { ContextStats } from '../../shared/api/model_records';
import { sum } from '../../shared/sum';
import type { FunctionOffer } from '../model_client/model_request';
import type { CatalogModel } from '../providers/scripted_models';
import type { Compaction, SessionHistory, StoredMessage } from '../sessions/session_records';

const SCRIPT_INSTRUCTION_TOKENS = 420;
const FRAMING_TOKENS_PER_MESSAGE = 4;
const TOKENS_PER_ATTACHMENT = 800;
const CJK_CHARACTERS = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]+/g;

/** A rough count: one token for a Chinese character, one for four others. */
export function estimateTokens(text: string): number {
  const wide = text.length - text.replace(CJK_CHARACTERS, '').length;
  return wide + Math.ceil((text.length - wide) / 4);
}

/** The part of a prompt that stands before the conversation. */
interface Prefix {
  instructions: string;
  functions: readonly FunctionOffer[];
}

export const countFunctions = (functions: readonly FunctionOffer[]): number =>
  sum(
    functions.map(({ name, description, parameters }) =>
      estimateTokens(`${name}${description}${JSON.stringify(parameters)}`),
    ),
  );

export const countPrefix = ({ instructions, functions }: Prefix): number =>
  estimateTokens(instructions) + countFunctions(functions);

function toolTokens(message: StoredMessage): number {
  const texts = (message.orderedParts ?? []).map((part) =>
    part.type === 'tool' ? `${part.argumentsJson}${part.resultText ?? ''}` : '',
  );
  return estimateTokens(texts.join(''));
}

/**
 * The count of the model's own service for its latest answer, with what was said since; else that of another service,
 * which may have been given less.
 */
function findCount(
  { providerInstanceId, modelId }: CatalogModel,
  messages: readonly StoredMessage[],
  compactedAtUnixMs: number,
): number | null {
  let found: number | null = null;
  let since = 0;
  for (const message of [...messages].reverse()) {
    // Before that the service was given more.
    if (message.createdAtUnixMs < compactedAtUnixMs) break;
    const { content, metadataJson = '', servingProvider, servingModelId } = message;
    const tokens = parseRecord(metadataJson)?.countedTokens;
    if (typeof tokens === 'number') {
      found ??= tokens + since;
      if (servingProvider === providerInstanceId && servingModelId === modelId) return tokens + since;
    }
    since += estimateTokens(content) + toolTokens(message);
  }
  return found;
}

/** Brings estimated shares to the total that a service has counted. */
function fitShares(shares: Record<string, number>, total: number): Record<string, number> {
  const estimated = sum(Object.values(shares));
  if (estimated <= total) return { ...shares, other: (shares.other ?? 0) + total - estimated };
  const fitted = Object.entries(shares).map(([name, count]) => [
    name,
    Math.floor((count * total) / estimated),
  ]);
  return Object.fromEntries(fitted);
}

interface Draft {
  text: string;
  attachmentCount: number;
}

export const NO_DRAFT: Draft = { text: '', attachmentCount: 0 };

/** The tokens that a model has for its prompt, beside its answer. */
export const roomOf = ({ maxContextTokens, maxOutputTokens }: CatalogModel): number =>
  maxContextTokens - maxOutputTokens;

/** The compactions that hold for a model with that much room, the furthest last: what was made for a smaller one doesn't. */
export const compactionsFor = (room: number, { compactions }: SessionHistory): Compaction[] =>
  compactions
    .filter((compaction) => room <= (compaction.room ?? Number.POSITIVE_INFINITY))
    .sort((left, right) => left.fromSeq - right.fromSeq);

/** The size of the next request to the model, by its parts. */
export function measureContext(
  model: CatalogModel,
  history: SessionHistory | null,
  draft: Draft,
  prefix?: Prefix | null,
): ContextStats & { usedTokens: number } {
  const compaction = history ? compactionsFor(roomOf(model), history).at(-1) : undefined;
  const messages = (history?.messages ?? []).filter((message) => message.seq >= (compaction?.fromSeq ?? 0));
  const drafted = estimateTokens(draft.text) + draft.attachmentCount * TOKENS_PER_ATTACHMENT;
  const shares = {
    system: prefix ? countPrefix(prefix) : SCRIPT_INSTRUCTION_TOKENS,
    currentUser: estimateTokens(draft.text),
    tools: sum(messages.map(toolTokens)),
    history: (compaction?.summaryTokens ?? 0) + sum(messages.map(({ content }) => estimateTokens(content))),
    reference: draft.attachmentCount * TOKENS_PER_ATTACHMENT,
    other: messages.length * FRAMING_TOKENS_PER_MESSAGE,
  };
  const counted = findCount(model, messages, compaction?.createdAtUnixMs ?? 0);
  const counts = counted === null ? shares : fitShares(shares, counted + drafted);
  return {
    capacityTokens: model.maxContextTokens,
    ...(model.windowGuess && { isCapacityAssumed: true }),
    usedTokens: sum(Object.values(counts)),
    reservedOutputTokens: model.maxOutputTokens,
    breakdown: Object.fromEntries(Object.entries(counts).map(([name, count]) => [name, { count }])),
    // Also after the service's own count: a request that is too long is compacted, not refused.
    provenance: 'estimated',
    calculationMethod: counted === null ? 'characters' : 'service',
    owner: { providerName: model.providerInstanceId, modelId: model.modelId },
  };
}
