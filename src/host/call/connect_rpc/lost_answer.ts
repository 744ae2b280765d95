import { randomUUID } from 'node:crypto';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { isSuccess, sendConnectRequest } from './connect_request';

const PAUSES_MS = [50, 500, 2_000];

interface ChangeRequest {
  daemonUrl: string;
  path: string;
  headers: OutgoingHttpHeaders;
  signal?: AbortSignal;
}

/** Nobody listens there: the daemon has never got the request, or is gone with all that it knew of it. */
const isUnreachable = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'ECONNREFUSED';

/**
 * Sends what changes something, under a key that daemons may ignore. Where the answer gets lost, the daemon is asked for
 * it by that key rather than to do the same again, so that nobody who tries once more does it twice.
 */
export async function sendChange(
  { daemonUrl, path, headers, signal }: ChangeRequest,
  send: (headers: OutgoingHttpHeaders) => Promise<IncomingMessage>,
): Promise<IncomingMessage> {
  const key = randomUUID();
  try {
    return await send({ ...headers, 'Idempotency-Key': key });
  } catch (failure) {
    const url = `${daemonUrl.replace(/\/$/, '')}/api/v1/answers`;
    const body = JSON.stringify({ path: new URL(path, daemonUrl).pathname, key });
    let isOver = signal?.aborted || isUnreachable(failure);
    for (const pause of PAUSES_MS) {
      if (isOver) break;
      await wait(pause);
      const answer = await sendConnectRequest({ url, headers, body, signal }).catch((error) => {
        isOver = signal?.aborted || isUnreachable(error);
        return null;
      });
      if (!answer) continue;
      if (isSuccess(answer)) return answer;
      answer.resume();
      break;
    }
    throw failure;
  }
}
