/*
 * Times 10,000 chat events on their way from a local server through the host's stream code, once
 * to a fake window and once to a loaded page, and sets both against a bare loop over the same
 * bytes. One server, one folder and one page serve every round, while each chat gets its own
 * binding, record and channel. Medians are printed per event and as a multiple of the bare loop.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chatLane } from '../../src/host/bizservice/chat_stream/stream_lane';
import { createChatStreamObserver } from '../../src/host/bizservice/chat_stream/stream_relay';
import { ConnectFrameBuffer, encodeEnvelope } from '../../src/host/call/connect_rpc/connect_envelope';
import { createConnectRpcChannel } from '../../src/host/call/connect_rpc/connect_rpc_channel';
import { createStreamRecord } from '../../src/host/domainservice/stream/active_stream_registry';
import { createTestBinding } from '../../src/host/openservice/testing/test_binding';
import { FakeWindow } from '../../src/platform/testing/fake_window';
import type { WindowPort } from '../../src/platform/window_port';
import { recordOf } from '../../src/shared/api/json_record';
import { openTestDesktop } from '../test_desktop';

const EVENT_COUNT = 10_000;
const ROUNDS = 5;
/** The first chats also pay for the compiler. */
const WARM_UP_ROUNDS = 10;

/**
 * Encoded once, so the timings hold no encoding. The last event has `seq` 9999, the mark by which
 * a chat's arrival is known.
 */
const frames = Buffer.concat(
  Array.from({ length: EVENT_COUNT }, (_, seq) =>
    encodeEnvelope({
      eventType: seq === EVENT_COUNT - 1 ? 'turn_completed' : 'text_delta',
      sessionId: 'ses_1',
      turnId: 'trn_1',
      messageId: 'msg_1',
      seq,
      ordinal: seq,
      stepIndex: 0,
      timestampUnixMs: 1,
      servingProvider: 'provider',
      servingModelId: 'model',
      delta: 'some words of an answer ',
    }),
  ),
);

/** What no road can do without: find the frames, read them, call someone. */
function runBareLoop(): number {
  const startedAt = performance.now();
  const buffer = new ConnectFrameBuffer();
  let count = 0;
  for (let start = 0; start < frames.length; start += 65_536) {
    // A frame may lie across two pieces of 64 KiB; the buffer keeps its beginning until the next
    // piece brings the rest.
    buffer.append(frames.subarray(start, start + 65_536));
    for (let frame = buffer.next(); frame; frame = buffer.next()) {
      JSON.parse(frame.text);
      count += 1;
    }
  }
  // A lost frame would make the loop look faster, and it is the unit for all the others.
  if (count !== EVENT_COUNT) throw new Error(`The bare loop saw ${count} events.`);
  return performance.now() - startedAt;
}

/** One chat from the daemon's socket to the window; `arrival` completes when its last event is there. */
async function runChat(daemonUrl: string, window: WindowPort, arrival: Promise<unknown>): Promise<number> {
  const binding = createTestBinding({ window });
  const record = createStreamRecord({ requestId: 'r', sessionId: 'ses_1' });
  binding.activeChatStreams.set('r', record);
  const channel = createConnectRpcChannel({
    endpoint: { daemonUrl, token: 'token' },
    accessToken: () => '',
    onHubEvent() {},
    onReconnecting() {},
    onReconnected() {},
    onClose() {},
  });
  // Binding and channel are ready by now; the time covers the request, its answer and the arrival.
  const startedAt = performance.now();
  const observer = createChatStreamObserver(chatLane, binding, record);
  record.subscription = channel.openStream('StreamChatAsync', { sessionId: 'ses_1' }).subscribe(observer);
  await arrival;
  return performance.now() - startedAt;
}

const numberOf = (envelope: unknown) => recordOf(envelope).seq;

/** A window whose page has always time. */
function runToHostEdge(daemonUrl: string): Promise<number> {
  const window = new FakeWindow();
  const arrival = new Promise<void>((resolve) => {
    // Takes the place of the page: the promise completes inside the very call with which the host
    // hands over the last event.
    window.page.send = (_channel, value) => {
      if (numberOf(value) === EVENT_COUNT - 1) resolve();
    };
  });
  return runChat(daemonUrl, window, arrival);
}

