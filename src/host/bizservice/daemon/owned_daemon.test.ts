/*
 * Exercises the owned daemon with real child processes that run a small script in a temporary
 * folder. The script writes its process id and the number of earlier ones still alive to a
 * `starts` file, from which the tests read how many daemons were started and whether two ever ran
 * side by side. The variables below steer the script and the host's callbacks, and can be changed
 * in the middle of a test. What the window is told ends up in `events`, and the endpoints it is
 * connected to in `connected`.
 */
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { waitForChildExitWithDeadline } from '../../call/daemon_proc/daemon_process';
import { setHostLocale } from '../../common/texts/host_texts';
import { createTestBinding } from '../../openservice/testing/test_binding';
import { HostState } from '../window/host_state';
import { OwnedDaemon } from './owned_daemon';

/**
 * For waits on real processes: checks every 10 ms and gives up after ten seconds.
 */
const PATIENCE = { timeout: 10_000, interval: 10 };

/** Notes its start and whether an earlier one still ran, then does what its argument says. */
const script = `
const { appendFileSync, existsSync, readFileSync } = require('node:fs');
const { createServer } = require('node:http');
const [starts, behaviour] = process.argv.slice(2);
const isAlive = (pid) => { try { process.kill(pid, 0); return true; } catch { return false; } };
const earlier = existsSync(starts) ? readFileSync(starts, 'utf8').trim().split('\\n') : [];
const others = earlier.map((line) => Number(line.split(' ')[0])).filter(isAlive).length;
appendFileSync(starts, process.pid + ' ' + others + '\\n');
process.stdin.on('end', () => process.exit()).resume();
if (behaviour === 'crash') {
  process.stderr.write('password=hidden no disk\\n');
  process.exitCode = 3;
  process.stdin.pause();
} else {
  const server = createServer((request, response) => {
    const isKnown = request.headers.authorization === 'Bearer ' + process.env.TESSARIN_DAEMON_TOKEN;
    response.writeHead(isKnown ? 200 : 401).end(String(process.pid));
  });
  server.listen(Number(new URL(process.env.ASPNETCORE_URLS).port), '127.0.0.1', () => {
    const line = 'x'.repeat(9000) + '\\nTESSARIN_DAEMON_READY http://127.0.0.1:' + server.address().port + '/\\n';
    const address = behaviour === 'foreign' ? 'Tessarin host listening on http://0.0.0.0:1\\n' : line;
    process.stdout.write(address.slice(0, -4));
    setTimeout(() => process.stdout.write(address.slice(-4)), 50);
    if (behaviour === 'end') setTimeout(() => process.exit(4), 100);
  });
}
`;

let folder: string;
/**
 * Passed to the script at its launch, so a change affects the next daemon and leaves the running
 * one as it is.
 */
let behaviour: string;
let daemon: OwnedDaemon;
let host: HostState;
let events: unknown[];
let connected: DaemonEndpoint[];
let prepareData: () => Promise<void>;
let canEnd: boolean;
let whileConnecting: () => Promise<void>;

