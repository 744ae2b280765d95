import { atom } from 'nanostores';
import type { VoiceChunk, VoiceTranscriptionEvent } from '../../../shared/api/voice_records';
import {
  cancelVoiceTranscription,
  checkMicrophonePermission,
  getSpeechEngineStatus,
  onVoiceTranscriptionEvent,
  requestMicrophonePermission,
  sendVoiceChunk,
} from '../../data/voice_operations';
import { onWindowMinimized } from '../../data/window_operations';
import { formatErrorMessage, notify } from '../../design/notify';
import { unsavedWork } from '../../design/unsaved_work';
import { createRuns } from '../../stores/latest_run';
import { formatMessage } from '../../texts/message_formatter';
import { getComposerTexts } from '../composer_texts';
import type { startVoiceRecording, VoiceRecording } from './voice_recorder';

export type VoiceState = 'idle' | 'starting' | 'listening' | 'processing';

async function checkMicrophone(): Promise<void> {
  let permission = await checkMicrophonePermission();
  if (
    !permission.canRecord &&
    permission.status === 'not-determined' &&
    (await requestMicrophonePermission())
  ) {
    permission = await checkMicrophonePermission();
  }
  if (!permission.canRecord) throw new Error(getComposerTexts().noMicrophone(permission.status));
}

async function checkSpeechEngine(isQuick: boolean): Promise<void> {
  const engine = await getSpeechEngineStatus({ isQuick });
  if (!engine.ready) throw new Error(engine.error || getComposerTexts().noSpeechEngine);
}

/**
 * What the program has written, in one piece: it begins a line each half minute, with a blank where the language has
 * any, and notes where nobody spoke.
 */
const joinLines = (transcript = '') =>
  transcript
    .replace(/\s*\[BLANK_AUDIO\]/g, '')
    .replaceAll('\n', '')
    .trim();

/** The browser says in English why it can't record. */
function describeVoiceFailure(error: unknown): string {
  const texts = getComposerTexts();
  const name = error instanceof DOMException ? error.name : '';
  if (name === 'NotAllowedError') return texts.noMicrophone('denied');
  if (name === 'NotFoundError') return texts.microphoneNotFound;
  return formatErrorMessage(error, texts.notTranscribed);
}

/** Where the words go that are said. */
interface DictationPlace {
  /** The recording is over, and the words are being written down. */
  expect(): void;
  /** Nothing when it ends without words. */
  take(text: string): void;
}

/** Dictation: records, has the host transcribe, and hands over the text. `findPlace` is asked when it begins. */
export function createVoiceInput(record: typeof startVoiceRecording, findPlace: () => DictationPlace) {
  const state = atom<VoiceState>('idle');
  /** From 0 to 100; apart from the state, since it changes with every frame. */
  const level = atom(0);
  let recording: VoiceRecording | null = null;
  /** Also at every end, so that a start that takes long can see that it is no longer wanted. */
  const startAttempt = createRuns();
  let place: DictationPlace | null = null;
  let removals: (() => void)[] = [];

  function end(text = ''): void {
    startAttempt();
    recording?.cancel();
    recording = null;
    state.set('idle');
    level.set(0);
    for (const remove of removals) remove();
    removals = [];
    const ended = place;
    place = null;
    ended?.take(text);
  }

  /** Ends it also at the host, which may still hold the sound. */
  function cancel(): void {
    const recordingId = recording?.recordingId;
    end();
    if (recordingId) cancelVoiceTranscription(recordingId).catch(() => {});
  }

  function fail(error: unknown): void {
    cancel();
    notify.error(formatMessage('chat.voiceInput'), describeVoiceFailure(error));
  }

  function awaitWords(): void {
    state.set('processing');
    place?.expect();
  }

  function stop(): void {
    if (state.get() !== 'listening' || !recording) return;
    awaitWords();
    recording.stop();
  }

  /** The user sees the recording no more. What was said until now still comes into its draft. */
  function leave(): void {
    if (state.get() === 'starting') cancel();
    else stop();
  }

  async function start(): Promise<void> {
    const isWanted = startAttempt();
    state.set('starting');
    place = findPlace();
    // The composer may be gone before the host has made words of what was said.
    removals = [
      onVoiceTranscriptionEvent(receive),
      onWindowMinimized(leave),
      unsavedWork.report({
        area: 'window',
        getName: () => formatMessage('chat.voiceInput'),
        hasChanges: () => true,
        isDictation: true,
      }),
    ];
    const send = (chunk: VoiceChunk) => {
      sendVoiceChunk(chunk).catch((error) => {
        if (isWanted()) fail(error);
      });
    };
    try {
      await checkMicrophone();
      await checkSpeechEngine(true);
      if (!isWanted()) return;
      // The program may need seconds to load its model, in which the user speaks already.
      checkSpeechEngine(false).catch((error) => {
        if (isWanted()) fail(error);
      });
      const started = await record({
        onChunk: send,
        onVolumeChange: (volume) => level.set(volume),
        onMaxDurationReached() {
          awaitWords();
          notify.lasting(getComposerTexts().recordingEnded);
        },
      });
      if (!isWanted()) {
        started.cancel();
        return;
      }
      recording = started;
      state.set('listening');
    } catch (error) {
      if (isWanted()) fail(error);
    }
  }

  function receive(event: VoiceTranscriptionEvent): void {
    if (!recording || event.recordingId !== recording.recordingId) return;
    switch (event.state) {
      case 'processing':
        state.set('processing');
        break;
      case 'completed':
        end(joinLines(event.draftText));
        break;
      case 'cancelled':
        end();
        break;
      case 'error':
        fail(new Error(event.errorMessage || event.errorCode));
    }
  }

  return {
    state,
    level,
    stop,
    cancel,
    leave,
    /** The microphone's button. */
    toggle(): void {
      if (state.get() === 'listening') stop();
      else if (state.get() === 'idle') start();
    },
  };
}

export type VoiceInput = ReturnType<typeof createVoiceInput>;
