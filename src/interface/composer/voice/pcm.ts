import { VOICE_SAMPLE_RATE } from '../../../shared/api/voice_records';

/** Brings a block of sound to the rate that the speech engine takes: each sample is the mean of those it covers. */
export function downsample(samples: Float32Array, rate: number): Float32Array {
  if (rate === VOICE_SAMPLE_RATE) return samples;
  const ratio = rate / VOICE_SAMPLE_RATE;
  const result = new Float32Array(Math.round(samples.length / ratio));
  let start = 0;
  for (let index = 0; index < result.length; index += 1) {
    const end = Math.min(Math.round((index + 1) * ratio), samples.length);
    let sum = 0;
    for (let covered = start; covered < end; covered += 1) sum += samples[covered] ?? 0;
    result[index] = end > start ? sum / (end - start) : 0;
    start = end;
  }
  return result;
}

/** 16-bit samples, the lower byte first. */
export function encodePcm(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const bytes = new DataView(new ArrayBuffer(samples.length * 2));
  for (const [index, sample] of samples.entries()) {
    const level = Math.max(-1, Math.min(1, sample));
    bytes.setInt16(index * 2, level * (level < 0 ? 32_768 : 32_767), true);
  }
  return new Uint8Array(bytes.buffer);
}
