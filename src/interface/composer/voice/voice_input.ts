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
import { formatErrorMessage, notify } from '../../design/notify';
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
  const engine = await getSpeechEngineStatus();
  if (!engine.ready) throw new Error(engine.error || getComposerTexts().noSpeechEngine);
}

/** The browser says in English why it can't record. */
function describeVoiceFailure(error: unknown): string {
  const texts = getComposerTexts();
  const name = error instanceof DOMException ? error.name : '';
  if (name === 'NotAllowedError') return texts.noMicrophone('denied');
  if (name === 'NotFoundError') return texts.microphoneNotFound;
  return formatErrorMessage(error, texts.notTranscribed);
}

/**
 * Dictation: records, has the host transcribe, and hands over the text. `findPlace` is asked when it begins, and answers
 * who takes what was said, or nothing when it ends without words.
 */
export function createVoiceInput(
  record: typeof startVoiceRecording,
  findPlace: () => (text: string) => void,
) {
  const state = atom<VoiceState>('idle');
  /** From 0 to 100; apart from the state, since it changes with every frame. */
  const level = atom(0);
  let recording: VoiceRecording | null = null;
  /** Also at every end, so that a start that takes long can see that it is no longer wanted. */
  const startAttempt = createRuns();
  let handOver = (_text: string) => {};

  function end(text = ''): void {
    startAttempt();
    recording?.cancel();
    recording = null;
    state.set('idle');
    level.set(0);
    const take = handOver;
    handOver = () => {};
    take(text);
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

  function stop(): void {
    if (state.get() !== 'listening' || !recording) return;
    state.set('processing');
    recording.stop();
  }

  async function start(): Promise<void> {
    const isWanted = startAttempt();
    state.set('starting');
    const takeText = findPlace();
    // The composer may be gone before the host has made words of what was said.
    const stopEvents = onVoiceTranscriptionEvent(receive);
    handOver = (text) => {
      stopEvents();
      takeText(text);
    };
    const send = (chunk: VoiceChunk) => {
      sendVoiceChunk(chunk).catch((error) => {
        if (isWanted()) fail(error);
      });
    };
    try {
      await checkMicrophone();
      if (!isWanted()) return;
      const started = await record({
        onChunk: send,
        onVolumeChange: (volume) => level.set(volume),
        onMaxDurationReached: () => state.set('processing'),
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
        end(event.draftText?.trim());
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
    /** The user sees the recording no more. What was said until now still comes into its draft. */
    leave(): void {
      if (state.get() === 'starting') cancel();
      else stop();
    },
    /** The microphone's button. */
    toggle(): void {
      if (state.get() === 'listening') stop();
      else if (state.get() === 'idle') start();
    },
  };
}

export type VoiceInput = ReturnType<typeof createVoiceInput>;
