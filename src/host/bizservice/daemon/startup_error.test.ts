/*
 * Runs raw failure messages through the classifier and the log builder and compares the results
 * word for word. Many messages are one of two base sentences with a “Details:” tail: the code
 * picks a text by the markers in the whole message and puts the masked tail after it. The table
 * pins the English texts, the tests below it the default language and the log fields.
 */
import { expect, test } from 'vitest';
import { buildDaemonStartupFailureLog, classifyDaemonStartupError } from './startup_error';

const timeout = 'Owned daemon startup timed out after 30s.';
const earlyExit = 'Owned daemon process exited prematurely with code=1 signal=null.';

// Some rows hold two markers, and the order of the checks decides. The first has both “timed out”
// and “terminated unexpectedly” and reads as a timeout; the ENOSPC row also names the lock error,
// but a full disk is asked for earlier. “spawn x ENOENT” lacks the “, mkdir” of a folder problem,
// so it gets the general text and, having no tail, is quoted whole.
test.each([
  [
    `${timeout} Details: terminated unexpectedly\r\ntoken password=x`,
    'Daemon startup timed out after 30 seconds.\nDetails: terminated unexpectedly\ntoken password=[REDACTED]',
  ],
  [
    `${earlyExit} Details: TESSARIN_DAEMON_LOCK_CONFLICT`,
    'Loopback port 40821 is already in use. Another tessarind or application may be running.\nDetails: TESSARIN_DAEMON_LOCK_CONFLICT',
  ],
  [
    `${earlyExit} Details: TESSARIN_DAEMON_LOCK_ERROR ENOSPC: no space left on device, write`,
    'The disk is full, so the daemon can’t keep anything. Free some space and try again.\nDetails: TESSARIN_DAEMON_LOCK_ERROR ENOSPC: no space left on device, write',
  ],
  [
    `${earlyExit} Details: EACCES: permission denied, mkdir '/data/stand-in'`,
    "The daemon can’t write to its data folder. Check the permissions of the folder.\nDetails: EACCES: permission denied, mkdir '/data/stand-in'",
  ],
  [
    `${earlyExit} Details: ENOENT: no such file or directory, mkdir '/data/stand-in'`,
    "The daemon can’t write to its data folder. Check the permissions of the folder.\nDetails: ENOENT: no such file or directory, mkdir '/data/stand-in'",
  ],
  [
    'Daemon process terminated unexpectedly with code=null signal=SIGKILL.',
    'Daemon process exited unexpectedly (code: null, signal: SIGKILL).',
  ],
  [
    "Error: Cannot find module 'ws'",
    'Daemon is missing a required dependency (ws). Please verify your environment and retry.',
  ],
  [
    'Failed to spawn owned daemon: spawn x ENOENT',
    'Daemon failed to start. Please verify your environment and retry.\nDetails: Failed to spawn owned daemon: spawn x ENOENT',
  ],
  ['', 'Daemon startup failed (unknown error).'],
])('%s', (message, text) => {
  expect(classifyDaemonStartupError(message, 'en-US')).toBe(text);
});

test('without a language the user reads Chinese', () => {
  expect(classifyDaemonStartupError(`${earlyExit} Details: x`)).toBe(
    '守护进程异常退出（退出码: 1, 信号: null）。\n日志摘要: x',
  );
});

test('the log record holds only what is known', () => {
  expect(
    buildDaemonStartupFailureLog(`${timeout} Details: Bearer abcdef`, { phase: 'runtime-exit' }),
  ).toEqual({
    phase: 'runtime-exit',
    category: 'TIMEOUT',
    messageTail: timeout,
    stderrTail: 'Bearer [REDACTED]',
  });
  // Code and signal are text cut from the message, hence '1' and 'null' as strings. Without a
  // “Details:” tail the record has no stderrTail.
  expect(buildDaemonStartupFailureLog(earlyExit, { error: new TypeError('x') })).toEqual({
    name: 'TypeError',
    category: 'EXITED_PREMATURELY',
    code: '1',
    signal: 'null',
    messageTail: earlyExit,
  });
});
