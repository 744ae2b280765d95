import { atom } from 'nanostores';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createReadRepeats } from './read_repeats';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** A read that works once the daemon does, and notes when it was done. */
function createReading() {
  const shown = atom('');
  const at: number[] = [];
  const daemon = { works: false };
  const told: boolean[] = [];
  const begin = Date.now();
  const read = () => {
    at.push((Date.now() - begin) / 1000);
    if (daemon.works) repeats.end();
    else told.push(repeats.noteFailure());
  };
  const repeats = createReadRepeats(shown, read);
  return { shown, at, daemon, told, read };
}

it('reads again more and more seldom until the daemon answers, and has one failure told', () => {
  const { shown, at, daemon, told, read } = createReading();
  shown.listen(() => {});
  read();
  vi.advanceTimersByTime(100_000);
  daemon.works = true;
  vi.advanceTimersByTime(100_000);
  expect(at).toEqual([0, 2, 6, 14, 30, 60, 90, 120]);
  expect(told).toEqual([true, false, false, false, false, false, false]);
});

it('waits while nobody looks, and reads soon when somebody does again', () => {
  const { shown, at, read } = createReading();
  const leave = shown.listen(() => {});
  read();
  leave();
  vi.advanceTimersByTime(60_000);
  expect(at).toEqual([0]);
  shown.listen(() => {});
  vi.advanceTimersByTime(2000);
  expect(at).toEqual([0, 62]);
});
