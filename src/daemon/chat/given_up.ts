import { parseRecord } from '../../shared/api/json_record';
import { attachedFilesOf } from '../attachments/message_files';
import { isScripted } from '../providers/scripted_models';
import type { StoredMessage } from '../sessions/session_records';

/** Why a question is not to be put again by itself: its service would not have it, or it came to nothing. */
type Abandonment = 'refused' | 'failed';

/** Ends a turn with its question. After any other failure, as of a service that was down, that still waits. */
export class GivenUp extends Error {
  constructor(
    message: string,
    readonly abandonment: Abandonment,
  ) {
    super(message);
  }
}

const notes = {
  canceled: '[This was stopped. I leave it unless I am asked for it again.]',
  failed: '[This has failed. I leave it unless I am asked for it again.]',
};

/** Earlier versions have kept only what the user was told, with the status that the service has refused with. */
const TOLD_REFUSAL = /\(4(?!01|02|04|08|29)\d\d\b/;

function abandonmentOf({ status, metadataJson = '' }: StoredMessage): Abandonment | 'canceled' | null {
  if (status === 'canceled') return status;
  if (status !== 'failed') return null;
  const { abandonment, error } = parseRecord(metadataJson) ?? {};
  if (abandonment === 'refused' || abandonment === 'failed') return abandonment;
  return abandonment === undefined && TOLD_REFUSAL.test(String(error)) ? 'refused' : null;
}

/** Whether a model has said or called anything, so that its service has taken all that came before. */
const hasBegun = ({ content, orderedParts = [], servingProvider = '' }: StoredMessage): boolean =>
  !isScripted({ providerInstanceId: servingProvider }) &&
  (content.trim() !== '' || orderedParts.some((part) => part.type === 'tool' && part.made));

/** A question that got no answer and was asked once more. */
export const isAskedAgain = (question: StoredMessage, next: StoredMessage | undefined): boolean =>
  question.role === 'user' &&
  next?.role === 'user' &&
  question.content === next.content &&
  JSON.stringify(attachedFilesOf(question)) === JSON.stringify(attachedFilesOf(next));

/**
 * What was said, as models may be given it later. What a service has refused is left out, or it would refuse all that
 * comes after it, too. What was stopped or has failed says so. What was only cut off still waits for its answer.
 */
export function withoutGivenUp(messages: readonly StoredMessage[]): StoredMessage[] {
  /** The latest first. */
  const left: StoredMessage[] = [];
  const told = new Set<StoredMessage | undefined>();
  /** Goes back to what a service has taken: anything since then may have been to blame. */
  let isRefused = false;
  for (const message of messages.toReversed()) {
    if (message.role === 'system') continue;
    if (message.role === 'user') {
      if (isRefused) continue;
      // It was asked for again, so no note may say that it is to be left.
      if (told.has(left.at(-1)) && isAskedAgain(message, left.at(-2))) left.pop();
      else left.push(message);
      continue;
    }
    const abandonment = abandonmentOf(message);
    isRefused ||= abandonment === 'refused';
    if (isRefused && !hasBegun(message)) continue;
    const isUnread = isRefused && message.orderedParts?.at(-1)?.type === 'tool';
    isRefused = false;
    if (abandonment || isUnread) {
      const { id, turnId, seq, role, createdAtUnixMs } = message;
      const content = notes[abandonment === 'canceled' ? abandonment : 'failed'];
      const note: StoredMessage = { id, turnId, seq, role, createdAtUnixMs, content, status: 'completed' };
      told.add(note);
      left.push(note);
    }
    // The results that nobody has read yet may have been to blame.
    if (isUnread) continue;
    if (!abandonment) left.push(message);
    else if (hasBegun(message)) left.push({ ...message, status: 'completed' });
  }
  return left.reverse();
}
