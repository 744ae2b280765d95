/*
 * Tests dictation from the gate to the events on a fake window's page, with the real service and a
 * small Node script in place of whisper-cli. The script is steered by data alone: the first sample
 * of a recording decides whether it answers, fails or hangs, and the first byte of the model file
 * is its exit code when the model is probed. The service finds both through the environment passed
 * to it. Services, file server and folder belong to one test and are cleared away after it.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test as anyTest, beforeEach, expect, vi } from 'vitest';
import { FakeWindow } from '../../../platform/testing/fake_window';
import { VoiceBizService } from '../../bizservice/voice/voice_bizservice';
import { setHostLocale } from '../../common/texts/host_texts';
import { FileServer } from '../testing/file_server';
import { createTestBinding, createTestGate } from '../testing/test_binding';
import { registerVoiceIpc } from './voice.ipc';

/**
 * Passed to the service as the least size of a model, so that a tiny file can count as one.
 */
const MODEL_BYTES = 4096;
/** On Windows no script can stand for the program. */
const test = anyTest.skipIf(process.platform === 'win32');

/** Tells what it heard; the first sample says how it behaves. Its model has to have a bare name. */
const PROGRAM = `#!/usr/bin/env node
const { openSync, readFileSync, readSync, writeFileSync } = require('node:fs');
const option = (name) => process.argv[process.argv.indexOf(name) + 1];
const sound = readFileSync(0);
const isProbe = !process.argv.includes('-of');
if (isProbe) {
  const first = Buffer.alloc(1);
  readSync(openSync('./' + option('-m')), first);
  process.exit(first[0]);
}
const behaviour = sound.readInt16LE(44);
if (behaviour === 1) {
  console.error('no sense in this');
  process.exit(3);
}
if (behaviour === 2) setInterval(() => {}, 1000);
else {
  const heard = [sound.toString('latin1', 0, 4), sound.readUInt32LE(24), sound.readUInt32LE(40)].join(' ');
  writeFileSync(option('-of') + '.txt', '[00:00:00.000 --> 00:00:01.000]  ' + heard + '\\r\\nend\\r\\n');
}`;

let folder: string;
let environment: NodeJS.ProcessEnv;
let server: FileServer;
let services: VoiceBizService[];

