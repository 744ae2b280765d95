import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { SCALE_ARGUMENT, TURN_ARGUMENT } from '../common/scale_argument';

const TIME_LIMIT_MS = 60_000;
/** Each may take a second and half a gigabyte. */
const MOST_AT_ONCE = 4;

const places: Promise<unknown>[] = Array(MOST_AT_ONCE).fill(Promise.resolve());

async function run(bytes: Uint8Array, argument: string, ending?: AbortSignal): Promise<Uint8Array | null> {
  const signal = AbortSignal.any([AbortSignal.timeout(TIME_LIMIT_MS), ...(ending ? [ending] : [])]);
  const child = spawn(process.execPath, [process.argv[1] ?? '', argument], {
    signal,
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  try {
    const [made] = await Promise.all([
      buffer(child.stdout),
      pipeline([bytes], child.stdin),
      once(child, 'close'),
    ]);
    return made.length > 0 ? made : null;
  } catch {
    ending?.throwIfAborted();
    return null;
  }
}

/**
 * Has another process make a JPEG of a picture, which is only read then: the daemon goes on meanwhile. Null when that
 * leads to nothing.
 */
export function remakePicture(
  read: () => Uint8Array | null,
  argument: typeof SCALE_ARGUMENT | typeof TURN_ARGUMENT,
  ending?: AbortSignal,
): Promise<Uint8Array | null> {
  const place = places.shift() ?? Promise.resolve();
  const made = place.then(() => {
    const bytes = read();
    return bytes && run(bytes, argument, ending);
  });
  places.push(made.catch(() => {}));
  return made;
}
