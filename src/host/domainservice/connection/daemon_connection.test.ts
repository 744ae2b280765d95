/*
 * Drives a DaemonConnection through its ports, with fake timers and a fake channel in place of a
 * daemon. Before each test a new connection is built, and a listener writes every status change as
 * one line of text, so a test can compare the whole sequence and not just the end. Tests shape the
 * outcome through ensureEndpoint and prepareChannel, and play the daemon's part by calling the
 * callbacks in a channel's request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  ChannelState,
  ConnectChannelRequest,
  DaemonEndpoint,
  OwnedDaemonChannel,
} from '../../call/connect_rpc/daemon_channel';
import { DaemonConnection } from './daemon_connection';

const info = (startedAtUnixMs: number) => ({
  daemonVersion: '1',
  platform: 'linux',
  processArchitecture: 'x64',
  startedAtUnixMs,
});
/**
 * The port goes into both address and token, so two ports make two different endpoints and force a
 * new channel.
 */
const endpointOf = (port: number): DaemonEndpoint => ({
  daemonUrl: `http://127.0.0.1:${port}`,
  token: `${port}`,
});

/**
 * Changes state only through start and stop, and never calls the callbacks of its request by
 * itself; tests do that to report a lost or restored link.
 */
class FakeChannel implements OwnedDaemonChannel {
  state: ChannelState = 'Disconnected';
  infoAnswer: Promise<unknown> = Promise.resolve(info(1));
  startFailure: Error | undefined;

  constructor(readonly request: ConnectChannelRequest) {}

  async start(): Promise<void> {
    if (this.startFailure) throw this.startFailure;
    this.state = 'Connected';
  }

  async stop(): Promise<void> {
    this.state = 'Disconnected';
  }

  invoke(): Promise<unknown> {
    return this.infoAnswer;
  }

  openStream(): never {
    throw new Error('unused');
  }
}

let channels: FakeChannel[];
let statuses: string[];
let endedStreams: string[];
let isWindowUsable: boolean;
let connection: DaemonConnection;
const ensureEndpoint = vi.fn<() => Promise<DaemonEndpoint>>();
const prepareChannel = vi.fn<(channel: FakeChannel) => void>();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  channels = [];
  statuses = [];
  endedStreams = [];
  isWindowUsable = true;
  // The mocks outlive a single test, so answers left over from the one before have to go before
  // the default is set.
  ensureEndpoint.mockReset().mockResolvedValue(endpointOf(1));
  prepareChannel.mockReset();
  connection = new DaemonConnection({
    isWindowUsable: () => isWindowUsable,
    ensureEndpoint,
    createChannel: (request) => {
      const channel = new FakeChannel(request);
      // Runs before the connection receives the channel, so an answer or failure set here already
      // holds for the first start.
      prepareChannel(channel);
      channels.push(channel);
      return channel;
    },
    labels: () => ({
      daemonReconnecting: 'reconnecting…',
      daemonClosedUnexpectedly: 'closed unexpectedly',
      daemonClosed: 'closed',
      daemonDisconnectedFallback: 'gone',
    }),
    describeFailure: (message) => () => `classified ${message}`,
    onHubEvent: () => {},
  });
  connection.onStatusChanged(() => {
    const { state, daemonUrl, error, daemonInfo } = connection.statusPayload();
    const port = daemonUrl.split(':')[2];
    // 'connected 2 null 1 #2' reads as state, port, error, start time of the daemon and
    // generation.
    statuses.push(`${state} ${port} ${error} ${daemonInfo?.startedAtUnixMs} #${connection.generation}`);
  });
  connection.onStreamsInvalidated((reason) => endedStreams.push(reason));
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a daemon replaced while a connect runs: the old result changes nothing', async () => {
  let answerLate = (_info: unknown) => {};
  prepareChannel.mockImplementationOnce((channel) => {
    channel.infoAnswer = new Promise((resolve) => {
      answerLate = resolve;
    });
  });
  const first = connection.connect();
  // Moves no time, but lets pending promises run until the first connect hangs on the daemon's
  // answer.
  await vi.advanceTimersByTimeAsync(0);

  // The second connect asks for the endpoint again; if it still heard of port 1, it would replace
  // the endpoint it was just given.
  ensureEndpoint.mockResolvedValue(endpointOf(2));
  prepareChannel.mockImplementationOnce((channel) => {
    channel.infoAnswer = Promise.resolve(info(2));
  });
  await connection.connectWithEndpoint(endpointOf(2));
  // The first run wakes up only now, finds that it is no longer the current one and returns before
  // it stores the daemon's info or counts a link.
  answerLate(info(1));
  await first;

  expect(statuses).toEqual([
    'connecting undefined null undefined #0',
    'connecting 2 null undefined #0',
    'connected 2 null 2 #1',
  ]);
  expect(channels.map(({ state }) => state)).toEqual(['Disconnected', 'Connected']);
});

