import type { ModelIdentity } from '../../shared/api/model_records';
import { HOUR_MS } from '../../shared/durations';
import type { ServiceCall } from '../chat/turn';
import { inSystemLanguage } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { ANSWERING_PROTOCOLS, type AnsweringProtocol } from '../model_client/answering_protocol';
import { causeOf, contextLimitIn, type FailureCause, isUnreadableCall } from '../model_client/model_failure';
import type { HearPiece, ModelReply, ModelRequest, ServiceFailure } from '../model_client/model_request';
import { repeatCalls, sentAlongWith, signAnswer } from '../model_client/repeated_calls';
import { listTunings } from '../model_client/tunings';
import type { ModelCandidate } from '../models/choose_model';
import { countTold, estimateTokens } from '../models/context_usage';
import { AccountPool, type ServiceAccount } from '../providers/account_pool';
import { askWindow } from '../providers/ask_window';
import { ownProtocolOf } from '../providers/core_drivers';
import type { ProviderStore } from '../providers/provider_store';
import type { CatalogModel } from '../providers/scripted_models';
import { addressesOf } from '../providers/test_provider';
import { countTokens } from './conversation';
import { withoutDocuments } from './document_parts';
import { KnownManners } from './known_manners';
import { chooseReason, firstManners, listOtherManners } from './manners';
import { NO_FUNCTIONS } from './no_functions';
import {
  hasPictures,
  isAboutPictures,
  listLatestPictures,
  listMissing,
  type Picture,
  withoutPictures,
} from './pictures';
import { tellCalls, withoutCalls } from './repeated_answer';
import { SmallerPictures } from './smaller_pictures';
import { takeTurns, withInstructions } from './turn_order';

/** What a model is to read. */
type Reading = Pick<ModelRequest, 'instructions' | 'messages' | 'functions'>;

export interface Question extends Reading, Pick<ModelRequest, 'retries' | 'signal'> {
  /** The same in about so many tokens, for a service that had no room for all of it. */
  shorten: (mostTokens: number) => Reading;
  /** Learns before the answer begins why the service won't take a picture; null when it has got a smaller one. */
  notePicture?: (picture: Picture, reason: string | null) => Promise<void>;
  /** Learns of each call that a model has worked on, and of the refusal where none has. */
  count: (call: ServiceCall) => void;
}

const countReading = ({ messages, ...told }: Reading): number => countTokens(messages) + countTold(told);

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

const nameOf = ({ providerInstanceId, modelId }: ModelIdentity): string => `${providerInstanceId}/${modelId}`;

/** Nothing is left of a conversation that is cut to less. */
const FEWEST_TOKENS = 10;

/** Previews want to know with every change of a draft. */
const WINDOW_PERIOD_MS = 10_000;

/** How often a model may call a function in vain before it has to answer without any. */
const MOST_MISSES = 2;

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
    tokens: reply?.kind === 'answered' ? reply.tokens : null,
  });
}

/** What may be different with another account. */
const ACCOUNT_CAUSES: ReadonlySet<FailureCause> = new Set(['key', 'credit', 'busy']);

/** Asks the services behind the models as the settings of their providers say. */
export class ServiceCalls {
  private readonly accounts = new AccountPool();
  private readonly manners = new KnownManners();
  private readonly smallerPictures = new SmallerPictures();
  /** Why models wouldn't take pictures, by the names of both. */
  private readonly pictureReasons = new Map<string, string>();
  /** When the services were asked how much room their models have. */
  private readonly askedAt = new Map<string, number>();

  constructor(private readonly providers: ProviderStore) {}

  /** The model with the room that it really has. */
  fitWindow(model: CatalogModel): CatalogModel {
    return this.providers.windows.fit(model);
  }

