import { CLOSING_EVENT, type LeavingAnswer, type LeavingQuestion } from '../../shared/api/window_records';
import { type Removal, removeAll } from '../../shared/removals';
import type { unsavedWork } from '../design/unsaved_work';

/** By these the user reads, points and writes. */
const USES = ['pointerdown', 'keydown', 'wheel', 'input'];

interface LeavingQuestionsSurroundings {
  unsaved: Pick<typeof unsavedWork, 'find' | 'ask'>;
  page: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;
  /** Whether the user is in a frame: only the frame itself hears what is done there. */
  isFrameFocused(): boolean;
  onLeavingQuestion(callback: (question: LeavingQuestion) => void): Removal;
  answerLeavingQuestion(answer: LeavingAnswer): void;
}

/** Tells the host what would be lost with this page, and puts that of all windows to the user. */
export function answerLeavingQuestions(surroundings: LeavingQuestionsSurroundings): Removal {
  const { unsaved, page, isFrameFocused, onLeavingQuestion, answerLeavingQuestion } = surroundings;
  // Whoever has just opened the window is about to use it.
  let lastUseMs = performance.now();
  let lastWritingMs: number | undefined;
  const noteUse = ({ type }: Event) => {
    lastUseMs = performance.now();
    if (type === 'input') lastWritingMs = lastUseMs;
  };
  for (const use of USES) page.addEventListener(use, noteUse, { capture: true, passive: true });
  const objectToLoss = (event: Event) => {
    if (unsaved.find().length > 0) event.preventDefault();
  };
  page.addEventListener(CLOSING_EVENT, objectToLoss);
  return removeAll([
    () => page.removeEventListener(CLOSING_EVENT, objectToLoss),
    () => {
      for (const use of USES) page.removeEventListener(use, noteUse, true);
    },
    onLeavingQuestion(({ id, lost, endsWork, areDownloads }) => {
      if (lost)
        unsaved.ask(lost, endsWork, areDownloads).then((mayLeave) => answerLeavingQuestion({ id, mayLeave }));
      else {
        const now = performance.now();
        answerLeavingQuestion({
          id,
          lost: unsaved.find(),
          isDictating: unsaved.find(({ isDictation = false }) => isDictation).length > 0,
          unusedMs: isFrameFocused() ? 0 : now - lastUseMs,
          unwrittenMs: lastWritingMs && now - lastWritingMs,
        });
      }
    }),
  ]);
}
