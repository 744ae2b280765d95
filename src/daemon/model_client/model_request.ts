import type { ModelMessage, ProviderMetadata } from 'ai';
import type { JsonRecord } from '../../shared/api/json_record';
import type { AnsweringProtocol } from './answering_protocol';
import type { Opening } from './thought_finder';
import type { Tuning } from './tunings';

interface ServiceAddress {
  baseUrl: string;
  key: string | null;
  proxy: string | null;
}

/** A function that the model may call, as it is told of it. */
export interface FunctionOffer {
  name: string;
  description: string;
  /** The arguments as a JSON schema. */
  parameters: JsonRecord;
}

/** A question to a service; the answer may be words, calls of functions, or both. */
export interface ModelRequest {
  address: ServiceAddress;
  protocol: AnsweringProtocol;
  modelId: string;
  tuning: Tuning;
  instructions: string;
  messages: readonly ModelMessage[];
  functions: readonly FunctionOffer[];
  /** Asks how many tokens the answer took. */
  countsTokens: boolean;
  /** How the answer begins where the thoughts stand in its text. */
  opening: Opening;
  /** Asks for no longer answer; null leaves that to the service. */
  mostOutputTokens: number | null;
  signal: AbortSignal;
}

export interface FunctionCall {
  callId: string;
  name: string;
  input: JsonRecord;
  /** Data that the service wants back with the call. */
  sentAlong?: ProviderMetadata;
}

/** A service's own count of an answer; it need not count anything. */
export interface ServiceTokens {
  input: number;
  /** With the reasoning. */
  output: number;
  reasoning: number;
  /** Input that the service had kept from earlier requests; null when it doesn't tell. */
  cacheRead: number | null;
  cacheWrite: number | null;
}

export type ServiceFailure = {
  /** The user has read a part of the answer by now, so nobody may begin another one. */
  hasSpoken: boolean;
  /** The failure of each account of the provider, where there are several. */
  accounts?: readonly { name: string; failure: ServiceFailure }[];
  /** How long the service says that its callers have to wait. */
  waitSeconds?: number;
} /** Without a status and a reason the service was not reached. */ & (
  | {
      kind: 'failed';
      status: number | null;
      detail: string;
      /** The service's own name for it, as `insufficient_quota`. */
      code?: string;
      /** About how much there was to read. */
      tokens?: number;
      /** The model has lately answered as much. */
      isUsualSize?: boolean;
      /** The service was there, and has ended the connection without a word. */
      hasHungUp?: boolean;
      /** The certificate belongs to somebody else, or isn't valid now. */
      isUnsafe?: boolean;
    }
  /** The connection ended before the answer did. */
  | { kind: 'cut' }
  /** Nobody could read the answer. */
  | { kind: 'unclear' }
  | { kind: 'endless' }
  /** There is no room for the latest message alone, so nobody was asked. */
  | { kind: 'tooLong' }
  /** The proxy at that address isn't there, or lets nobody through. */
  | { kind: 'proxy'; address: string }
  /** Nobody here knows who has made its certificate, so it got nothing of the request either. */
  | { kind: 'certificate' }
  /** The service sent the request on to somebody else, who got nothing of it. */
  | { kind: 'moved'; address: string }
  /** The answer came to nothing. */
  | { kind: Shortfall }
);

export type ServiceRefusal = Extract<ServiceFailure, { kind: 'failed' }>;

/** The faults of an answer that its service has ended properly. */
export type Shortfall =
  /** The model may write no more than that. */
  | 'limit'
  /** The service or the model won't say it. */
  | 'withheld'
  /** The model has called a function in a way that nobody can read. */
  | 'garbled'
  /** The answer has no words, though there may have been thoughts. */
  | 'silent';

export interface ModelAnswer {
  kind: 'answered';
  /** The user has read something of it. */
  hasSpoken: boolean;
  shortfall: Shortfall | null;
  /** Thoughts that were passed on as text, as it turned out later. */
  misread: string;
  /** How the model's next answers will begin. */
  opening: Opening;
  calls: FunctionCall[];
  /** The reply in the form in which the next question has to repeat it. */
  messages: ModelMessage[];
  tokens: ServiceTokens | null;
}

export type ModelReply = ModelAnswer | ServiceFailure;

export type HearPiece = (type: 'text' | 'reasoning', text: string) => Promise<void>;
