import type { ModelMessage } from 'ai';
import type { AnsweringProtocol } from '../model_client/answering_protocol';
import { hasOwnReason, outputLimitIn } from '../model_client/model_failure';
import type { ModelReply, ModelRequest, ServiceFailure } from '../model_client/model_request';
import type { CallForm } from '../model_client/repeated_calls';
import { guessOpening, type Opening } from '../model_client/thought_finder';
import { hasDocuments } from './document_parts';
import { guessMostBytes, hasPictures, isAboutPictures, listOmissions } from './pictures';

/** In which form a model takes requests; found out by asking, as no service tells. */
export interface Manners {
  protocol: AnsweringProtocol;
  /** Which of the protocol's tunings. */
  tuning: number;
  /** Which of the places where the service may be meant. */
  address: number;
  /** Instructions may stand before the conversation. */
  takesInstructions: boolean;
  seesPictures: boolean;
  /** Larger pictures are made smaller, as it has refused one for its size; in bytes. */
  mostPictureBytes: number | null;
  /** The ids of pictures that it won't take, though it sees others. */
  refusedPictures: readonly string[];
  readsDocuments: boolean;
  takesFunctions: boolean;
  /** What it lets a model write, where that has turned out to be less than it was asked for. */
  mostOutputTokens: number | null;
  /** Tells, when it is asked, how many tokens an answer took. */
  countsTokens: boolean;
  /** How it wants calls repeated; false when it takes none that were made before. */
  calls: CallForm | false;
  /** How its answers begin. */
  opening: Opening;
}

/** What the refusals of some services would teach only in the middle of a conversation. */
const knownForms: readonly [host: RegExp, form: Partial<CallForm>][] = [
  [/\bdeepseek\.com$|\bmoonshot\./, { thoughts: 'all' }],
  [/\bmistral\.ai$/, { thoughts: 'none', hasShortIds: true }],
  [/\b(groq\.com|cerebras\.ai)$/, { thoughts: 'none' }],
];

/** The manners that a service is met with, by its address and the model's name. */
export function firstManners(protocol: AnsweringProtocol, baseUrl: string, modelId: string): Manners {
  const host = URL.canParse(baseUrl) ? new URL(baseUrl).hostname : '';
  const [, known] = knownForms.find(([pattern]) => pattern.test(host)) ?? [];
  return {
    protocol,
    tuning: 0,
    address: 0,
    takesInstructions: true,
    seesPictures: true,
    mostPictureBytes: null,
    refusedPictures: [],
    readsDocuments: true,
    takesFunctions: true,
    mostOutputTokens: null,
    countsTokens: true,
    calls: { thoughts: 'latest', hasShortIds: false, isSigned: false, ...known },
    opening: guessOpening(modelId),
  };
}

type Refused = Extract<ServiceFailure, { kind: 'failed' }>;

const hasCalls = (messages: readonly ModelMessage[]): boolean => messages.some(({ role }) => role === 'tool');

/** The form for calls that a refusal asks for; null when it is about something else. */
function changeCallForm(form: CallForm, detail: string): CallForm | null {
  if (/call.{0,12}\bid\b.*(a-z|alphanumeric|length|nine)/i.test(detail))
    return { ...form, hasShortIds: true };
  if (/thought.?signature/i.test(detail)) return { ...form, isSigned: true };
  if (!/\breasoning(_content|_text)?\b(?!.effort)/i.test(detail)) return null;
  const isUnwanted = /unsupported|not (supported|permitted|allowed)|extra|unknown|unexpected|unrecogni/i;
  return { ...form, thoughts: isUnwanted.test(detail) ? 'none' : 'all' };
}

/** What else there is to try for a model. */
interface Alternatives {
  tunings: number;
  addresses: number;
  /** What the model's name or list entry says that it speaks, and what its provider speaks by itself. */
  named: AnsweringProtocol;
  own: AnsweringProtocol;
  /** The pictures that it is known to refuse. */
  refusedPictures: readonly string[];
}

