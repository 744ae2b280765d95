/*
 * Checks the pace alone, with clock times passed in by hand, then the stream around it with a
 * queue in place of the page's frames. The state object carries unspent characters and the last
 * tick between frames.
 */
import { expect, test } from 'vitest';
import { createStreamTypewriter, type StreamedText } from './stream_typewriter';
import {
  createTypewriterState,
  initialTypewriterText,
  nextTypewriterFrame,
  typewriterCharsPerSecond,
} from './typewriter';

// Up to 24 characters show whole, up to 240 only 24 of them, and beyond that all but the last 120:
// 1000 - 120 = 880.
test.each([
  [20, 20],
  [200, 24],
  [1000, 880],
])('a stream that opens with %i characters shows %i at once', (length, shown) => {
  expect(initialTypewriterText('x'.repeat(length), false)).toHaveLength(shown);
  expect(initialTypewriterText('x'.repeat(length), true)).toHaveLength(length);
});

test('follows a fast stream within a second instead of falling ever further behind', () => {
  expect([0, 10, 236, 1000].map(typewriterCharsPerSecond)).toEqual([42, 47, 160, 1688]);
  const state = createTypewriterState();
  let emitted = '';
  for (let frame = 1; frame <= 600; frame += 1) {
    const target = 'x'.repeat(frame * 20); // 1,200 characters a second
    emitted = nextTypewriterFrame({
      target,
      emitted,
      state,
      nowMs: (frame * 1000) / 60,
      reducedMotion: false,
    }).nextText;
  }
  // The rate matches 1,200 characters a second at a backlog of 756: 160 + 2 * (756 - 236).
  expect(12_000 - emitted.length).toBeLessThan(1200);
});

test('earns no more than 50 ms in a stalled frame and never halves a character', () => {
  const state = createTypewriterState();
  const frame = (target: string, emitted: string, nowMs: number) =>
    nextTypewriterFrame({ target, emitted, state, nowMs, reducedMotion: false }).nextText;
  const target = `a${'😀'.repeat(100)}`;
  expect(frame(target, 'a', 0)).toBe('a😀');
  // Capped at 50 ms, 141 a second earns 7.05, which with the 0.37 left over gives 7. The cut at 10
  // would halve an emoji, so it moves to 11.
  expect(frame(target, 'a😀', 10_000)).toBe(`a${'😀'.repeat(5)}`);
});

test('starts anew with another stream, ends at once, and shows a text that was replaced', () => {
  const frames: ((nowMs: number) => void)[] = [];
  let nowMs = 0;
  const typewriter = createStreamTypewriter({
    requestFrame(callback) {
      frames.push(callback);
      return () => frames.splice(frames.indexOf(callback), 1);
    },
    prefersReducedMotion: () => false,
  });
  const update = (change: Partial<StreamedText>) => {
    const streamed = { text: '', streaming: true, streamId: 'a', ...change };
    const early = typewriter.textFor(streamed);
    typewriter.update(streamed);
    return [early.length, typewriter.textFor(streamed).length];
  };
  const drawFrame = () => {
    nowMs += 50;
    frames.shift()?.(nowMs);
    return typewriter.shown.get();
  };

  expect(update({ text: 'x'.repeat(200) })).toEqual([24, 24]);
  expect(drawFrame().length).toBeGreaterThan(24);
  expect(frames).toHaveLength(1);
  expect(update({ text: 'y'.repeat(300), streamId: 'b' })).toEqual([180, 180]);
  update({ text: 'edited', streamId: 'b' });
  // The shown y's are no beginning of the new text, so one frame replaces them whole.
  expect(drawFrame()).toBe('edited');
  update({ text: 'edited and more words than before', streamId: 'b' });
  // Ending the stream calls off the frame that the longer text had asked for, which leaves the
  // queue empty.
  expect(update({ text: 'the end', streaming: false, streamId: 'b' })).toEqual([7, 7]);
  expect(frames).toEqual([]);
});
