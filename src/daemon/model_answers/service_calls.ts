import { HOUR_MS } from '../../shared/durations';
import { sum } from '../../shared/sum';
import type { ServiceCall } from '../chat/turn';
import { inSystemLanguage } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import type { AnsweringProtocol } from '../model_client/answering_protocol';
import {
  causeOf,
  contextLimitIn,
  type FailureCause,
  isFiltered,
  isFullForNow,
  isUnreadableCall,
  minuteLimitIn,
} from '../model_client/model_failure';
import type {
  HearPiece,
  ModelAnswer,
  ModelReply,
  ModelRequest,
  ServiceFailure,
} from '../model_client/model_request';
import { sentAlongWith, signAnswer } from '../model_client/repeated_calls';
import type { ModelCandidate } from '../models/choose_model';
import { AccountPool, type ServiceAccount } from '../providers/account_pool';
import { askWindow } from '../providers/ask_window';
import { ownProtocolOf } from '../providers/core_drivers';
import type { ProviderStore } from '../providers/provider_store';
import { type CatalogModel, nameOfModel } from '../providers/scripted_models';
import { TOKENS_PER_PICTURE } from './conversation';
import { listDocuments, listHeavyDocuments, withoutDocuments } from './document_parts';
import { fitReading } from './fitted_reading';
import { KnownManners } from './known_manners';
import { MannerSearch } from './manner_search';
import { PictureNews } from './picture_news';
import { hasPictures, isAboutPictures, listPictures } from './pictures';
import { countReading, type Question } from './question';
import { ShorterReading } from './shorter_reading';
import { SmallerPictures } from './smaller_pictures';

/** Services that need no key are often given a letter or a short word, which others hold. */
const SHORTEST_SECRET = 8;

/** Some services repeat the key that they refuse. */
function hideKey(text: string, key: string | null): string {
  if (!key) return text;
  const isWithin = (place: number) => /[a-z\d]/i.test(text.charAt(place));
  return text.replaceAll(key, (found, start: number) =>
    key.length < SHORTEST_SECRET && (isWithin(start - 1) || isWithin(start + key.length)) ? found : '••••',
  );
}

/** What the model may write beside that much conversation; null where its service doesn't say. */
function limitOutput(model: CatalogModel, givenTokens: number): number | null {
  const { mostOutputTokens, maxContextTokens, maxOutputTokens } = model;
  if (mostOutputTokens === undefined) return null;
  return Math.max(Math.min(mostOutputTokens, maxContextTokens - givenTokens), maxOutputTokens);
}

/** Previews want to know with every change of a draft. */
const WINDOW_PERIOD_MS = 10_000;

/** A service that has refused the whole request has cost nothing. */
const hasWorked = (reply: ModelReply): boolean =>
  reply.kind !== 'failed' || reply.hasSpoken || isUnreadableCall(reply);

/** Begins to time a call, and describes it once there is a reply or nobody waits for one any more. */
function timeCall(model: CatalogModel): (reply: ModelReply | null) => ServiceCall {
  const [startedAtUnixMs, startedAt] = [Date.now(), performance.now()];
  return (reply) => ({
    model,
    startedAtUnixMs,
    durationMs: Math.round(performance.now() - startedAt),
    isAnswered: reply?.kind === 'answered',
    isRefused: reply !== null && !hasWorked(reply),
    tokens: reply?.kind === 'answered' ? reply.tokens : null,
  });
}

/** An answer that says which model has made it, and what was sent along with its calls. */
function signReply(reply: ModelAnswer, name: string): ModelAnswer {
  const messages = signAnswer(reply.messages, name);
  const calls = reply.calls.map((call) => ({ ...call, sentAlong: sentAlongWith(messages, call.callId) }));
  return { ...reply, messages, calls };
}

/** Services count pictures and pages up to so many times as high as this side does. */
const MOST_SEEN = 2;

/** About how much a request may be for its service, with what it sees beside the words. */
function countRequest(request: ModelRequest): number {
  const pages = sum(listDocuments(request.messages).map(({ tokens }) => tokens));
  const pictures = listPictures(request.messages).length * TOKENS_PER_PICTURE;
  return countReading(request) + MOST_SEEN * (pages + pictures);
}

const ACCOUNT_CAUSES: ReadonlySet<FailureCause> = new Set(['key', 'credit', 'busy']);

/** Whether another account may be given an answer. */
const isAboutAccount = (failure: ServiceFailure): boolean =>
  ACCOUNT_CAUSES.has(causeOf(failure)) ||
  (failure.kind === 'failed' && failure.status === 403 && !isFiltered(failure));

