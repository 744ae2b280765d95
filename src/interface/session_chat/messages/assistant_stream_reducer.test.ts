/*
 * Runs short event lists through applyAssistantStreamEventWithPhase and compares the whole
 * conversation that results, with one line of text for each message. `follow` wraps bare events in
 * envelopes for one of two addresses: the window's own request, whose answer `a_r` is already
 * there, or a relayed request, which names no answer. The list is folded from step to step, so a
 * row also checks that a later event finds what an earlier one left.
 */
import { expect, it, vi } from 'vitest';
import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import type { ChatMessage } from '../../messages/records/chat_message';
import { formatMessage } from '../../texts/message_formatter';
import { markStreamWatchdogInterrupted } from './answer_end';
import { applyAssistantStreamEventWithPhase } from './assistant_stream_reducer';

vi.useFakeTimers({ now: 1_700_000_000_000 });

type Run = readonly (readonly [eventType: string, fields?: object] | ChatStreamEnvelope)[];
const own = { requestId: 'r', sessionId: 's' };
const relayed = { requestId: 'team:s', sessionId: 's' };

/** The messages after a run, each as its role, id, status and parts. */
function follow(run: Run, address: typeof own, start: readonly ChatMessage[]): string[] {
  // Counts from 1 and goes up for whole envelopes too. It ends up in the ids of split answers: a
  // steer that is third in its run gives `a_r_seg_3` and `u_steer_t_3`.
  let ordinal = 0;
  const messages = run.reduce<readonly ChatMessage[]>((shown, step) => {
    ordinal += 1;
    // A tuple has no `type` property, so this tells an event in short form from a complete
    // envelope. The fields of a step can replace turnId, ordinal and stepIndex, but not eventType,
    // which comes last.
    const envelope: ChatStreamEnvelope =
      'type' in step
        ? step
        : {
            ...address,
            type: 'event',
            event: { turnId: 't', ordinal, stepIndex: 1, ...step[1], eventType: step[0] },
          };
    return applyAssistantStreamEventWithPhase(shown, address === own ? 'a_r' : '', envelope, formatMessage);
  }, start);
  return messages.map(({ id, status, parts }) =>
    [
      `${id} ${status}`,
      ...parts.map((part) =>
        [part.type, part.state, part.text ?? part.resultText ?? part.errorText].filter(Boolean).join(' '),
      ),
    ].join(' | '),
  );
}

const waiting: ChatMessage = {
  id: 'a_r',
  role: 'assistant',
  parts: [],
  createdAt: '',
  status: 'streaming',
  requestId: 'r',
};
const text = (textDelta: string) => ['text_delta', { textDelta }] as const;
const call = { callId: 'c', toolName: 'read' };
/**
 * Sent twice in a row below: the second, with the same steerId, must add neither a message nor a
 * split.
 */
const steer = ['turn_steered', { steerId: 'i', steerContent: 'wait' }] as const;
const taskEnd = ['task.result', { metadata: { eventId: 'e', execId: 'x', status: 'completed' } }] as const;

// In the row with two steers, the first splits the answer at ordinal 3 while call `c` still runs.
// The result comes fifth and must land in `a_r_seg_3`, not in the message that goes on as `a_r`.
// In the row with a failed turn, `completed` comes after the failure and must not turn the status
// back.
it.each<[string, Run, string[]]>([
  [
    'an answer around a tool call',
    [
      ['thinking_delta', { thinkingDelta: 'hm' }],
      text('Let '),
      text('me look.'),
      ['tool_executing', call],
      ['tool_result', { ...call, toolResult: 'found' }],
      text('Here.'),
      ['turn_completed'],
      { ...own, type: 'completed' },
    ],
    ['a_r complete | reasoning done hm | text done Let me look. | tool-call success found | text done Here.'],
  ],
  [
    'a result without its call',
    [['tool_result', { toolResult: 'x' }]],
    ['a_r streaming | tool-result success x'],
  ],
  [
    'a steer before the first word',
    [steer, text('Yes.')],
    ['u_steer_t_1 complete | text done wait', 'a_r streaming | text streaming Yes.'],
  ],
  [
    'two steers, the first while a tool runs',
    [
      text('One.'),
      ['tool_executing', call],
      steer,
      steer,
      ['tool_result', { ...call, toolResult: 'late' }],
      text('Two.'),
      ['turn_steered', { steerId: 'j', steerContent: 'and' }],
      text('Three.'),
    ],
    [
      'a_r_seg_3 complete | text done One. | tool-call success late',
      'u_steer_t_3 complete | text done wait',
      'a_r_seg_7 complete | text done Two.',
      'u_steer_t_7 complete | text done and',
      'a_r streaming | text streaming Three.',
    ],
  ],
  [
    'a stop while a tool runs and another waits for approval',
    [
      ['tool_executing', call],
      ['turn_suspended_for_approval', { callId: 'd', toolName: 'write' }],
      { ...own, type: 'cancelled' },
    ],
    ['a_r complete | tool-call canceled | tool-call canceled | tool-approval canceled'],
  ],
  [
    'a failed turn, whose stream then ends well',
    [text('So'), ['turn_failed', { toolResult: 'no model' }], { ...own, type: 'completed' }],
    ['a_r error | text done So | error error no model'],
  ],
  [
    'a task that ends twice, and one of a call in sight',
    [
      ['tool_executing', { ...call, callId: 'bg' }],
      ['task.result', { metadata: { execId: 'y', callId: 'bg', status: 'completed' } }],
      taskEnd,
      taskEnd,
    ],
    ['a_r streaming | tool-call success', 'e complete | status done 执行 e completed'],
  ],
])('follows the stream of %s', (_what, run, shown) => {
  expect(follow(run, own, [waiting])).toEqual(shown);
});

/**
 * Has the turn's id but no relayed prefix in its own, so relayed events of `t` count as shown and
 * leave it without parts.
 */
const draft: ChatMessage = { ...waiting, id: 'draft-t', turnId: 't', requestId: undefined };
// `waiting` has no turnId yet, and while that is so a relayed turn counts as the one that the
// window streams itself.
it.each<[string, ChatMessage[], Run, string[]]>([
  [
    'a turn of its own',
    [],
    [['turn_started'], text('Hi'), ['turn_completed']],
    ['team:s:t complete | text done Hi'],
  ],
  ['the end of an unknown turn', [], [['turn_completed']], []],
  ['a turn that the window streams itself', [waiting], [['turn_started'], text('Hi')], ['a_r streaming']],
  ['a turn that the history shows', [draft], [text('Hi')], ['draft-t streaming']],
])('follows relayed events of %s', (_what, start, run, shown) => {
  expect(follow(run, relayed, start)).toEqual(shown);
});

it('marks an interrupted answer once', () => {
  const interrupt = (messages: readonly ChatMessage[]) =>
    markStreamWatchdogInterrupted(messages, 'a_r', 'broken');
  const [answer] = interrupt(interrupt([waiting]));
  expect(answer).toMatchObject({ status: 'error', parts: [{ errorCode: 'STREAM_WATCHDOG_IDLE' }] });
  expect(answer?.parts).toHaveLength(1);
});
