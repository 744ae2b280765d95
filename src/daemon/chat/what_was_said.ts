import { type JsonRecord, listOf, parseRecord } from '../../shared/api/json_record';
import { numberOrNull } from '../../shared/api/json_value';
import { attachedFilesOf } from '../attachments/message_files';
import { type CatalogModel, nameOfModel } from '../providers/scripted_models';
import { type OrderedPart, type StoredMessage, textOfParts } from '../sessions/session_records';

type ModelName = Pick<CatalogModel, 'providerInstanceId' | 'modelId'>;

/** Ends a turn with its question. After any other failure, as of a service that was down, that still waits. */
export class GivenUp extends Error {
  readonly abandonment: 'failed' | 'refused' = 'failed';
}

/** A filter has refused the question in plain words. */
export class Filtered extends GivenUp {
  override readonly abandonment = 'refused';
}

/** After so many turns in a row that were answered without it, a model is no longer asked with something: short outages come to fewer. */
const MOST_TURNS_WITHOUT = 4;

/** Notes that a model reads as its own words: to a question that is left out, and after an answer that ended so. */
const notes: Readonly<Record<string, string>> = {
  question: '[My service refuses what was said here. I leave it unless it is said again.]',
  refused: '[I have done this. My service refuses what came of it, so I leave it unless I am asked again.]',
  canceled: '[This was stopped. I leave it unless I am asked for it again.]',
  failed: '[This has failed. I leave it unless I am asked for it again.]',
};

const metadataOf = ({ metadataJson = '' }: StoredMessage): JsonRecord => parseRecord(metadataJson) ?? {};

/** Whether anything was said or called, so that the question was taken. */
export const hasBegun = ({ content, orderedParts = [] }: StoredMessage): boolean =>
  content.trim() !== '' || orderedParts.some((part) => part.type === 'tool' && part.made);

const stepOf = (part?: OrderedPart) => (part?.type === 'tool' ? part.made?.step : undefined);

/** The latest calls, from whose results nobody has gone on. */
export function unreadResultsOf({ orderedParts = [] }: Pick<StoredMessage, 'orderedParts'> = {}) {
  const called = orderedParts.slice(orderedParts.findLastIndex(({ type }) => type !== 'tool') + 1);
  const step = stepOf(called.findLast((part) => part.type === 'tool' && part.made));
  return called.slice(called.findIndex((part) => stepOf(part) === step));
}

const describe = (question?: StoredMessage): string | undefined =>
  question && JSON.stringify([question.content, attachedFilesOf(question)]);

/**
 * All that was said, without questions that were asked again for want of an answer; what of it no model has taken yet; and
 * what each model's service has failed at and not taken since, with the number of turns that were answered without it.
 */