beforeEach(() => {
  setHostLocale('en-US');
  folder = mkdtempSync(join(tmpdir(), 'owned-'));
  writeFileSync(join(folder, 'daemon.cjs'), script);
  behaviour = 'serve';
  events = [];
  connected = [];
  prepareData = async () => {};
  canEnd = true;
  whileConnecting = async () => {};
  host = new HostState();
  const binding = createTestBinding({
    locale: 'en-US',
    connection: {
      // The reason comes as a function, and is called here to note the text that the window would
      // show.
      markDaemonProcessExited: (reason) => events.push(reason()),
      resetChannelsForRestart: async () => void events.push('reset'),
      notifyStatusChanged: () => events.push('notified'),
      connectWithEndpoint: async (endpoint) => {
        // Noted before the wait below, so a test sees the attempt even while the connection is
        // held up.
        connected.push(endpoint);
        await whileConnecting();
      },
    },
  });
  host.windowBindings.set(1, binding);
  daemon = new OwnedDaemon({
    host,
    dataDir: folder,
    profileDir: folder,
    resolveExecutable: () => ({
      command: process.execPath,
      args: [join(folder, 'daemon.cjs'), join(folder, 'starts'), behaviour],
    }),
    // Looks the variable up at each call; passing `prepareData` itself would fix the function from
    // the setup.
    prepareData: () => prepareData(),
    failStreams: (_binding, reason) => events.push(reason),
    restartDelaysMs: [250, 250, 10, 10],
    // With `canEnd` off the process isn't touched at all and just counts as one that refuses to
    // end.
    endProcess: async (child) => canEnd && waitForChildExitWithDeadline(child),
  });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(async () => {
  // Set before the stop, so that the end of this child doesn't bring up another daemon while the
  // folder is removed.
  host.isAppQuitting = true;
  expect(await daemon.stop()).toBe(true);
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * One pair for each launch, in order: the process id and how many earlier processes were alive
 * then. Empty as long as nothing was started.
 */
const starts = () =>
  existsSync(join(folder, 'starts'))
    ? readFileSync(join(folder, 'starts'), 'utf8')
        .trim()
        .split('\n')
        .map((line) => line.split(' ').map(Number))
    : [];
const runsBesideAnother = () => starts().filter(([, others]) => others !== 0);

/** The process that serves there, if it accepts the token. */
async function askForPid({ daemonUrl, token }: DaemonEndpoint): Promise<number> {
  const response = await fetch(daemonUrl, { headers: { authorization: `Bearer ${token}` } });
  expect(response.status).toBe(200);
  return Number(await response.text());
}

test('a killed daemon is replaced, and the windows hear of both', async () => {
  // The second call comes while the first one's start is under way and shares its promise, hence
  // the very same endpoint object.
  const [first, shared] = await Promise.all([daemon.getOrStartOwnedDaemon(), daemon.getOrStartOwnedDaemon()]);
  expect(shared).toBe(first);
  // The process id comes from the daemon's own answer, which also proves that it accepts the
  // token.
  process.kill(await askForPid(first), 'SIGKILL');
  await vi.waitFor(() => expect(connected).toHaveLength(1), PATIENCE);
  const [second] = connected;
  expect(second).toBe(daemon.endpoint);
  expect(second?.token).not.toBe(first.token);
  // The streams fail first, then the window learns the reason.
  expect(events).toEqual([
    'Daemon process exited unexpectedly',
    // Windows knows no signals.
    expect.stringMatching(
      /^Daemon process exited unexpectedly \(code: (null, signal: SIGKILL|1, signal: null)\)\.$/,
    ),
  ]);
  expect(await daemon.getOrStartOwnedDaemon()).toBe(second);
  expect(starts().map(([pid]) => pid)).toHaveLength(2);
  expect(runsBesideAnother()).toEqual([]);
});

test('restarts at the same time are one, and whoever asks meanwhile gets the new daemon', async () => {
  const first = await daemon.getOrStartOwnedDaemon();
  // The first call stores its promise before it returns, so the second gets that one instead of
  // replacing the daemon twice.
  const restarts = [daemon.restartOwnedDaemonAndReconnect(), daemon.restartOwnedDaemonAndReconnect()];
  const second = await daemon.getOrStartOwnedDaemon();
  expect(await Promise.all(restarts)).toEqual([true, true]);
  expect(second.token).not.toBe(first.token);
  expect(connected).toEqual([second]);
  // The first two events tell of the old daemon's end; the reset of the channels must come after
  // it.
  expect(events.slice(2)).toEqual(['reset', 'notified']);
  // The first child's end must not start a third one.
  await new Promise((resolve) => setTimeout(resolve, 400));
  // The 400 ms outlast the 250 ms pause that follows a first quick end, so a start planned by
  // mistake would show up here.
  expect(starts()).toHaveLength(2);
  expect(runsBesideAnother()).toEqual([]);
  expect(await askForPid(second)).toBe(starts()[1]?.[0]);
});

test('a daemon that was replaced on the disk during a restart still gives way to the new one', async () => {
  const restart = daemon.restartOwnedDaemonAndReconnect();
  // Waits until the process is really launched: it then runs the old executable, and merely
  // sharing this restart would leave the count at one.
  await vi.waitFor(() => expect(starts()).toHaveLength(1), PATIENCE);
  expect(await daemon.restartWithNewExecutable()).toBe(true);
  expect([await restart, starts().length]).toEqual([true, 2]);
});

test('a daemon that ends while a restart still connects the windows is replaced', async () => {
  behaviour = 'end';
  whileConnecting = async () => {
    // Only the first connection is held up. The replacement's connection finds the empty function
    // and goes through.
    whileConnecting = async () => {};
    behaviour = 'serve';
    // The restart is still connecting the window here, so the second start can only come from the
    // recovery after the daemon's exit.
    await vi.waitFor(() => expect(starts()).toHaveLength(2), PATIENCE);
  };
  await daemon.restartOwnedDaemonAndReconnect();
  await vi.waitFor(() => expect(connected).toHaveLength(2), PATIENCE);
  expect(connected[1]).toBe(daemon.endpoint);
});

test('a new daemon listens where the last one did, unless another program does so by now', async () => {
  const first = await daemon.getOrStartOwnedDaemon();
  await daemon.restartOwnedDaemonAndReconnect();
  expect(daemon.endpoint?.daemonUrl).toBe(first.daemonUrl);
  const other = createServer();
  // The preparation runs after the old daemon has ended and before the port is checked, which is
  // just the gap in which another program can take it.
  prepareData = async () => {
    await once(other.listen(Number(new URL(first.daemonUrl).port), '127.0.0.1'), 'listening');
  };
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(true);
  expect(daemon.endpoint?.daemonUrl).not.toBe(first.daemonUrl);
  other.close();
});

test('a daemon that ends before it is ready fails the start, once and with its words', async () => {
  behaviour = 'crash';
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow(
    'Owned daemon process exited prematurely with code=3 signal=null. Details: password=hidden no disk',
  );
  // The restart reports the failure as `false` instead of throwing, and logs it; the start above
  // left that to its caller.
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(false);
  const logged = vi.mocked(console.error).mock.calls.map((values) => JSON.stringify(values));
  expect(logged).toEqual([expect.stringContaining('no disk')]);
  // The thrown error quotes the output as it is, whereas the log has the password masked.
  expect(logged[0]).not.toContain('hidden');
  await new Promise((resolve) => setTimeout(resolve, 400));
  // One process from the first request and one from the restart: an end before readiness plans no
  // further start.
  expect(starts()).toHaveLength(2);
});

test('a daemon that keeps ending is left alone after some starts, until the user asks for another', async () => {
  behaviour = 'end';
  await daemon.getOrStartOwnedDaemon();
  // Each end moves one step on in the list of delays: 250, 10 and 10 ms after the first three. For
  // the fourth there is no entry, so the daemon is given up after four starts.
  await vi.waitFor(() => expect(events.at(-1)).toMatch(/ended soon after each start/), PATIENCE);
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('The daemon keeps ending.');
  expect(starts()).toHaveLength(4);
  behaviour = 'serve';
  // An explicit restart clears the count and the reason for giving up, so it gets through where
  // the request above was refused.
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(true);
  expect(await daemon.getOrStartOwnedDaemon()).toBe(daemon.endpoint);
});

test('a daemon that never gets ready has not run for long, however long the application has', async () => {
  // The clock stands still at more than 100 seconds, beyond the 60 that count as stable. Were the
  // run measured from anything but its own start, each failure would look like the end of a long
  // run and the starts would never stop.
  const now = performance.now() + 100_000;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  behaviour = 'foreign';
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('invalid readiness URL');
  await vi.waitFor(() => expect(starts()).toHaveLength(4), PATIENCE);
  await vi.waitFor(
    () => expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('invalid readiness URL'),
    PATIENCE,
  );
  // The host ended it each time, which is no news for the user.
  expect(events.filter((event) => String(event).includes('SIGTERM'))).toEqual([]);
  // The requests above were answered with the stored failure and launched no fifth process.
  expect(starts()).toHaveLength(4);
});

test('a failed restart says why there is no daemon, and who asks for one gets a start at once', async () => {
  await daemon.getOrStartOwnedDaemon();
  behaviour = 'crash';
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(false);
  expect(events.at(-1)).toContain('no disk');
  behaviour = 'serve';
  // The script would serve by now, but within three seconds of a failure a request gets that same
  // error without a new start.
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('no disk');
  daemon.forgetFailures();
  expect(await daemon.getOrStartOwnedDaemon()).toBe(daemon.endpoint);
});

test('a restart takes the place of a start that still prepares', async () => {
  let finish = () => {};
  // The start takes this promise as soon as it is called, and `finish` then holds the function
  // that lets it go on.
  prepareData = () => new Promise((resolve) => (finish = resolve));
  const first = daemon.getOrStartOwnedDaemon();
  // The restart gets a preparation that is done at once, so only the first start is held up.
  prepareData = async () => {};
  const restart = daemon.restartOwnedDaemonAndReconnect();
  finish();
  expect(await restart).toBe(true);
  // When the first start goes on, it finds that a later one has overtaken it and hands over that
  // one's endpoint instead of launching its own.
  expect(await first).toBe(daemon.endpoint);
  expect(starts()).toHaveLength(1);
});

test('a daemon at a foreign address is stopped, and another start follows', async () => {
  behaviour = 'foreign';
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow(
    "Daemon emitted invalid readiness URL: Disallowed host '0.0.0.0'.",
  );
  // Has to happen within the 250 ms pause, as the automatic start reads the behaviour when it
  // launches.
  behaviour = 'serve';
  await vi.waitFor(() => expect(connected).toHaveLength(1), PATIENCE);
  expect(runsBesideAnother()).toEqual([]);
});

test('no daemon starts beside one that does not end', async () => {
  const endpoint = await daemon.getOrStartOwnedDaemon();
  canEnd = false;
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(false);
  // The restart withdrew the endpoint before it tried to end the child, so a request is refused
  // even though the process still answers.
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('still running');
  // The same process still serves with its old token, and nothing was launched beside it.
  expect([starts().length, await askForPid(endpoint)]).toEqual([1, starts()[0]?.[0]]);
  // From here the old child can be ended, which the restart needs before it may launch another.
  canEnd = true;
  expect(await daemon.restartOwnedDaemonAndReconnect()).toBe(true);
  expect(runsBesideAnother()).toEqual([]);
});

test('a missing executable and a host that quits start nothing', async () => {
  const missing = new OwnedDaemon({
    host,
    dataDir: folder,
    profileDir: folder,
    resolveExecutable: () => ({ command: join(folder, 'missing'), args: [] }),
    prepareData: async () => {},
    failStreams() {},
  });
  await expect(missing.getOrStartOwnedDaemon()).rejects.toThrow(/^Failed to spawn owned daemon: .*ENOENT/);
  // The quitting host is checked before anything else, so the request fails without even preparing
  // the data.
  host.isAppQuitting = true;
  await expect(daemon.getOrStartOwnedDaemon()).rejects.toThrow('Application is quitting.');
  expect(starts()).toEqual([]);
});
