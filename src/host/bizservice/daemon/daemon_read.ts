/*
 * Invokes a daemon method and repeats it after a short pause when the connection was closed under
 * it. Every attempt asks for the connection anew, so a repeat can run on a fresh channel.
 */
import { setTimeout as delay } from 'node:timers/promises';
import { isClosedConnection, messageOf } from '../../../shared/api/failure';
import type { WindowConnection } from '../window/window_binding';

/**
 * Counts the first call too, so there are at most two pauses, 300 ms together.
 */
const READ_ATTEMPTS = 3;
const RETRY_DELAY_MS = 150;

/** For reads only: repeats a call that failed because its connection was closed. */
export async function invokeHubReadWithReconnect(
  connection: Pick<WindowConnection, 'ensureConnected' | 'isClosing'>,
  methodName: string,
  argument?: unknown,
): Promise<unknown> {
  const started = performance.now();
  const since = (time: number) => Math.round(performance.now() - time);
  for (let attempt = 1; ; attempt += 1) {
    // Stands outside the `try`: a connection that can't be made fails the read at once, without a
    // repeat.
    const channel = await connection.ensureConnected();
    const ensureMs = since(started);
    const invoked = performance.now();
    try {
      const result = await channel.invoke(methodName, argument);
      console.log(
        `[invokeHubReadWithReconnect] SUCCESS: ${methodName}, attempt=${attempt}, ensureMs=${ensureMs}, invokeMs=${since(invoked)}, totalMs=${since(started)}`,
      );
      return result;
    } catch (error) {
      const message = messageOf(error);
      console.warn(
        `[invokeHubReadWithReconnect] FAIL: ${methodName}, attempt=${attempt}, totalMs=${since(started)}, err=${message}`,
      );
      // Other errors would only come again, and a closing window no longer needs the answer. The
      // caller gets the error of the last attempt.
      if (!isClosedConnection(error) || attempt >= READ_ATTEMPTS || connection.isClosing) throw error;
      console.log(`[invokeHubReadWithReconnect] RETRYING: ${methodName}, nextAttempt=${attempt + 1}`);
      await delay(RETRY_DELAY_MS);
    }
  }
}