/** Some services answer unknown paths with a status of success. */
const isUnknownThere = ({ status, detail }: Refused) =>
  status === null ? /unexpected endpoint/i.test(detail) : [404, 405, 501].includes(status);
const isTurnedAway = (status: number | null) => status === 401 || status === 403;

/** Other forms for a request that was refused in this one, the likeliest first; none when the form is not to blame. */
export function listOtherManners(
  manners: Manners,
  reply: ModelReply,
  { tunings, addresses, named, own, refusedPictures }: Alternatives,
  { messages, functions }: Pick<ModelRequest, 'messages' | 'functions'>,
): Manners[] {
  if (reply.kind !== 'failed' || reply.hasSpoken) return [];
  const { status, detail } = reply;
  if (manners.protocol === named) {
    // A gateway may name a model that by itself speaks another protocol, and look for its key in one way only.
    const other = isUnknownThere(reply) ? 'openai-compatible' : isTurnedAway(status) ? own : named;
    if (other !== named) return [{ ...manners, protocol: other, tuning: 0 }];
  }
  if (isUnknownThere(reply) && manners.address + 1 < addresses) {
    return [{ ...manners, address: manners.address + 1 }];
  }
  if ((status !== null && [401, 402, 403, 429].includes(status)) || detail === '') return [];
  if (manners.countsTokens && /stream_options|include_usage/i.test(detail)) {
    return [{ ...manners, countsTokens: false }];
  }
  const mostOutputTokens = outputLimitIn(reply, manners.mostOutputTokens);
  if (mostOutputTokens !== null) return [{ ...manners, mostOutputTokens }];
  const others: (Manners | false)[] = [];
  const isWithCalls = hasCalls(messages);
  const form = manners.calls && isWithCalls && changeCallForm(manners.calls, detail);
  if (form) others.push({ ...manners, calls: form });
  if (manners.tuning + 1 < tunings && /reason|think|effort|budget|tier|option/i.test(detail)) {
    others.push({ ...manners, tuning: manners.tuning + 1 });
  }
  if (/system.{0,20}(role|prompt|message|instruction)|role.{0,30}system/i.test(detail)) {
    others.push({ ...manners, takesInstructions: false });
  }
  if (/pdf|document|\bfiles?\b|media.?type|attachment/i.test(detail) && hasDocuments(messages)) {
    others.push({ ...manners, readsDocuments: false });
  }
  if (isAboutPictures(status, detail) && hasPictures(messages)) {
    const mostPictureBytes = guessMostBytes(messages, reply, manners);
    if (mostPictureBytes !== null) others.push({ ...manners, mostPictureBytes });
    const guesses = listOmissions(messages, detail, manners.refusedPictures, refusedPictures);
    others.push(...guesses.map((guess) => ({ ...manners, refusedPictures: guess })));
    others.push({ ...manners, seesPictures: false });
  }
  const withoutFunctions = functions.length > 0 && { ...manners, takesFunctions: false };
  const isAboutFunctions = /tool|function/i.test(detail);
  if (isAboutFunctions && /support|enable|available/i.test(detail)) others.push(withoutFunctions);
  // Whatever the service dislikes, one call must not end the conversation for good.
  if (isWithCalls) others.push({ ...manners, calls: false });
  if (isAboutFunctions) others.push(withoutFunctions);
  return others.filter((other) => other !== false);
}

/**
 * The refusal that tells most. When a model is looked for under other forms and places, the first answer may be the
 * true one, and the last only say that nothing is there.
 */
export function chooseReason(refusals: readonly ServiceFailure[], last: ServiceFailure): ServiceFailure {
  const isAboutPlace = last.kind === 'failed' && (isUnknownThere(last) || isTurnedAway(last.status));
  return isAboutPlace ? (refusals.find(hasOwnReason) ?? refusals[0] ?? last) : last;
}
