import { atom } from 'nanostores';
import { expect, it, vi } from 'vitest';
import { activeSpaceRead } from './active_space_read';
import { createLiveRead } from './live_read';
import { perSpace } from './space_lists';

it('goes along to the space that is active, and keeps what is known of it', async () => {
  const active = atom('one');
  const asked: string[] = [];
  const names = activeSpaceRead(
    perSpace((spaceId) =>
      createLiveRead({ zh: '名称', en: 'the names' }, async () => {
        asked.push(spaceId);
        return [`of ${spaceId}`];
      }, []),
    ),
    active,
  );
  expect([names.live.get().value, asked]).toEqual([null, []]);
  const seen: (readonly string[] | null)[] = [];
  names.live.subscribe(({ value }) => seen.push(value));
  await vi.waitFor(() => expect(seen).toEqual([null, ['of one']]));
  active.set('two');
  await vi.waitFor(() => expect(seen.slice(2)).toEqual([null, ['of two']]));
  active.set('one');
  expect(seen.slice(4)).toEqual([['of one']]);
});