test('an exited daemon takes its channel along, and the next caller gets a new one', async () => {
  await connection.connect();
  connection.markDaemonProcessExited(() => 'daemon ended');
  expect(connection.isFullyConnected).toBe(false);

  ensureEndpoint.mockResolvedValue(endpointOf(2));
  expect(await connection.ensureConnected()).toBe(channels[1]);
  await vi.advanceTimersByTimeAsync(0);
  // While connecting, the text of the exit and the old port stay; the port changes only once the
  // new endpoint is known. The start time remains 1 because the second fake channel gives the
  // default answer.
  expect(statuses.slice(1)).toEqual([
    'connected 1 null 1 #1',
    'error 1 daemon ended 1 #1',
    'connecting 1 daemon ended 1 #1',
    'connected 2 null 1 #2',
  ]);
  expect(channels[0]?.state).toBe('Disconnected');
});

test('a connect that waits for its endpoint outlives the exit of the daemon before', async () => {
  await connection.connect();
  connection.markDaemonProcessExited(() => 'ended once');
  let resolveEndpoint = (_endpoint: DaemonEndpoint) => {};
  ensureEndpoint.mockReturnValue(
    new Promise((resolve) => {
      resolveEndpoint = resolve;
    }),
  );
  const connect = connection.connect();
  // The run has no endpoint yet, so this exit sets the error state but leaves the run current, and
  // it can still complete with port 3.
  connection.markDaemonProcessExited(() => 'ended twice');
  resolveEndpoint(endpointOf(3));
  await connect;
  expect(statuses.at(-1)).toBe('connected 3 null 1 #2');
});

test('the channel’s reports become states and end the streams; a replaced channel is not heard', async () => {
  await connection.connect();
  const [first] = channels;
  statuses = [];
  first?.request.onReconnecting({ message: 'reset' });
  // The fake still says 'Connected', so it is handed out at once, and the state stays
  // 'reconnecting' until the channel itself reports.
  expect(await connection.ensureConnected()).toBe(first);
  expect(connection.state).toBe('reconnecting');
  first?.request.onReconnected();
  first?.request.onClose(new Error('bye'));
  // A close without an error leaves no error in the status, so the streams get the fallback text
  // 'gone'.
  first?.request.onClose();
  expect(statuses).toEqual([
    'reconnecting 1 reconnecting… 1 #1',
    'connected 1 null 1 #2',
    'disconnected 1 closed 1 #2',
    'disconnected 1 null 1 #2',
  ]);
  expect(endedStreams).toEqual(['reconnecting…', 'closed', 'gone']);

  await connection.resetChannelsForRestart();
  // The reset has let go of this channel, so its report must not turn the state back to
  // 'connected'. The address is emptied, while the daemon's info is kept.
  first?.request.onReconnected();
  expect(connection.statusPayload()).toEqual({
    state: 'reconnecting',
    daemonUrl: '',
    error: null,
    daemonInfo: info(1),
  });
});

test('callers share one connect, and its failure reaches them in the user’s words', async () => {
  prepareChannel.mockImplementation((channel) => {
    channel.startFailure = new Error('refused');
  });
  const callers = Promise.allSettled([connection.ensureConnected(), connection.ensureConnected()]);
  // Four starts with pauses of 150, 500 and 1000 ms fail after 1650 ms, before the callers' own
  // limit of 4000 ms.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await callers).toMatchObject([
    { reason: { message: 'Daemon connection failed: classified refused' } },
    { reason: { message: 'Daemon connection failed: classified refused' } },
  ]);
  expect(ensureEndpoint).toHaveBeenCalledOnce();

  // A daemon that runs is not given up.
  for (const channel of channels) channel.startFailure = undefined;
  // The next connect is due 5000 ms after the failure, at 6650 ms; this moves the clock to 7000
  // ms.
  await vi.advanceTimersByTimeAsync(5000);
  expect(connection.isFullyConnected).toBe(true);
  expect(vi.getTimerCount()).toBe(0);
});

test('one failed answer of a new daemon is no failure', async () => {
  prepareChannel.mockImplementation((channel) => {
    channel.infoAnswer = Promise.reject(new Error('busy'));
    // Keeps the rejection from being reported as unhandled, whenever the connection comes to await
    // it.
    channel.infoAnswer.catch(() => {});
    // The answer turns good after 100 ms, in time for the second question after a pause of 150 ms.
    setTimeout(() => {
      channel.infoAnswer = Promise.resolve(info(1));
    }, 100);
  });
  const connected = connection.connect();
  await vi.advanceTimersByTimeAsync(200);
  await connected;
  expect(statuses).toEqual(['connecting undefined null undefined #0', 'connected 1 null 1 #1']);
});

test.each([
  [
    'a daemon that never answers',
    () => {},
    'Daemon not connected (current state: connecting, hub: none, error: none)',
  ],
  [
    'a window closed meanwhile',
    () => {
      isWindowUsable = false;
    },
    'Window was closed during connection.',
  ],
])('waiting for a channel ends with %s', async (_name, interfere, message) => {
  ensureEndpoint.mockReturnValue(new Promise(() => {}));
  // The expectation is attached before the clock moves, so the rejection finds a handler.
  const outcome = expect(connection.ensureConnected()).rejects.toThrow(message);
  interfere();
  // Covers the wait of 4000 ms and one more poll of 100 ms; the closed window is noticed at the
  // first poll already.
  await vi.advanceTimersByTimeAsync(4100);
  await outcome;
  expect(vi.getTimerCount()).toBe(0);
});
