/*
 * Checks how stored messages become timeline messages, mostly through a table of short histories
 * and the outlines they must give. The `outline` helper squeezes a message into one line, so a
 * case states role, status and parts together and in order. Separate tests cover the cutting of
 * long results, ids made from a place in the list, and the console warning.
 */
import { expect, it, vi } from 'vitest';
import type { AnyPart } from '../testing/any_part';
import type { HistoryMessage } from './history_message';
import { mapPublicTurnHistory } from './public_turn_history';

/**
 * The tool name is the last thing the outline falls back to, so `file.read` shows up for a call
 * that has no result.
 */
const call = (callId: string) => ({ callId, toolName: 'file.read', argumentsJson: '{}' });
/**
 * Has no name of its own, so the caption in the text can supply one; the case that uses it names
 * the second image to show that a name of its own wins.
 */
const image = { dataBase64: 'AAAA' };
const taskResult = (fields: object) =>
  JSON.stringify({ kind: 'event', source: 'task', eventType: 'task.result', systemKind: 'task', ...fields });
/**
 * The status is the turn's, which settles what a part still marked as running becomes.
 */
const ordered = (status: string, ...orderedParts: object[]) => ({ role: 'assistant', status, orderedParts });

/** A message in short: role, status and, of each part, its type, state and text. */
const outline = (records: HistoryMessage[]) =>
  mapPublicTurnHistory(records, 'key').map(({ role, status, inputMode, parts }) =>
    [
      role,
      inputMode ?? status,
      ...parts.map(({ type, state, text, resultText, errorText, name }: AnyPart) =>
        [type, state, text ?? resultText ?? errorText ?? name].join(' '),
      ),
    ].join(', '),
  );

// In the case of results with their calls, the results of a and b move into the calls and leave no
// messages behind. Call c has no result but its turn is completed, so it is done, and the result
// of x stays a message of its own because no call lists it. In the ordered answer the running call
// ends as canceled with its turn, the approval adds a part after its call, and the blank status
// text is replaced by the default one.
it.each<[what: string, records: HistoryMessage[], outline: string[]]>([
  [
    'what only the model is to read',
    [
      { role: 'user', content: ' <Context_Checkpoint>\nall\n</context_checkpoint>' },
      { id: 'msg-ckpt-1', role: 'assistant', content: 'a' },
      { role: 'assistant', content: 'b', metadataJson: '{"checkpoint" : true}' },
      { role: 'assistant', content: '<context_checkpoint></context_checkpoint>' },
    ],
    ['assistant, complete, text done <context_checkpoint></context_checkpoint>'],
  ],
  [
    'results with their calls',
    [
      { role: 'assistant', status: 'completed', toolCalls: [call('a'), call('b'), call('c')] },
      { role: 'tool', toolCallId: 'a', content: 'file a' },
      { role: 'tool', toolCallId: 'b', content: 'lost', isError: true },
      { role: 'tool', toolCallId: 'x', toolName: 'ls', content: 'orphan' },
    ],
    [
      'assistant, complete, tool-call success file a, tool-call error lost, tool-call done file.read',
      'tool, complete, tool-result success orphan',
    ],
  ],
  [
    'an answer in its order',
    [
      ordered(
        'canceled',
        { type: 'reasoning', text: 'hm' },
        { type: 'tool', callId: 'a', name: 'run', status: 'running' },
        { type: 'tool', callId: 'b', name: 'run', output: { ok: 1 }, approval: { decision: 'approved' } },
        { type: 'tool', callId: 'c', name: 'run', error: ' no ' },
        { type: 'status', text: ' ' },
        { type: 'status', status: 'failed' },
        { type: 'unheard', text: 'x' },
      ),
    ],
    [
      'assistant, error, reasoning done hm, tool-call canceled run, tool-call success {"ok":1}, tool-approval approved run, tool-call error no, status canceled 已停止, error error 生成失败',
    ],
  ],
  [
    'turns that were canceled in silence',
    [
      { role: 'assistant', status: 'canceled' },
      { role: 'assistant', status: 'canceled', memberId: 'm' },
    ],
    ['assistant, error, text done 本轮已取消，没有生成最终回复', 'assistant, complete'],
  ],
  [
    'an answer that is still being given',
    [{ id: 'draft-1', role: 'assistant', content: 'so far', toolCalls: [call('a')] }],
    ['assistant, streaming, tool-call running file.read, text streaming so far'],
  ],
  ['a steer', [{ role: 'user', content: '  [User Steer]: go on' }], ['user, steer, text done go on']],
  [
    'images under the name that the text gives them',
    [{ role: 'user', content: '（图片 cat (1).png） look', images: [image, { ...image, name: 'b.png' }] }],
    ['user, complete, image done cat (1).png, image done b.png, text done look'],
  ],
  [
    'the end of a task at its call, else as a notice',
    [
      { role: 'assistant', status: 'completed', toolCalls: [call('a')] },
      {
        metadataJson: taskResult({ execId: 'x', callId: 'a', status: 'failed', error: { message: 'dark' } }),
      },
      {
        metadataJson: taskResult({
          execId: 'y',
          taskId: 'y',
          status: 'completed',
          artifacts: ['task://y/1'],
        }),
      },
    ],
    [
      'assistant, complete, tool-call error dark',
      'system, complete, status done 执行 y completed, attachment done task://y/1',
    ],
  ],
])('reads %s', (_what, records, expected) => {
  // Whole lists are compared, so a message that should have been dropped or folded fails the case
  // as well.
  expect(outline(records)).toEqual(expected);
});

it('cuts results of more than 65,536 characters', () => {
  // No call lists this result, so it is kept as a message with the result as its first part.
  const [message] = mapPublicTurnHistory([{ role: 'tool', content: 'x'.repeat(70_000) }], 'key');
  // Of 70,000 characters 65,536 are left, and the part says that it was cut.
  expect(message?.parts[0]).toMatchObject({ resultText: 'x'.repeat(65_536), truncated: true });
});

it('names what has no id by its place, and says when a history comes out empty', () => {
  // Keeps the console quiet and records the calls for the check at the end.
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The offset is added to the place in the list: the second record, at index 1, gets 10 + 1 = 11.
  // The first needs no number because a `messageId` will do.
  expect(
    mapPublicTurnHistory([{ messageId: 'm' }, { role: 'user' }], 'asst', 10).map(({ id }) => id),
  ).toEqual(['m', 'hist_asst_11']);
  // A checkpoint is skipped before it counts as input, so this empty outcome gives no warning.
  mapPublicTurnHistory([{ id: 'msg-ckpt-1' }], 'key');
  expect(warn).not.toHaveBeenCalled();
});
