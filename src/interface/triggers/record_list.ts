import { atom, readonlyType } from 'nanostores';
import { formatErrorMessage } from '../design/notify';
import { createRuns } from '../stores/latest_run';

interface RecordListState<Item> {
  /** In the daemon's order; none before its first answer. */
  items: readonly Item[] | null;
  /** Why the last read failed. What was read before stays. */
  error: string | null;
}

/** The daemon's records of one kind, kept in step with single changes. */
export function createRecordList<Item extends { id: string }>(read: () => Promise<Item[]>) {
  const state = atom<RecordListState<Item>>({ items: null, error: null });
  const startRun = createRuns();

  function changeItems(change: (items: readonly Item[]) => readonly Item[]): void {
    startRun(); // A read from before the change knows nothing of it.
    const { items } = state.get();
    if (items) state.set({ items: change(items), error: null });
  }

  return {
    state: readonlyType(state),

    async load(): Promise<void> {
      const isLatest = startRun();
      const next = await read().then(
        (items) => ({
          items,
          error: null,
        }),
        (error) => ({ items: state.get().items, error: formatErrorMessage(error) }),
      );
      if (isLatest()) state.set(next);
    },

    /** The daemon's answer may leave members out. */
    change: (id: string, changes: Partial<Item>) =>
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