async function openWindow(folder: string): Promise<WindowPort> {
  // Makes the transport visible to the page as `bridge`, which the script in `runToPage`
  // subscribes to.
  writeFileSync(join(folder, 'bridge.js'), 'window.bridge = platformTransport;');
  writeFileSync(join(folder, 'index.html'), '<title>benchmark</title>');
  const platform = await openTestDesktop(folder);
  const window = platform.windows.create({
    width: 800,
    height: 600,
    minimumWidth: 400,
    minimumHeight: 300,
    title: 'benchmark',
    backgroundColor: '#0c0f14',
    bridgeScriptPath: join(folder, 'bridge.js'),
    partition: 'persist:benchmark',
  });
  await window.page.loadFile(join(folder, 'index.html'));
  return window;
}

/** Answers the time of the whole chat, and in how many pieces its text came, since those that wait are joined. */
async function runToPage(daemonUrl: string, window: WindowPort): Promise<[time: number, pieces: number]> {
  // `void` keeps the promise from being the script's result: waiting for it here would never end,
  // as the chat starts later. Awaiting the script itself makes sure that the page has subscribed
  // before the first event. The subscription is ended at the last event, because the next round
  // makes another on the same page.
  await window.page.runScript(`void (window.arrival = new Promise((resolve) => {
    let pieces = 0;
    const stop = bridge.subscribe('${chatLane.events.channel}', ({ seq }) => {
      pieces += 1;
      if (seq < ${EVENT_COUNT - 1}) return;
      stop();
      resolve(pieces);
    });
  }))`);
  // Not awaited yet, since it completes only through the chat started below. The time therefore
  // includes the way of this answer back to the host.
  const pieces = window.page.runScript('arrival');
  return [await runChat(daemonUrl, window, pieces), Number(await pieces)];
}

function median(values: number[]): number {
  return values.sort((first, second) => first - second)[Math.floor(values.length / 2)] ?? Number.NaN;
}

export async function measureStreamRoad(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-benchmark-'));
  // Any request gets the same frames, once its body has been read to the end.
  const daemon = createServer((request, response) => request.resume().on('end', () => response.end(frames)));
  // Port 0 lets the system choose a free port, known only once the server listens.
  await new Promise<void>((resolve) => daemon.listen(0, '127.0.0.1', resolve));
  const daemonUrl = `http://127.0.0.1:${(daemon.address() as AddressInfo).port}`;
  const window = await openWindow(folder);
  try {
    for (let round = 0; round < WARM_UP_ROUNDS; round += 1) {
      runBareLoop();
      await runToHostEdge(daemonUrl);
    }
    const bare: number[] = [];
    const toHostEdge: number[] = [];
    const toPage: number[] = [];
    const pieceCounts: number[] = [];
    // The three take turns, so a slow moment of the machine falls on all of them.
    for (let round = 0; round < ROUNDS; round += 1) {
      bare.push(runBareLoop());
      toHostEdge.push(await runToHostEdge(daemonUrl));
      const [time, pieces] = await runToPage(daemonUrl, window);
      toPage.push(time);
      pieceCounts.push(pieces);
    }
    const unit = median(bare);
    // Times are in ms for the whole chat: 50 against a unit of 20 prints 5.0 µs an event and 2.5
    // ×.
    const line = (name: string, time: number) =>
      `${name.padEnd(34)}${((time * 1000) / EVENT_COUNT).toFixed(1).padStart(8)} µs an event${(time / unit).toFixed(1).padStart(8)} ×`;
    console.log(line('bare loop over the same frames', unit));
    console.log(line('daemon to the host’s last call', median(toHostEdge)));
    console.log(line('daemon to the page’s callback', median(toPage)));
    console.log(`${EVENT_COUNT} events reached the page in ${median(pieceCounts)} pieces.`);
  } finally {
    window.destroy();
    daemon.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
