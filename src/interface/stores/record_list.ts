import type { BilingualText } from '../texts/bilingual_text';
import { createLiveRead, type LiveRead, type Sign } from './live_read';
import { keepSameItems } from './share_unchanged';

/** The daemon's records of one kind, in its order, and kept in step with single changes. */
export function createRecordList<Item extends { id: string }>(
  what: BilingualText,
  list: () => Promise<readonly Item[]>,
  signs?: readonly Sign[],
) {
  const records: LiveRead<readonly Item[]> = createLiveRead(
    what,
    async () => keepSameItems(records.known.get().value ?? [], await list()),
    signs,
  );

  function changeItems(change: (items: readonly Item[]) => readonly Item[]): void {
    const { value } = records.known.get();
    if (value) records.set(keepSameItems(value, change(value)));
    else void records.read();
  }

  return {
    ...records,

    /** The daemon's answer may leave members out. */
    patch: (id: string, changes: Partial<Item>) =>
      changeItems((items) => items.map((item) => (item.id === id ? { ...item, ...changes, id } : item))),

    /** In place of the record with its id, or at the end. */
    put: (item: Item) =>
      changeItems((items) =>
        items.some(({ id }) => id === item.id)
          ? items.map((other) => (other.id === item.id ? item : other))
          : [...items, item],
      ),

    remove: (id: string) => changeItems((items) => items.filter((item) => item.id !== id)),
  };
}
