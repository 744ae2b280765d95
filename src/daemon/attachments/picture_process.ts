import { askOtherProcess } from '../common/other_process';
import type { SCALE_ARGUMENT, TURN_ARGUMENT } from '../common/scale_argument';

/** Each may take seconds and half a gigabyte. */
const MOST_AT_ONCE = 4;

const places: Promise<unknown>[] = Array(MOST_AT_ONCE).fill(Promise.resolve());

/**
 * Has another process make a JPEG of a picture, which is only read when its turn has come. Null when that leads to
 * nothing.
 */
export function remakePicture(
  read: () => Uint8Array | null,
  argument: typeof SCALE_ARGUMENT | typeof TURN_ARGUMENT,
  ending?: AbortSignal,
): Promise<Uint8Array | null> {
  const place = places.shift() ?? Promise.resolve();
  const made = place.then(() => {
    const bytes = read();
    return bytes && askOtherProcess(argument, bytes, ending);
  });
  places.push(made.catch(() => {}));
  return made;
}
