import type { ModelMessage } from 'ai';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import { causeOf, type FailureCause } from '../model_client/model_failure';
import {
  ANSWERING_PROTOCOLS,
  type AnsweringProtocol,
  type HearPiece,
  type ModelReply,
  type ModelRequest,
} from '../model_client/model_request';
import { listTunings } from '../model_client/tunings';
import type { ModelCandidate } from '../models/choose_model';
import { AccountPool, type ServiceAccount } from '../providers/account_pool';
import type { ProviderStore } from '../providers/provider_store';

type Question = Pick<ModelRequest, 'instructions' | 'messages' | 'functions' | 'retries' | 'signal'>;

/** In which form a model takes requests; found out by asking, as no service tells. */
interface Manners {
  protocol: AnsweringProtocol;
  /** Which of the protocol's tunings. */
  tuning: number;
  seesPictures: boolean;
  takesFunctions: boolean;
}

const hasPictures = (messages: readonly ModelMessage[]): boolean =>
  messages.some(({ content }) => Array.isArray(content) && content.some(({ type }) => type === 'image'));

function withoutPictures(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    const content = message.content.map((part) =>
      part.type === 'image' ? { type: 'text' as const, text: '[A picture, which you cannot see]' } : part,
    );
    return { ...message, content };
  });
}

/** Another form for a request that was refused in this one; null when the form is not to blame. */
function changeManners(
  manners: Manners,
  reply: ModelReply,
  tuningCount: number,
  { messages, functions }: Question,
): Manners | null {
  if (reply.kind !== 'failed' || reply.hasSpoken) return null;
  const { status, detail } = reply;
  if (manners.protocol !== 'openai-compatible' && status !== null && [404, 405, 501].includes(status)) {
    return { ...manners, protocol: 'openai-compatible', tuning: 0 };
  }
  if (status !== null && [401, 402, 403, 429].includes(status)) return null;
  if (manners.tuning + 1 < tuningCount && /reason|think|effort|budget|tier|option/i.test(detail)) {
    return { ...manners, tuning: manners.tuning + 1 };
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

/** The later half of a conversation, from one of the user's messages on; null when there is no such half. */
function shorten(messages: readonly ModelMessage[]): readonly ModelMessage[] | null {
  const start = messages.findIndex(({ role }, index) => role === 'user' && index >= messages.length / 2);
  return start > 0 ? messages.slice(start) : null;
}

/** Some services repeat the key that they refuse. */
function hideKey(reply: ModelReply, key: string | null): ModelReply {
  if (!key || reply.kind !== 'failed') return reply;
  return { ...reply, detail: reply.detail.replaceAll(key, '••••') };
}

/** What may be different with another account. */
const ACCOUNT_CAUSES: ReadonlySet<FailureCause> = new Set(['key', 'credit', 'busy']);

/** Asks the services behind the models as the settings of their providers say. */
export class ServiceCalls {
  private readonly accounts = new AccountPool();
  private readonly manners = new Map<string, Manners>();

  constructor(private readonly providers: ProviderStore) {}

  /** The reply of the first account that the service doesn't turn down. */
  async ask(candidate: ModelCandidate, question: Question, hear: HearPiece): Promise<ModelReply> {
    const name = candidate.model.providerInstanceId;
    const provider = this.providers.find(name);
    if (!provider) throw new Refusal('not_found', `Provider not found: ${name}`);
    const accounts = this.accounts.order(provider);
    for (const [index, account] of accounts.entries()) {
      const isLast = index + 1 === accounts.length;
      const retries = isLast ? question.retries : 0;
      const reply = await this.askAccount(candidate, account, { ...question, retries }, hear);
      const isTurnedDown = reply.kind !== 'answered' && ACCOUNT_CAUSES.has(causeOf(reply));
      this.accounts.note(provider, account, isTurnedDown);
      if (reply.kind === 'answered' || reply.hasSpoken || !isTurnedDown || isLast) return reply;
    }
    throw new Refusal(
      'failed_precondition',
      inSystemLanguage({
        zh: `供应商 ${name} 的账号都已停用。`,
        en: `Every account of the provider ${name} is switched off.`,
      }),
    );
  }

  private async askAccount(
    candidate: ModelCandidate,
    { key, ...address }: ServiceAccount,
    question: Question,
    hear: HearPiece,
  ): Promise<ModelReply> {
    const { model } = candidate;
    const id = `${model.providerInstanceId}/${model.modelId}/${model.wireProtocol}`;
    let manners = this.manners.get(id) ?? {
      protocol: ANSWERING_PROTOCOLS.find((known) => known === model.wireProtocol) ?? 'openai-compatible',
      tuning: 0,
      seesPictures: true,
      takesFunctions: true,
    };
    let { messages } = question;
    // The client library is large, and most starts of the daemon never need it.
    const { askModel } = await import('../model_client/model_client');
    for (;;) {
      const { protocol, tuning, seesPictures, takesFunctions } = manners;
      const tunings = listTunings(protocol, candidate);
      const { functions } = question;
      const request: ModelRequest = {
        ...question,
        messages: seesPictures ? messages : withoutPictures(messages),
        functions: takesFunctions ? functions : [],
        address: { ...address, key },
        protocol,
        modelId: model.modelId,
        tuning: tunings[tuning] ?? tunings[0],
      };
      const reply = hideKey(await askModel(request, hear), key);
      if (reply.kind === 'answered') {
        // It may have been a single picture that was too large.
        this.manners.set(id, { ...manners, seesPictures: true });
        return reply;
      }
      if (causeOf(reply) === 'tooLong' && !reply.hasSpoken) {
        // Few services tell how much room their models have.
        const shorter = shorten(messages);
        if (!shorter) return reply;
        messages = shorter;
        continue;
      }
      const changed = changeManners(manners, reply, tunings.length, question);
      if (!changed) return reply;
      manners = changed;
    }
  }
}
