/*
 * Collects the audio chunks of each recording, has a speech program transcribe them after the last
 * one, and reports each state through a callback. A recording stays in the map until its outcome
 * is there, it is cancelled, it grows too large or its window ends. Its AbortController ties the
 * map to the running transcription: cancelling, ending a window's recordings and disposing all
 * abort it, and an outcome that comes later is dropped.
 */
import { messageOf } from '../../../shared/api/failure';
import {
  MAX_RECORDING_BYTES,
  type MicrophonePermissionStatus,
  type SpeechEngineStatus,
  type VoiceModelDownloadProgress,
  type VoiceModelStatus,
  type VoiceTranscriptionEvent,
} from '../../../shared/api/voice_records';
import { SpeechModel } from '../../call/speech/speech_model';
import { BYTES_PER_SECOND, findWhisperCli, transcribe } from '../../call/speech/speech_program';
import { voiceTexts } from '../../common/texts/voice_texts';

const SHORTEST_RECORDING_BYTES = 9600;
const DEFAULT_STT_TIMEOUT_MS = 30_000;
/** A busy machine writes down slower than one speaks. */
const MOST_TIMES_AS_LONG = 3;

interface VoiceServiceOptions {
  /** The folder in which the application's package may hold the speech program. */
  resourcesPath: string;
  environment?: NodeJS.ProcessEnv;
  /** A long recording has longer. */
  timeoutMs?: number;
  minModelBytes?: number;
}

/** A piece of a recording, checked. */
export interface AudioChunk {
  recordingId: string;
  /** Whose page records. */
  windowId: string;
  audio: Uint8Array | undefined;
  isFinalChunk: boolean;
}

type VoiceReport = Omit<VoiceTranscriptionEvent, 'recordingId'>;
type ReportEvent = (event: VoiceTranscriptionEvent) => void;

interface Recording {
  windowId: string;
  chunks: Uint8Array[];
  bytes: number;
  cancellation: AbortController;
}

/** Turns recordings into text with a program on this machine. Nothing that is said leaves it. */
export class VoiceBizService {
  private readonly recordings = new Map<string, Recording>();
  /**
   * Kept apart from the recordings, so that dispose can also wait for work whose recording was
   * cancelled and has left the map.
   */
  private readonly transcriptions = new Set<Promise<void>>();
  private readonly model: SpeechModel;
  private readonly timeoutMs: number;

  constructor(private readonly options: VoiceServiceOptions) {
    // findProgram is a field declared further down, but field initializers run before this body,
    // so it is set. As an arrow function it keeps its this when it is passed on.
    this.model = new SpeechModel(this.findProgram, options.environment, options.minModelBytes);
    // A timeout of 0 counts as not given and falls back to the default, which ?? wouldn't do.
    this.timeoutMs = options.timeoutMs || DEFAULT_STT_TIMEOUT_MS;
  }

  /** The desktop has no word in this: the system asks the user when the page starts to record. */
  checkMicrophonePermission(): MicrophonePermissionStatus {
    return { status: 'not-determined', canRecord: true };
  }

  getVoiceModelStatus(): Promise<VoiceModelStatus> {
    return this.model.getStatus();
  }

  downloadVoiceModel(onProgress: (progress: VoiceModelDownloadProgress) => void): Promise<void> {
    return this.model.download(onProgress);
  }

  /**
   * Names one cause at a time: a missing program first, then a damaged model if its file exists,
   * then a missing one. The model's path is given in each case.
   */
  async getSpeechEngineStatus(isQuick: boolean): Promise<SpeechEngineStatus> {
    const program = this.findProgram();
    const { exists, valid, sizeBytes, modelPath } = await this.model.getStatus(isQuick);
    const status = { engine: 'whisper-cli', modelPath, isOfflineOnly: true };
    const fail = (error: string) => ({ ready: false, ...status, error });
    const texts = voiceTexts();
    if (!program) return fail(texts.noProgram);
    if (valid) return { ready: true, ...status };
    return fail(exists ? texts.damagedModel(modelPath, sizeBytes) : texts.noModel(modelPath));
  }

