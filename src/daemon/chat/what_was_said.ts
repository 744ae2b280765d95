import { type JsonRecord, listOf, parseRecord } from '../../shared/api/json_record';
import { numberOrNull } from '../../shared/api/json_value';
import { attachedFilesOf } from '../attachments/message_files';
import type { CatalogModel } from '../providers/scripted_models';
import type { StoredMessage } from '../sessions/session_records';

type ModelName = Pick<CatalogModel, 'providerInstanceId' | 'modelId'>;

/** Ends a turn with its question. After any other failure, as of a service that was down, that still waits. */
export class GivenUp extends Error {
  readonly abandonment: 'failed' | 'refused' = 'failed';
}

/** A filter has refused the question in plain words. */
export class Filtered extends GivenUp {
  override readonly abandonment = 'refused';
}

const LEFT_OUT =
  '[The service of this model refuses something that was said. It is left out unless it is said again.]';
/** What a model reads after an answer that has ended so. */
const notes: Readonly<Record<string, string>> = {
  canceled: '[This was stopped. I leave it unless I am asked for it again.]',
  failed: '[This has failed. I leave it unless I am asked for it again.]',
};

const metadataOf = ({ metadataJson = '' }: StoredMessage): JsonRecord => parseRecord(metadataJson) ?? {};

/** Whether anything was said or called, so that the question was taken. */
export const hasBegun = ({ content, orderedParts = [] }: StoredMessage): boolean =>
  content.trim() !== '' || orderedParts.some((part) => part.type === 'tool' && part.made);

/** What was called last, and nobody has gone on from. */
export const unreadResultsOf = ({ orderedParts = [] }: Pick<StoredMessage, 'orderedParts'> = {}) =>
  orderedParts.slice(orderedParts.findLastIndex(({ type }) => type !== 'tool') + 1);

const describe = (question?: StoredMessage): string | undefined =>
  question && JSON.stringify([question.content, attachedFilesOf(question)]);

/**
 * All that was said, without questions that were asked again for want of an answer, and what a model hasn't taken of it yet,
 * so that its service may refuse it. Each has the number of refusals after which it is left out: none where a filter has
 * said so, one before the model's last answer, two since, and three where only another model has taken it. Without a model,
 * any may have taken it.
 */
function listUntaken(messages: readonly StoredMessage[], model?: ModelName) {
  const said: StoredMessage[] = [];
  const untaken = new Map<unknown, number>();
  const add = (start: number, refusals: number) => {
    for (const { id } of said.slice(start)) untaken.set(id, Math.min(untaken.get(id) ?? refusals, refusals));
  };
  /** Where begins what the next answer takes. */
  let start = 0;
  for (const message of messages.filter(({ role }) => role !== 'system')) {
    const question = said.findLastIndex(({ role }) => role === 'user');
    const isQuestion = message.role === 'user';
    const isAskedAgain = isQuestion && question >= start && describe(said[question]) === describe(message);
    if (isAskedAgain) for (const { id } of said.splice(question)) untaken.delete(id);
    const place = said.push(message) - 1;
    if (isQuestion) continue;
    const { status, servingProvider, servingModelId } = message;
    const { abandonment, refusals, refused } = metadataOf(message);
    const isOwn =
      !model || (servingProvider === model.providerInstanceId && servingModelId === model.modelId);
    const isBegun = hasBegun(message);
    for (const [id, most] of isBegun && isOwn ? untaken : []) {
      // Answers of earlier versions tell nothing.
      if (most > (numberOrNull(refusals) ?? 2)) untaken.delete(id);
      else if (most > 0) untaken.set(id, 1);
    }
    if (isBegun && !isOwn) add(start, 3);
    if (isBegun) start = status === 'completed' ? place + 1 : place;
    if (!isBegun || unreadResultsOf(message).length > 0) add(isBegun ? place : start, 2);
    if (isOwn && abandonment === 'refused') add(isBegun ? place : question, 0);
    // So they did name what they were asked without.
    for (const id of listOf(refused)) if (!untaken.has(id)) untaken.set(id, 1);
  }
  return { said, untaken };
}

/** The number of refusals after which a model is given less than after so many, if there is one. */
export const findLess = (said: readonly StoredMessage[], model: ModelName, refusals: number, most = 3) =>
  [...listUntaken(said, model).untaken.values()].sort().find((count) => count > refusals && count <= most);

/** What was said, as a model is given it after so many refusals, and without one as any may be. */
export function whatWasSaid(messages: readonly StoredMessage[], model?: ModelName, refusals = 0) {
  const { said, untaken } = listUntaken(messages, model);
  const left = said.filter(({ id }) => (untaken.get(id) ?? Number.POSITIVE_INFINITY) <= refusals);
  return said.flatMap((message): StoredMessage[] => {
    const { id, turnId, seq, role, createdAtUnixMs, status, orderedParts = [] } = message;
    const common = { id, turnId, seq, createdAtUnixMs, status: 'completed' } as const;
    if (left.includes(message)) {
      const unread = unreadResultsOf(message).length;
      const read = unread > 0 ? [{ ...message, orderedParts: orderedParts.slice(0, -unread) }] : [];
      const isTold = model && message === left.at(-1);
      return isTold ? [...read, { ...common, role: 'user', content: LEFT_OUT }] : read;
    }
    const content = notes[status === 'failed' ? String(metadataOf(message).abandonment) : status];
    return content ? [message, { ...common, role, content }] : [message];
  });
}
