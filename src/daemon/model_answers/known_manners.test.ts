/*
 * Moves a clock by hand to check how long what was noted of a model holds, and for which reasoning
 * effort.
 */
import { expect, test } from 'vitest';
import { HOUR_MS } from '../../shared/durations';
import { scriptedModels } from '../providers/scripted_models';
import { KnownManners } from './known_manners';
import { firstManners } from './manners';

test('what a model didn’t take is tried again for another effort, and all of it after an hour', () => {
  let now = 0;
  const manners = new KnownManners(() => now);
  const ask = (reasoningEffort: string) => ({ model: scriptedModels[0], reasoningEffort, serviceTier: null });
  const { signal } = new AbortController();
  const first = firstManners('openai-compatible', '', 'm');
  const learned = { ...first, address: 1, tuning: 1, takesFunctions: false, refusedPictures: ['large'] };
  manners.note('m', ask('max'), { manners: learned, next: learned }, signal);
  now = HOUR_MS - 1;
  // Noted once more a millisecond before the hour is up, and still gone at `HOUR_MS`: the same
  // refusal told again doesn't prolong the hour. The address outlasts it, while tuning, functions
  // and refused pictures start afresh.
  manners.note('m', ask('max'), { manners: learned, next: learned }, signal);
  expect(manners.find('m', ask('max'), signal)).toEqual(learned);
  expect(manners.find('m', ask('low'), signal)).toEqual({ ...learned, tuning: 0 });
  now = HOUR_MS;
  expect(manners.find('m', ask('max'), signal)).toEqual({ ...first, address: 1 });
});
