/*
 * Runs the two actions that shrink the model's context, compacting and clearing, and holds the
 * state that their popover and dialog share. Each action reads the owner anew when it starts, so
 * it works on the conversation current at that moment. It then raises a busy flag, does the work,
 * tells the user how it went and lowers the flag. The preview is refreshed after a success only.
 */
import { atom } from 'nanostores';
import type { CONTEXT_COMPACT_STRATEGIES } from '../../data/context_strategy';
import { clearSessionContext, compactSession } from '../../data/session_operations';
import { formatErrorMessage, notify } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { formatCount } from '../../texts/formats';
import { formatMessage } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import { getComposerTexts } from '../composer_texts';

type CompactStrategy = (typeof CONTEXT_COMPACT_STRATEGIES)[number];

/**
 * The record covers every strategy, so one added to the list fails type checking until it has a
 * name here.
 */
export const compactStrategyKeys: Readonly<Record<CompactStrategy, MessageKey>> = {
  auto: 'settings.space.sessionCompactAuto',
  shake: 'settings.space.ctxShakeName',
  'soft-compact': 'settings.space.ctxSoftName',
  'semantic-compact': 'settings.space.ctxSemanticName',
  handoff: 'settings.space.ctxHandoffName',
  'snap-compact': 'settings.space.ctxSnapName',
};

export interface ContextOwner {
  sessionId?: string | null;
  projectId?: string | null;
  /**
   * Takes the place of the daemon's clearing when given. If it throws or rejects, the clearing
   * counts as failed.
   */
  onClearContext?(): unknown;
  /**
   * Called after the daemon has cleared the session, but not after onClearContext, whose owner
   * does the work itself.
   */
  onContextCleared?(): void;
}

interface ContextActionState {
  isCompactOpen: boolean;
  isCompacting: boolean;
  strategy: CompactStrategy;
  /** The subject that the compaction shall keep. */
  focus: string;
  isConfirmingClear: boolean;
  isClearing: boolean;
}

/** Compacting and clearing what the model is told of the conversation. */
export function createContextActions(getOwner: () => ContextOwner, refreshPreview: () => void) {
  const state = atom<ContextActionState>({
    isCompactOpen: false,
    isCompacting: false,
    strategy: 'auto',
    focus: '',
    isConfirmingClear: false,
    isClearing: false,
  });
  const change = changerOf(state);

  return {
    state,
    change,

    async compact(): Promise<void> {
      const { strategy, focus, isCompacting } = state.get();
      // Read before the first wait, so the run keeps its session if the user moves to another
      // meanwhile. A blank id counts as none.
      const sessionId = getOwner().sessionId?.trim();
      if (!sessionId) {
        notify.error(formatMessage('settings.space.sessionCompactNoSession'));
        return;
      }
      // State changes take effect at once, so a second call during a run ends here and sends
      // nothing.
      if (isCompacting) return;
      change({ isCompacting: true });
      try {
        // The automatic strategy and a blank focus are left out of the request and not sent as
        // values.
        const { tokensBefore, tokensAfter } = await compactSession({
          sessionId,
          ...(strategy !== 'auto' && { strategy }),
          ...(focus.trim() && { focus: focus.trim() }),
        });
        notify.success(
          tokensBefore === undefined || tokensAfter === undefined
            ? formatMessage('settings.space.sessionCompactDoneUnknown')
            : formatMessage('settings.space.sessionCompactDone', {
                before: formatCount(tokensBefore),
                after: formatCount(tokensAfter),
              }),
        );
        // Stands after the wait, so a failed run skips it and the user can try again with the
        // popover and the focus as they were.
        change({ isCompactOpen: false, focus: '' });
        refreshPreview();
      } catch (error) {
        notify.error(formatMessage('settings.space.sessionCompactFailed'), formatErrorMessage(error));
      } finally {
        // Needed after a failure too, or the run button would stay disabled.
        change({ isCompacting: false });
      }
    },

    async clear(): Promise<void> {
      if (state.get().isClearing) return;
      // One change closes the dialog and raises the flag before anything is awaited, so a second
      // confirmation finds the flag and returns.
      change({ isConfirmingClear: false, isClearing: true });
      const { sessionId, projectId, onClearContext, onContextCleared } = getOwner();
      try {
        // With neither a handler nor a session there is nothing to clear, and the call goes
        // straight on to the success message.
        if (onClearContext) await onClearContext();
        else if (sessionId?.trim()) {
          // Without a project the host refuses, and the user must learn of it.
          await clearSessionContext({ sessionId: sessionId.trim(), projectId: projectId?.trim() ?? '' });
          onContextCleared?.();
        }
        notify.success(formatMessage('chat.contextCleared'));
        refreshPreview();
      } catch (error) {
        notify.error(formatErrorMessage(error, getComposerTexts().clearFailed));
      } finally {
        // If this were skipped after a failure, later calls would return at the top without a
        // word.
        change({ isClearing: false });
      }
    },
  };
}

export type ContextActions = ReturnType<typeof createContextActions>;