  /** Finds out how much room a model has; `isWanted` when it is about to answer. */
  async learnWindow(model: CatalogModel, { isWanted, signal }: { isWanted: boolean; signal?: AbortSignal }) {
    const name = nameOf(model);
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
      const isTurnedDown = reply.kind !== 'answered' && ACCOUNT_CAUSES.has(causeOf(reply));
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

  private async askAccount(
    candidate: ModelCandidate,
    { key, baseUrl, proxy }: ServiceAccount,
    own: AnsweringProtocol,
    question: Question,
    hear: HearPiece,
  ): Promise<ModelReply> {
    const { model } = candidate;
    const id = `${nameOf(model)}/${model.wireProtocol}/${baseUrl}`;
    const named = ANSWERING_PROTOCOLS.find((known) => known === model.wireProtocol) ?? 'openai-compatible';
    const addresses = addressesOf(baseUrl);
    const first = this.manners.find(id, candidate) ?? firstManners(named, baseUrl, model.modelId);
    let manners = first;
    const tried = new Set([JSON.stringify(manners)]);
    const maker = nameOf(model);
    let reading: Reading = question;
    /** What the service has no room for: the conversation is tried in ever smaller parts. */
    let most = Number.POSITIVE_INFINITY;
    const refusals: ServiceFailure[] = [];
    let misses = 0;
    let pictureReason = '';
    let hasTold = false;
    // The client library is large, and most starts of the daemon never need it.
    const { askModel } = await import('../model_client/model_client');
    for (;;) {
      const { protocol, tuning, address, takesInstructions, takesFunctions, calls } = manners;
      const tunings = listTunings(protocol, candidate);
      const { messages, functions } = reading;
      const isWithoutFunctions = !takesFunctions && functions.length > 0;
      const instructions = reading.instructions + (isWithoutFunctions ? NO_FUNCTIONS : '');
      const known = !takesFunctions ? withoutCalls(messages) : calls ? messages : tellCalls(messages);
      // Most services behind this protocol pass over what they don't take, without a word.
      const readsDocuments =
        manners.readsDocuments && (protocol !== 'openai-compatible' || model.readsDocuments === true);
      const read = readsDocuments ? known : withoutDocuments(known);
      const seen = withoutPictures(read, manners.seesPictures ? manners.refusedPictures : 'all');
      const shown = await this.smallerPictures.use(seen, manners.mostPictureBytes, question.signal);
      const turns = takesInstructions ? takeTurns(shown) : withInstructions(shown, instructions);
      const request: ModelRequest = {
        ...question,
        instructions: takesInstructions ? instructions : '',
        messages: calls ? repeatCalls(turns, { protocol, model: maker, form: calls }) : turns,
        functions: takesFunctions ? functions : [],
        address: { baseUrl: addresses[address] ?? baseUrl, key, proxy },
        protocol,
        modelId: model.modelId,
        tuning: tunings[tuning] ?? tunings[0],
        countsTokens: manners.countsTokens,
        opening: manners.opening,
        mostOutputTokens:
          manners.mostOutputTokens ??
          (protocol === 'anthropic'
            ? limitOutput(model, countTokens(turns) + estimateTokens(instructions))
            : null),
      };
      const tellRefused = async () => {
        if (hasTold) return;
        hasTold = true;
        const reasonOf = (picture: Picture) => this.pictureReasons.get(`${id}/${picture.id}`);
        for (const picture of listMissing(messages, manners, reasonOf)) {
          const reason = pictureReason === '' ? (reasonOf(picture) ?? '') : hideKey(pictureReason, key);
          this.pictureReasons.set(`${id}/${picture.id}`, reason);
          await question.notePicture?.(picture, reason);
        }
        const { seesPictures, mostPictureBytes, refusedPictures } = manners;
        if (!seesPictures || mostPictureBytes === null) return;
        for (const picture of listLatestPictures(messages)) {
          const isSmaller = picture.bytes > mostPictureBytes && this.smallerPictures.has(picture.id);
          if (isSmaller && !refusedPictures.includes(picture.id)) await question.notePicture?.(picture, null);
        }
      };
      const passOn: HearPiece = async (type, text) => {
        await tellRefused();
        return hear(type, text);
      };
      const describeCall = timeCall(model);
      let reply: ModelReply | null = null;
      try {
        reply = await askModel(request, passOn);
      } finally {
        if (!reply || hasWorked(reply)) question.count(describeCall(reply));
      }
      if (reply.kind === 'answered') {
        await tellRefused();
        // It may have been a single file that was too large, or one of the calls.
        const usual = {
          seesPictures: true,
          readsDocuments: true,
          calls: calls || first.calls,
          takesFunctions: takesFunctions || misses > 0,
          // It may let the model write more by now.
          mostOutputTokens: reply.shortfall === 'limit' ? null : manners.mostOutputTokens,
        };
        this.manners.note(id, candidate, { ...manners, ...usual, opening: reply.opening });
        const answer = signAnswer(reply.messages, maker);
        const made = reply.calls.map((call) => ({ ...call, sentAlong: sentAlongWith(answer, call.callId) }));
        return { ...reply, messages: answer, calls: made };
      }
      const { status, detail } = reply.kind === 'failed' ? reply : { status: null, detail: '' };
      const isAboutPicture = hasPictures(seen) && isAboutPictures(status, detail);
      if (isAboutPicture) pictureReason = detail;
      if (causeOf(reply) === 'tooLong' && !reply.hasSpoken && !isAboutPicture) {
        const refused = countReading(reading);
        const limit = Math.min(contextLimitIn(detail) ?? refused, refused);
        // Few services tell how much room their models have.
        if (!hasPictures(messages)) this.providers.windows.noteRefused(model, limit);
        most = Math.min(most, limit < refused ? limit * 1.5 : refused);
        while (countReading(reading) >= refused && most > FEWEST_TOKENS) {
          most /= 2;
          reading = question.shorten(most);
        }
        if (countReading(reading) >= refused) return reply;
        continue;
      }
      if (isUnreadableCall(reply) && misses < MOST_MISSES) {
        misses += 1;
        continue;
      }
      refusals.push(reply);
      const { refusedPictures } = first;
      const alternatives = {
        tunings: tunings.length,
        addresses: addresses.length,
        named,
        own,
        refusedPictures,
      };
      const others = listOtherManners(manners, reply, alternatives, { ...question, messages });
      const next = others.find((other) => !tried.has(JSON.stringify(other)));
      if (!next) return chooseReason(refusals, reply);
      tried.add(JSON.stringify(next));
      manners = next;
    }
  }
}
