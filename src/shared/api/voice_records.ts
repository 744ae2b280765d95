/** Mono, in 16 bits. */
export const VOICE_SAMPLE_RATE = 16_000;
/** Two minutes. */
export const MAX_RECORDING_BYTES = 3_840_000;

export interface MicrophonePermissionStatus {
  status: 'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown';
  canRecord: boolean;
}

export interface VoiceModelStatus {
  exists: boolean;
  valid: boolean;
  sizeBytes: number;
  modelPath: string;
  downloading: boolean;
}

export interface SpeechEngineQuestion {
  /** Whether program and model are there, at once; not whether the one can load the other. */
  isQuick: boolean;
}

export interface SpeechEngineStatus {
  ready: boolean;
  engine: string;
  modelPath: string;
  isOfflineOnly: boolean;
  error?: string;
}

/** A piece of a recording: 16-bit samples, 16,000 a second, one channel. */
export interface VoiceChunk {
  recordingId: string;
  format?: string;
  audioPayload?: Uint8Array<ArrayBuffer>;
  isFinalChunk: boolean;
}

export interface VoiceTranscriptionEvent {
  recordingId: string;
  state: 'listening' | 'processing' | 'completed' | 'error' | 'cancelled';
  draftText?: string;
  durationMs?: number;
  errorCode?: 'BUFFER_OVERFLOW' | 'ENGINE_FAULT' | 'TIMEOUT' | 'CANCELLED';
  errorMessage?: string;
}

export interface VoiceModelDownloadProgress {
  bytesDownloaded: number;
  /** 0 when the server names no length. */
  totalBytes: number;
  percent: number;
}
