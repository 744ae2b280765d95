/*
 * Holds the state of copying and resolving feedback reports in one atom, apart from the components
 * that show it. Drafts and errors are kept by row key, while the open form, the running submission
 * and the copied note each belong to one row at a time. A resolution goes from draft to requests
 * to `resolvedIds`, and then closes its form. Failures end up as messages in the state and are not
 * thrown to the caller.
 */
import { atom, readonlyType } from 'nanostores';
import { failureDetails, hostFailures, isConnectionCode } from '../../../shared/api/failure';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import type { FeedbackItem } from './feedback_items';
import { getFeedbackTexts } from './feedback_texts';

const COPIED_NOTE_MS = 2000;

/** Ids come up twice where an earlier report is listed beside the present one. */
export const rowKeyOf = ({ feedbackId, createdAtUnixMs }: FeedbackItem): string =>
  `${feedbackId}::${createdAtUnixMs}`;

export interface FeedbackDeskState {
  /** The row whose report was copied just now. */
  copiedRow: string | null;
  copyErrors: Readonly<Record<string, string>>;
  /** The row whose resolution is being written. */
  openForm: string | null;
  drafts: Readonly<Record<string, string>>;
  submittingRow: string | null;
  resolveErrors: Readonly<Record<string, string>>;
  /** Reports that were resolved here; the daemon's next answer will say so, too. */
  resolvedIds: ReadonlySet<string>;
}

interface FeedbackDeskSurroundings {
  resolveFeedback(input: { feedbackId: string; resolution: string }): Promise<unknown>;
  writeClipboardText(text: string): Promise<void>;
}

/**
 * Returns a copy without the key and leaves the given record as it was; a key that is not there
 * changes nothing.
 */
function without(record: Readonly<Record<string, string>>, key: string): Record<string, string> {
  const { [key]: _removed, ...others } = record;
  return others;
}

/** Copies and resolves single reports, and keeps what is written into their forms. */
export function createFeedbackDesk(surroundings: FeedbackDeskSurroundings) {
  const state = atom<FeedbackDeskState>({
    copiedRow: null,
    copyErrors: {},
    openForm: null,
    drafts: {},
    submittingRow: null,
    resolveErrors: {},
    resolvedIds: new Set(),
  });
  let copiedTimer: ReturnType<typeof setTimeout> | undefined;
  const change = changerOf(state);
  const setResolveError = (row: string, message: string) =>
    change({ resolveErrors: { ...state.get().resolveErrors, [row]: message } });

  // Drops the draft and the error of this row in any case, but clears `openForm` only if it is
  // this row's. A resolution that finishes late therefore leaves a form open that was opened on
  // another row meanwhile.
  function closeForm(row: string): void {
    const { openForm, drafts, resolveErrors } = state.get();
    change({
      openForm: openForm === row ? null : openForm,
      drafts: without(drafts, row),
      resolveErrors: without(resolveErrors, row),
    });
  }

  return {
    state: readonlyType(state),
    closeForm,

    // Drafts stay untouched here, so a text begun earlier is there again when its form is
    // reopened.
    openForm: (row: string) =>
      change({ openForm: row, resolveErrors: without(state.get().resolveErrors, row) }),

    setDraft: (row: string, text: string) => change({ drafts: { ...state.get().drafts, [row]: text } }),

    async resolve(item: FeedbackItem, onResolved: () => void): Promise<void> {
      const row = rowKeyOf(item);
      const texts = getFeedbackTexts();
      // A missing draft gives undefined and one of mere spaces gives an empty string; both end in
      // the message below, before a request is sent.
      const resolution = state.get().drafts[row]?.trim();
      if (!resolution) return setResolveError(row, texts.resolutionMissing);
      change({ submittingRow: row });
      try {
        // One request at a time, in the order of `openIds`; the steps below run only after the
        // last one has succeeded.
        for (const feedbackId of item.openIds) await surroundings.resolveFeedback({ feedbackId, resolution });
        // The state is read again after the waiting, so ids that were added meanwhile are kept.
        change({ resolvedIds: new Set([...state.get().resolvedIds, ...item.openIds]) });
        closeForm(row);
        onResolved();
      } catch (error) {
        const { code } = failureDetails(error);
        const isUnreachable = code === hostFailures.noBridge || isConnectionCode(code);
        setResolveError(
          row,
          isUnreachable ? texts.resolveUnavailable : texts.resolveFailed(formatErrorMessage(error)),
        );
      }
      // Another row may have been submitted during the wait; its mark must stay.
      if (state.get().submittingRow === row) change({ submittingRow: null });
    },

    async copy(item: FeedbackItem, report: string): Promise<void> {
      const row = rowKeyOf(item);
      try {
        await surroundings.writeClipboardText(report);
      } catch (error) {
        const message = getFeedbackTexts().copyFailed(formatErrorMessage(error));
        return change({ copyErrors: { ...state.get().copyErrors, [row]: message } });
      }
      change({ copiedRow: row, copyErrors: without(state.get().copyErrors, row) });
      // Without this, a copy at 0 ms would end the note of a second copy at 1500 ms after only 500
      // ms.
      clearTimeout(copiedTimer);
      copiedTimer = setTimeout(() => change({ copiedRow: null }), COPIED_NOTE_MS);
    },
  };
}

export type FeedbackDesk = ReturnType<typeof createFeedbackDesk>;