  /** The first chunk begins a recording. With the last one, completes when the text has been reported. */
  async handleAudioChunk(chunk: AudioChunk, report: ReportEvent): Promise<void> {
    const { recordingId, windowId, audio, isFinalChunk } = chunk;
    const tell = (event: VoiceReport) => report({ recordingId, ...event });
    let recording = this.recordings.get(recordingId);
    if (!recording) {
      recording = { windowId, chunks: [], bytes: 0, cancellation: new AbortController() };
      this.recordings.set(recordingId, recording);
      tell({ state: 'listening' });
    }
    // A chunk may come without audio, so a bare final chunk can end a recording.
    if (audio) {
      recording.chunks.push(audio);
      recording.bytes += audio.length;
    }
    // Checked before the final flag, so a last chunk that goes over the limit ends in the error
    // and isn't transcribed. Exactly MAX_RECORDING_BYTES still passes.
    if (recording.bytes > MAX_RECORDING_BYTES) {
      this.recordings.delete(recordingId);
      tell({
        state: 'error',
        errorCode: 'BUFFER_OVERFLOW',
        errorMessage: voiceTexts().tooLong,
      });
      return;
    }
    if (!isFinalChunk) return;

    tell({ state: 'processing' });
    // The recording stays in the map during this work, so that cancelTranscription and
    // endRecordings can still find and abort it.
    const work = this.processFinalTranscription(recording).then((outcome) => {
      // Whoever cancelled it has been told, and nobody hears of it again.
      if (recording.cancellation.signal.aborted) return;
      this.recordings.delete(recordingId);
      tell(outcome);
    });
    this.transcriptions.add(work);
    // The work leaves the set even if it fails, so the set holds only what still runs.
    await work.finally(() => this.transcriptions.delete(work));
  }

  /**
   * Reports at once, without waiting for the program to stop. An id that is unknown or already
   * finished is ignored, so no second outcome follows.
   */
  cancelTranscription(recordingId: string, report: ReportEvent): void {
    const recording = this.recordings.get(recordingId);
    if (!recording) return;
    this.recordings.delete(recordingId);
    recording.cancellation.abort();
    report({
      recordingId,
      state: 'cancelled',
      errorCode: 'CANCELLED',
      errorMessage: voiceTexts().cancelled,
    });
  }

  /** The window's page has ended: nobody is left to take the words. */
  endRecordings(ofWindowId: string): void {
    // A Map may lose entries while it is gone over; the loop goes on with the rest.
    for (const [recordingId, { windowId, cancellation }] of this.recordings) {
      if (windowId !== ofWindowId) continue;
      this.recordings.delete(recordingId);
      cancellation.abort();
    }
  }

  /** Ends every recording and download without a word to the windows. */
  async dispose(): Promise<void> {
    // Aborting comes before clearing, which would lose the controllers, and lets the
    // transcriptions awaited below end early.
    for (const { cancellation } of this.recordings.values()) cancellation.abort();
    this.recordings.clear();
    await Promise.all([this.model.abortDownload(), ...this.transcriptions]);
  }

  private readonly findProgram = (): string | undefined =>
    findWhisperCli(this.options.resourcesPath, this.options.environment);

  /**
   * Gives the outcome as a value and leaves the reporting to handleAudioChunk; what transcribe
   * throws becomes an error report.
   */
  private async processFinalTranscription(recording: Recording): Promise<VoiceReport> {
    const { chunks, bytes, cancellation } = recording;
    const fail = (
      errorMessage: string,
      errorCode: VoiceReport['errorCode'] = 'ENGINE_FAULT',
    ): VoiceReport => ({
      state: 'error',
      errorCode,
      errorMessage,
    });
    const durationMs = Math.round((bytes / BYTES_PER_SECOND) * 1000);
    // Too short is no error: it completes with an empty draft and a message, before program or
    // model are looked for. 9599 bytes are too few, 9600 are enough.
    if (bytes < SHORTEST_RECORDING_BYTES)
      return { state: 'completed', draftText: '', durationMs, errorMessage: voiceTexts().tooShort };
    const program = this.findProgram();
    if (!program) return fail(voiceTexts().programGone);
    const { valid, modelPath } = await this.model.getStatus();
    if (!valid) return fail(voiceTexts().modelUnready);

    // The limit grows with the recording: 20 s of speech get 60 s, while 5 s would get 15 and so
    // keep the default of 30.
    const timeoutMs = Math.max(this.timeoutMs, MOST_TIMES_AS_LONG * durationMs);
    const limit = AbortSignal.timeout(timeoutMs);
    // Either signal ends the transcription; the limit stays a signal of its own so that the catch
    // can tell a timeout from other failures.
    const signal = AbortSignal.any([cancellation.signal, limit]);
    try {
      const draftText = await transcribe(program, modelPath, Buffer.concat(chunks), signal);
      return { state: 'completed', draftText, durationMs };
    } catch (error) {
      // A cancelled run usually ends here as a failure too, but handleAudioChunk drops that
      // outcome.
      if (!limit.aborted) return fail(voiceTexts().failed(messageOf(error)));
      const seconds = Math.round(timeoutMs / 1000);
      return fail(voiceTexts().timedOut(seconds), 'TIMEOUT');
    }
  }
}
