/*
 * Checks that a history read as two pages and joined by `foldLateResults` shows the same as one
 * read whole. One call is answered by a tool message and the other by a task event, so both ways
 * of bringing a result home are covered.
 */
import { expect, it } from 'vitest';
import type { AnyPart } from '../testing/any_part';
import { foldLateResults } from './late_results';
import { mapSessionHistoryToMessages } from './session_history';

/**
 * The event belongs to the second call through `toolCallId`; the first call gets its result from
 * record m3.
 */
const taskEnd = {
  kind: 'event',
  source: 'task',
  systemKind: 'task',
  eventType: 'task.result',
  toolCallId: 'c2',
  execId: 'exec_1',
  status: 'completed',
  artifacts: ['task://exec_1/artifacts/0/a.png'],
};
const toolCalls = [
  { callId: 'c1', toolName: 'file.read', argumentsJson: '{}' },
  { callId: 'c2', toolName: 'shell.run', argumentsJson: '{}' },
];
const records = [
  { id: 'm1', role: 'user', content: 'Draw' },
  { id: 'm2', role: 'assistant', content: 'I will.', toolCalls },
  { id: 'm3', role: 'tool', toolCallId: 'c1', content: 'a file' },
  { id: 'm4', role: 'system', content: '', metadataJson: JSON.stringify(taskEnd) },
  { id: 'm5', role: 'assistant', content: 'Done.' },
];

it('gives calls their results wherever the history was cut into pages', () => {
  const read = (page: typeof records) => mapSessionHistoryToMessages(page, 's');
  // Reduces messages to the fields that a result can change, with ids and texts to show that
  // nothing moved.
  const tell = (messages: ReturnType<typeof foldLateResults>) =>
    messages.map(({ id, parts }) => [
      id,
      parts.map(({ id: partId, callId, state, resultText, executionArtifacts, text }: AnyPart) => [
        partId,
        callId ?? text,
        state,
        resultText,
        executionArtifacts,
      ]),
    ]);
  const whole = tell(read(records));
  // m3 and m4 must not remain as messages, since their content now stands in the calls of m2.
  expect(whole.map(([id]) => id)).toEqual(['m1', 'm2', 'm5']);
  // Cut 0 leaves the first page empty. Cut 2 parts both results from their calls, and cut 3 parts
  // only the task event.
  for (const cut of records.keys()) {
    const pages = [...read(records.slice(0, cut)), ...read(records.slice(cut))];
    expect(tell(foldLateResults(pages)), `cut before ${records[cut]?.id}`).toEqual(whole);
  }
});
