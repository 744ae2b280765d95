/*
 * Connects a page's voice requests to the voice service. Answers return through the gate, while
 * download progress and transcription events are pushed to the window that made the request. Audio
 * arrives untyped and is checked and converted before the service sees it.
 */
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { voiceBridge } from '../../../shared/api/bridge/voice.bridge';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import type { VoiceTranscriptionEvent } from '../../../shared/api/voice_records';
import type { AudioChunk, VoiceBizService } from '../../bizservice/voice/voice_bizservice';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { pushToPage } from '../../bizservice/window/window_push';
import type { IpcGate } from './gate';

export function registerVoiceIpc(gate: IpcGate, voice: VoiceBizService): void {
  // Takes the binding first and the event later, so the service gets a plain callback that is
  // already tied to the window behind the chunk or the cancellation.
  const reportTo =
    ({ window }: WindowBinding) =>
    (event: VoiceTranscriptionEvent) =>
      pushToPage(window, pushesBridge.onVoiceTranscriptionEvent, event);

  gate.handle(voiceBridge.checkMicrophonePermission, () => voice.checkMicrophonePermission());
  gate.handle(voiceBridge.requestMicrophonePermission, () => voice.checkMicrophonePermission().canRecord);
  gate.handle(voiceBridge.getVoiceModelStatus, () => voice.getVoiceModelStatus());
  gate.handle(voiceBridge.downloadVoiceModel, async ({ window }) => {
    // Awaited so that true is answered only after the download has resolved; a rejection passes on
    // to the gate.
    await voice.downloadVoiceModel((progress) =>
      pushToPage(window, pushesBridge.onVoiceModelProgress, progress),
    );
    return true;
  });
  gate.handle(voiceBridge.getSpeechEngineStatus, (_binding, question) =>
    voice.getSpeechEngineStatus(recordOf(question).isQuick === true),
  );
  gate.handle(voiceBridge.sendVoiceChunk, (binding, payload) =>
    voice.handleAudioChunk(readChunk(payload, binding), reportTo(binding)),
  );
  gate.handle(voiceBridge.cancelVoiceTranscription, (binding, recordingId) => {
    if (typeof recordingId === 'string') voice.cancelTranscription(recordingId, reportTo(binding));
  });
}

/**
 * Refuses a payload without a text recordingId. Audio in an unknown form becomes undefined instead
 * of failing, and isFinalChunk counts only when it is exactly true.
 */
function readChunk(payload: unknown, { windowId }: WindowBinding): AudioChunk {
  if (!isRecord(payload) || typeof payload.recordingId !== 'string')
    throw new Error('[INVALID_ARGUMENT] recordingId must be a text.');
  const { recordingId, audioPayload, isFinalChunk } = payload;
  // A plain list becomes bytes, each wrapped to eight bits: [1, 256] gives 1 and 0.
  const audio = Array.isArray(audioPayload) ? Uint8Array.from(audioPayload) : audioPayload;
  return {
    recordingId,
    windowId,
    audio: audio instanceof Uint8Array ? audio : undefined,
    isFinalChunk: isFinalChunk === true,
  };
}
