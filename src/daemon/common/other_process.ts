import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';

const TIME_LIMIT_MS = 60_000;

/**
 * Has the daemon's program do one thing with a file, in a process of its own, as it may take seconds and a lot of memory.
 * Null when that leads to nothing.
 */
export async function askOtherProcess(
  argument: string,
  bytes: Uint8Array,
  ending?: AbortSignal,
): Promise<Buffer | null> {
  const child = spawn(process.execPath, [process.argv[1] ?? '', argument], {
    signal: ending,
    timeout: TIME_LIMIT_MS,
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  });
  try {
    const [answer] = await Promise.all([
      buffer(child.stdout),
      pipeline([bytes], child.stdin),
      once(child, 'close'),
    ]);
    return answer.length > 0 ? answer : null;
  } catch {
    ending?.throwIfAborted();
    return null;
  }
}
