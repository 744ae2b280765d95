import katex from 'katex';
import 'katex/contrib/mhchem';
import 'katex/dist/katex.min.css';

/** In widths of an "m": no rule or space of a formula gets larger. */
const MAX_SIZE = 40;

/** Its number would lie over a formula that takes the whole width: beside all of its lines it has room of its own. */
function setNumberApart(place: HTMLElement): void {
  const number = place.querySelector('.katex-html > .katex-tag');
  if (!number) return;
  const lines = document.createElement('span');
  lines.className = 'formula-lines';
  number.before(lines);
  while (lines.previousSibling) lines.prepend(lines.previousSibling);
}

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
    setNumberApart(place);
  } catch {
    place.textContent = text; // Nested deeper than the typesetter can follow.
  }
}
