import katex from 'katex';
import 'katex/dist/katex.min.css';

/** In widths of an "m": no rule or space of a formula gets larger. */
const MAX_SIZE = 40;

/** Draws a formula into an element; faulty input shows in red. */
export function typesetFormula(text: string, place: HTMLElement, displayMode: boolean): void {
  try {
    katex.render(text, place, {
      displayMode,
      throwOnError: false,
      errorColor: 'var(--destructive-text)',
      strict: 'ignore',
      maxSize: MAX_SIZE,
    });
  } catch {
    place.textContent = text; // Nested deeper than the typesetter can follow.
  }
}
