/*
 * Describes the requests for microphone permission, the voice model, the speech engine and the
 * sending of voice chunks. Progress and transcription come back as pushes, which the table of
 * listeners describes.
 */
import type {
  MicrophonePermissionStatus,
  SpeechEngineQuestion,
  SpeechEngineStatus,
  VoiceChunk,
  VoiceModelStatus,
} from '../voice_records';
import { request } from './table_entry';

/**
 * sendVoiceChunk answers nothing, so awaiting it yields no text; onVoiceTranscriptionEvent must be
 * listened to for that. checkMicrophonePermission is a read, while requestMicrophonePermission is
 * `own`. getSpeechEngineStatus may be called without a question.
 */
export const voiceBridge = {
  checkMicrophonePermission: request<void, MicrophonePermissionStatus>(
    'desktop:check-microphone-permission',
    'reads',
  ),
  requestMicrophonePermission: request<void, boolean>('desktop:request-microphone-permission', 'own'),
  getVoiceModelStatus: request<void, VoiceModelStatus>('desktop:voice-model-status', 'reads'),
  downloadVoiceModel: request<void, boolean>('desktop:voice-model-download', 'announced'),
  getSpeechEngineStatus: request<SpeechEngineQuestion | undefined, SpeechEngineStatus>(
    'desktop:speech-engine-status',
    'reads',
  ),
  sendVoiceChunk: request<VoiceChunk, void>('desktop:voice-chunk', 'own'),
  cancelVoiceTranscription: request<string, void>('desktop:voice-cancel', 'own'),
};
