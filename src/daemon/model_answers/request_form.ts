import type { AnsweringProtocol } from '../model_client/answering_protocol';
import type { CallForm } from '../model_client/repeated_calls';
import { guessOpening, type Opening } from '../model_client/thought_finder';

/** The form in which a model takes requests; found out by asking, as no service tells. */
export interface RequestForm {
  protocol: AnsweringProtocol;
  /** The latest conversation was refused in that protocol, and answered in another. */
  isDoubted: boolean;
  /** The index of one of the protocol's tunings. */
  tuning: number;
  /** The index of one of the addresses where the service may be meant. */
  address: number;
  /** Instructions may stand before the conversation. */
  takesInstructions: boolean;
  seesPictures: boolean;
  /** Larger pictures are made smaller, as it has refused one for its size; in bytes. */
  mostPictureBytes: number | null;
  /** The ids of pictures that it won't take, though it sees others. */
  refusedPictures: readonly string[];
  /** The ids of pictures with which it has failed once, while it may have been down. */
  doubtfulPictures: readonly string[];
  readsDocuments: boolean;
  takesFunctions: boolean;
  /** The longest answer that it allows, where that has turned out to be less than it was asked for. */
  mostOutputTokens: number | null;
  /** Tells, when it is asked, how many tokens an answer took. */
  countsTokens: boolean;
  /** How it wants calls repeated; false when it takes none that were made before. */
  calls: CallForm | false;
  /** How its answers begin. */
  opening: Opening;
}

/** Forms of calls that the refusals of some services would teach only in the middle of a conversation. */
const knownCallForms: readonly [host: RegExp, form: Partial<CallForm>][] = [
  [/\bdeepseek\.com$|\bmoonshot\./, { thoughts: 'all' }],
  [/\bmistral\.ai$/, { thoughts: 'none', hasShortIds: true }],
  [/\b(groq\.com|cerebras\.ai)$/, { thoughts: 'none' }],
];

/** The form that a service is met with, by its address and the model's name. */
export function firstForm(protocol: AnsweringProtocol, baseUrl: string, modelId: string): RequestForm {
  const host = URL.canParse(baseUrl) ? new URL(baseUrl).hostname : '';
  const [, known] = knownCallForms.find(([pattern]) => pattern.test(host)) ?? [];
  return {
    protocol,
    isDoubted: false,
    tuning: 0,
    address: 0,
    takesInstructions: true,
    seesPictures: true,
    mostPictureBytes: null,
    refusedPictures: [],
    doubtfulPictures: [],
    readsDocuments: true,
    takesFunctions: true,
    mostOutputTokens: null,
    countsTokens: true,
    calls: { thoughts: 'latest', hasShortIds: false, isSigned: false, ...known },
    opening: guessOpening(modelId),
  };
}
