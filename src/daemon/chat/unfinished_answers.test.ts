/*
 * Checks that an unfinished answer can be read back after each write, that growing it costs little
 * on disk, and that forgetting it leaves no file behind.
 */
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { OrderedPart } from '../sessions/session_records';
import { UnfinishedAnswers } from './unfinished_answers';

test('keeps a long answer as it grows, and writes no more than what is new', () => {
  const folder = mkdtempSync(join(tmpdir(), 'unfinished-'));
  const answers = new UnfinishedAnswers(folder);
  const made = { type: 'tool', callId: 'c', name: 'file.read', argumentsJson: '{}' } as const;
  // Long enough that writing it a second time would break the size limit checked below.
  const result: OrderedPart = { ...made, resultText: 'x'.repeat(50_000), status: 'success' };
  const said = { type: 'text' as const, text: 'I read' };
  const orderedParts: OrderedPart[] = [result, said];
  const shared = { turnId: 't', role: 'assistant', status: 'failed', createdAtUnixMs: 1 } as const;
  const keep = (id: string, parts: OrderedPart[]) => {
    const content = parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
    const unfinished = { sessionId: 's', messages: [{ ...shared, id, content, orderedParts: [...parts] }] };
    answers.keep(unfinished);
    // As after a crash.
    expect(new UnfinishedAnswers(folder).list()).toEqual([{ ...unfinished, calls: [] }]);
  };
  keep('m', orderedParts);
  for (const word of [' it', ' all', '.']) {
    // The same record grows in place, as in a running turn, so a change can be found only by
    // comparing with the text written before.
    said.text += word;
    keep('m', orderedParts);
  }
  // The first call wrote the whole document; the three later ones added only the part at place 1,
  // without the 50,000 characters at place 0.
  expect(statSync(join(folder, 's.changes.jsonl')).size).toBeLessThan(2000);
  // The user has said something: what comes after it is a message of its own.
  keep('n', [{ type: 'text', text: 'Well' }]);
  answers.forget('s');
  expect(readdirSync(folder)).toEqual([]);
  rmSync(folder, { recursive: true });
});
