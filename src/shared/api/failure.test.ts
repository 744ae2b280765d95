/*
 * Checks how thrown values of many kinds become details and messages fit for a page.
 */
import { expect, it } from 'vitest';
import { Failure, failureDetails, messageOf, tellFailure } from './failure';

/**
 * Shared by two rows: the first keeps this code, in the second the bracketed `SESSION_BUSY` wins
 * and the status stays 400.
 */
const refusal = { status: 400, code: 'failed_precondition' };

it.each<[failure: unknown, details: ReturnType<typeof failureDetails>]>([
  [new Error('broken'), {}],
  [undefined, {}],
  ['[PROXY_INVALID] no port', { code: 'PROXY_INVALID', explanation: 'no port' }],
  [new Error('see [1] and [A]'), {}],
  [
    new Failure('HTTP 400 disabled', { ...refusal, explanation: 'disabled' }),
    { ...refusal, explanation: 'disabled' },
  ],
  [
    new Failure('HTTP 400 [SESSION_BUSY] wait', { ...refusal, explanation: '[SESSION_BUSY] wait' }),
    { status: 400, code: 'SESSION_BUSY', explanation: 'wait' },
  ],
  [Object.assign(new Error('read ECONNRESET'), { code: 'ECONNRESET', errno: -104 }), { code: 'ECONNRESET' }],
  [new TypeError('fetch failed', { cause: { code: 'ENOTFOUND' } }), { code: 'ENOTFOUND' }],
  [new AggregateError([{ code: 'ECONNREFUSED' }]), { code: 'ECONNREFUSED' }],
  [new DOMException('aborted', 'AbortError'), {}],
])('knows of %s no more than it says', (failure, details) => {
  // `toEqual` ignores members that are undefined, so this doesn't prove that they are left out.
  expect(failureDetails(failure)).toEqual(details);
});

it('tells a page the beginning of an endless reason, without half a character at its end', () => {
  // Each emoji takes two UTF-16 units. The first fills units 2000 and 2001, so a cut after 2000
  // would split it.
  const reason = `${'a'.repeat(1999)}${'😀'.repeat(9000)}`;
  const beginning = `${'a'.repeat(1999)}…`;
  expect(tellFailure(new Error(reason)).message).toBe(beginning);
});

it('takes a quota that is used up for a full disk', () => {
  // The number -122 decides; the message itself names no cause.
  const failure = Object.assign(new Error('UNKNOWN: unknown error, write'), { errno: -122 });
  expect(messageOf(failure)).toMatch(/^ENOSPC/);
});
