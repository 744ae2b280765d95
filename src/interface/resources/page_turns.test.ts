/*
 * Follows the turn through a fresh set of guests, recording each kind that subscribers are told.
 */
import { expect, it } from 'vitest';
import { createPageTurns } from './page_turns';

it('gives the turn to what is shown and was asked for last, and leaves it there while nothing shows', () => {
  const { kind, enter, leave } = createPageTurns();
  const kinds: unknown[] = [];
  kind.subscribe((now) => kinds.push(now));
  enter('extension', { kind: 'sealed', isShown: true, isAskedFor: true });
  enter('file', { kind: 'open', isShown: true, isAskedFor: true });
  enter('extension', { kind: 'sealed', isShown: false, isAskedFor: false });
  enter('file', { kind: 'open', isShown: false, isAskedFor: false });
  // The null comes from subscribing. Hiding both pages adds nothing, since the turn stays with
  // `open`.
  expect(kinds).toEqual([null, 'sealed', 'open']);
  enter('extension', { kind: 'sealed', isShown: true, isAskedFor: false });
  // Now the hidden file page is the one guest left, so the turn passes to its kind.
  leave('extension');
  expect(kinds.slice(3)).toEqual(['sealed', 'open']);
});
