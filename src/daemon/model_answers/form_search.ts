import { ANSWERING_PROTOCOLS, type AnsweringProtocol } from '../model_client/answering_protocol';
import { isUnreadableCall } from '../model_client/model_failure';
import type { ModelAnswer, ServiceFailure } from '../model_client/model_request';
import { listTunings, type Tuning } from '../model_client/tunings';
import type { ModelCandidate } from '../models/choose_model';
import { isMakersAddress } from '../providers/core_drivers';
import { addressesOf } from '../providers/service_addresses';
import { chooseReason, isUnknownThere, listOtherForms } from './other_forms';
import { isAboutPictures, listPictures } from './pictures';
import type { Prompt } from './question';
import { firstForm, type RequestForm } from './request_form';

interface Service {
  baseUrl: string;
  /** The protocol that its provider speaks by itself. */
  own: AnsweringProtocol;
  /** The form that it has taken before. */
  known: RequestForm | undefined;
}

/** How often a model may call a function in vain before it has to answer without any. */
const MOST_UNREADABLE_CALLS = 2;

/** Whether a service may only have been down for a moment, with whatever was sent. */
const isOwnFault = (refusal: ServiceFailure): boolean =>
  refusal.kind === 'failed' &&
  (refusal.status ?? 0) >= 500 &&
  !isAboutPictures(refusal.status, refusal.detail);

/** Looks for the form in which a service takes a question: after each refusal it goes on to the likeliest others. */
export class FormSearch {
  form: RequestForm;
  private readonly first: RequestForm;
  private readonly named: AnsweringProtocol;
  private readonly addresses: readonly string[];
  private readonly tried: Set<string>;
  private readonly protocols: Set<AnsweringProtocol>;
  /** Forms that were still to be tried in the places and protocols before. */
  private readonly left: RequestForm[] = [];
  private readonly refusals: ServiceFailure[] = [];
  private unreadableCalls = 0;

  constructor(
    private readonly candidate: ModelCandidate,
    private readonly service: Service,
  ) {
    const { modelId, wireProtocol } = candidate.model;
    const { baseUrl, known } = service;
    this.named = ANSWERING_PROTOCOLS.find((protocol) => protocol === wireProtocol) ?? 'openai-compatible';
    this.addresses = addressesOf(baseUrl);
    this.first = known ?? firstForm(this.named, baseUrl, modelId);
    this.form = this.first;
    this.tried = new Set([JSON.stringify(this.first)]);
    this.protocols = new Set([this.first.protocol]);
  }

  get baseUrl(): string {
    return this.addresses[this.form.address] ?? this.service.baseUrl;
  }

  get tuning(): Tuning {
    return this.tunings[this.form.tuning] ?? this.tunings[0];
  }

  private get tunings() {
    return listTunings(this.form.protocol, this.candidate);
  }

  /** Null as long as there is anything to try; then the refusal that tells most. */
  goOn(refusal: ServiceFailure, prompt: Prompt): ServiceFailure | null {
    if (isUnreadableCall(refusal) && this.unreadableCalls < MOST_UNREADABLE_CALLS) {
      this.unreadableCalls += 1;
      return null;
    }
    this.refusals.push(refusal);
    const alternatives = {
      tunings: this.tunings.length,
      addresses: this.addresses.length,
      named: this.named,
      own: this.service.own,
      isMakers: isMakersAddress(this.service.baseUrl, this.named),
      isGuess: this.left.length > 0,
      refusedPictures: this.first.refusedPictures,
    };
    const others = listOtherForms(this.form, refusal, alternatives, prompt);
    const next = others && this.choose(others);
    if (!next) return chooseReason(this.refusals, refusal);
    this.tried.add(JSON.stringify(next));
    this.protocols.add(next.protocol);
    this.form = next;
    return null;
  }

  /** The first that is new. Another protocol or place is only a guess: after a wrong one the search goes back to the others. */
  private choose(others: readonly RequestForm[]): RequestForm | undefined {
    const { protocol, address } = this.form;
    const isNew = (other: RequestForm) => !this.tried.has(JSON.stringify(other));
    const [next, ...left] = others.filter(
      (other) => isNew(other) && (other.protocol === protocol || !this.protocols.has(other.protocol)),
    );
    if (next && (next.protocol !== protocol || next.address !== address)) this.left.unshift(...left);
    return next ?? this.left.find(isNew);
  }

  /** The form in which this question goes on: it may have been a single file that was too large, or one of the calls. */
  learnFrom(
    { shortfall, opening }: Pick<ModelAnswer, 'shortfall' | 'opening'>,
    { messages }: Prompt,
  ): RequestForm {
    const { form, first } = this;
    const omitted = form.seesPictures
      ? form.refusedPictures
      : [...new Set([...form.refusedPictures, ...listPictures(messages).map(({ id }) => id)])];
    const known = [...first.refusedPictures, ...first.doubtfulPictures];
    const isDoubtful = (id: string) => this.refusals.some(isOwnFault) && !known.includes(id);
    return {
      ...form,
      // Some services read no more of a protocol than the first message.
      isDoubted: first.isDoubted && !messages.some(({ role }) => role === 'assistant'),
      // Refused pictures aren't sent again, while a new one gets its own try.
      seesPictures: true,
      refusedPictures: omitted.filter((id) => !isDoubtful(id)),
      doubtfulPictures: omitted.filter(isDoubtful),
      readsDocuments: true,
      calls: form.calls || first.calls,
      takesFunctions: form.takesFunctions || this.unreadableCalls > 0,
      // The service may let the model write more by now.
      mostOutputTokens: shortfall === 'limit' ? null : form.mostOutputTokens,
      opening,
    };
  }

  /**
   * The form that the next question begins with. A service may have disliked a picture or had a bad moment, so only a second
   * refusal in a row costs it the protocol, unless it has never known that one.
   */
  returnFrom(learned: RequestForm): RequestForm {
    const { first, refusals, service } = this;
    const isForeign =
      !service.known && refusals.some((refusal) => refusal.kind === 'failed' && isUnknownThere(refusal));
    // A single picture is refused with each question that comes after it.
    const isForPicture = refusals.some(
      (refusal) => refusal.kind === 'failed' && isAboutPictures(refusal.status, refusal.detail),
    );
    const isForGood = isForeign || (first.isDoubted && !isForPicture);
    if (learned.protocol === first.protocol || isForGood) return learned;
    const { mostPictureBytes, refusedPictures, doubtfulPictures } = learned;
    return { ...first, isDoubted: true, mostPictureBytes, refusedPictures, doubtfulPictures };
  }
}
