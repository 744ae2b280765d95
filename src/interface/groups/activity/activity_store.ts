import { map, readonlyType } from 'nanostores';
import { formatErrorMessage } from '../../design/notify';

export type ActivityAction = 'trigger' | 'toggle' | 'open-session';

export interface ActivityState<Entry> {
  entries: readonly Entry[];
  isLoading: boolean;
  loadError: string;
  /** One action at a time; what is asked for meanwhile is dropped. */
  busyAction: ActivityAction | null;
  actionError: string;
  /** Where the user has put the switch while the change is on its way. */
  pendingSwitch: boolean | null;
}

const describe = (error: unknown) => formatErrorMessage(error, String(error));

/** What a job or connector has done, and what the user does with it. */
export function createActivityStore<Entry extends { id: string }>(load: () => Promise<Entry[]>) {
  const state = map<ActivityState<Entry>>({
    entries: [],
    isLoading: false,
    loadError: '',
    busyAction: null,
    actionError: '',
    pendingSwitch: null,
  });
  const change = (changes: Partial<ActivityState<Entry>>) => state.set({ ...state.get(), ...changes });
  let loads = 0;

  /** The entry that was just made stands first, even if the list doesn't know it yet. */
  async function reload(made?: Entry): Promise<void> {
    loads += 1;
    const ownLoad = loads;
    change({ isLoading: true, loadError: '' });
    try {
      const entries = await load();
      if (ownLoad !== loads) return;
      const isMissing = made && !entries.some(({ id }) => id === made.id);
      change({ entries: isMissing ? [made, ...entries] : entries, isLoading: false });
    } catch (error) {
      if (ownLoad === loads) change({ isLoading: false, loadError: describe(error) });
    }
  }

  async function act(busyAction: ActivityAction, action: () => Promise<unknown>): Promise<void> {
    if (state.get().busyAction) return;
    change({ busyAction, actionError: '' });
    try {
      await action();
    } catch (error) {
      change({ actionError: describe(error) });
    } finally {
      change({ busyAction: null });
    }
  }

  return {
    state: readonlyType(state),
    reload,
    act,
    fail: (error: unknown) => change({ actionError: describe(error) }),

    start: (run: () => Promise<Entry>): Promise<void> =>
      act('trigger', async () => {
        const made = await run();
        change({ entries: [made, ...state.get().entries.filter(({ id }) => id !== made.id)] });
        await reload(made);
      }),

    toggle: (isOn: boolean, write: (isOn: boolean) => Promise<void>): Promise<void> =>
      act('toggle', async () => {
        change({ pendingSwitch: isOn });
        await write(isOn).finally(() => change({ pendingSwitch: null }));
      }),
  };
}
