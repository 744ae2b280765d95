import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import type { ContextSchemeId, ContextStrategy } from '../../../shared/api/context_strategy';
import type { SpaceSettings } from '../../../shared/api/space_settings';
import { normalizeContextStrategy, reorderPipeline, withChangedStrategy } from '../../data/context_strategy';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import type { FormatMessage } from '../../texts/message_formatter';

/** Quicker saves show no spinner. */
const SLOW_SAVE_MS = 180;

interface StrategyEditorState {
  /** The strategy as the user has changed it; only a save brings it to the daemon. */
  strategy: ContextStrategy;
  isSaving: boolean;
  isSlow: boolean;
  /** Until the next change. */
  isSaved: boolean;
  errorText: string | null;
}

interface StrategyEditorSurroundings {
  spaceSettings: ReadableAtom<SpaceSettings | null>;
  patchSpaceSettings(updater: (current: SpaceSettings) => SpaceSettings): Promise<SpaceSettings>;
  notify: { error(message: string): unknown };
  formatMessage: FormatMessage;
}

/** The normalised record has a fixed order of members, so its text tells equal ones. */
const textOf = (strategy: ContextStrategy) => JSON.stringify(normalizeContextStrategy(strategy));

export function createStrategyEditor(surroundings: StrategyEditorSurroundings) {
  const { spaceSettings, patchSpaceSettings, notify, formatMessage: t } = surroundings;
  const state = atom<StrategyEditorState>({
    strategy: normalizeContextStrategy(),
    isSaving: false,
    isSlow: false,
    isSaved: false,
    errorText: null,
  });
  /** The stored strategy that the edits began with. */
  let baseline = state.get().strategy;
  let isTyping = false;
  const set = changerOf(state);

  /** Takes over what is stored, unless that would undo what the user has changed. */
  function followStored(): void {
    const settings = spaceSettings.get();
    const { strategy, isSaving } = state.get();
    if (!settings || isSaving || isTyping) return;
    const stored = normalizeContextStrategy(settings.contextStrategy);
    const [storedText, ownText] = [textOf(stored), textOf(strategy)];
    if (ownText !== textOf(baseline) && ownText !== storedText) return;
    baseline = stored;
    if (ownText !== storedText) set({ strategy: stored });
  }

  function change(changes: Partial<ContextStrategy>): void {
    set({ strategy: { ...state.get().strategy, ...changes }, isSaved: false });
  }

  function move(from: number, to: number): void {
    change({ pipeline: reorderPipeline(state.get().strategy.pipeline, from, to) });
  }

  const indexOf = (schemeId: ContextSchemeId) =>
    state.get().strategy.pipeline.findIndex((scheme) => scheme.schemeId === schemeId);

  return {
    state: readonlyType(state),
    hasChanges: () => textOf(state.get().strategy) !== textOf(baseline),
    start: () => spaceSettings.subscribe(followStored),

    /** While the cursor is in a field, its text mustn't change under the user's hands. */
    setTyping(isTypingNow: boolean): void {
      isTyping = isTypingNow;
      followStored();
    },

    change,
    changeScheme(schemeId: ContextSchemeId, changes: object): void {
      const { pipeline } = state.get().strategy;
      change({
        pipeline: pipeline.map((scheme) =>
          scheme.schemeId === schemeId ? { ...scheme, ...changes } : scheme,
        ),
      });
    },

    /** Moves a step one place up or down. */
    moveBy(schemeId: ContextSchemeId, step: 1 | -1): void {
      const from = indexOf(schemeId);
      const { isSaving, strategy } = state.get();
      if (!isSaving && strategy.pipeline[from + step]) move(from, from + step);
    },

    /** Gives the scheme the place of another one. */
    moveTo: (schemeId: ContextSchemeId, targetId: ContextSchemeId) =>
      move(indexOf(schemeId), indexOf(targetId)),

    async save(): Promise<void> {
      const { strategy, isSaving } = state.get();
      if (isSaving) return;
      set({ isSaving: true, isSlow: false, isSaved: false, errorText: null });
      const timer = setTimeout(() => set({ isSlow: true }), SLOW_SAVE_MS);
      try {
        const before = baseline;
        const saved = await patchSpaceSettings((current) => ({
          contextStrategy: withChangedStrategy(
            normalizeContextStrategy(current.contextStrategy),
            before,
            strategy,
          ),
        }));
        const stored = normalizeContextStrategy(saved.contextStrategy);
        baseline = stored;
        // Changes that were made meanwhile wait for the next save.
        if (state.get().strategy === strategy) set({ strategy: stored, isSaved: true });
      } catch (error) {
        set({ errorText: formatErrorMessage(error) });
        notify.error(t('settings.space.strategySaveFailed'));
      } finally {
        clearTimeout(timer);
        set({ isSaving: false, isSlow: false });
        followStored();
      }
    },
  };
}

export type StrategyEditor = ReturnType<typeof createStrategyEditor>;
