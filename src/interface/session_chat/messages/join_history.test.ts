/*
 * Checks how joinNewestPage merges a page of stored history with the messages on the screen.
 * Messages followed live have other ids than their stored copies, so the rows show which are taken
 * for the same, whose words win and where the rest goes. A live message keeps its id even when its
 * content comes from the history. Further tests cover a stream with gaps, calls of which each side
 * knows a part, and pages that do or do not connect with what is shown.
 */
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { AnyPart } from '../../messages/testing/any_part';
import { joinNewestPage } from './join_history';

const at = (second: number) => new Date(second * 1000).toISOString();
/**
 * An empty text gives no parts at all, and `fields` come last, so they can replace createdAt,
 * status or parts.
 */
const message = (
  role: ChatMessage['role'],
  id: string,
  text: string,
  fields: Partial<ChatMessage> = {},
): ChatMessage => ({
  id,
  role,
  parts: text ? [{ id: `p_${id}`, type: 'text', state: 'done', text }] : [],
  createdAt: at(1),
  status: 'complete',
  ...fields,
});

const turn = { turnId: 't' };
const storedQuestion = message('user', 'm1', 'Hi', turn);
const storedAnswer = message('assistant', 'm2', 'Hello', turn);
const draft = message('assistant', 'draft-t', 'Hel', { ...turn, status: 'streaming' });
const steer = { ...turn, inputMode: 'steer', steerId: 'i' } as const;
const own = { requestId: 'r', createdAt: at(2) };
const question = message('user', 'u_r', 'Hi', { ...own, ...turn });
const answer = message('assistant', 'a_r', 'Hello', { ...own, ...turn });
const running = { ...answer, status: 'streaming' } as const;
/**
 * The pair as it stands before its first event, without a turnId. A stored copy has to be
 * recognised by something else, and a stored question that is already on the screen must not be
 * taken for this one.
 */
const waiting = [
  message('user', 'u_r', 'Hi', own),
  message('assistant', 'a_r', '', { ...own, status: 'streaming' }),
];
/**
 * The words of the stored answer with an error behind them. In the rows below equal stored words
 * keep the error, while longer ones, or an `error` on the stored answer, replace it.
 */
const brokenOff: ChatMessage = {
  ...answer,
  status: 'error',
  parts: [...answer.parts, { id: 'p_err', type: 'error', errorText: 'lost' }],
};
/**
 * No stored list contains this, so a join has to keep it from the screen and in its place.
 */
const notice = message('system', 'system_x', 'Other model', turn);

/** Each message's id on the screen, what is in it, and whether it is still being written. */
const outline = (messages: readonly ChatMessage[]) =>
  messages.map(({ id, status, parts, failedReason }) =>
    [
      id,
      ...parts.map(({ type, text }: AnyPart) => text ?? type),
      status === 'streaming' && '…',
      failedReason && '↻',
    ]
      .filter(Boolean)
      .join(' '),
  );

