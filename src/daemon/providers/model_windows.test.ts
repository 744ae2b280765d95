import { expect, test } from 'vitest';
import { HOUR_MS } from '../../shared/durations';
import { ModelWindows } from './model_windows';
import { type CatalogModel, scriptedModels } from './scripted_models';

const model: CatalogModel = { ...scriptedModels[0], maxContextTokens: 32_000, windowGuess: 'nearby' };

test('a refused size holds until the service tells a larger one, or for an hour', () => {
  let now = 0;
  const windows = new ModelWindows(
    () => null,
    () => now,
  );
  const measure = () => windows.fit(model).maxContextTokens;
  windows.noteTold(model, 32_768);
  windows.noteRefused(model, 4000);
  const sizes = [measure()];
  // The service tells what the model could take, however it was loaded.
  windows.noteTold(model, 32_768);
  sizes.push(measure());
  windows.noteTold(model, 65_536);
  sizes.push(measure());
  windows.noteRefused(model, 5000);
  now = HOUR_MS - 1;
  sizes.push(measure());
  now = HOUR_MS;
  sizes.push(measure());
  expect(sizes).toEqual([4000, 4000, 65_536, 5000, 65_536]);
});

test('what is refused again after a minute fills any, unless as much was answered meanwhile', () => {
  let now = 0;
  const windows = new ModelWindows(
    () => null,
    () => now,
  );
  const refuse = (tokens: number, after: number) => {
    now += after;
    return windows.fillsEveryMinute(model, tokens);
  };
  expect([refuse(9000, 0), refuse(9100, 30_000)]).toEqual([false, false]);
  windows.noteAnswered(model, 500);
  expect(refuse(9200, 31_000)).toBe(true);
  // Another conversation has only come into a busy minute.
  expect(refuse(3000, HOUR_MS)).toBe(false);
  windows.noteAnswered(model, 3000);
  expect(refuse(3000, HOUR_MS)).toBe(false);
  // A service is busy for more than a minute, too.
  windows.noteAnswered(model, 9000);
  windows.noteAnswered(model, 500);
  expect([refuse(9500, 0), refuse(9500, 61_000)]).toEqual([false, false]);
});

test('the usual size is that of models whose service tells none', () => {
  const windows = new ModelWindows(() => 100_000);
  expect(windows.fit(model)).toMatchObject({ maxContextTokens: 100_000, windowGuess: 'nearby' });
  windows.noteTold(model, 8192);
  expect(windows.fit(model)).toEqual({ ...scriptedModels[0], maxContextTokens: 8192, maxOutputTokens: 2048 });
});
