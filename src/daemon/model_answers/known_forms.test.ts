/*
 * Checks with a clock set by hand how long KnownForms keeps what it was taught, and for which
 * effort.
 */
import { expect, test } from 'vitest';
import { HOUR_MS } from '../../shared/durations';
import { scriptedModels } from '../providers/scripted_models';
import { KnownForms } from './known_forms';
import { firstForm } from './request_form';

// The second note, a millisecond before the hour is over, must not start the hour again: it still
// counts from 0, so at HOUR_MS the refusals are forgotten while the address stays 1.
test('what a model didn’t take is tried again for another effort, and all of it after an hour', () => {
  let now = 0;
  const form = new KnownForms(() => now);
  const ask = (reasoningEffort: string) => ({ model: scriptedModels[0], reasoningEffort, serviceTier: null });
  const { signal } = new AbortController();
  const first = firstForm('openai-compatible', '', 'm');
  const learned = { ...first, address: 1, tuning: 1, takesFunctions: false, refusedPictures: ['large'] };
  form.note('m', ask('max'), { form: learned, next: learned }, signal);
  now = HOUR_MS - 1;
  form.note('m', ask('max'), { form: learned, next: learned }, signal);
  expect(form.find('m', ask('max'), signal)).toEqual(learned);
  expect(form.find('m', ask('low'), signal)).toEqual({ ...learned, tuning: 0 });
  now = HOUR_MS;
  expect(form.find('m', ask('max'), signal)).toEqual({ ...first, address: 1 });
});
