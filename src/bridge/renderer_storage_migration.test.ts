/*
 * Runs the migration on a storage in memory and compares the whole content afterwards. The storage
 * counts its changes and can make chosen ones fail, so the tests can break the move at each step,
 * and also break the way back.
 */
import { describe, expect, it } from 'vitest';
import { type KeyStorage, migrateTessarinRendererStorage } from './renderer_storage_migration';

const MARKER = 'tessarin.renderer_storage_migration.v1';

/** A storage whose changes fail from the given one on, for as many as given. */
function createStorage(content: Record<string, string>, failFrom = Number.POSITIVE_INFINITY, failures = 1) {
  const entries = new Map(Object.entries(content));
  let changes = 0;
  function change(action: () => void) {
    changes += 1;
    // Failed changes count as well: with `failFrom` 4 and `failures` 2, changes four and five
    // throw and the sixth works again. The throw comes before the action, so a failed change
    // leaves the entries untouched.
    if (changes >= failFrom && changes < failFrom + failures) throw new Error('The storage is full.');
    action();
  }
  const storage: KeyStorage = {
    get length() {
      return entries.size;
    },
    key: (position) => [...entries.keys()][position] ?? null,
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, value) => change(() => entries.set(key, value)),
    removeItem: (key) => change(() => entries.delete(key)),
  };
  return { storage, read: () => Object.fromEntries(entries) };
}

const legacy = {
  'yurn-locale': 'en-US',
  'yurn.session.model_choice.s1': '{}',
  'yurn.unknown': 'stays',
  'tessarin-locale': 'en-US',
  other: 'x',
};

describe('the move of the earlier storage keys', () => {
  it.each([
    ['an empty storage', {}, { [MARKER]: '1' }],
    [
      'earlier keys, one of them already there',
      legacy,
      {
        'tessarin-locale': 'en-US',
        'tessarin.session.model_choice.s1': '{}',
        'yurn.unknown': 'stays',
        other: 'x',
        [MARKER]: '1',
      },
    ],
    [
      'a setting that was changed under its new name',
      { 'yurn-locale': 'en-US', 'tessarin-locale': 'zh-CN' },
      { 'tessarin-locale': 'zh-CN', [MARKER]: '1' },
    ],
    [
      'a marker of no known version',
      { 'yurn-locale': 'en-US', [MARKER]: '' },
      { 'tessarin-locale': 'en-US', [MARKER]: '1' },
    ],
    ['a move that is done', { ...legacy, [MARKER]: '1' }, { ...legacy, [MARKER]: '1' }],
  ])('handles %s', (_name, before, after) => {
    const { storage, read } = createStorage(before);
    migrateTessarinRendererStorage(storage);
    expect(read()).toEqual(after);
  });

  // The move above takes four changes: one new key, two removals and the marker.
  it.each([1, 2, 3, 4])('leaves everything as it was when change %i fails', (failing) => {
    const { storage, read } = createStorage(legacy, failing);
    expect(() => migrateTessarinRendererStorage(storage)).toThrow('original keys restored');
    // Keys that were written back now stand at the end of the map; the comparison doesn't look at
    // their order.
    expect(read()).toEqual(legacy);
  });

  it('keeps the new copies when an old key cannot be written back', () => {
    // Change 4 is the marker, change 5 the return of `yurn-locale`, and both fail. Change 6 still
    // brings back `yurn.session.model_choice.s1`. As one source is missing, no new key is removed:
    // '{}' is there twice, and 'en-US' only under `tessarin-locale`.
    const { storage, read } = createStorage(legacy, 4, 2);
    expect(() => migrateTessarinRendererStorage(storage)).toThrow('rollback incomplete');
    expect(Object.values(read()).sort()).toEqual(['en-US', 'stays', 'x', '{}', '{}'].sort());
  });
});
