import { map, readonlyType } from 'nanostores';
import { describeReadFailure, formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { createReadRepeats } from '../../stores/read_repeats';
import type { BilingualText } from '../../texts/bilingual_text';

type ActivityAction = 'trigger' | 'toggle' | 'open-session';

interface ActivityState<Entry> {
  entries: readonly Entry[];
  isLoading: boolean;
  loadError: string;
  /** The action under way; others are dropped meanwhile. */
  busyAction: ActivityAction | null;
  actionError: string;
  /** The switch as the user has set it, while the change is on its way. */
  pendingSwitch: boolean | null;
}

const LOOK_AGAIN_MS = 2_000;

const describe = (error: unknown) => formatErrorMessage(error, String(error));

/** The past runs or events of a job or connector, and the user's actions on it. */
export function createActivityStore<Entry extends { id: string }>(
  what: BilingualText,
  load: () => Promise<Entry[]>,
) {
  const state = map<ActivityState<Entry>>({
    entries: [],
    isLoading: true,
    loadError: '',
    busyAction: null,
    actionError: '',
    pendingSwitch: null,
  });
  const change = changerOf(state);
  const startLoad = createRuns();
  const repeats = createReadRepeats(state, read);
  /** Stands first until the list knows it. */
  let made: Entry | undefined;

  async function read(): Promise<void> {
    const isLatest = startLoad();
    try {
      const entries = await load();
      if (!isLatest()) return;
      repeats.end();
      if (entries.some(({ id }) => id === made?.id)) made = undefined;
      change({ entries: made ? [made, ...entries] : entries, isLoading: false, loadError: '' });
    } catch (error) {
      if (!isLatest()) return;
      repeats.noteFailure();
      change({ isLoading: false, loadError: describeReadFailure(what, error) });
    }
  }

  function reload(): Promise<void> {
    change({ isLoading: true, loadError: '' });
    return read();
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
    /** Without a sign of it, where something may have come. */
    read,
    reload,
    act,
    fail: (error: unknown) => change({ actionError: describe(error) }),

    /** Reads again while something is unfinished or due, for nothing announces its end or beginning. The answer stops that. */
    followUnfinished(isUnfinished: (entry: Entry) => boolean, isDue = () => false): () => void {
      let isReading = false;
      const timer = setInterval(async () => {
        if (isReading || state.get().isLoading) return;
        if (!isDue() && !state.get().entries.some(isUnfinished)) return;
        isReading = true;
        await read();
        isReading = false;
      }, LOOK_AGAIN_MS);
      return () => clearInterval(timer);
    },

    start: (run: () => Promise<Entry>): Promise<void> =>
      act('trigger', async () => {
        const started = await run();
        made = started;
        change({ entries: [started, ...state.get().entries.filter(({ id }) => id !== started.id)] });
        await reload();
      }),

    toggle: (isOn: boolean, write: (isOn: boolean) => Promise<void>): Promise<void> =>
      act('toggle', async () => {
        change({ pendingSwitch: isOn });
        await write(isOn).finally(() => change({ pendingSwitch: null }));
      }),
  };
}