/** Asks the services behind the models as the settings of their providers say. */
export class ServiceCalls {
  private readonly accounts = new AccountPool();
  private readonly manners = new KnownManners();
  private readonly smallerPictures = new SmallerPictures();
  private readonly pictureNews = new PictureNews(this.smallerPictures);
  /** The documents that were too much for a service, which gets their text instead; by the ids of both. */
  private readonly heavyDocuments = new Set<string>();
  /** When the services were asked how much room their models have. */
  private readonly askedAt = new Map<string, number>();

  constructor(private readonly providers: ProviderStore) {}

  /** The model with the room that it really has. */
  fitWindow(model: CatalogModel): CatalogModel {
    return this.providers.windows.fit(model);
  }

  /** Finds out how much room a model has; `isWanted` when it is about to answer. */
  async learnWindow(model: CatalogModel, { isWanted, signal }: { isWanted: boolean; signal?: AbortSignal }) {
    const name = nameOfModel(model);
    const dueAt = (this.askedAt.get(name) ?? Number.NEGATIVE_INFINITY) + (isWanted ? 0 : WINDOW_PERIOD_MS);
    const provider = this.providers.findNamed(model.providerInstanceId);
    if (!provider || performance.now() < dueAt) return;
    this.askedAt.set(name, performance.now());
    const { openServiceFetch } = await import('../model_client/service_fetch');
    const service = openServiceFetch(provider.proxy ?? null);
    const asking = askWindow(service.fetch, provider, model.modelId, { isWanted, signal });
    const tokens = await asking.finally(service.close);
    // Another service may stand there by then.
    if (tokens === null) this.askedAt.set(name, performance.now() + HOUR_MS);
    else if (tokens !== undefined) this.providers.windows.noteTold(model, tokens);
  }

  /** The reply of the first account that the service doesn't turn down. */
  async ask(candidate: ModelCandidate, question: Question, hear: HearPiece): Promise<ModelReply> {
    const describeCall = timeCall(candidate.model);
    const reply = await this.askAccounts(candidate, question, hear);
    if (!hasWorked(reply)) question.count(describeCall(reply));
    return reply;
  }

  private async askAccounts(
    candidate: ModelCandidate,
    question: Question,
    hear: HearPiece,
  ): Promise<ModelReply> {
    const name = candidate.model.providerInstanceId;
    const provider = this.providers.findNamed(name);
    if (!provider) throw notFound({ zh: '供应商', en: 'Provider' }, name);
    const own = ownProtocolOf(provider);
    const accounts = this.accounts.order(provider);
    const turnedDown: { name: string; failure: ServiceFailure }[] = [];
    for (const [index, account] of accounts.entries()) {
      const isLast = index + 1 === accounts.length;
      const retries = isLast ? question.retries : 0;
      const answer = await this.askAccount(candidate, account, own, { ...question, retries }, hear);
      const reply =
        answer.kind === 'failed' ? { ...answer, detail: hideKey(answer.detail, account.key) } : answer;
      const isTurnedDown = reply.kind !== 'answered' && isAboutAccount(reply);
      this.accounts.note(provider, account, isTurnedDown);
      if (reply.kind === 'answered') return reply;
      turnedDown.push({ name: account.name, failure: reply });
      if (reply.hasSpoken || !isTurnedDown || isLast) {
        return turnedDown.length > 1 ? { ...reply, accounts: turnedDown } : reply;
      }
    }
    throw new Refusal(
      'failed_precondition',
      inSystemLanguage({
        zh: `供应商 ${name} 的账号都已停用。`,
        en: `Every account of the provider ${name} is switched off.`,
      }),
    );
  }

