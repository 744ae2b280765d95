/**
 * For a layer that closes: it gives the focus back to what has opened it, a moment after it has gone from view. Who
 * has begun to write elsewhere by then goes on there.
 */
export function keepMovedFocus(event: Event): void {
  if (document.activeElement !== document.body) event.preventDefault();
}
