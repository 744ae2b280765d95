import type { SyntheticEvent } from 'react';

/**
 * A drawing may have proportions but no size. In a frame that is as wide as its picture it would have no width at
 * all: it gets the one that browsers fall back to.
 */
export function sizeDrawing({ currentTarget: image }: SyntheticEvent<HTMLImageElement>): void {
  image.removeAttribute('width');
  if (image.clientWidth === 0) image.width = image.naturalWidth;
}
