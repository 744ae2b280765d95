import { expect, it } from 'vitest';
import { withOwnChanges } from './own_changes';

it('changes, adds and removes what was changed here, and leaves the rest as it is by now', () => {
  const before = { name: 'Old', tags: ['a'], scope: { path: 'x', repo: 'r' } };
  const latest = { name: 'Old', tags: ['a', 'b'], scope: { path: 'y', repo: 'r', theirs: 1 } };
  const own = { name: 'New', tags: ['a'], scope: { path: 'x', mine: 2 } };
  expect(withOwnChanges<object>(latest, before, own)).toEqual({
    name: 'New',
    tags: ['a', 'b'],
    scope: { path: 'y', theirs: 1, mine: 2 },
  });
});
