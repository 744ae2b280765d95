import { type FrameTier, frameTierOf } from '../../../../shared/api/perf_history';
import { roundTo, snapCeilingFps } from './frame_baseline';

/** The frames of one stretch of time, added up. */
export interface FrameTally {
  startUnixMs: number;
  firstFrameAtMs: number;
  frames: number;
  maxFrameMs: number;
  /** As many as the display could have shown. */
  expectedFrames: number;
  sampledDurationMs: number;
}

export interface FrameFigures {
  frames: number;
  sampleDurationMs: number;
  avgFps: number;
  maxFrameMs: number;
  dropRatio: number;
  tier: FrameTier;
  ceilingFps: number;
}

/** Begins a tally of the period around a time. */
export const startTally = (periodMs: number, now: number): FrameTally => ({
  startUnixMs: Math.floor(now / periodMs) * periodMs,
  firstFrameAtMs: now,
  frames: 0,
  maxFrameMs: 0,
  expectedFrames: 0,
  sampledDurationMs: 0,
});

export function addFrame(tally: FrameTally, periodMs: number, intervalMs: number, baselineMs: number): void {
  const counted = Math.min(intervalMs, periodMs);
  tally.frames += 1;
  tally.maxFrameMs = Math.max(tally.maxFrameMs, intervalMs);
  tally.expectedFrames += counted / baselineMs;
  tally.sampledDurationMs += counted;
}

/** Nothing as long as there are too few frames to tell a rate. */
export function computeFrameStats(
  tally: FrameTally,
  periodMs: number,
  now: number,
): FrameFigures | undefined {
  const wallMs = Math.min(tally.startUnixMs + periodMs, now) - tally.firstFrameAtMs;
  const { frames, expectedFrames, sampledDurationMs } = tally;
  if (wallMs <= 0 || frames < 2) return undefined;
  const maxFrameMs = roundTo(tally.maxFrameMs, 1);
  const dropRatio = Math.max(0, 1 - frames / expectedFrames);
  const sampledSeconds = sampledDurationMs / 1000;
  const ceilingFps = snapCeilingFps(expectedFrames / sampledSeconds);
  return {
    frames,
    sampleDurationMs: Math.round(wallMs),
    // Between two inputs nobody counts frames; that time says nothing about their rate.
    avgFps: Math.min(roundTo(frames / sampledSeconds, 1), ceilingFps),
    maxFrameMs,
    dropRatio: roundTo(dropRatio, 3),
    tier: frameTierOf(dropRatio, maxFrameMs),
    ceilingFps,
  };
}
