import type {
  MicrophonePermissionStatus,
  SpeechEngineStatus,
  VoiceChunk,
  VoiceModelStatus,
} from '../voice_records';
import { request } from './table_entry';

export const voiceBridge = {
  checkMicrophonePermission: request<void, MicrophonePermissionStatus>('desktop:check-microphone-permission'),
  requestMicrophonePermission: request<void, boolean>('desktop:request-microphone-permission'),
  getVoiceModelStatus: request<void, VoiceModelStatus>('desktop:voice-model-status'),
  downloadVoiceModel: request<void, boolean>('desktop:voice-model-download'),
  getSpeechEngineStatus: request<void, SpeechEngineStatus>('desktop:speech-engine-status'),
  sendVoiceChunk: request<VoiceChunk, void>('desktop:voice-chunk'),
  cancelVoiceTranscription: request<string, void>('desktop:voice-cancel'),
};
