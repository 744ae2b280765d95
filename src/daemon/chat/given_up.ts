import { parseRecord } from '../../shared/api/json_record';
import { attachedFilesOf } from '../attachments/message_files';
import { type CatalogModel, isScripted } from '../providers/scripted_models';
import type { StoredMessage } from '../sessions/session_records';

type ModelName = Pick<CatalogModel, 'providerInstanceId' | 'modelId'>;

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
  refused: '[The service of this model refuses what stood here. It is left out unless it is said again.]',
};

/** The answers and questions that a model's service has refused, as one of its later answers remembers them. */
function refusedIn({ metadataJson = '' }: StoredMessage): string[] | null {
  const refused = parseRecord(metadataJson)?.refused;
  return Array.isArray(refused) ? refused.map(String) : null;
}

const isOf = ({ servingProvider, servingModelId }: StoredMessage, model: ModelName): boolean =>
  servingProvider === model.providerInstanceId && servingModelId === model.modelId;

/** What a service has refused in unclear words isn't given up: it may have been down. */
function abandonmentOf({ status, metadataJson = '' }: StoredMessage): 'failed' | 'canceled' | null {
  if (status === 'canceled') return status;
  return status === 'failed' && parseRecord(metadataJson)?.abandonment === 'failed' ? status : null;
}

/** Whether a model has said or called anything, so that its service has taken all that came before. */
const hasBegun = ({ content, orderedParts = [], servingProvider = '' }: StoredMessage): boolean =>
  !isScripted({ providerInstanceId: servingProvider }) &&
  (content.trim() !== '' || orderedParts.some((part) => part.type === 'tool' && part.made));

/**
 * What has come to nothing since the model's last answer, without the question that waits for one now: whatever its
 * service refuses is among it. Answers of earlier versions don't tell what they have left out.
 */
export function listFailed(messages: readonly StoredMessage[], model: ModelName): string[] {
  const failed: string[] = [];
  let isFailed = false;
  for (const message of messages.toReversed()) {
    if (message.role === 'assistant') {
      const isUnread = message.orderedParts?.at(-1)?.type === 'tool';
      const isAnswer = message.status === 'completed' && hasBegun(message) && !isUnread;
      if (isAnswer && isOf(message, model) && refusedIn(message)) break;
      isFailed = !isAnswer;
    }
    if (!isFailed || message.role === 'system') continue;
    failed.push(message.id);
    // The latest was taken as far as it had come, so only what came of it can be to blame.
    if (failed.length === 1 && hasBegun(message)) isFailed = false;
  }
  return failed;
}

/** A question that got no answer and was asked once more. */
export const isAskedAgain = (question: StoredMessage, next: StoredMessage | undefined): boolean =>
  question.role === 'user' &&
  next?.role === 'user' &&
  question.content === next.content &&
  JSON.stringify(attachedFilesOf(question)) === JSON.stringify(attachedFilesOf(next));

/**
 * What was said, as a model may be given it later, and without one as any may. In place of what its service has refused,
 * or may have, it reads that; what was stopped or has failed says so. Everything else without an answer still waits for it.
 */
export function withoutGivenUp(
  messages: readonly StoredMessage[],
  model?: ModelName,
  failed: readonly string[] = [],
): StoredMessage[] {
  const answers = messages.filter((message) => !model || isOf(message, model));
  const refused = new Set([...failed, ...answers.flatMap((answer) => refusedIn(answer) ?? [])]);
  /** The latest first. */
  const left: StoredMessage[] = [];
  const told = new Set<StoredMessage | undefined>();
  /** The question before a refused answer that hadn't begun. */
  let isUntaken = false;
  for (const message of messages.toReversed()) {
    if (message.role === 'system') continue;
    const { id, turnId, seq, role, createdAtUnixMs } = message;
    const note = { id, turnId, seq, role, createdAtUnixMs, status: 'completed' } as const;
    const isRefused = refused.has(id);
    if (role === 'user') {
      // It was asked for again, so no note may say that it is to be left.
      if (told.has(left.at(-1)) && isAskedAgain(message, left.at(-2))) left.pop();
      else if (!isRefused && !isUntaken) left.push(message);
      continue;
    }
    isUntaken = isRefused && !hasBegun(message);
    const abandonment = isRefused ? 'refused' : abandonmentOf(message);
    if (abandonment) {
      left.push({ ...note, role: isUntaken ? 'user' : role, content: notes[abandonment] });
      told.add(left.at(-1));
    }
    if (!abandonment) left.push(message);
    else if (!isRefused && hasBegun(message)) left.push({ ...message, status: 'completed' });
  }
  return left.reverse();
}
