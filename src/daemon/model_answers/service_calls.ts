import { setTimeout as wait } from 'node:timers/promises';
import { HOUR_MS } from '../../shared/durations';
import { sum } from '../../shared/sum';
import type { ServiceCall } from '../chat/turn';
import { inSystemLanguage } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import type { AnsweringProtocol } from '../model_client/answering_protocol';
import { isFullForNow, isUnreadableCall, mayHelp } from '../model_client/model_failure';
import type {
  HearPiece,
  ModelAnswer,
  ModelReply,
  ModelRequest,
  ServiceFailure,
} from '../model_client/model_request';
import { isNearby } from '../model_client/nearby_service';
import { sentAlongWith, signAnswer } from '../model_client/repeated_calls';
import type { ModelCandidate } from '../models/choose_model';
import { AccountPool, type ServiceAccount } from '../providers/account_pool';
import { askWindow } from '../providers/ask_window';
import { ownProtocolOf } from '../providers/core_drivers';
import type { ProviderStore } from '../providers/provider_store';
import { type CatalogModel, nameOfModel } from '../providers/scripted_models';
import { TOKENS_PER_PICTURE } from './conversation';
import { listDocuments, listShortened } from './document_parts';
import { fitPrompt } from './fitted_prompt';
import { FormSearch } from './form_search';
import { KnownForms } from './known_forms';
import { PictureNews } from './picture_news';
import { hasPictures, isAboutPictures, listPictures } from './pictures';
import { countPrompt, type Question } from './question';
import { ShorterPrompt } from './shorter_prompt';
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

/** The longest answer that leaves room for that much conversation; null where the service doesn't say. */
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
  return countPrompt(request) + MOST_SEEN * (pages + pictures);
}

/** How long a service may ask its callers to wait, in seconds, and how long one waits that asks for nothing. */
const LONGEST_WAIT = 60;
const USUAL_WAIT = 2;

/** Whether no other model or account can answer at once. */
const isLastFor = (failure: ServiceFailure, { isLast, hasNextAccount }: Question): boolean =>
  isLast && !(hasNextAccount && mayHelp('account', failure));

/** After how many seconds a request is sent once more; null where that is in vain, or somebody else is asked. */
function waitFor(failure: ServiceFailure, question: Question): number | null {
  if (!mayHelp('again', failure) || !isLastFor(failure, question)) return null;
  const { waitSeconds = USUAL_WAIT } = failure;
  return waitSeconds < LONGEST_WAIT ? waitSeconds : USUAL_WAIT;
}

/** Asks the services behind the models as the settings of their providers say. */
export class ServiceCalls {
  private readonly accounts = new AccountPool();
  private readonly knownForms = new KnownForms();
  private readonly smallerPictures = new SmallerPictures();
  private readonly pictureNews = new PictureNews(this.smallerPictures);
  /** The documents that were too much for a service, which gets their text instead. */
  private readonly heavyDocuments = new Map<string, Set<string>>();
  /** When the services were asked how much room their models have. */
  private readonly askedAt = new Map<string, number>();

  constructor(private readonly providers: ProviderStore) {}

  /** The model with the room that it really has. */
  fitWindow(model: CatalogModel): CatalogModel {
    return this.providers.windows.fit(model);
  }

  /** In tokens, the window that a service nearby has told. */
  toldWindow(model: CatalogModel): number | undefined {
    return this.isNearby(model) ? this.providers.windows.toldSize(model) : undefined;
  }

