import type { LeavingAnswer, LeavingQuestion } from '../../shared/api/window_records';
import type { unsavedWork } from '../design/unsaved_work';
import { type Removal, removeAll } from './removals';

/** After so long a pause the user is no longer in the middle of a sentence. */
const WRITING_MS = 60_000;

interface LeavingQuestionsSurroundings {
  unsaved: Pick<typeof unsavedWork, 'find' | 'ask'>;
  page: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;
  onLeavingQuestion(callback: (question: LeavingQuestion) => void): Removal;
  answerLeavingQuestion(answer: LeavingAnswer): void;
}

/** Tells the host what would be lost with this page, and puts that of all windows to the user. */
export function answerLeavingQuestions(surroundings: LeavingQuestionsSurroundings): Removal {
  const { unsaved, page, onLeavingQuestion, answerLeavingQuestion } = surroundings;
  let lastWritingMs = Number.NEGATIVE_INFINITY;
  const noteWriting = () => {
    lastWritingMs = performance.now();
  };
  page.addEventListener('input', noteWriting, true);
  return removeAll([
    () => page.removeEventListener('input', noteWriting, true),
    onLeavingQuestion(({ id, lost, endsWork }) => {
      if (lost) unsaved.ask(lost, endsWork).then((mayLeave) => answerLeavingQuestion({ id, mayLeave }));
      else {
        const isInUse = performance.now() - lastWritingMs < WRITING_MS;
        answerLeavingQuestion({ id, lost: unsaved.find(), isInUse });
      }
    }),
  ]);
}
