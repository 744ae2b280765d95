/*
 * Checks which text wins when a failure carries several hints at once: a code, an explanation, a
 * status or a message.
 */
import { afterEach, expect, it } from 'vitest';
import { Failure } from '../../shared/api/failure';
import { activeLocale } from './active_locale';
import { describeFailure } from './failure_text';

// The locale is shared state, so it is put back after each case.
afterEach(() => activeLocale.set('zh-CN'));

// Case one has status 409, yet its explanation wins and loses its bracketed code. `GROUP_DISABLED`
// beats its explanation instead, and ENOSPC inside an explanation beats status 500. A blank error
// and the number 42 both give an empty text.
it.each([
  [
    new Failure('HTTP 409 CONFLICT [req_1] stale', { status: 409, explanation: '[STALE] 版本已更新' }),
    '版本已更新',
  ],
  [new Failure('HTTP 404 [req_1]', { status: 404 }), 'This doesn’t exist any more.'],
  [
    Object.assign(new Error('read ECONNRESET'), { code: 'ECONNRESET' }),
    'The connection is lost. Please try again in a moment.',
  ],
  [
    new Error("[IPC_READ_TIMEOUT] Request 'x' timed out after 5ms"),
    'There was no answer in time. Please try again.',
  ],
  [new Error('a sentence of its own'), 'a sentence of its own'],
  [
    new Failure('x', { code: 'GROUP_DISABLED', explanation: 'disabled' }),
    'This project group is off. Turn it on under “General” first.',
  ],
  ['project group is disabled', 'This project group is off. Turn it on under “General” first.'],
  ['offline', 'offline'],
  [
    new Failure('x', { status: 500, explanation: 'ENOSPC: no space left on device, write' }),
    'The disk is full, so nothing was saved. Free some space and try again.',
  ],
  [
    new Error("EACCES: permission denied, mkdir '/a/b'"),
    'Nothing was saved, because the folder can’t be written to.',
  ],
  [new Error(' '), ''],
  [42, ''],
])('says of %s: %s', (failure, text) => {
  // Has to come before the call, because the text is chosen in the locale of that moment.
  activeLocale.set('en-US');
  expect(describeFailure(failure)).toBe(text);
});
