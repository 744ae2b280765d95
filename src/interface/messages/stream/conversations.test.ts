/*
 * Plays short runs of events and envelopes into a live conversation and compares an outline of the
 * messages that come out. Each row of the table is played twice, under the session rules and under
 * the group rules, and a second outline is given only where the group's differs. No sequence
 * tracker takes part, so these tests show what events do to messages, not how gaps or repeats in
 * delivery are judged. A separate test sends two starts of a turn to see when a change of model
 * gets a notice.
 */
import { expect, it, vi } from 'vitest';
import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import { formatMessage } from '../../texts/message_formatter';
import type { AnyPart } from '../testing/any_part';
import { LiveConversation } from '../testing/live_conversation';
import { type ConversationRules, groupChatRules, sessionChatRules } from './conversation_rules';

// Holds the clock still, so that code which falls back on the present time, as `takeSteer` does
// for an event without a timestamp, gets the same instant in every run.
vi.useFakeTimers({ now: 1_700_000_000_000 });

type Run = readonly (readonly [eventType: string, fields?: object] | ChatStreamEnvelope)[];
const stream = { requestId: 'request', sessionId: 's' };

/** The messages after a run, each as its id, status and parts. */
function follow(run: Run, rules: ConversationRules): string[] {
  // A null tracker makes the reducer skip its check of sequence numbers, which these events don't
  // carry. The formatter is passed in so that notices appear in words and not as keys.
  const conversation = new LiveConversation('a', { rules, seqTracker: null, t: formatMessage });
  for (const [index, step] of run.entries()) {
    // Counts envelopes too and starts at 1. Ids built from an ordinal thus tell the step:
    // `u_steer_t_3` comes from the third step of its run.
    const ordinal = index + 1;
    // A pair is an array and has no `type` of its own, so only an envelope passes, even where the
    // pair's fields hold a `type`, as in the `CUSTOM` step.
    if ('type' in step) conversation.take(step);
    else {
      // The step's fields come after the defaults and may replace them, while the event type comes
      // last and can't be replaced.
      const event = { turnId: 't', ordinal, stepIndex: 1, ...step[1], eventType: step[0] };
      conversation.take({ ...stream, type: 'event', event });
    }
  }
  // Shows the first of text, result and error that is set, and drops what is empty: a successful
  // call without a result reads `tool-call success`.
  return conversation.messages.map(({ id, status, parts }) =>
    [
      `${id} ${status}`,
      ...parts.map((part: AnyPart) =>
        [part.type, part.state, part.text ?? part.resultText ?? part.errorText].filter(Boolean).join(' '),
      ),
    ].join(' | '),
  );
}

const text = (textDelta: string) => ['text_delta', { textDelta }] as const;
const call = { callId: 'c', toolName: 'read' };
/**
 * Carries the same `steerId` wherever it is used, so a second one in a run counts as known and
 * adds no message.
 */
const steer = ['turn_steered', { steerId: 'i', steerContent: 'wait' }] as const;
const taskEnd = ['task.result', { metadata: { eventId: 'e', execId: 'x', status: 'completed' } }] as const;
const models = {
  fallbackFromProvider: 'p',
  fallbackFromModel: 'm',
  fallbackToProvider: 'q',
  fallbackToModel: 'n',
};

