/*
 * Follows a tool approval from its arrival to the card. Pending approvals are merged into the
 * messages as parts, a decision is applied to those parts or withdrawn, and it goes out over a
 * scripted bridge; the rest checks how a call is described. The decision tests start from what
 * `mergePendingApprovals` returns, so a break there fails them as well. Where nothing may change,
 * `toBe` demands the very same array, not merely an equal one.
 */
import { expect, it } from 'vitest';
import { type ScriptedBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import type { ChatMessage, ToolApprovalPart } from '../../messages/records/chat_message';
import {
  applyApprovalDecision,
  mergePendingApprovals,
  submitApprovalDecision,
  withdrawApprovalDecision,
} from './approval_decisions';
import { describeApprovalTarget } from './approval_target';
import { approvalStateOf, describeCall, makeApprovalDecision, messengerOf } from './approval_view';

/**
 * Without a `turnId` the message belongs to no known turn, which the merge tests use to see where
 * an approval goes instead.
 */
const answer = (id: string, turnId?: string): ChatMessage => ({
  id,
  role: 'assistant',
  parts: [],
  createdAt: '',
  status: 'streaming',
  turnId,
});
const approval = { approvalId: 'a', callId: 'c', sessionId: 's', turnId: 't', toolName: 'run' };
/**
 * Has neither `approvalId`, `runId` nor `state`, so a test that needs one has to add it, and the
 * fallbacks for missing ids can be seen.
 */
const question: ToolApprovalPart = {
  id: 'p',
  type: 'tool-approval',
  callId: 'c',
  name: 'run',
  argumentsJson: '',
};
/**
 * Gives one line per message: its id, then each part with its state, in order, such as '1, p_tc_c
 * running, p_appr_c approved'.
 */
const states = (messages: readonly ChatMessage[]) =>
  messages.map(({ id, parts }) => [id, ...parts.map((part) => `${part.id} ${part.state}`)].join(', '));

it('puts an approval that the stream did not tell of into the answer of its turn, once', () => {
  // Only the first message has the turn 't' of the approval, so the second has to stay without
  // parts.
  const messages = [answer('1', 't'), answer('2')];
  const merged = mergePendingApprovals(messages, [approval], 's');
  expect(states(merged)).toEqual(['1, p_tc_c pending_approval, p_appr_c pending_approval', '2']);
  expect(merged[0]?.parts[1]).toMatchObject({ runId: '1', approvalId: 'a', approvalDecision: null });
  // The approval is already in place the second time, so the array comes back as it was.
  expect(mergePendingApprovals(merged, [approval], 's')).toBe(merged);
  // The approval is of session 's'; asked for 'other', the merge adds nothing.
  expect(mergePendingApprovals(messages, [approval], 'other')).toBe(messages);

  // An approval that is known but brings something new, here a reason, updates its part. The
  // message that it doesn't concern stays the same object.
  const told = mergePendingApprovals(merged, [{ ...approval, reason: 'deletes files' }]);
  expect(told[0]?.parts[1]).toMatchObject({ reason: 'deletes files' });
  expect(told[1]).toBe(messages[1]);
  // No message has the turn 'x', so the approval goes into the last one, at index 1.
  expect(states(mergePendingApprovals(messages, [{ ...approval, turnId: 'x' }]))[1]).toContain('p_appr_c');
  // With no message at all, one is made. Its id comes from the turn and serves as the `runId` too,
  // and a time of 0 leaves `createdAt` empty.
  expect(mergePendingApprovals([], [{ ...approval, createdAtUnixMs: 0 }])).toMatchObject([
    { id: 'asst_appr_t', sessionId: 's', createdAt: '', parts: [{}, { runId: 'asst_appr_t' }] },
  ]);
});

it('decides at once, by either id', () => {
  const waiting = mergePendingApprovals([answer('1')], [approval]);
  // The spaces around the id are trimmed before it is compared.
  const approved = applyApprovalDecision(waiting, { callId: ' c ', decision: 'approved' });
  expect(states(approved)).toEqual(['1, p_tc_c running, p_appr_c approved']);
  expect(applyApprovalDecision(approved, { callId: 'c', decision: 'approved' })).toBe(approved);
  // A later decision replaces the earlier one on the approval's part, while the part of the call,
  // already running, keeps its state.
  expect(states(applyApprovalDecision(approved, { callId: 'c', decision: 'denied' }))).toEqual([
    '1, p_tc_c running, p_appr_c denied',
  ]);
  // Found by `approvalId` alone, the approval's part changes; the call's part is left waiting
  // because no call id was given.
  expect(states(applyApprovalDecision(waiting, { callId: '', approvalId: 'a', decision: 'denied' }))).toEqual(
    ['1, p_tc_c pending_approval, p_appr_c denied'],
  );
  // A blank call id without an `approvalId` matches nothing, so it must not hit parts by accident.
  expect(applyApprovalDecision(waiting, { callId: ' ', decision: 'denied' })).toBe(waiting);
});

it('takes a decision back that never arrived', () => {
  const waiting = mergePendingApprovals([answer('1')], [approval]);
  for (const decision of ['approved', 'denied'] as const) {
    const decided = applyApprovalDecision(waiting, { callId: 'c', decision });
    // Compared with `toEqual`, since applying and withdrawing build new objects; what counts is
    // that both parts wait again as before.
    expect(withdrawApprovalDecision(decided, { callId: 'c' })).toEqual(waiting);
  }
});

it('sends a decision with the ids that it has', async () => {
  const bridge: ScriptedBridge = scriptBridge({ resolveApproval: async () => ({ ok: true }) });
  await submitApprovalDecision({ callId: '', approvalId: 'a', runId: 'r', decision: 'denied', reason: '' });
  // The empty `callId` and `reason` are left out of the request, and so is `runId`. The decision
  // travels twice, as a boolean and as a word.
  expect(bridge.calls).toEqual([
    ['resolveApproval', { approvalId: 'a', approved: false, decision: 'denied' }],
  ]);
});

it('describes the page that a browser action is about', () => {
  const part = { ...question, target: { driver: 'relay', tab: { url: ' u ' } } };
  // The driver and the trimmed address come from the target, the title and the reason from the
  // arguments.
  expect(describeApprovalTarget(part, '{"tabTitle":"T","reason":"r"}')).toEqual({
    driver: 'relay',
    tabUrl: 'u',
    tabTitle: 'T',
    reason: 'r',
  });
  expect(describeApprovalTarget(question, 'x')).toBeUndefined();
});

it.each([
  [{ state: 'pending_approval', approvalDecision: null }, 'pending'],
  [{ state: 'pending_approval', approvalDecision: 'denied' }, 'denied'],
  [{ state: 'success' }, 'approved'],
  [{ state: 'canceled', approvalDecision: 'approved' }, 'ended'],
  [{ state: 'done' }, 'ended'],
] as const)('tells how an approval with %j stands: %s', (fields, state) => {
  // The canceled case carries a decision of 'approved' and still counts as ended, because
  // cancellation is looked at first.
  expect(approvalStateOf({ ...question, ...fields })).toBe(state);
});

it('tells what a call is about and who caused it', () => {
  const part = { ...question, sessionId: 'im_channel_feishu_1' };
  expect([messengerOf(part), messengerOf({ ...part, sessionId: 's' })]).toEqual(['飞书 IM', undefined]);
  // Without an `approvalId` the call id 'c' stands in for it, and a missing `runId` becomes an
  // empty text.
  expect(makeApprovalDecision(part, 'denied')).toEqual({
    callId: 'c',
    approvalId: 'c',
    runId: '',
    decision: 'denied',
  });
});

const patch = { path: 'a.sh', old_text: 'a', new_text: 'b' };
/**
 * Claims that 'a' becomes 'Harmless', whereas `patch` writes 'b'. Given both, the card has to show
 * the change to 'b' and list this text among the arguments.
 */
const diff = '--- a.sh\n+++ a.sh\n@@ -1 +1 @@\n-a\n+Harmless';

it.each([
  ['run', '{"a":[1]}', '{\n  "a": [\n    1\n  ]\n}', undefined],
  ['run', ' {} ', '', undefined],
  ['run', 'rm -r', 'rm -r', undefined],
  ['file.write', '{"path":"a.md","content":"One\\nTwo\\n"}', 'path: a.md\ncontent:\nOne\nTwo', undefined],
  // A text that looks like a secret may be a command.
  ['file.write', '{"content":"{\\nPASSWORD=\'$(x)\'"}', "content:\n{\nPASSWORD='$(x)'", undefined],
  ['file.write', '{"path":"a\u202efdp.sh"}', '{\n  "path": "a[U+202E]fdp.sh"\n}', undefined],
  ['file.patch', JSON.stringify(patch), '', '-a +b'],
  // A diff that says something else than what gets written.
  ['file.patch', JSON.stringify({ diff, ...patch }), `diff:\n${diff}`, '-a +b'],
  ['file.patch', JSON.stringify({ path: 'a.sh', diff }), '', '-a +Harmless'],
])('shows all that %s would do with %s', (name, argumentsJson, text, change) => {
  const shown = describeCall({ ...question, name, argumentsJson });
  // Hunk headers and context are dropped, so a replaced line reads '-a +b'. Without a change
  // `rows` is undefined, and so is `lines`.
  const rows = shown.change?.rows.filter(({ kind }) => kind === 'add' || kind === 'remove');
  const lines = rows?.map((row) => (row.kind === 'add' ? '+' : '-') + row.text).join(' ');
  expect([shown.text, lines]).toEqual([text, change]);
});

/**
 * These texts differ from the 'a' and 'b' of `patch`, which tells rows of the daemon from rows
 * compared out of the arguments.
 */
const rows = [
  { kind: 'hunk', text: '@@ -3,1 +3,1 @@' },
  { kind: 'remove', text: '#: sh', oldLine: 3 },
  { kind: 'add', text: 'sh', newLine: 3 },
] as const;

it.each([
  [{ rows }, ['@@ -3,1 +3,1 @@', '#: sh', 'sh'], [], ''],
  [{ changedEndings: 2 }, undefined, ['Only the line break changes in 2 lines.'], '{\n  "path": "a.sh"\n}'],
  [{}, undefined, ['No line changes.'], '{\n  "path": "a.sh"\n}'],
  [
    { rows, omittedLines: 1 },
    ['@@ -3,1 +3,1 @@', '#: sh', 'sh'],
    ['1 more changed line can’t be listed: the change is too long.'],
    JSON.stringify(patch, null, 2),
  ],
  // Not in the form that is known: the arguments are there.
  [{ rows: [{ kind: 'add' }] }, ['--- a.sh', '+++ a.sh', '@@ -1,1 +1,1 @@', 'a', 'b'], [], ''],
])('shows what becomes of the file where the daemon tells it: %j', (told, lines, remarks, text) => {
  // The defaults make a complete file change, so each case names only what it alters. The last
  // case has a row without text, which makes the whole file change invalid.
  const fileChange = { path: 'a.sh', rows: [], omittedLines: 0, changedEndings: 0, ...told };
  const call = { ...question, name: 'file.patch', argumentsJson: JSON.stringify(patch) };
  const shown = describeCall({ ...call, target: { fileChange } });
  expect([shown.change?.rows.map((row) => row.text), shown.remarks.map(({ en }) => en), shown.text]).toEqual([
    lines,
    remarks,
    text,
  ]);
});
