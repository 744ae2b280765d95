import { request } from './table_entry';

export const voiceBridge = {
  checkMicrophonePermission: request<void, unknown>('desktop:check-microphone-permission'),
  requestMicrophonePermission: request<void, unknown>('desktop:request-microphone-permission'),
  getVoiceModelStatus: request<void, unknown>('desktop:voice-model-status'),
  downloadVoiceModel: request<void, unknown>('desktop:voice-model-download'),
  getSpeechEngineStatus: request<void, unknown>('desktop:speech-engine-status'),
  sendVoiceChunk: request<unknown, unknown>('desktop:voice-chunk'),
  cancelVoiceTranscription: request<unknown, unknown>('desktop:voice-cancel'),
};
