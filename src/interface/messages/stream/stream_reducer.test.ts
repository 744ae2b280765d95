/*
 * Checks the reducer through a live conversation: which messages the sequence tracker lets
 * through, how parts are opened and closed, and how an answer settles when its turn or stream
 * ends. Tests about order leave the tracker on and number their events; those that pass
 * `seqTracker: null` switch it off, so their events may lack a number or repeat one. Results are
 * compared in short outlines or by the fields that matter, not as whole records.
 */
import { expect, it, vi } from 'vitest';
import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import type { ChatMessage } from '../records/chat_message';
import type { AnyPart } from '../testing/any_part';
import { LiveConversation } from '../testing/live_conversation';

const now = 1_700_000_000_000;
vi.useFakeTimers({ now });

const address = { requestId: 'request', sessionId: 's' };
const event = (eventType: string, fields: object = {}): ChatStreamEnvelope => ({
  ...address,
  type: 'event',
  event: { eventType, turnId: 't', timestampUnixMs: now, ...fields },
});
const text = (seq: number, delta: string, fields: object = {}) =>
  event('text_delta', { seq, delta, ...fields });
const ended: ChatStreamEnvelope = { ...address, type: 'completed' };

/** The conversation in short: a message's role, status and parts, each as its type, state and text. */
const outline = (messages: readonly ChatMessage[]) =>
  messages.map(({ role, status, parts }) =>
    [
      role,
      status,
      ...parts.map((part: AnyPart) =>
        `${part.type} ${part.state} ${part.text ?? part.errorCode ?? ''}`.trim(),
      ),
    ].join(', '),
  );

/**
 * The outcomes are partial: `toMatchObject` checks just the fields named here, and only for the
 * last message of a row.
 */
const accepted = { isTerminal: false };
const ignored = { seqIgnored: true };
const gap = { hasGap: true, desynced: true };

// With `firstSeq` 1 and `seq` 3, one event stands for 1 to 3, so it follows 0 and 4 follows it;
// with `firstSeq` 2 the number 1 is missing and the text is dropped. In the first row, 3 is
// dropped because 2 is missing; when 2 comes it is taken, but the dropped `d` doesn't come back,
// which leaves `abc`.
it.each([
  [
    'a missing piece drops the next ones, not itself',
    [text(0, 'a'), text(1, 'b'), text(3, 'd'), text(2, 'c')],
    'abc',
    accepted,
  ],
  ['text behind a gap', [text(0, 'a'), text(2, 'c')], 'a', gap],
  ['a repeated piece', [text(0, 'a'), text(1, 'b'), text(1, 'b')], 'ab', ignored],
  [
    'a question that overtakes the text before it',
    [text(0, 'a'), event('turn_suspended_for_approval', { seq: 2, callId: 'c' }), text(1, 'b'), text(3, 'c')],
    'abc',
    accepted,
  ],
  ['joined pieces', [text(0, 'a'), text(3, 'bcd', { firstSeq: 1 }), text(4, 'e')], 'abcde', accepted],
  ['joined pieces behind a gap', [text(0, 'a'), text(4, 'cde', { firstSeq: 2 })], 'a', gap],
  [
    'numbers taken by a task',
    [text(0, 'a'), event('task.updated', { seq: 1, execId: 'x' }), text(2, 'b')],
    'ab',
    accepted,
  ],
  [
    'a gap before a tool call',
    [text(0, 'a'), event('tool_executing', { seq: 2, callId: 'c' }), text(1, 'b')],
    'a',
    ignored,
  ],
  [
    'text after the end',
    [text(0, 'a'), event('turn_completed', { seq: 1 }), text(2, 'b')],
    'a',
    { ...ignored, isTerminal: true },
  ],
  [
    'another turn',
    [text(5, 'a'), text(0, 'b', { turnId: 'u' }), text(1, 'c', { turnId: 'u' })],
    'bc',
    accepted,
  ],
  ['an earlier turn', [text(0, 'a'), text(0, 'b', { turnId: 'u' }), text(7, 'c')], 'ab', ignored],
  ['another session', [text(0, 'a'), { ...text(1, 'b'), sessionId: 'other' }], 'a', ignored],
  ['another request', [text(0, 'a'), { ...text(1, 'b'), requestId: 'other' }], 'a', ignored],
])('keeps the order of its stream: %s', (_what, events, shown, outcome) => {
  const conversation = new LiveConversation('a', { targetSessionId: 's' });
  const results = events.map((message) => conversation.take(message));
  const [answer] = conversation.messages;
  expect(answer?.parts.map((part: AnyPart) => part.text ?? '').join('')).toBe(shown);
  expect(results.at(-1)).toMatchObject(outcome);
});

