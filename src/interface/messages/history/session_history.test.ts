/*
 * Checks how a session's stored messages are completed from their metadata: calls, reasoning,
 * images and the user's bare words. A table compares the parts that a single record gives, and the
 * tests after it look at statuses, at the limit on parsing and at drafts beside the stored answer.
 * The helpers write the metadata as JSON text, so the cases pass through the reading of that text
 * as well.
 */
import { expect, it } from 'vitest';
import type { ChatMessage } from '../records/chat_message';
import { isOfCall } from '../records/message_reading';
import type { AnyPart } from '../testing/any_part';
import type { HistoryMessage } from './history_message';
import { mapSessionHistoryToMessages } from './session_history';

/**
 * Holds both spellings of the call list, `toolCalls` and `tool_calls`, and a result for call a but
 * none for b. The quotes, line break, backslash, control character and accented letter in the
 * result must survive JSON escaping, also when the metadata is too long to parse.
 */
const transcript = [
  { role: 'assistant', content: 'x', toolCalls: [{ id: 'a', name: 'run', arguments: '{"cmd":"ls"}' }] },
  { role: 'tool', toolCallId: 'a', content: 'the "first"\n\\line\u0007 é' },
  { role: 'assistant', tool_calls: [{ id: 'b', name: 'run', arguments: '{}' }] },
];
/**
 * `fields` is spread last, so a case can replace the id or the status, even with undefined.
 */
const answer = (metadata: object, fields: HistoryMessage = {}): HistoryMessage => ({
  id: 'm',
  role: 'assistant',
  status: 'completed',
  metadataJson: JSON.stringify(metadata),
  ...fields,
});
const user = (content: string, metadata: object = {}): HistoryMessage => ({
  id: 'u',
  role: 'user',
  content,
  metadataJson: JSON.stringify(metadata),
});

const map = (record: HistoryMessage): ChatMessage | undefined =>
  mapSessionHistoryToMessages([record], 's')[0];
/**
 * Missing and empty values are filtered out, so a call without a result shows just type, state and
 * name.
 */
const outline = (message?: ChatMessage) =>
  message?.parts.map(({ type, state, name, text, resultText }: AnyPart) =>
    [type, state, ...[name, text, resultText].filter(Boolean)].join(' '),
  );

// Call b shows how the sources work together: without a result it is done in a completed turn,
// canceled in a canceled one, and an error once a diagnostic reports its failure. In the
// transcript too long to parse, 600,000 filler characters keep that same diagnostic from being
// applied, so b stays done while the calls, the result and the reasoning are still found. The
// answer that knows its order gets a's result but no part for b.
it.each<[what: string, record: HistoryMessage, parts: string[]]>([
  [
    'calls found in the transcript',
    answer({ messages: transcript, thought: ' hm ' }),
    ['reasoning done hm', 'tool-call success run the "first"\n\\line\u0007 é', 'tool-call done run'],
  ],
  [
    'a transcript too long to parse',
    answer({
      thinking: 'hm',
      messages: transcript,
      toolDiagnostics: [{ toolCallId: 'b', success: false }],
      rest: 'x'.repeat(600_000),
    }),
    ['reasoning done hm', 'tool-call success run the "first"\n\\line\u0007 é', 'tool-call done run'],
  ],
  [
    'model messages beside the metadata',
    answer(
      {},
      {
        modelMessages: [{ role: 'assistant', toolCalls: [{ callId: 'a', toolName: 'run', arguments: {} }] }],
      },
    ),
    ['tool-call done run'],
  ],
  [
    'what became of the calls',
    answer({
      messages: transcript,
      toolDiagnostics: [
        { toolCallId: 'b', toolName: 'run', success: false, error: 'no' },
        { toolCallId: 'c', toolName: 'open', status: 'success', output: 'ok' },
      ],
      draftParts: [{ kind: 'tool', callId: 'd', name: 'look', completed: false }],
    }),
    [
      'tool-call success run the "first"\n\\line\u0007 é',
      'tool-call error run',
      'tool-call success open ok',
      'tool-call done look',
    ],
  ],
  [
    'a turn that was canceled',
    answer({ messages: transcript }, { status: 'canceled' }),
    [
      'text done 本轮已取消，没有生成最终回复',
      'tool-call done run the "first"\n\\line\u0007 é',
      'tool-call canceled run',
    ],
  ],
  [
    'an answer that knows its order, which gets no further parts',
    answer(
      { messages: transcript },
      { orderedParts: [{ type: 'tool', callId: 'a', name: 'run', status: 'canceled' }] },
    ),
    ['tool-call success run the "first"\n\\line\u0007 é'],
  ],
  [
    'a routing decision',
    answer({}, { content: ' {"task":{"action":"open","title":"Fix","expertIds":["e"]}}' }),
    [
      'tool-call success create_task {"status":"open","title":"Fix"}',
      'tool-call success assign_task {"expertId":"e"}',
    ],
  ],
  [
    'what is no routing decision',
    answer({}, { content: '{"task":{"action":"open","expertIds":[1]}}' }),
    ['text done {"task":{"action":"open","expertIds":[1]}}'],
  ],
  [
    'the words of the user alone',
    user(
      '发送人：A\n当前任务ID：1\n当前任务标题：T\n\n原始输入 [x]：\nDo it\n\n依赖输出 [y]：\n{"task": {}}',
    ),
    ['text done Do it'],
  ],
  ['a message of a messenger', user('{"channel":"zuli","text":"Hello"}'), ['text done Hello']],
  [
    'images by reference',
    { ...user('look', { deep: [{ images: [{ attachmentId: ' att ' }] }] }), images: [{ data: 'AAAA' }] },
    ['image done att', 'text done look'],
  ],
  [
    'placeholders of inline images',
    user('look', { messages: [{ dataBase64: 'AAAA' }, { dataBase64: null }] }),
    ['image done image-1.png', 'text done look'],
  ],
  [
    'content parts before anything else',
    user('x', {
      contentParts: [
        { type: 'text', text: 'a' },
        { type: 'file', attachment_id: 'f', name: 'b.txt' },
      ],
      images: [{ attachmentId: 'i' }],
    }),
    ['text done a', 'attachment done b.txt'],
  ],
])('completes %s', (_what, record, parts) => {
  // A record that gives no message has an undefined outline and so fails its case.
  expect(outline(map(record))).toEqual(parts);
});