// `m1` and `m2` name stored messages, `u_r` and `a_r` those followed live, so the last column
// tells which one survived: `a_r Hello there` is the live answer with the stored words. Time alone
// does not settle the place of a refused message. `u_r` is from second 2 and `m2` from second 5,
// yet `u_r` goes below it, because turn `t` is not cut in two.
it.each<[string, stored: ChatMessage[], shown: ChatMessage[], joined: string[]]>([
  [
    'keeps what was followed live',
    [storedQuestion, storedAnswer],
    [question, answer, notice],
    ['u_r Hi', 'a_r Hello', 'system_x Other model'],
  ],
  [
    'takes over what the history tells beyond that',
    [storedQuestion, message('assistant', 'm2', 'Hello there', turn)],
    [question, answer],
    ['u_r Hi', 'a_r Hello there'],
  ],
  [
    'leaves a running answer ahead of its draft',
    [storedQuestion, draft],
    [question, running],
    ['u_r Hi', 'a_r Hello …'],
  ],
  ['adds the question that others have asked', [storedQuestion, draft], [running], ['m1 Hi', 'a_r Hello …']],
  [
    'waits for a history that lags behind a turn that is over',
    [storedQuestion, draft],
    [
      question,
      answer,
      message('user', 'u_s', 'And?', { ...own, ...steer }),
      message('assistant', 'a_2', 'So.', { ...own, ...turn }),
    ],
    ['u_r Hi', 'a_r Hello', 'u_s And?', 'a_2 So.'],
  ],
  [
    'tells a repeated question from the one before',
    [storedQuestion, storedAnswer],
    [storedQuestion, storedAnswer, ...waiting],
    ['m1 Hi', 'm2 Hello', 'u_r Hi', 'a_r …'],
  ],
  ['recognises a question that was stored meanwhile', [storedQuestion], waiting, ['u_r Hi', 'a_r …']],
  [
    'leaves a message that was never sent where it was',
    [storedQuestion, message('user', 'm3', 'Later', { createdAt: at(9) })],
    [message('user', 'u_r', 'Lost', { ...own, failedReason: 'busy' })],
    ['m1 Hi', 'u_r Lost ↻', 'm3 Later'],
  ],
  [
    'leaves a message that was refused below the turn that was in its way',
    [
      storedQuestion,
      { ...storedAnswer, createdAt: at(5) },
      message('user', 'm3', 'Later', { createdAt: at(9) }),
    ],
    [message('user', 'u_r', 'Refused', { ...own, failedReason: 'busy' })],
    ['m1 Hi', 'm2 Hello', 'u_r Refused ↻', 'm3 Later'],
  ],
  [
    'leaves a notice above the answer that it came before',
    [storedQuestion, message('assistant', 'm2', 'Hello there', turn)],
    [question, notice, answer],
    ['u_r Hi', 'system_x Other model', 'a_r Hello there'],
  ],
  [
    'goes on telling that an answer broke off, while nothing more is stored',
    [storedQuestion, storedAnswer],
    [question, brokenOff],
    ['u_r Hi', 'a_r Hello error'],
  ],
  [
    'takes the stored answer of a turn that has ended for a reason of its own',
    [storedQuestion, { ...message('assistant', 'm2', 'Hell', turn), error: 'The daemon broke down' }],
    [question, brokenOff],
    ['u_r Hi', 'a_r Hell'],
  ],
  [
    'forgets what broke off before the daemon had kept a word of it',
    [{ ...storedQuestion, failedReason: 'The daemon broke down' }],
    [question, brokenOff],
    ['u_r Hi ↻'],
  ],
  [
    'takes the stored answer that goes beyond where it broke off',
    [storedQuestion, message('assistant', 'm2', 'Hello there', turn)],
    [question, brokenOff],
    ['u_r Hi', 'a_r Hello there'],
  ],
  [
    'adds the picture that came with a steer',
    [
      storedQuestion,
      { ...message('user', 'm2', '', steer), parts: [{ id: 'p', type: 'image', attachmentId: 'i' }] },
      { ...storedAnswer, id: 'm3' },
    ],
    [question, message('user', 'u_s', '[Image]', { ...own, ...steer }), answer],
    ['u_r Hi', 'u_s image', 'a_r Hello'],
  ],
  [
    'keeps the place of a draft for its answer',
    [storedQuestion, storedAnswer],
    [storedQuestion, draft],
    ['m1 Hi', 'draft-t Hello'],
  ],
  [
    'drops what was stored before the conversation was cleared',
    [],
    [{ ...question, storedId: 'm1' }, { ...answer, storedId: 'm2' }, message('user', 'u_s', 'New', own)],
    ['u_s New'],
  ],
  [
    'forgets a failure once there is an answer',
    [storedQuestion, storedAnswer],
    [{ ...question, failedReason: 'silence' }],
    ['u_r Hi', 'm2 Hello'],
  ],
])('%s', (_what, stored, shown, joined) => {
  // The second join gets a clone, so it cannot rely on the identity of stored objects; toBe then
  // demands the very same array, not an equal one.
  const page = { messages: stored, hasMore: false };
  const { messages } = joinNewestPage(page, shown);
  expect(outline(messages)).toEqual(joined);
  // Nothing moves or is drawn again when it is read once more.
  expect(joinNewestPage(structuredClone(page), messages).messages).toBe(messages);
});

