/*
 * Checks with invented conversations that lookBackOn keeps the newest words that fit and stops
 * reading once older conversations can add nothing.
 */
import { expect, test } from 'vitest';
import { recordsOf } from '../../shared/api/json_record';
import type { SessionRecord } from '../sessions/session_records';
import { lookBackOn } from './team_reflection';

/**
 * At 2000 characters each, twelve of these fill the room of 24,000 exactly.
 */
const answer = { turnId: 't', role: 'assistant', status: 'completed', content: 'x'.repeat(2000) } as const;
const conversation = { projectId: 'ada', title: '', archived: false, createdAtUnixMs: 0 };

test('an agent looks back as far as there is room, and nothing older is read', () => {
  // The first two hold 2 + 11 = 13 messages, one too many, so the one at 5 falls out and becomes
  // the limit; 'older' ends at 4 and isn't opened.
  const times: Record<string, number[]> = {
    latest: [10, 40],
    beside: [5, ...Array.from({ length: 10 }, (_, index) => 20 + index)],
    older: [4],
  };
  const read: string[] = [];
  const findHistory = ({ sessionId }: SessionRecord) => {
    read.push(sessionId);
    const messages = (times[sessionId] ?? []).map((createdAtUnixMs, seq) => ({
      ...answer,
      id: `${seq}`,
      seq,
      createdAtUnixMs,
    }));
    return { messages, nextSeq: messages.length, compactions: [], revision: 1 };
  };
  // Handed over oldest first, so the order of reading shows the function's own sorting.
  const conversations = ['older', 'beside', 'latest'].map((sessionId) => ({
    ...conversation,
    sessionId,
    updatedAtUnixMs: Math.max(...(times[sessionId] ?? [])),
  }));
  const said = recordsOf(lookBackOn({ findHistory }, conversations)).map(({ at }) => Date.parse(String(at)));
  expect(said).toEqual([10, ...Array.from({ length: 10 }, (_, index) => 20 + index), 40]);
  expect(read).toEqual(['latest', 'beside']);
});