it('gives every step, tool call and resumed text its own part and leaves the others alone', () => {
  const conversation = new LiveConversation('a', { seqTracker: null });
  conversation.take(event('thinking_delta', { thinkingDelta: 'hm' }));
  conversation.take(text(0, 'first'));
  conversation.take(event('tool_executing', { callId: 'c', toolName: 'file.read' }));
  // Keeps the three records as they stand once the call has begun, for the comparison by identity
  // at the end.
  const before = conversation.messages[0]?.parts ?? [];
  // Same step as `first`, but the call stands between them, so this text must open a new part; its
  // id ends in 3, which matches the three parts before it.
  conversation.take(text(0, 'second'));
  conversation.take(event('step_started', { stepIndex: 1 }));
  conversation.take(text(0, 'third', { stepIndex: 1 }));
  const after = conversation.messages[0]?.parts ?? [];
  expect(after.map(({ id, state }) => `${id} ${state}`)).toEqual([
    'p_thk_a_0 done',
    'p_txt_a_0 done',
    'p_tc_c running',
    'p_txt_a_0_seg_3 done',
    'p_txt_a_1 streaming',
  ]);
  // Compares records, not contents: a part that later events don't concern must not be copied,
  // even with equal fields.
  expect(before.every((part, index) => part === after[index])).toBe(true);
});

it('tells a refusal of the user from a failure of the approved tool', () => {
  const conversation = new LiveConversation('a', { seqTracker: null });
  for (const callId of ['refused', 'approved']) {
    conversation.take(
      event('turn_suspended_for_approval', { callId, approvalId: callId, toolName: 'shell.run' }),
    );
    // The start before the result is what sets the approved call apart here; both results are
    // errors, and both texts speak of denial.
    if (callId === 'approved') conversation.take(event('tool_executing', { callId }));
    const toolResult = callId === 'refused' ? 'The user denied this call' : 'rm: Permission denied';
    conversation.take(event('tool_result', { callId, toolResult, isError: true }));
  }
  expect(outline(conversation.messages)).toEqual([
    'assistant, streaming, tool-call error, tool-approval denied, tool-call error, tool-approval approved',
  ]);
});

it('brings news of an execution to the call that started it, else adds a notice', () => {
  const conversation = new LiveConversation('a', { seqTracker: null });
  // Both calls answer with the same execution `x`, first as running and then as completed, so the
  // second only brings news of the first and leaves no part.
  const run = (status: string) => JSON.stringify({ execId: 'x', mode: 'async', status });
  conversation.take(event('tool_executing', { callId: 'start' }));
  conversation.take(event('tool_result', { callId: 'start', toolResult: run('running') }));
  conversation.take(event('tool_executing', { callId: 'ask' }));
  conversation.take(event('tool_result', { callId: 'ask', toolResult: run('completed') }));
  const unknown = event('task.result', {
    execId: 'y',
    taskId: 'y',
    toolId: 'render',
    status: 'failed',
    error: 'dark',
  });
  // No call knows `y`, so a notice is added; the second delivery must not add another.
  conversation.take(unknown);
  conversation.take(unknown);
  expect(outline(conversation.messages)).toEqual([
    'assistant, streaming, tool-call success',
    'system, complete, status done render y failed：dark',
  ]);
});

const failed = event('turn_failed', { seq: 2, error: '[MAX_STEPS_EXCEEDED] 30' });
const completed = event('turn_completed', { seq: 2 });

it.each([
  [
    'an end without the turn’s',
    [ended],
    'assistant, error, text done a, tool-call canceled, error error IncompleteStream',
  ],
  [
    'a cancelled stream',
    [{ ...address, type: 'cancelled' as const }],
    'assistant, complete, text done a, tool-call canceled, status canceled',
  ],
  [
    'a failed stream',
    [{ ...address, type: 'error' as const, error: 'lost' }],
    'assistant, error, text done a, tool-call canceled, error error StreamError',
  ],
  [
    'a failed turn',
    [failed, { ...address, type: 'error' as const, error: 'ended early' }],
    'assistant, error, text done a, tool-call canceled, error error TurnFailed',
  ],
  ['a completed turn', [completed, ended], 'assistant, complete, text done a, tool-call done'],
])('settles an answer at %s', (_what, end, settled) => {
  const conversation = new LiveConversation();
  // The call is still open when the end comes, so each row also shows whether it is settled as
  // done or canceled.
  for (const message of [text(0, 'a'), event('tool_executing', { seq: 1, callId: 'c' }), ...end]) {
    conversation.take(message);
  }
  expect(outline(conversation.messages)).toEqual([settled]);
});

it('takes the results that a turn reports at its end', () => {
  const conversation = new LiveConversation('a', { seqTracker: null });
  conversation.take(event('tool_executing', { callId: 'c' }));
  // A bare protocol event without an envelope, which `toEnvelope` wraps. Its report ties the
  // result to the open call by `toolCallId`, and `isError` makes the state an error where a plain
  // end would leave `done`.
  conversation.take({
    type: 'RUN_FINISHED',
    eventType: 'turn_completed',
    requestId: 'request',
    completed: {
      generatedMessages: [
        { role: 'assistant', toolCalls: [{ callId: 'c', toolName: 'file.read', argumentsJson: '{}' }] },
        { role: 'tool', toolCallId: 'c', content: 'gone', isError: true },
      ],
    },
  });
  // Also checks the length of the list: the reported call must not appear a second time.
  expect(conversation.messages[0]?.parts).toMatchObject([
    { state: 'error', isError: true, resultText: 'gone' },
  ]);
});
