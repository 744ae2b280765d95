import { expect, it } from 'vitest';
import type { FormatMessage } from '../../texts/message_formatter';
import { classifyAssistantError, formatChatErrorText } from './chat_errors';
import { type ChatMessage, makeChatMessage, makeMessagePart } from './chat_message';
import { closeOpenParts } from './message_parts';
import { classifySendOutcome } from './send_outcome';

const t: FormatMessage = (key: string, values?: object) =>
  values ? `${key} ${JSON.stringify(values)}` : key;

it('builds records with the lasting fields alone', () => {
  const pending: ChatMessage = {
    id: 'm',
    role: 'assistant',
    parts: [],
    createdAt: '',
    status: 'streaming',
    memberId: null,
    pendingPhase: 'thinking',
  };
  // toStrictEqual also fails on a key that is left behind holding undefined, so pendingPhase must
  // be gone and not merely cleared.
  const { pendingPhase: _phase, ...lasting } = pending;
  expect(makeChatMessage(pending)).toStrictEqual(lasting);
  const question = { id: 'p', type: 'tool-approval', callId: 'c', name: 'run', argumentsJson: '{}' } as const;
  // The null sessionId and the output must both vanish, while the null reason has to stay.
  const fields = { ...question, sessionId: null, reason: null, output: 'x' };
  expect(makeMessagePart(fields)).toStrictEqual({ ...question, reason: null });
});

it('settles open parts and leaves the others as they are', () => {
  const call = (state: 'running' | 'success', errorText?: string) =>
    makeMessagePart({ id: 'c', type: 'tool-call', callId: 'c', name: 'run', state, errorText });
  // Under 'cancel_or_error' a running call becomes canceled, but one with an error text becomes an
  // error; the finished call isn't open and keeps its identity.
  const parts = [call('running'), call('running', 'x'), call('success')];
  const closed = closeOpenParts(parts, 'cancel_or_error');
  expect(closed.map(({ state }) => state)).toEqual(['canceled', 'error', 'success']);
  expect(closed[2]).toBe(parts[2]);
  // Nothing is open any more, so the very same list must come back, not an equal copy.
  expect(closeOpenParts(closed, 'complete')).toBe(closed);
});

const hub = 'An error occurred on the server while streaming results. HubException: ';

// A code counts only at the beginning, behind the hub's prefix or blanks; in the middle of a
// sentence the text is shown unchanged.
it.each([
  ['', 'chat.error'],
  [`${hub}[MODEL_OUTPUT_LOOP] again and again`, 'chat.modelOutputLoop'],
  ['Stopped by [MODEL_OUTPUT_LOOP]', 'Stopped by [MODEL_OUTPUT_LOOP]'],
  [' [MAX_STEPS_EXCEEDED]', 'chat.maxStepsExceeded'],
])('words the error %j', (text, shown) => {
  expect(formatChatErrorText(text, t)).toBe(shown);
});

// A known code wins over the explanation, and an explanation wins over the raw error, which is
// shown only when nothing better is there.
it.each([
  [
    { error: 'StreamChat stream failed: HTTP 200 [unavailable] no model', explanation: 'no model' },
    'no model',
  ],
  [{ error: 'x', code: 'MODEL_OUTPUT_LOOP', explanation: 'x' }, 'chat.modelOutputLoop'],
  [{ error: 'read ECONNRESET', code: 'ECONNRESET' }, 'chat.streamWatchdogInterrupted'],
  [{ error: 'ended', code: 'STREAM_UNFINISHED' }, 'chat.incompleteStreamError'],
  [
    { error: 'HTTP 500 ENOSPC: no space', explanation: 'ENOSPC' },
    '磁盘空间不足，无法保存。请释放空间后重试。',
  ],
  [
    { error: 'HTTP 400 off', explanation: 'project group is disabled' },
    '本项目组已停用：请先在「基本设置」中启用后再执行该操作。',
  ],
  [{ error: 'other' }, 'other'],
])('words a stream that broke off with %j', (failure, shown) => {
  expect(formatChatErrorText(failure, t)).toBe(shown);
});

it('offers the model settings for a model that cannot be had', () => {
  // Here the code is found although words precede it, and the blank model name falls back to the
  // key for an unknown one.
  const rawError = 'No: [MODEL_NOT_FOUND]';
  expect(classifyAssistantError(rawError, ' ', t)).toEqual({
    code: 'MODEL_NOT_FOUND',
    friendlyMessage: 'daemonAssistant.modelUnavailable {"model":"common.unknown"}',
    rawError,
    action: 'open_model_settings',
    actionLabel: 'daemonAssistant.openModelSettings',
  });
  // The model is read from the text when none is given, and the colon inside its name must not end
  // it.
  const named = classifyAssistantError(
    '[MODEL_NOT_AVAILABLE] Home/qwen3:8b: No provider offers it.',
    null,
    t,
  );
  expect(named.friendlyMessage).toBe('daemonAssistant.modelUnavailable {"model":"Home/qwen3:8b"}');
  expect(classifyAssistantError('', null, t)).toEqual({
    code: null,
    friendlyMessage: 'Unknown assistant error',
    rawError: 'Unknown assistant error',
  });
  // The friendly message loses both prefix and code, while rawError keeps the whole text.
  const coded = `${hub}[QUOTA_EXCEEDED] The month is used up`;
  expect(classifyAssistantError(coded, null, t)).toEqual({
    code: 'QUOTA_EXCEEDED',
    friendlyMessage: 'The month is used up',
    rawError: coded,
  });
});

// The word is trimmed and lowercased, so ' Accepted ' means 'start'; outcome is asked before
// status, so 'queued' wins over 'accepted'.
it.each([
  [{ outcome: { status: ' Accepted ' } }, 'start'],
  [{ outcome: 'queued', status: 'accepted' }, 'queued'],
  [{ status: 'steer_accepted' }, 'steer'],
  [undefined, null],
])('reads from %j what became of a message', (answer, outcome) => {
  expect(classifySendOutcome(answer)).toBe(outcome);
});
