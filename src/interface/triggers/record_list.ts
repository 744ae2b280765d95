import { atom, readonlyType } from 'nanostores';
import { describeReadFailure } from '../design/notify';
import { createRuns } from '../stores/latest_run';
import { createReadRepeats } from '../stores/read_repeats';
import type { BilingualText } from '../texts/bilingual_text';

interface RecordListState<Item> {
  /** In the daemon's order; none before its first answer. */
  items: readonly Item[] | null;
  /** Why the last read failed. What was read before stays. */
  error: string | null;
}

/** The daemon's records of one kind, kept in step with single changes. */
export function createRecordList<Item extends { id: string }>(
  what: BilingualText,
  read: () => Promise<Item[]>,
) {
  const state = atom<RecordListState<Item>>({ items: null, error: null });
  const startRun = createRuns();
  const repeats = createReadRepeats(state, load);

  function changeItems(change: (items: readonly Item[]) => readonly Item[]): void {
    const { items } = state.get();
    // A read from before the change knows nothing of it.
    if (!items) return void load();
    startRun();
    state.set({ items: change(items), error: null });
  }

  async function load(): Promise<void> {
    const isLatest = startRun();
    try {
      const items = await read();
      if (!isLatest()) return;
      repeats.end();
      state.set({ items, error: null });
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      state.set({ items: state.get().items, error: describeReadFailure(what, error) });
    }
  }

  return {
    state: readonlyType(state),
    load,

    /** The user doesn't want to wait until it is read again by itself. */
    retry(): Promise<void> {
      state.set({ ...state.get(), error: null });
      return load();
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