it('marks steers, failures and what an answer waits for', () => {
  // The undefined status overwrites the `completed` of the helper; with the draft id the answer
  // then counts as still being given.
  const running = { id: 'draft-1', status: undefined };
  // A call that has not ended: it keeps running in the streaming answer and is canceled in the one
  // with an error.
  const drafts = { draftParts: [{ kind: 'tool', callId: 'd', completed: false }] };
  // The error wins over the stored status `running` and ends the turn. The last two differ in what
  // they wait for: a running call gives the phase `tool`, an answer with nothing in it yet gives
  // `thinking`.
  expect(
    [
      user('go', { steer: true }),
      answer({ error: ' lost ', ...drafts }, { status: 'running' }),
      answer(drafts, running),
      answer({}, running),
    ]
      .map(map)
      .map((message) => ({ ...message, parts: message?.parts.map(({ state }) => state) })),
  ).toMatchObject([
    { sessionId: 's', inputMode: 'steer', source: 'user' },
    { status: 'error', error: 'lost', parts: ['canceled'] },
    { status: 'streaming', pendingPhase: 'tool', parts: ['running'] },
    { status: 'streaming', pendingPhase: 'thinking' },
  ]);
});

it('parses no more than four million characters of a history', () => {
  // Metadata of this size is still parsed for the first records, so a record further down that
  // goes without its error was held back by what the others had used up.
  const long = answer({ messages: transcript, error: 'lost', rest: 'x'.repeat(500_000) });
  // Different ids keep the records from sharing one completion.
  const records = Array.from({ length: 10 }, (_, index) => ({ ...long, id: `m${index}` }));
  const messages = mapSessionHistoryToMessages(records, 's');
  // The error serves as the sign of a full parse: the first nine messages have it, the tenth does
  // not.
  expect(messages.map(({ error }) => error)).toEqual([...Array(9).fill('lost'), undefined]);
  // The calls are found in the tenth record too, although it was not parsed.
  expect(messages.every(({ parts }) => parts.some(isOfCall('a')))).toBe(true);
});

it('shows an answer once while it is being stored', () => {
  const said = (id: string, content: string) => ({ id, role: 'assistant', turnId: 't', content });
  // `draft-t` holds the beginning of what `m` says in full and is dropped. `draft-t2` belongs to
  // the same turn but says something else, so it stays.
  const records = [said('draft-t', 'Hel'), said('m', 'Hello'), said('draft-t2', 'And more')];
  expect(mapSessionHistoryToMessages(records, 's').map(({ id }) => id)).toEqual(['m', 'draft-t2']);
});
