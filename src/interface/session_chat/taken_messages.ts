import { failureDetails } from '../../shared/api/failure';
import { queueState } from '../data/queue_operations';
import { isRunning, isText } from '../messages/records/message_reading';
import {
  consumePendingSteer,
  getPendingSteers,
  pendingSteerStore,
  upsertPendingSteer,
} from '../stores/pending_steer_store';
import { sessionPagesOf } from './session_pages';

/** A message of the user of which nobody has heard whether the daemon has it. */
export interface UnheardMessage {
  sessionId: string;
  text: string;
  sentAtUnixMs: number;
}

const NEWEST_MESSAGES = 16;
const LONGEST_WAIT_MS = 30_000;
const STORING_MS = 1_000;

/** Nobody has refused it, so the daemon may have done it. */
export const isUnanswered = (error: unknown): boolean => failureDetails(error).status === undefined;

/** Messages with files keep their words in several parts. */
const withoutSpaces = (text: string) => text.replace(/\s/g, '');

/**
 * Whether the daemon has the message, said or queued; null while a turn runs, which may have yet to hear it. Rejects where
 * that can't be found out.
 */
async function findOut(
  projectId: string,
  { sessionId, text, sentAtUnixMs }: UnheardMessage,
): Promise<boolean | null> {
  if (sessionId === '') return false;
  const read = async () => {
    // First, since the daemon answers this only once it has taken all that has reached it.
    const queue = await queueState({ sessionId, projectId });
    return [await sessionPagesOf(projectId)({ sessionId, limit: NEWEST_MESSAGES }), queue] as const;
  };
  const answers = await read().catch((error) => {
    // The conversation is gone, and the message with it.
    if (failureDetails(error).status === 404) return null;
    throw error;
  });
  if (!answers) return false;
  const [page, queue] = answers;
  const words = withoutSpaces(text);
  const isSaid = page.messages.some(
    ({ role, parts, createdAt }) =>
      role === 'user' &&
      Date.parse(createdAt) >= sentAtUnixMs &&
      withoutSpaces(parts.map((part) => (isText(part) ? part.text : '')).join('')) === words,
  );
  const waits = (queue.items ?? []).some(
    ({ content = '', createdAtUnixMs = sentAtUnixMs }) =>
      createdAtUnixMs >= sentAtUnixMs && withoutSpaces(content) === words,
  );
  if (isSaid || waits) return true;
  return page.messages.some(isRunning) ? null : false;
}

/** Whether the daemon has certainly got the message. Rejects where that can't be found out. */
export const isTaken = async (projectId: string, message: UnheardMessage): Promise<boolean> =>
  (await findOut(projectId, message)) === true;

/** Resolves once a message no longer waits for the running turn, or after some time, since nobody may follow that. */
function waitForTurn(sessionId: string, clientPendingId: string, longestMs: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, longestMs);
    const stopListening = pendingSteerStore.steers.listen(() => {
      const waits = getPendingSteers(sessionId).some((steer) => steer.clientPendingId === clientPendingId);
      // The daemon tells of a turn's end before the history does.
      if (!waits) end(STORING_MS);
    });
    function end(afterMs = 0): void {
      clearTimeout(timer);
      stopListening();
      setTimeout(resolve, afterMs);
    }
  });
}

/** The same for a message of a page that has gone. It waits beside the conversation as long as the running turn may have it. */
export async function learnWhetherTaken(projectId: string, message: UnheardMessage): Promise<boolean> {
  const { sessionId, text, sentAtUnixMs } = message;
  const clientPendingId = `unheard-${sentAtUnixMs}`;
  for (let pauseMs = STORING_MS; ; pauseMs = Math.min(2 * pauseMs, LONGEST_WAIT_MS)) {
    const isKnown = await findOut(projectId, message);
    if (isKnown !== null) {
      consumePendingSteer({ sessionId, clientPendingId });
      return isKnown;
    }
    const isShown = getPendingSteers(sessionId).some(
      ({ content }) => withoutSpaces(content) === withoutSpaces(text),
    );
    if (!isShown) upsertPendingSteer({ sessionId, content: text, clientPendingId, source: 'user' });
    await waitForTurn(sessionId, clientPendingId, pauseMs);
  }
}
