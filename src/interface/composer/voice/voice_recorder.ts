/*
 * Captures the microphone through a Web Audio graph and turns each block of samples into a chunk
 * for the caller. The chunks of one recording share a recordingId, and a normal stop closes them
 * with an empty final chunk, while a cancel sends nothing more. The isRecording flag makes every
 * way of ending take effect once. Whatever gets opened adds its own undo step to a list, which
 * runs backwards at the end or when the setup fails.
 */
import { MAX_RECORDING_BYTES, type VoiceChunk } from '../../../shared/api/voice_records';
import { downsample, encodePcm } from './pcm';

const FORMAT = 'pcm_16k_s16le_mono';
const MAX_DURATION_MS = 120_000;
const BLOCK_SIZE = 4096;
const FFT_SIZE = 256;

export interface VoiceRecorderCallbacks {
  onChunk(chunk: VoiceChunk): void;
  /** From 0 to 100, with every frame. */
  onVolumeChange(level: number): void;
  /** The recording has stopped by itself. */
  onMaxDurationReached(): void;
}

export interface VoiceRecording {
  recordingId: string;
  /** Ends it with the last chunk. */
  stop(): void;
  /** Ends it without one. */
  cancel(): void;
}

function makeRecordingId(): string {
  // Short random fractions are filled up with zeros: 0.5 is "0.i" in base 36, which gives
  // "i000000".
  const random = Math.random().toString(36).slice(2, 9).padEnd(7, '0');
  return `rec_${Date.now()}_${random}`;
}

async function openMicrophone(): Promise<MediaStream> {
  if (!navigator.mediaDevices?.getUserMedia) {
    // The same error name the browser uses when it finds no device, so the caller's handling by
    // name covers both.
    throw new DOMException('navigator.mediaDevices.getUserMedia is not supported.', 'NotFoundError');
  }
  return navigator.mediaDevices.getUserMedia({
    audio: { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true },
  });
}

/** Records the microphone and hands the sound on in chunks as it comes. */
export async function startVoiceRecording(callbacks: VoiceRecorderCallbacks): Promise<VoiceRecording> {
  const recordingId = makeRecordingId();
  const stream = await openMicrophone();
  const releases = [
    () => {
      for (const track of stream.getTracks()) track.stop();
    },
  ];
  let isRecording = true;
  let byteCount = 0;

  /** Answers whether there was something to end. */
  function end(): boolean {
    if (!isRecording) return false;
    isRecording = false;
    // Backwards, so that the frame loop, the timer and the audio nodes end before the context
    // closes and the microphone's tracks stop.
    for (const release of releases.reverse()) release();
    return true;
  }

  function stop(): void {
    if (!end()) return;
    callbacks.onChunk({ recordingId, format: FORMAT, audioPayload: new Uint8Array(), isFinalChunk: true });
  }

  function stopByItself(): void {
    if (!isRecording) return;
    // The final chunk goes out before the callback, so the caller hears of the end when the sound
    // is already complete.
    stop();
    callbacks.onMaxDurationReached();
  }

  try {
    const context = new AudioContext();
    releases.push(() => void context.close());
    if (context.state === 'suspended') await context.resume();
    const source = context.createMediaStreamSource(stream);
    const analyser = context.createAnalyser();
    analyser.fftSize = FFT_SIZE;
    const processor = context.createScriptProcessor(BLOCK_SIZE, 1, 1);
    source.connect(analyser);
    source.connect(processor);
    // Browsers may not call a script processor that leads nowhere; its output is never written, so
    // nothing is heard.
    processor.connect(context.destination);
    releases.push(() => {
      processor.onaudioprocess = null;
      processor.disconnect();
      analyser.disconnect();
      source.disconnect();
    });
    processor.onaudioprocess = ({ inputBuffer }) => {
      if (!isRecording) return;
      const audioPayload = encodePcm(downsample(inputBuffer.getChannelData(0), context.sampleRate));
      // The block that would pass the limit is dropped whole, and the recording ends with what was
      // sent before.
      if (byteCount + audioPayload.length > MAX_RECORDING_BYTES) {
        stopByItself();
        return;
      }
      byteCount += audioPayload.length;
      callbacks.onChunk({ recordingId, format: FORMAT, audioPayload, isFinalChunk: false });
    };

    const timer = setTimeout(stopByItself, MAX_DURATION_MS);
    releases.push(() => clearTimeout(timer));
    // The microphone was unplugged, or is forbidden by now.
    for (const track of stream.getTracks()) track.addEventListener('ended', stopByItself);
    const bins = new Uint8Array(analyser.frequencyBinCount);
    let frame = 0;
    const meter = () => {
      analyser.getByteFrequencyData(bins);
      const mean = bins.reduce((sum, bin) => sum + bin, 0) / bins.length;
      // A mean of 64 gives 50; from 128 upwards the level stays at 100.
      callbacks.onVolumeChange(Math.min(100, Math.round((mean / 128) * 100)));
      frame = requestAnimationFrame(meter);
    };
    frame = requestAnimationFrame(meter);
    releases.push(() => cancelAnimationFrame(frame));
  } catch (error) {
    end();
    throw error;
  }
  return { recordingId, stop, cancel: end };
}
