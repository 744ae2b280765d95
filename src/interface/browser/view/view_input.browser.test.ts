import { expect, it } from 'vitest';
import { followKeys } from './view_input';

it('leaves a Mac the keys that belong to it', () => {
  const field = document.createElement('textarea');
  const sent: unknown[] = [];
  const stop = followKeys(field, (input) => sent.push('key' in input && input.key), true);
  const [command, both] = [{ metaKey: true }, { metaKey: true, ctrlKey: true }];
  const ofSystem = [
    { key: 'h', ...command },
    { key: 'f', ...both },
    { key: ' ', ...both },
  ];
  const ofPage = [{ key: 'h' }, { key: 'f', ...command }, { key: ' ', ctrlKey: true }];
  const press = (keys: KeyboardEventInit) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { cancelable: true, ...keys }));
  expect([ofSystem.map(press), ofPage.map(press)]).toEqual([
    [true, true, true],
    [false, false, false],
  ]);
  expect(sent).toEqual(['h', 'f', ' ']);
  stop();
});
