/*
 * Tests voice input from the sound samples to the finished text, without a real microphone or
 * speech engine. A scripted bridge answers for the desktop program and pushes its events, and a
 * fake recorder hands its callbacks to the tests, which then play the microphone. Most checks
 * compare the voice state with what reached the notices, the bridge or the place that takes the
 * text.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SpeechEngineStatus, VoiceChunk } from '../../../shared/api/voice_records';
import type { DesktopBridge } from '../../data/page';
import { type ScriptedBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import { notify } from '../../design/notify';
import { unsavedWork } from '../../design/unsaved_work';
import { downsample, encodePcm } from './pcm';
import { createVoiceInput } from './voice_input';
import type { VoiceRecorderCallbacks } from './voice_recorder';

it('makes 16-bit samples at 16 kHz of what the microphone gives', () => {
  // At 48 kHz three samples make one, so 4096 give 1365. The first three have the mean 0.6, which
  // becomes 19660, or 0x4ccc, stored as cc 4c. The rest are -2 and get limited to -1, which is
  // -32768, stored as 00 80.
  const block = Float32Array.from(
    { length: 4096 },
    (_, index) => (index < 3 ? [0.3, 0.6, 0.9][index] : -2) ?? 0,
  );
  const samples = downsample(block, 48_000);
  expect(samples).toHaveLength(1365);
  expect([...encodePcm(samples.slice(0, 2))]).toEqual([0xcc, 0x4c, 0x00, 0x80]);
  // At the engine's own rate the very same block comes back, not a copy.
  expect(downsample(block, 16_000)).toBe(block);
});

const place = { expect: vi.fn(), take: vi.fn() };
const cancelRecording = vi.fn();
const error = vi.spyOn(notify, 'error').mockReturnValue('');
const lasting = vi.spyOn(notify, 'lasting').mockReturnValue('');
let bridge: ScriptedBridge;
let callbacks: VoiceRecorderCallbacks;
let voice: ReturnType<typeof createVoiceInput>;
let recordings: number;

/**
 * Answers with which a recording succeeds. A test overrides single ones through open.
 */
const members: DesktopBridge = {
  checkMicrophonePermission: async () => ({ status: 'granted', canRecord: true }),
  getSpeechEngineStatus: async () => ({ ready: true, engine: '', modelPath: '', isOfflineOnly: true }),
  sendVoiceChunk: async () => {},
  cancelVoiceTranscription: async () => {},
};

/**
 * Sets up a new bridge and a new voice input. A test that needs other answers calls it again
 * before start, which replaces what beforeEach made.
 */
function open(more: DesktopBridge = {}): void {
  bridge = scriptBridge({ ...members, ...more });
  recordings = 0;
  voice = createVoiceInput(
    async (given) => {
      recordings += 1;
      callbacks = given;
      // Stopping the fake recorder hands over one final chunk at once, as the last piece of a
      // recording.
      const chunk: VoiceChunk = { recordingId: 'r', isFinalChunk: true };
      return { recordingId: 'r', stop: () => given.onChunk(chunk), cancel: cancelRecording };
    },
    () => place,
  );
}

/**
 * Waits only until the start is decided, so the state may be 'idle' afterwards if it was refused.
 */
const start = async () => {
  voice.toggle();
  await vi.waitFor(() => expect(voice.state.get()).not.toBe('starting'));
};

beforeEach(() => {
  vi.clearAllMocks();
  open();
});
// Ends a recording that a test leaves open, since unsavedWork is shared by all tests here.
afterEach(() => voice.cancel());

it('records until its window is minimised, and hands over the text of its own recording in one piece', async () => {
  await start();
  expect(unsavedWork.find()).toEqual(['语音输入']);
  // This event carries another recording's id and must change nothing: its text may not show up in
  // place.take below.
  bridge.push('onVoiceTranscriptionEvent', { recordingId: 'other', state: 'completed', draftText: 'no' });
  bridge.push('onWindowMinimized', null);
  expect([voice.state.get(), bridge.calls.at(-1)?.[0]]).toEqual(['processing', 'sendVoiceChunk']);
  bridge.push('onVoiceTranscriptionEvent', {
    recordingId: 'r',
    state: 'completed',
    draftText: 'So we\n [BLANK_AUDIO]\n went.',
  });
  // Line breaks and the marker for silence are gone, and the words are joined by single spaces.
  expect([voice.state.get(), unsavedWork.find(), place.take.mock.calls]).toEqual([
    'idle',
    [],
    [['So we went.']],
  ]);
});

it('tells when a recording ends by itself, and still writes it down', async () => {
  await start();
  callbacks.onMaxDurationReached();
  expect([voice.state.get(), place.expect.mock.calls.length, lasting.mock.calls.length]).toEqual([
    'processing',
    1,
    1,
  ]);
});

it('records while the program loads its model, until that proves to be damaged', async () => {
  // Replaced once the full check is asked for. The quick check says ready at once, while the full
  // one stays open until the test calls tell.
  let tell = (_status: SpeechEngineStatus) => {};
  const status = { ready: true, engine: '', modelPath: '', isOfflineOnly: true };
  open({
    getSpeechEngineStatus: async (question) =>
      question?.isQuick
        ? status
        : new Promise((resolve) => {
            tell = resolve;
          }),
  });
  await start();
  expect(voice.state.get()).toBe('listening');
  tell({ ...status, ready: false, error: 'Damaged.' });
  await vi.waitFor(() => expect(voice.state.get()).toBe('idle'));
  // The late bad news cancels the recorder once and shows the engine's own error.
  expect([cancelRecording.mock.calls.length, error.mock.calls]).toEqual([1, [['语音输入', 'Damaged.']]]);
});

it('stops the microphone when a chunk cannot be sent', async () => {
  open({ sendVoiceChunk: async () => Promise.reject(new Error('gone')) });
  await start();
  // A chunk from the middle of a recording is enough; the failure need not wait for the final one.
  callbacks.onChunk({ recordingId: 'r', isFinalChunk: false });
  await vi.waitFor(() => expect(voice.state.get()).toBe('idle'));
  expect([cancelRecording.mock.calls.length, error.mock.calls]).toEqual([1, [['语音输入', 'gone']]]);
});

it('ends a start that was cancelled meanwhile', async () => {
  voice.toggle();
  voice.cancel();
  // Lets the pending answers settle, so that a start which ignored the cancelling would have
  // opened a recorder by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect([voice.state.get(), recordings]).toEqual(['idle', 0]);
});

// Each row spoils one answer of the bridge, and the start must end in 'idle' with exactly one
// error.
it.each<[string, DesktopBridge, failure: string]>([
  [
    'a refused microphone',
    { checkMicrophonePermission: async () => ({ status: 'denied', canRecord: false }) },
    '没有麦克风权限，请在系统设置中允许后重试。',
  ],
  [
    'a missing engine',
    {
      getSpeechEngineStatus: async () => ({
        ready: false,
        engine: '',
        modelPath: '',
        isOfflineOnly: true,
        error: 'No model.',
      }),
    },
    'No model.',
  ],
])('tells of %s', async (_, more, failure) => {
  open(more);
  await start();
  expect([voice.state.get(), error.mock.calls]).toEqual(['idle', [['语音输入', failure]]]);
});
