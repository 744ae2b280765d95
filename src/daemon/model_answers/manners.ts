import type { ModelMessage } from 'ai';
import { hasOwnReason } from '../model_client/model_failure';
import type {
  AnsweringProtocol,
  ModelReply,
  ModelRequest,
  ServiceFailure,
} from '../model_client/model_request';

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
  takesFunctions: boolean;
}

export const hasPictures = (messages: readonly ModelMessage[]): boolean =>
  messages.some(({ content }) => Array.isArray(content) && content.some(({ type }) => type === 'image'));

export function withoutPictures(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    const content = message.content.map((part) =>
      part.type === 'image' ? { type: 'text' as const, text: '[A picture, which you cannot see]' } : part,
    );
    return { ...message, content };
  });
}

/** What else there is to try for a model. */
interface Alternatives {
  tunings: number;
  addresses: number;
  /** What the model's name or list entry says that it speaks, and what its provider speaks by itself. */
  named: AnsweringProtocol;
  own: AnsweringProtocol;
}

const isUnknownThere = (status: number | null) => status !== null && [404, 405, 501].includes(status);
const isTurnedAway = (status: number | null) => status === 401 || status === 403;

/** Another form for a request that was refused in this one; null when the form is not to blame. */
export function changeManners(
  manners: Manners,
  reply: ModelReply,
  { tunings, addresses, named, own }: Alternatives,
  { messages, functions }: Pick<ModelRequest, 'messages' | 'functions'>,
): Manners | null {
  if (reply.kind !== 'failed' || reply.hasSpoken) return null;
  const { status, detail } = reply;
  if (manners.protocol === named) {
    // A gateway may name a model that by itself speaks another protocol, and look for its key in one way only.
    const other = isUnknownThere(status) ? 'openai-compatible' : isTurnedAway(status) ? own : named;
    if (other !== named) return { ...manners, protocol: other, tuning: 0 };
  }
  if (isUnknownThere(status) && manners.address + 1 < addresses) {
    return { ...manners, address: manners.address + 1 };
  }
  if (status !== null && [401, 402, 403, 429].includes(status)) return null;
  if (manners.tuning + 1 < tunings && /reason|think|effort|budget|tier|option/i.test(detail)) {
    return { ...manners, tuning: manners.tuning + 1 };
  }
  const isAboutInstructions = /system.{0,20}(role|prompt|message|instruction)|role.{0,30}system/i;
  if (manners.takesInstructions && isAboutInstructions.test(detail)) {
    return { ...manners, takesInstructions: false };
  }
  const isAboutPictures = /image|vision|visual|multi-?modal|modalit/i.test(detail);
  if (isAboutPictures && manners.seesPictures && hasPictures(messages)) {
    return { ...manners, seesPictures: false };
  }
  const isAboutFunctions = /tool|function/i.test(detail);
  return isAboutFunctions && manners.takesFunctions && functions.length > 0
    ? { ...manners, takesFunctions: false }
    : null;
}

/**
 * The refusal that tells most. When a model is looked for under other forms and places, the first answer may be the
 * true one, and the last only say that nothing is there.
 */
export function chooseReason(refusals: readonly ServiceFailure[], last: ServiceFailure): ServiceFailure {
  const isAboutPlace = last.kind === 'failed' && (isUnknownThere(last.status) || isTurnedAway(last.status));
  return isAboutPlace ? (refusals.find(hasOwnReason) ?? refusals[0] ?? last) : last;
}
