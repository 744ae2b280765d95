import type { ModelMessage } from 'ai';
import type { AnsweringProtocol } from '../model_client/answering_protocol';
import { causeOf, hasOwnReason, mayHelp, outputLimitIn } from '../model_client/model_failure';
import type { ModelRequest, ServiceFailure, ServiceRefusal } from '../model_client/model_request';
import type { CallForm } from '../model_client/repeated_calls';
import { hasDocuments } from './document_parts';
import { guessMostBytes, isAboutPictures, listOmissions, listPictures } from './pictures';
import type { RequestForm } from './request_form';

type Asked = Pick<ModelRequest, 'messages' | 'functions'>;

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

/** All that there is to try for a model. */
interface Alternatives {
  tunings: number;
  addresses: number;
  /** The protocols of the model, by its name or list entry, and of its provider. */
  named: AnsweringProtocol;
  own: AnsweringProtocol;
  /** Whoever has made the named protocol speaks it there. */
  isMakers: boolean;
  /** Protocol and place are a guess, and there is more to try in the former ones. */
  isGuess: boolean;
  /** The pictures that it is known to refuse. */
  refusedPictures: readonly string[];
}

/** For what a model can't do, some services answer as if nothing were there. */
const LACKS_ABILITY =
  /(that|not|n't) support [^.]*(tool|function|image|file)|(tool|function|image|content)[^.]* (is|are|not) supported/i;

/** Some services answer unknown paths with a status of success. */
export const isUnknownThere = ({ status, detail }: ServiceRefusal) =>
  status === null
    ? /unexpected endpoint/i.test(detail)
    : [404, 405, 501].includes(status) && !LACKS_ABILITY.test(detail);
const isTurnedAway = (status: number | null) => status === 401 || status === 403;

/** Other places and protocols, for a service that doesn't know the model in this one. */
function listOtherPlaces(
  form: RequestForm,
  refusal: ServiceRefusal,
  { addresses, named, own }: Alternatives,
): RequestForm[] {
  const isUnknown = isUnknownThere(refusal);
  // A gateway may name a model that by itself speaks another protocol, and look for its key in one way only.
  const protocol = isUnknown ? 'openai-compatible' : isTurnedAway(refusal.status) ? own : named;
  if (form.protocol === named && protocol !== named) return [{ ...form, protocol, tuning: 0 }];
  return isUnknown && form.address + 1 < addresses ? [{ ...form, address: form.address + 1 }] : [];
}

/** The forms that a refusal asks for in plain words. */
function listAskedFor(
  form: RequestForm,
  refusal: ServiceRefusal,
  { tunings }: Alternatives,
  messages: readonly ModelMessage[],
): RequestForm[] {
  const { detail } = refusal;
  const others: RequestForm[] = [];
  if (form.countsTokens && /stream_options|include_usage/i.test(detail)) {
    others.push({ ...form, countsTokens: false });
  }
  const mostOutputTokens = outputLimitIn(refusal, form.mostOutputTokens);
  if (mostOutputTokens !== null) others.push({ ...form, mostOutputTokens });
  const callForm = form.calls && hasCalls(messages) && changeCallForm(form.calls, detail);
  if (callForm) others.push({ ...form, calls: callForm });
  if (form.tuning + 1 < tunings && /reason|think|effort|budget|tier|option/i.test(detail)) {
    others.push({ ...form, tuning: form.tuning + 1 });
  }
  if (/system.{0,20}(role|prompt|message|instruction)|role.{0,30}system/i.test(detail)) {
    others.push({ ...form, takesInstructions: false });
  }
  if (/pdf|document|\bfiles?\b|media.?type|attachment/i.test(detail) && hasDocuments(messages)) {
    others.push({ ...form, readsDocuments: false });
  }
  return others;
}

/** The largest picture smaller, where that one may be to blame. */
function listWithSmallerPictures(
  form: RequestForm,
  refusal: ServiceRefusal,
  messages: readonly ModelMessage[],
): RequestForm[] {
  const mostPictureBytes = form.seesPictures ? guessMostBytes(messages, refusal, form) : null;
  return mostPictureBytes === null ? [] : [{ ...form, mostPictureBytes }];
}

/** Ever fewer pictures, and in the end none. */
function listWithFewerPictures(
  form: RequestForm,
  refusal: ServiceRefusal,
  { refusedPictures }: Alternatives,
  messages: readonly ModelMessage[],
): RequestForm[] {
  const isSent = ({ id }: { id: string }) => !form.refusedPictures.includes(id);
  if (!form.seesPictures || !listPictures(messages).some(isSent)) return [];
  const omissions = listOmissions(messages, refusal, form.refusedPictures, refusedPictures);
  return [
    ...omissions.map((omission) => ({ ...form, refusedPictures: omission })),
    { ...form, seesPictures: false },
  ];
}

/** Whatever a service dislikes, no file and no call must end the conversation for good. */
function listSimpler(
  form: RequestForm,
  refusal: ServiceRefusal,
  alternatives: Alternatives,
  { messages, functions }: Asked,
): RequestForm[] {
  const { status, detail } = refusal;
  const withFewerPictures = listWithFewerPictures(form, refusal, alternatives, messages);
  const isAboutPicture = isAboutPictures(status, detail);
  const isAboutFunctions = functions.length > 0 && /tool|function/i.test(detail);
  // Behind the usual protocol few are given documents, and what those say of them is understood.
  const isWithDocuments =
    form.readsDocuments && form.protocol !== 'openai-compatible' && hasDocuments(messages);
  const withoutFunctions = isAboutFunctions ? [{ ...form, takesFunctions: false }] : [];
  return [
    ...(isAboutPicture ? withFewerPictures : []),
    ...(/support|enable|available/i.test(detail) ? withoutFunctions : []),
    ...(isWithDocuments ? [{ ...form, readsDocuments: false }] : []),
    ...(hasCalls(messages) ? [{ ...form, calls: false as const }] : []),
    ...withoutFunctions,
    ...withFewerPictures,
  ];
}

/** Whether the latest question comes with a document, and with no picture. */
function asksAboutDocument(messages: readonly ModelMessage[]): boolean {
  const latest = messages.filter(({ role }) => role === 'user').slice(-1);
  return hasDocuments(latest) && listPictures(latest).length === 0;
}

/** Other forms for a request that was refused in this one, the likeliest first; null when the form is not to blame. */
export function listOtherForms(
  form: RequestForm,
  reply: ServiceFailure,
  alternatives: Alternatives,
  asked: Asked,
): RequestForm[] | null {
  if (reply.kind !== 'failed' || !mayHelp('form', reply)) return null;
  const { status } = reply;
  const { named, isMakers, isGuess } = alternatives;
  const places = listOtherPlaces(form, reply, alternatives);
  if (isTurnedAway(status) || (isGuess && isUnknownThere(reply))) return places;
  const withSmallerPictures = listWithSmallerPictures(form, reply, asked.messages);
  if (causeOf(reply) === 'tooLong') {
    const withFewerPictures = listWithFewerPictures(form, reply, alternatives, asked.messages);
    return withFewerPictures.length > 0 ? [...withSmallerPictures, ...withFewerPictures] : null;
  }
  // Many gateways know the path of a protocol, and read no more of it than the first message of a conversation.
  const isHalfSpoken = form.protocol === named && !isMakers && (status === 400 || status === 422);
  // The other one has no room for documents, so an earlier picture gives way to the one that is asked about.
  const isAboutPicture = isAboutPictures(status, reply.detail);
  const isForDocument = isAboutPicture && asksAboutDocument(asked.messages);
  return [
    ...places,
    ...listAskedFor(form, reply, alternatives, asked.messages),
    ...withSmallerPictures,
    ...(isForDocument ? listWithFewerPictures(form, reply, alternatives, asked.messages) : []),
    ...(isHalfSpoken ? [{ ...form, protocol: 'openai-compatible' as const, tuning: 0 }] : []),
    ...listSimpler(form, reply, alternatives, asked),
  ];
}

/**
 * The refusal that tells most. When a model is looked for under other forms and places, the first answer may be the
 * true one, and the last only say that nothing is there.
 */
export function chooseReason(refusals: readonly ServiceFailure[], last: ServiceFailure): ServiceFailure {
  const isAboutPlace = last.kind === 'failed' && (isUnknownThere(last) || isTurnedAway(last.status));
  return isAboutPlace ? (refusals.find(hasOwnReason) ?? refusals[0] ?? last) : last;
}
