/*
 * Offers the calls for microphone permission, the speech model and transcription, each with its
 * own answer for a page without the bridge member. Those answers have to agree with one another:
 * permission is granted, the model exists and the engine is ready, so no check holds the user back
 * before the recording.
 */
import type {
  MicrophonePermissionStatus,
  SpeechEngineStatus,
  VoiceModelStatus,
} from '../../shared/api/voice_records';
import { listenerOperation, memberUnavailable, requestOperation } from './bridge_operation';

/**
 * Both status answers name this path, so they speak of the same model.
 */
const MODEL_PATH = '~/Library/Caches/tessarin/models/ggml-base.bin';

// Outside the desktop the voice input looks ready; only sending a recording says that nobody listens.

export const checkMicrophonePermission = requestOperation(
  'checkMicrophonePermission',
  (): MicrophonePermissionStatus => ({ status: 'granted', canRecord: true }),
);
export const requestMicrophonePermission = requestOperation('requestMicrophonePermission', () => true);
export const getVoiceModelStatus = requestOperation(
  'getVoiceModelStatus',
  (): VoiceModelStatus => ({
    exists: true,
    valid: true,
    sizeBytes: 148_000_000,
    modelPath: MODEL_PATH,
    downloading: false,
  }),
);
export const downloadVoiceModel = requestOperation('downloadVoiceModel', () => true);
export const onVoiceModelProgress = listenerOperation('onVoiceModelProgress');
export const getSpeechEngineStatus = requestOperation(
  'getSpeechEngineStatus',
  (): SpeechEngineStatus => ({
    ready: true,
    engine: 'whisper-cli',
    modelPath: MODEL_PATH,
    isOfflineOnly: true,
  }),
);
export const sendVoiceChunk = requestOperation('sendVoiceChunk', memberUnavailable);
/**
 * Does nothing without the member, so that giving up a recording does not fail as sending one
 * does.
 */
export const cancelVoiceTranscription = requestOperation('cancelVoiceTranscription', () => {});
export const onVoiceTranscriptionEvent = listenerOperation('onVoiceTranscriptionEvent');