// The row with two steers shows both ways of naming. Cut at ordinals 3 and 7, answer `a` of a
// session leaves the closed parts `a_seg_3` and `a_seg_7` and goes on as `a`; a group closes `a`,
// then `a_steer_3`, and goes on in `a_steer_3_steer_7`. The result that arrives after the first
// steer still lands in the closed part, which holds its call.
it.each<[what: string, run: Run, inSession: string[], inGroup?: string[]]>([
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
      { ...stream, type: 'completed' },
    ],
    ['a complete | reasoning done hm | text done Let me look. | tool-call success found | text done Here.'],
  ],
  [
    'the same under other names',
    [
      ['thought_delta', { thought: 'hm' }],
      ['chat_stream_delta', { delta: 'Let ' }],
      ['CUSTOM', { type: 'TEXT_MESSAGE_CONTENT', delta: 'me look.' }],
      ['tool_started', { toolCallId: 'c', toolCallName: 'read' }],
      ['tool_completed', { id: 'c', output: 'no', status: 'fail' }],
      ['chat_stream_done'],
    ],
    ['a complete | reasoning done hm | text done Let me look. | tool-call error no'],
  ],
  [
    'a replaced model and a compacted context',
    [
      ['turn_started', { groupFallbackApplied: { requestedGroupId: 'g', reason: 'group_deleted' } }],
      ['model_fallback', models],
      ['context_compacted', { beforeTokens: 3400, afterTokens: 1200 }],
      ['context_compacted', { reason: 'left_out' }],
      text('Here.'),
    ],
    [
      'system_group_fallback_t_g complete | status done 已回退至默认模型组',
      'system_fallback_t_2 complete | status done 已切换模型 p/m → q/n',
      'system_compact_t_3 complete | status done 已压缩上下文 (3.4k → 1.2k)',
      'system_compact_t_4 complete | status done 较早的消息未发给模型',
      'a streaming | text streaming Here.',
    ],
  ],
  [
    'a result without its call',
    [['tool_result', { toolResult: 'x' }]],
    ['a streaming | tool-result success x'],
    ['a streaming'],
  ],
  [
    'a member at work',
    [
      text('Mine.'),
      ['text_delta', { textDelta: 'Yours.', memberId: 'm' }],
      ['turn_completed', { memberId: 'm' }],
    ],
    ['a streaming | text streaming Mine.'],
    ['mem_live_a_m_t complete | text done Yours.', 'a streaming | text streaming Mine.'],
  ],
  [
    'a member whose last words come only with its end',
    [
      ['text_delta', { textDelta: 'Look', memberId: 'm' }],
      ['tool_executing', { ...call, memberId: 'm' }],
      [
        'turn_completed',
        { memberId: 'm', completed: { generatedMessages: [{ content: 'Looking.' }, { content: 'Found.' }] } },
      ],
    ],
    ['a streaming'],
    ['mem_live_a_m_t complete | text done Looking. | tool-call done | text done Found.', 'a streaming'],
  ],
  [
    'a steer before the first word',
    [steer, text('Yes.')],
    ['u_steer_t_1 complete | text done wait', 'a streaming | text streaming Yes.'],
  ],
  [
    'a steer with a picture',
    [['turn_steered', { steerContent: 'see', content: [{ type: 'image', attachmentId: 'i' }] }]],
    ['u_steer_t_1 complete | image done | text done see', 'a streaming'],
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
      'a_seg_3 complete | text done One. | tool-call success late',
      'u_steer_t_3 complete | text done wait',
      'a_seg_7 complete | text done Two.',
      'u_steer_t_7 complete | text done and',
      'a streaming | text streaming Three.',
    ],
    [
      'a complete | text done One. | tool-call success late',
      'u_steer_t_3 complete | text done wait',
      'a_steer_3 complete | text done Two.',
      'u_steer_t_7 complete | text done and',
      'a_steer_3_steer_7 streaming | text streaming Three.',
    ],
  ],
  [
    'a failed turn, whose stream then ends well',
    [
      text('So'),
      ['tool_executing', call],
      ['turn_failed', { toolResult: 'no model' }],
      { ...stream, type: 'completed' },
    ],
    ['a error | text done So | tool-call canceled | error error no model'],
  ],
  [
    'a turn that somebody else has stopped',
    [
      ['reasoning_delta', { delta: 'hm' }],
      ['message_delta', { delta: 'So' }],
      ['tool_executing', call],
      ['cancelled'],
      { ...stream, type: 'completed' },
    ],
    ['a complete | reasoning done hm | text done So | tool-call canceled | status canceled'],
  ],
  [
    'a stream that breaks off',
    [text('So'), { ...stream, type: 'error', error: 'lost' }],
    ['a error | text done So | error error lost'],
  ],
  [
    'a stream that fails after its turn',
    [text('So'), ['turn_completed'], { ...stream, type: 'error', error: 'lost' }],
    ['a complete | text done So'],
  ],
  [
    'a task that ends twice, and one of a call in sight',
    [
      ['tool_executing', { ...call, callId: 'bg' }],
      ['task.result', { metadata: { execId: 'y', callId: 'bg', status: 'completed' } }],
      taskEnd,
      taskEnd,
    ],
    ['a streaming | tool-call success', 'e complete | status done 执行 e completed'],
  ],
])('%s', (_what, run, inSession, inGroup = inSession) => {
  expect([follow(run, sessionChatRules), follow(run, groupChatRules)]).toEqual([inSession, inGroup]);
});

it('says so when another model answers than the composer has named', () => {
  const conversation = new LiveConversation('a', { seqTracker: null, t: formatMessage });
  const named = { servingProvider: 'p', servingModelId: 'm' };
  // The answer must name a model beforehand, since the one in the start event is compared with it.
  conversation.messages = conversation.messages.map((answer) => ({ ...answer, ...named }));
  // Both starts have the same turn and ordinal, which is no obstacle without a tracker. Each inner
  // list holds one message's texts, so `[[]]` is a lone answer without parts.
  const start = (model: object) => {
    const event = { turnId: 't', ordinal: 1, stepIndex: 1, eventType: 'turn_started', ...model };
    conversation.take({ ...stream, type: 'event', event });
    return conversation.messages.map(({ parts }) => parts.map((part: AnyPart) => part.text));
  };
  expect(start(named)).toEqual([[]]);
  expect(start({ servingProvider: 'q', servingModelId: 'n' })).toEqual([['已切换模型 p/m → q/n'], []]);
});
