/*
 * Checks the address rules for a local daemon and the life of a child process from its start to
 * its end. The process tests run real Node children with short scripts, because the outcome
 * depends on true signals, pipes and exit codes. Once a start has succeeded or failed, a later
 * exit is reported through `onExited`.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test, vi } from 'vitest';
import { followDaemonStart, validateLocalDaemonUrl, waitForChildExitWithDeadline } from './daemon_process';

// The second member is the returned origin when it begins with `http`, otherwise the whole error
// message. Port 80 is refused because parsing drops a scheme's default port and leaves it empty.
test.each([
  ['http://127.0.0.1:53012/path', 'http://127.0.0.1:53012'],
  ['https://LOCALHOST:1', 'https://localhost:1'],
  ['127.0.0.1', "Invalid daemon URL format: '127.0.0.1'"],
  ['ftp://127.0.0.1:1', "Disallowed protocol 'ftp:'. Only http: and https: are allowed."],
  [
    'http://127.0.0.1.example.org:1',
    "Disallowed host '127.0.0.1.example.org'. Only local loopback endpoints (127.0.0.1 / localhost) are allowed.",
  ],
  ['http://a@127.0.0.1:1', 'Daemon URL must not contain user credentials.'],
  ['http://127.0.0.1:1/?a', 'Daemon URL must not contain query parameters.'],
  ['http://127.0.0.1:1/#a', 'Daemon URL must not contain hash/fragment.'],
  ['http://127.0.0.1:80', "Invalid daemon port ''. Port must be between 1 and 65535."],
])('%s', (text, outcome) => {
  const check = () => validateLocalDaemonUrl(text);
  if (outcome.startsWith('http')) expect(check()).toBe(outcome);
  else expect(check).toThrow(new Error(outcome));
});

test('a silent child fails the start in time and is killed when it ignores the request to end', async () => {
  const child = spawn(process.execPath, [
    '-e',
    'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000); console.error("deaf")',
  ]);
  // The child prints only after its SIGTERM handler is set, so the signal can't arrive too early
  // and the word is there before the 100 ms begin.
  await once(child.stderr, 'readable');
  const onExited = vi.fn();
  await expect(followDaemonStart(child, onExited, 100)).rejects.toThrow(
    'Owned daemon startup timed out after 0.1s. Details: deaf',
  );
  expect(await waitForChildExitWithDeadline(child, 100)).toBe(true);
  expect(onExited.mock.calls).toEqual([
    ['Daemon process terminated unexpectedly with code=null signal=SIGKILL. Details: deaf'],
  ]);
});

test('what a daemon printed while it started is no reason for its later end', async () => {
  const child = spawn(process.execPath, [
    '-e',
    `console.error("port taken, trying the next one");
    setTimeout(() => console.log("TESSARIN_DAEMON_READY http://127.0.0.1:4100 "), 100);
    process.stdin.once("data", () => process.exit(3));`,
  ]);
  const onExited = vi.fn();
  await followDaemonStart(child, onExited);
  // Ends the child only after the start has settled; an earlier exit would reject the start
  // instead.
  child.stdin.write('end');
  await vi.waitFor(() =>
    expect(onExited).toHaveBeenCalledWith('Daemon process terminated unexpectedly with code=3 signal=null.'),
  );
});