  /** Whether the model may be a small one, which its user runs himself. */
  isNearby({ providerInstanceId, wireProtocol }: CatalogModel): boolean {
    return isNearby(this.providers.findNamed(providerInstanceId)?.baseUrl ?? '', wireProtocol);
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
    const name = candidate.model.providerInstanceId;
    const provider = this.providers.findNamed(name);
    if (!provider) throw notFound({ zh: '供应商', en: 'Provider' }, name);
    const own = ownProtocolOf(provider);
    const accounts = this.accounts.order(provider);
    const turnedDown: { name: string; failure: ServiceFailure }[] = [];
    for (const [index, account] of accounts.entries()) {
      const isLast = index + 1 === accounts.length;
      const asked = { ...question, hasNextAccount: !isLast };
      const reply = await this.askAccount(candidate, account, own, asked, hear);
      const isTurnedDown = reply.kind !== 'answered' && mayHelp('account', reply);
      this.accounts.note(provider, account, isTurnedDown);
      if (reply.kind === 'answered') return reply;
      turnedDown.push({ name: account.name, failure: reply });
      if (reply.hasSpoken || !isTurnedDown || isLast) {
        if (!hasWorked(reply)) question.count(describeCall(reply));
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

  /** Asks with less, then in other forms, until there is an answer or nothing is left to try with this account. */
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
    const known = this.knownForms.find(id, candidate, question.signal);
    const search = new FormSearch(candidate, { baseUrl, own, known });
    const heavyDocuments = this.heavyDocuments.get(id) ?? new Set();
    this.heavyDocuments.set(id, heavyDocuments);
    const shorter = new ShorterPrompt(question, heavyDocuments);
    let pictureRefusal = '';
    let isRepeated = false;
    for (;;) {
      const { form } = search;
      const { prompt } = shorter;
      const request = await this.writeRequest(model, account, search, { ...question, ...prompt });
      const tellOfFiles = async () => {
        await this.pictureNews.tell(id, prompt, form, pictureRefusal, question);
        for (const document of listShortened(question.messages, request.messages))
          await question.tellOfDocument?.(document);
      };
      const reply = await this.send(model, request, question, tellOfFiles, hear);
      if (reply.kind === 'answered') {
        // Few services tell how much room their models have, and what refuses everything is no want of room.
        if (shorter.refusedTokens < Number.POSITIVE_INFINITY)
          this.providers.windows.noteRefused(model, shorter.refusedTokens);
        this.providers.windows.noteAnswered(model, countPrompt(prompt));
        const learned = search.learnFrom(reply, prompt);
        // Another conversation may have found out more meanwhile, so only news is noted.
        if (JSON.stringify(learned) !== JSON.stringify(known)) {
          const lesson = { form: learned, next: search.returnFrom(learned) };
          this.knownForms.note(id, candidate, lesson, question.signal);
        }
        return signReply(reply, nameOfModel(model));
      }
      if (reply.hasSpoken) return reply;
      const seconds = isRepeated ? null : waitFor(reply, question);
      if (seconds !== null) {
        isRepeated = true;
        await wait(seconds * 1000, undefined, { signal: question.signal });
        continue;
      }
      if (reply.kind === 'failed') {
        const isAboutPicture = hasPictures(request.messages) && isAboutPictures(reply.status, reply.detail);
        if (isAboutPicture) pictureRefusal = reply.detail;
        // Another model or account, where there is one, gets all of it.
        const fillsEveryMinute = () =>
          isLastFor(reply, question) &&
          isFullForNow(reply) &&
          !shorter.isShortFor(Number.POSITIVE_INFINITY) &&
          this.providers.windows.fillsEveryMinute(model, countPrompt(question));
        const isTooLong = mayHelp('length', reply) || fillsEveryMinute();
        if (isTooLong && shorter.goOn(reply, request.messages)) continue;
      }
      const failure = search.goOn(reply, prompt);
      if (failure) return failure;
    }
  }

  /** The question in the form that is tried now. */
  private async writeRequest(
    model: CatalogModel,
    { key, proxy }: ServiceAccount,
    { form, baseUrl, tuning }: FormSearch,
    question: Question,
  ): Promise<ModelRequest> {
    const { protocol, countsTokens, opening } = form;
    const prompt = await fitPrompt(question, form, model, this.smallerPictures);
    const givenTokens = countPrompt({ ...prompt, functions: [] });
    return {
      ...prompt,
      address: { baseUrl, key, proxy },
      protocol,
      modelId: model.modelId,
      tuning,
      countsTokens,
      opening,
      mostOutputTokens:
        form.mostOutputTokens ?? (protocol === 'anthropic' ? limitOutput(model, givenTokens) : null),
      signal: question.signal,
    };
  }

  private async send(
    model: CatalogModel,
    request: ModelRequest,
    question: Question,
    tellOfFiles: () => Promise<void>,
    hear: HearPiece,
  ): Promise<ModelReply> {
    // The client library is large, and most starts of the daemon never need it.
    const { askModel } = await import('../model_client/model_client');
    const describeCall = timeCall(model);
    let told: Promise<void> | undefined;
    const tellFirst = () => {
      told ??= tellOfFiles();
      return told;
    };
    let reply: ModelReply | null = null;
    try {
      reply = await askModel(request, async (type, text) => {
        await tellFirst();
        return hear(type, text);
      });
    } finally {
      if (!reply || hasWorked(reply)) question.count(describeCall(reply));
    }
    if (reply.kind === 'answered') await tellFirst();
    if (reply.kind !== 'failed') return reply;
    const isUsualSize = this.providers.windows.hasAnswered(model, countPrompt(request));
    const detail = hideKey(reply.detail, request.address.key);
    return { ...reply, detail, tokens: countRequest(request), isUsualSize };
  }
}
