import type { ContextStats } from '../../shared/api/model_records';
import type { SessionHistory, StoredMessage } from '../sessions/session_records';
import type { CatalogModel } from './model_catalog';

const SYSTEM_PROMPT_TOKENS = 420;
const FRAMING_TOKENS_PER_MESSAGE = 4;
const TOKENS_PER_ATTACHMENT = 800;
const CJK_CHARACTERS = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/g;

/** A rough count: one token for a Chinese character, one for four others. */
export function estimateTokens(text: string): number {
  const wide = text.match(CJK_CHARACTERS)?.length ?? 0;
  return wide + Math.ceil((text.length - wide) / 4);
}

function toolTokens(message: StoredMessage): number {
  const texts = (message.orderedParts ?? []).map((part) =>
    part.type === 'tool' ? `${part.argumentsJson}${part.resultText ?? ''}` : '',
  );
  return estimateTokens(texts.join(''));
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);

/** What the next request to the model would take. */
export function measureContext(
  model: CatalogModel,
  history: SessionHistory | null,
  draft: { text: string; attachmentCount: number },
): ContextStats & { usedTokens: number } {
  const compaction = history?.compactions.at(-1);
  const messages = (history?.messages ?? []).filter((message) => message.seq >= (compaction?.fromSeq ?? 0));
  const counts = {
    system: SYSTEM_PROMPT_TOKENS,
    currentUser: estimateTokens(draft.text),
    tools: sum(messages.map(toolTokens)),
    history:
      (compaction?.summaryTokens ?? 0) + sum(messages.map((message) => estimateTokens(message.content))),
    reference: draft.attachmentCount * TOKENS_PER_ATTACHMENT,
    other: messages.length * FRAMING_TOKENS_PER_MESSAGE,
  };
  return {
    capacityTokens: model.maxContextTokens,
    usedTokens: sum(Object.values(counts)),
    reservedOutputTokens: model.maxOutputTokens,
    breakdown: Object.fromEntries(Object.entries(counts).map(([name, count]) => [name, { count }])),
    provenance: 'estimated',
    calculationMethod: 'characters',
    owner: { providerName: model.providerInstanceId, modelId: model.modelId },
  };
}