it('takes the history’s word for a turn of which the stream has lost a part', () => {
  const page = { messages: [storedQuestion, { ...draft, parts: storedAnswer.parts }], hasMore: false };
  // Shorter than the `Hello` of the stored draft. With a callback that answers true the stored
  // words win, while the answer keeps its id and goes on streaming.
  const cut = { ...running, parts: [{ id: 'p', type: 'text', text: 'He' } as const] };
  expect(outline(joinNewestPage(page, [question, cut], () => true).messages)).toEqual([
    'u_r Hi',
    'a_r Hello …',
  ]);
  // The stream may have taken thoughts for words.
  const stored = { messages: [storedQuestion, storedAnswer], hasMore: false };
  // Longer than the stored `Hello`, so a choice by length would keep it; the history wins all the
  // same.
  const wordy = { ...answer, parts: [{ id: 'p', type: 'text', text: 'Hmm. Hello' } as const] };
  expect(outline(joinNewestPage(stored, [question, wordy], () => true).messages)).toEqual([
    'u_r Hi',
    'a_r Hello',
  ]);
});

it('fills in what only the stream has told of a call', () => {
  const call = { id: 'p', type: 'tool-call', callId: 'c', name: 'find', argumentsJson: '{}' } as const;
  // Full arguments and duration are known only to the live call, the result only to the stored
  // one; the joined call must have both.
  const told = { ...call, argumentsJson: '{"q":1}', durationMs: 5 };
  const approval = { ...call, id: 'a', type: 'tool-approval', approvalDecision: 'approved' } as const;
  const stored = {
    ...storedAnswer,
    parts: [...storedAnswer.parts, { ...call, resultText: 'found', isError: true }],
  };
  const { messages } = joinNewestPage({ messages: [stored], hasMore: false }, [
    { ...answer, parts: [...answer.parts, told, approval] },
  ]);
  // The first part is the text. The approval, which the history lacks, must stay behind its call.
  expect(messages[0]?.parts.slice(1)).toEqual([{ ...told, resultText: 'found', isError: true }, approval]);
});

/**
 * Odd seconds are questions and even ones answers, two to a turn: 3 and 4 fall in `t2`, 5 in `t3`.
 * The text is the same everywhere, so it cannot tell one message from another.
 */
const line = (second: number, fields: Partial<ChatMessage> = {}) =>
  message(second % 2 ? 'user' : 'assistant', `m${second}`, 'again', {
    createdAt: at(second),
    turnId: `t${Math.ceil(second / 2)}`,
    ...fields,
  });
const live = (second: number) => line(second, { id: `live${second}`, requestId: `r${second}` });

// In the third row 3 and 4 share turn `t2` with `live3` and `live4`, so only `m5` is added and the
// earlier ones stay. In the last, a page from 7 on shares no turn with a screen that ends at 4,
// and what was shown is dropped rather than joined across the gap.
it.each<[string, page: ChatMessage[], shown: ChatMessage[], ids: string, keepsEarlier: boolean]>([
  ['a first page', [line(3), line(4)], [], 'm3 m4', false],
  ['a page behind earlier ones', [line(3), line(4)], [line(1), line(2), line(3)], 'm1 m2 m3 m4', true],
  [
    'a page that begins amid what was followed live',
    [line(3), line(4), line(5)],
    [live(1), live(2), live(3), live(4)],
    'live1 live2 live3 live4 m5',
    true,
  ],
  ['a page that no longer joins', [line(7), line(8)], [line(1), live(3), live(4)], 'm7 m8', false],
])('joins %s', (_what, messages, shown, ids, keepsEarlier) => {
  const joined = joinNewestPage({ messages, hasMore: true }, shown);
  expect([joined.messages.map(({ id }) => id).join(' '), joined.keepsEarlier]).toEqual([ids, keepsEarlier]);
});