beforeEach(() => {
  setHostLocale('en-US');
  folder = mkdtempSync(join(tmpdir(), 'voice-'));
  // Tests may add to this object, but have to do so before they open the service.
  environment = { TESSARIN_MODEL_DIR: folder, WHISPER_CLI_PATH: join(folder, 'program') };
  // The mode makes the script executable, so it can be started like the real program.
  writeFileSync(join(folder, 'program'), PROGRAM, { mode: 0o755 });
  services = [];
  server = new FileServer();
  // The program's output goes there.
  mkdirSync(join(folder, 'temporary'));
  // Node's `tmpdir` reads this variable at each call, so the service's output lands where the
  // tests can list it.
  vi.stubEnv('TMPDIR', join(folder, 'temporary'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  // Comes before the folder is removed, because a program may still be running in it.
  await Promise.all(services.map((service) => service.dispose()));
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** A file as long as a model. Its first byte is the code with which the program's test of it ends. */
function writeModel(code = 0) {
  writeFileSync(join(folder, 'ggml-base.bin'), Buffer.from([code]));
  // Lengthens the one-byte file with zeros, so its size passes while its first byte stays the
  // code.
  truncateSync(join(folder, 'ggml-base.bin'), MODEL_BYTES);
}

function openVoice(timeoutMs?: number) {
  const service = new VoiceBizService({
    resourcesPath: folder,
    environment,
    timeoutMs,
    minModelBytes: MODEL_BYTES,
  });
  // Remembered so that `afterEach` can end programs that a failed test left running.
  services.push(service);
  const gate = createTestGate();
  registerVoiceIpc(gate, service);
  const window = new FakeWindow();
  const binding = createTestBinding({ window });
  const request = (channel: string, payload?: unknown) =>
    gate.request(binding, `desktop:${channel}`, payload);
  const say = (bytes: number, { sample = 0, isFinalChunk = true } = {}) => {
    // `bytes` counts bytes, not samples; a sample takes two. They are little-endian, so setting
    // the first byte alone makes the first sample 1 or 2.
    const audioPayload = new Uint8Array(bytes);
    if (bytes > 0) audioPayload[0] = sample;
    // The id looks like a path: a file named directly after it would land outside the output
    // folder.
    return request('voice-chunk', { recordingId: '../r', audioPayload, isFinalChunk });
  };
  // Leaves out the channel name and keeps the event itself.
  const events = () => window.page.sent.map(([, event]) => event);
  const endPage = () => service.endRecordings(binding.windowId);
  return { request, say, events, window, endPage };
}

const event = (state: string, rest = {}) => ({ recordingId: '../r', state, ...rest });
const fault = (errorMessage: string, errorCode = 'ENGINE_FAULT') =>
  event('error', { errorCode, errorMessage });
/**
 * 120 seconds of 16,000 samples with two bytes each make 3,840,000 bytes.
 */
const tooLong = 'Recording exceeded the 120-second limit (3,840,000 bytes) and was rejected.';
const tooShort = 'Audio is too short or empty.';

// At 32,000 bytes a second, 9600 bytes last 300 ms, the shortest recording that is heard. One byte
// less still rounds to 300 ms but is too short, which is a completed recording with empty text and
// not a fault. The text heard repeats the WAV header the program got: its mark, the rate of 16000
// and the data length of 9600. Time stamps, carriage returns and the last line break are gone from
// it.
test.each([
  ['is heard', [9600], 0, [event('completed', { draftText: 'RIFF 16000 9600\nend', durationMs: 300 })]],
  [
    'is too short',
    [9599],
    0,
    [event('completed', { draftText: '', durationMs: 300, errorMessage: tooShort })],
  ],
  [
    'makes no sense',
    [9600],
    1,
    [fault('STT execution fault: whisper-cli exited with code 3: no sense in this\n')],
  ],
  ['takes too long', [9600], 2, [fault('Voice transcription timed out after 1 seconds.', 'TIMEOUT')]],
])('a recording that %s', async (_name, [bytes = 0], sample, outcome) => {
  writeModel();
  // It still has three times the length of the recording.
  const { say, events } = openVoice(sample === 2 ? 1 : undefined);
  await say(bytes, { sample });
  expect(events()).toEqual([event('listening'), event('processing'), ...outcome]);
});

test('a recording ends when it is too long, and the next chunk begins another', async () => {
  const { say, events } = openVoice();
  // Exactly the limit is still accepted; the single byte after it is too much.
  await say(3_840_000, { isFinalChunk: false });
  await say(1, { isFinalChunk: false });
  // The id is the same, but the rejected bytes are gone: the recording begins with a new
  // 'listening' and lasts 0 ms. No model was written in this test, so an empty recording is judged
  // before a model is needed.
  await say(0);
  expect(events()).toEqual([
    event('listening'),
    fault(tooLong, 'BUFFER_OVERFLOW'),
    event('listening'),
    event('processing'),
    event('completed', { draftText: '', durationMs: 0, errorMessage: tooShort }),
  ]);
});

test('a cancelled recording says so once and leaves nothing behind', async () => {
  writeModel();
  const { request, say, events } = openVoice();
  // Not awaited, because the program hangs with sample 2 and has to be cancelled while it runs.
  const work = say(9600, { sample: 2 });
  const listOutput = () => readdirSync(join(folder, 'temporary'));
  // The first entry in the output folder shows that transcription has begun, so the cancel does
  // not come too early.
  await expect.poll(listOutput, { timeout: 10_000 }).toHaveLength(1);
  await request('voice-cancel', '../r');
  // The recording is already gone, so this must neither fail nor send a second event.
  await request('voice-cancel', '../r');
  // The chunk's own request ends normally; the page learns of the cancel by the event.
  await work;
  const cancelled = { errorCode: 'CANCELLED', errorMessage: 'Voice recording was cancelled.' };
  expect(events()).toEqual([event('listening'), event('processing'), event('cancelled', cancelled)]);
  expect(listOutput()).toEqual([]);
});

test('the program ends with the page that has recorded', async () => {
  writeModel();
  const { say, events, endPage } = openVoice();
  const work = say(9600, { sample: 2 });
  await expect.poll(() => readdirSync(join(folder, 'temporary')), { timeout: 10_000 }).toHaveLength(1);
  // Stands for the page going away. The script would hang on by itself, so `work` ends early only
  // if the program is stopped.
  endPage();
  await work;
  // No 'cancelled' follows, unlike after a cancel by the user: the page that would hear it has
  // ended.
  expect(events()).toEqual([event('listening'), event('processing')]);
});

test('dictation says what it lacks', async () => {
  const { request, say, events } = openVoice();
  const status = (question?: object) => request('speech-engine-status', question);
  const modelPath = join(folder, 'ggml-base.bin');
  const missing = `Model file ${modelPath} does not exist. Real download is required.`;
  expect(await status()).toMatchObject({ ready: false, modelPath, error: missing });
  // The size is right, but the probe of this model exits with 1.
  writeModel(1);
  const corrupted = `Model file ${modelPath} is corrupted or failed whisper context initialization (${MODEL_BYTES} bytes).`;
  // The quick question does not run the probe, so the bad model still passes; the full one below
  // finds it out.
  expect(await status({ isQuick: true })).toMatchObject({ ready: true });
  expect(await status()).toMatchObject({ ready: false, error: corrupted });
  await say(9600);
  // The last event is enough here, since the events of both recordings in this test add up.
  expect(events().at(-1)).toEqual(
    fault('STT model ggml-base.bin not ready or corrupted. Please download model.'),
  );
  writeModel();
  expect(await status()).toEqual({ ready: true, engine: 'whisper-cli', modelPath, isOfflineOnly: true });
  // With the program gone the model is still valid, so the two are reported separately; only a
  // recording then fails for want of the engine.
  rmSync(join(folder, 'program'));
  expect(await request('voice-model-status')).toMatchObject({
    exists: true,
    valid: true,
    downloading: false,
  });
  await say(9600);
  expect(events().at(-1)).toEqual(fault('Local whisper-cli engine not found on system.'));
});

test('a new model takes the place of the present one only when it is good', async () => {
  // Has to be set before `openVoice` hands the environment to the service.
  environment.TESSARIN_MODEL_URL = `${await server.start()}/model`;
  const serve = (bytes: number) =>
    server.files.set('/file', (response) => {
      response.writeHead(200, { 'content-length': bytes }).end(Buffer.alloc(bytes));
    });
  // The address only redirects, so the download has to follow it. Nothing is served at /file yet,
  // which makes the first attempt end with 404.
  server.files.set('/model', (response) => response.writeHead(302, { location: '/file' }).end());
  // The present model fails its probe, so a change to valid can come only from a download that
  // took its place.
  writeModel(1);
  const { request, window } = openVoice();
  const isValid = async () => ((await request('voice-model-status')) as { valid: boolean }).valid;
  const download = () => request('voice-model-download');

  await expect(download()).rejects.toThrow('Model download failed with HTTP status 404');
  // 1000 bytes are fewer than the 4096 required, so the file is refused after loading and the old
  // model stays.
  serve(1000);
  await expect(download()).rejects.toThrow(
    'Downloaded model file too small (1000 bytes). Download corrupted.',
  );
  expect(await isValid()).toBe(false);
  // The served bytes are all zero, so the probe of the new model exits with 0 and it is good.
  serve(MODEL_BYTES);
  // Left running, so that the second download meets it and is refused without disturbing it.
  const work = download();
  await expect(download()).rejects.toThrow('Model download already in progress.');
  expect(await work).toBe(true);
  expect(await isValid()).toBe(true);
  expect(window.page.sent.at(-1)).toEqual([
    'desktop:voice-model-download-progress',
    { bytesDownloaded: MODEL_BYTES, totalBytes: MODEL_BYTES, percent: 100 },
  ]);
  // Neither the failed downloads nor the good one may leave a partial file beside the model.
  expect(readdirSync(folder).sort()).toEqual(['ggml-base.bin', 'program', 'temporary']);
});
