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

/** What a model reads of the user where something is left out, and of itself. */
const LEFT_OUT = [
  '…',
  '[My service refuses what was said here. I leave it unless it is said again.]',
] as const;
/** What a model reads after an answer that has ended so. */
const notes: Readonly<Record<string, string>> = {
  canceled: '[This was stopped. I leave it unless I am asked for it again.]',
  failed: '[This has failed. I leave it unless I am asked for it again.]',
};

const metadataOf = ({ metadataJson = '' }: StoredMessage): JsonRecord => parseRecord(metadataJson) ?? {};

/** Whether anything was said or called, so that the question was taken. */
export const hasBegun = ({ content, orderedParts = [] }: StoredMessage): boolean =>
  content.trim() !== '' || orderedParts.some((part) => part.type === 'tool' && part.made);

const stepOf = (part?: OrderedPart) => (part?.type === 'tool' ? part.made?.step : undefined);

/** What was called last, and nobody has gone on from. */
export function unreadResultsOf({ orderedParts = [] }: Pick<StoredMessage, 'orderedParts'> = {}) {
  const called = orderedParts.slice(orderedParts.findLastIndex(({ type }) => type !== 'tool') + 1);
  const step = stepOf(called.findLast((part) => part.type === 'tool' && part.made));
  return called.slice(called.findIndex((part) => stepOf(part) === step));
}

const describe = (question?: StoredMessage): string | undefined =>
  question && JSON.stringify([question.content, attachedFilesOf(question)]);

const ANY_MODEL = '';

/**
 * All that was said, without questions that were asked again for want of an answer; and of that the questions, and the
 * answers with unread results, that a model's service has failed at and not taken since. Each has the number of turns
 * that were answered without it. Without a model, it is all that any has failed at and none has taken.
 */
function findRefused(messages: readonly StoredMessage[], model?: ModelName) {
  const said: StoredMessage[] = [];
  const refusedBy = new Map<string, Map<string, number>>();
  /** What no model has taken yet. */
  let untaken: string[] = [];
  /** Where begins what the next answer takes. */
  let start = 0;
  /** One that was steered has several answers, and its service has refused once. */
  let answeredTurn = '';
  for (const message of messages.filter(({ role }) => role !== 'system')) {
    const { id, turnId, status, servingProvider = '', servingModelId = '' } = message;
    const place = said.findLastIndex(({ role }) => role === 'user');
    const question = said[place];
    if (message.role === 'user') {
      if (question && place >= start && describe(question) === describe(message)) {
        said.splice(place);
        untaken = untaken.filter((other) => other !== question.id);
        for (const refused of refusedBy.values()) {
          const count = refused.get(question.id);
          if (refused.delete(question.id) && count !== undefined) refused.set(id, count);
        }
      }
      said.push(message);
      untaken.push(id);
      continue;
    }
    said.push(message);
    const name = model
      ? nameOfModel({ providerInstanceId: servingProvider, modelId: servingModelId })
      : ANY_MODEL;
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
  return {
    said,
    refused: refusedBy.get(model ? nameOfModel(model) : ANY_MODEL) ?? new Map<string, number>(),
  };
}

/** What was said, without questions that were refused and that nobody has taken. */
export function whatWasTaken(messages: readonly StoredMessage[]): StoredMessage[] {
  const { said, refused } = findRefused(messages);
  return said.filter(({ id, role }) => role !== 'user' || !refused.has(id));
}

/** What is left of an answer without its latest results, or its latest words where there are none; and what is said of them. */
function leaveLatest(message: StoredMessage): [kept: OrderedPart[], told: string] {
  const { orderedParts = [] } = message;
  const results = unreadResultsOf(message);
  const names = new Set(results.flatMap((part) => (part.type === 'tool' ? part.name : [])));
  const told =
    results.length > 0
      ? `I have used ${[...names].join(', ')}. My service refuses what came of it,`
      : 'My service refuses what I have said here,';
  const end =
    results.length > 0 ? -results.length : orderedParts.findLastIndex(({ type }) => type === 'tool') + 1;
  return [orderedParts.slice(0, end), `[${told} so I leave it unless I am asked for it again.]`];
}

interface Said {
  messages: StoredMessage[];
  /** The ids of those that the model is asked without. */
  without: string[];
  /** Whether its service has failed at more of it. */
  hasDoubts: boolean;
}

/** What was said, as a model is given it; `isRefused` when its service has just refused the whole. */
export function whatWasSaid(messages: readonly StoredMessage[], model: ModelName, isRefused = false): Said {
  const { said, refused } = findRefused(messages, model);
  // What is being asked now is no past.
  const latest = said.at(-1);
  if (latest?.role === 'user') refused.delete(latest.id);
  const without = [...refused].flatMap(([id, count]) => (isRefused || count >= MOST_TURNS_WITHOUT ? id : []));
  let isLeft = false;
  const read = said.flatMap((message): StoredMessage[] => {
    const { id, turnId, seq, role, createdAtUnixMs, status } = message;
    const common = { id, turnId, seq, createdAtUnixMs, status: 'completed' } as const;
    const note = (content: string) => ({ ...common, role: 'assistant', content }) as const;
    if (role === 'user') {
      const wasLeft = isLeft;
      isLeft = without.includes(id);
      const [asked, answered] = LEFT_OUT;
      if (isLeft && !wasLeft) return [{ ...common, role, content: asked }, note(answered)];
    }
    // What others have answered to it is as likely to be refused.
    if (isLeft) return [];
    if (without.includes(id)) {
      const [kept, told] = leaveLatest(message);
      return [{ ...message, content: textOfParts(kept), orderedParts: kept }, note(told)];
    }
    const content = notes[status === 'failed' ? String(metadataOf(message).abandonment) : status];
    return content ? [message, note(content)] : [message];
  });
  return { messages: read, without, hasDoubts: refused.size > without.length };
}
