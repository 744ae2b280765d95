/*
 * Checks that measureContext relies on the latest count for the model itself, not on a newer one
 * for another model.
 */
import { expect, test } from 'vitest';
import { scriptedModels } from '../providers/scripted_models';
import type { StoredMessage } from '../sessions/session_records';
import { measureContext, NO_DRAFT } from './context_usage';

/**
 * The content is four letters, which are estimated as one token.
 */
const say = (seq: number, servingModelId: string, countedTokens: number): StoredMessage => ({
  id: `${seq}`,
  turnId: `${seq}`,
  seq,
  role: 'assistant',
  content: 'four',
  status: 'completed',
  createdAtUnixMs: seq,
  servingProvider: 'Local',
  servingModelId,
  metadataJson: JSON.stringify({ countedTokens }),
});

test('what a small model was given says nothing of what a large one will get, nor the other way round', () => {
  const compaction = {
    id: '',
    strategy: 'auto',
    focus: null,
    tokensBefore: 0,
    tokensAfter: 0,
    summaryTokens: 0,
  };
  const history = {
    messages: [
      say(0, 'large', 50_000),
      say(2, 'small', 3000),
      say(3, 'large', 51_000),
      say(4, 'small', 3100),
    ],
    compactions: [{ ...compaction, createdAtUnixMs: 1, fromSeq: 1, room: 6000 }],
    nextSeq: 5,
    revision: 1,
  };
  const measure = (modelId: string, maxContextTokens: number, until: number) => {
    const model = {
      ...scriptedModels[0],
      providerInstanceId: 'Local',
      modelId,
      maxContextTokens,
      maxOutputTokens: 0,
    };
    // Cut so that the newest answer comes from the other model, whose count has to be passed over.
    const said = { ...history, messages: history.messages.slice(0, until) };
    return measureContext(model, said, NO_DRAFT).usedTokens;
  };
  // The large model has more room than 6000, so the compaction doesn't hold for it: 51,000 and one
  // token for the later answer make 51,001. For the small one it holds, and 3000 and one make
  // 3001.
  expect([measure('large', 100_000, 4), measure('small', 6000, 3)]).toEqual([51_001, 3001]);
});