  /** Asks in one form after another until the service takes one. */
  private async askAccount(
    candidate: ModelCandidate,
    account: ServiceAccount,
    own: AnsweringProtocol,
    question: Question,
    hear: HearPiece,
  ): Promise<ModelReply> {
    const { model } = candidate;
    const { baseUrl } = account;
    const id = `${nameOfModel(model)}/${model.wireProtocol}/${baseUrl}`;
    const known = this.manners.find(id, candidate, question.signal);
    const search = new MannerSearch(candidate, { baseUrl, own, known, hasLess: question.hasLess });
    const parts = new ShorterReading(question);
    let pictureRefusal = '';
    /** The smallest request that there was no room for. */
    let refusedTokens = Number.POSITIVE_INFINITY;
    for (;;) {
      const { manners } = search;
      const isHeavy = (document: string) => this.heavyDocuments.has(`${id}/${document}`);
      const reading = { ...parts.reading, messages: withoutDocuments(parts.reading.messages, isHeavy) };
      const request = await this.writeRequest(model, account, search, { ...question, ...reading });
      const tellOfPictures = () => this.pictureNews.tell(id, reading, manners, pictureRefusal, question);
      const reply = await this.askOnce(model, request, question, tellOfPictures, hear);
      if (reply.kind === 'answered') {
        // Few services tell how much room their models have, and what refuses everything is no want of room.
        if (refusedTokens < Number.POSITIVE_INFINITY)
          this.providers.windows.noteRefused(model, refusedTokens);
        this.providers.windows.noteAnswered(model, countReading(reading));
        const learned = search.learnFrom(reply, reading);
        // Where there is nothing new, another conversation may have found out more meanwhile.
        if (JSON.stringify(learned) !== JSON.stringify(known)) {
          const lesson = { manners: learned, next: search.returnFrom(learned) };
          this.manners.note(id, candidate, lesson, question.signal);
        }
        return signReply(reply, nameOfModel(model));
      }
      const { status, detail } = reply.kind === 'failed' ? reply : { status: null, detail: '' };
      const isWithPictures = hasPictures(request.messages);
      const isAboutPicture = isWithPictures && isAboutPictures(status, detail);
      if (isAboutPicture) pictureRefusal = hideKey(detail, account.key);
      // Where another model or account may answer, that one gets all of it.
      const isTooMuch = () =>
        question.retries > 0 &&
        isFullForNow(reply) &&
        !parts.isShortFor(Number.POSITIVE_INFINITY) &&
        this.providers.windows.fillsEveryMinute(model, countReading(question));
      const isTooLong = !reply.hasSpoken && (causeOf(reply) === 'tooLong' || isTooMuch());
      const documents = isTooLong ? listHeavyDocuments(request.messages) : [];
      for (const document of documents) this.heavyDocuments.add(`${id}/${document.id}`);
      if (documents.length > 0) continue;
      if (isTooLong && !isAboutPicture) {
        const limit = contextLimitIn(detail) ?? minuteLimitIn(detail) ?? Number.POSITIVE_INFINITY;
        if (!isWithPictures) refusedTokens = Math.min(refusedTokens, limit, countReading(reading));
        if (!(isWithPictures && parts.isShortFor(limit)) && parts.shorten(limit)) continue;
        if (!isWithPictures) return reply;
      }
      const failure = search.goOn(reply, reading);
      if (failure) return failure;
    }
  }

  /** The question in the form that is tried now. */
  private async writeRequest(
    model: CatalogModel,
    { key, proxy }: ServiceAccount,
    { manners, baseUrl, tuning }: MannerSearch,
    question: Question,
  ): Promise<ModelRequest> {
    const { protocol, countsTokens, opening } = manners;
    const reading = await fitReading(question, manners, model, this.smallerPictures);
    const givenTokens = countReading({ ...reading, functions: [] });
    return {
      ...reading,
      address: { baseUrl, key, proxy },
      protocol,
      modelId: model.modelId,
      tuning,
      countsTokens,
      opening,
      mostOutputTokens:
        manners.mostOutputTokens ?? (protocol === 'anthropic' ? limitOutput(model, givenTokens) : null),
      retries: question.retries,
      hasLess: question.hasLess,
      signal: question.signal,
    };
  }

  private async askOnce(
    model: CatalogModel,
    request: ModelRequest,
    { count }: Question,
    tellOfPictures: () => Promise<void>,
    hear: HearPiece,
  ): Promise<ModelReply> {
    // The client library is large, and most starts of the daemon never need it.
    const { askModel } = await import('../model_client/model_client');
    const describeCall = timeCall(model);
    let told: Promise<void> | undefined;
    const tellFirst = () => {
      told ??= tellOfPictures();
      return told;
    };
    let reply: ModelReply | null = null;
    try {
      reply = await askModel(request, async (type, text) => {
        await tellFirst();
        return hear(type, text);
      });
    } finally {
      if (!reply || hasWorked(reply)) count(describeCall(reply));
    }
    if (reply.kind === 'answered') await tellFirst();
    if (reply.kind !== 'failed') return reply;
    const isUsualSize = this.providers.windows.hasAnswered(model, countReading(request));
    return { ...reply, tokens: countRequest(request), isUsualSize };
  }
}