function findRefused(messages: readonly StoredMessage[]) {
  const said: StoredMessage[] = [];
  const refusedBy = new Map<string, Map<string, number>>();
  let untaken: string[] = [];
  /** The place of the first message that the next answer takes. */
  let start = 0;
  /** A turn that was steered has several answers, and its service has refused once. */
  let answeredTurn = '';
  for (const message of messages.filter(({ role }) => role !== 'system')) {
    const { id, turnId, role, status, servingProvider = '', servingModelId = '' } = message;
    const place = said.findLastIndex((earlier) => earlier.role === 'user');
    const question = said[place];
    if (role === 'user') {
      const isAskedAgain = question && place >= start && describe(question) === describe(message);
      if (isAskedAgain) said.splice(place);
      else untaken.push(id);
      said.push(isAskedAgain ? { ...message, id: question.id } : message);
      continue;
    }
    said.push(message);
    const name = nameOfModel({ providerInstanceId: servingProvider, modelId: servingModelId });
    const refused = refusedBy.get(name) ?? new Map<string, number>();
    refusedBy.set(name, refused);
    const isBegun = hasBegun(message);
    const { abandonment, without, refusals } = metadataOf(message);
    if (isBegun) {
      start = status === 'completed' ? said.length : said.length - 1;
      // Earlier versions kept how often the service had refused to be given more, and some answers tell nothing.
      const fewest = [MOST_TURNS_WITHOUT, 1][numberOrNull(refusals) ?? 2] ?? 0;
      const isWithout = (other: string) =>
        without
          ? listOf(without).includes(other)
          : other !== question?.id && (refused.get(other) ?? 0) >= fewest;
      untaken = untaken.filter(isWithout);
      for (const other of new Set([...refused.keys(), ...(refusals ? untaken : [])])) {
        const count = refused.get(other) ?? 0;
        if (!isWithout(other)) refused.delete(other);
        else if (turnId !== answeredTurn && (without || count === 0)) refused.set(other, count + 1);
      }
      answeredTurn = turnId;
    }
    const isUnread = isBegun && unreadResultsOf(message).length > 0;
    // A filter that has ended an answer may not want to read it, either.
    if (isUnread || (isBegun && abandonment)) untaken.push(id);
    if (status !== 'failed' || (isBegun && !isUnread)) continue;
    for (const other of untaken) refused.set(other, refused.get(other) ?? 0);
    const latest = untaken.at(-1);
    if (latest && abandonment === 'refused') refused.set(latest, MOST_TURNS_WITHOUT);
  }
  return { said, untaken, refusedBy };
}

/** All that was said, without questions that services have failed at and no model has taken. */
export function whatWasTaken(messages: readonly StoredMessage[]): StoredMessage[] {
  const { said, untaken, refusedBy } = findRefused(messages);
  const isRefused = (id: string) => [...refusedBy.values()].some((refused) => refused.has(id));
  return said.filter(({ id, role }) => role !== 'user' || !untaken.includes(id) || !isRefused(id));
}

/** An answer without its latest results, or without its latest words where there are none. */
function withoutLatest(message: StoredMessage): StoredMessage {
  const { orderedParts = [] } = message;
  const results = unreadResultsOf(message).length;
  const called = orderedParts.findLastIndex(({ type }) => type === 'tool') + 1;
  const kept = orderedParts.slice(0, called - results);
  return { ...message, content: textOfParts(kept), orderedParts: kept };
}

interface Said {
  messages: StoredMessage[];
  /** The ids of those that the model is asked without. */
  without: string[];
  /** Whether its service has failed at more of it. */
  hasDoubts: boolean;
}

/** The conversation as a model is given it; `isRefused` when its service has just refused the whole. */
export function whatWasSaid(messages: readonly StoredMessage[], model: ModelName, isRefused = false): Said {
  const { said, refusedBy } = findRefused(messages);
  const refused = refusedBy.get(nameOfModel(model)) ?? new Map<string, number>();
  // The question that is being asked now is no past.
  const latest = said.at(-1);
  if (latest?.role === 'user') refused.delete(latest.id);
  const without = [...refused].flatMap(([id, count]) => (isRefused || count >= MOST_TURNS_WITHOUT ? id : []));
  let isLeft = false;
  const read = said.flatMap((message): StoredMessage[] => {
    const { id, turnId, seq, role, createdAtUnixMs, status } = message;
    const common = { id, turnId, seq, createdAtUnixMs, status: 'completed' } as const;
    const note = (end: string) => ({ ...common, role: 'assistant', content: notes[end] ?? '' }) as const;
    if (role === 'user') {
      const wasLeft = isLeft;
      isLeft = without.includes(id);
      if (isLeft && !wasLeft) return [{ ...common, role, content: '…' }, note('question')];
    }
    // Others' answers to the question are as likely to be refused.
    if (isLeft) return [];
    if (without.includes(id)) return [withoutLatest(message), note('refused')];
    const end = status === 'failed' ? String(metadataOf(message).abandonment) : status;
    return end === 'canceled' || end === 'failed' ? [message, note(end)] : [message];
  });
  return { messages: read, without, hasDoubts: refused.size > without.length };
}
