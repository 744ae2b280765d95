import type { ModelMessage } from 'ai';
import type { JsonRecord } from '../../shared/api/json_record';
import type { Tuning } from './tunings';

/** The protocols that need no more than an address and a key. */
export const ANSWERING_PROTOCOLS = ['openai-compatible', 'openai-responses', 'anthropic', 'gemini'] as const;

export type AnsweringProtocol = (typeof ANSWERING_PROTOCOLS)[number];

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

/** One question to a service; the answer may be words, calls of functions, or both. */
export interface ModelRequest {
  address: ServiceAddress;
  protocol: AnsweringProtocol;
  modelId: string;
  tuning: Tuning;
  instructions: string;
  messages: readonly ModelMessage[];
  functions: readonly FunctionOffer[];
  /** How often a service that is busy or broken is asked again. */
  retries: number;
  signal: AbortSignal;
}

export interface FunctionCall {
  callId: string;
  name: string;
  input: JsonRecord;
}

/** What a service has counted; a service need not count anything. */
export interface ServiceTokens {
  input: number;
  /** With the reasoning. */
  output: number;
  reasoning: number;
  /** What the service had kept of the input from earlier requests; null when it doesn't tell. */
  cacheRead: number | null;
  cacheWrite: number | null;
}

export type ServiceFailure = {
  /** The user has read a part of the answer by now, so nobody may begin another one. */
  hasSpoken: boolean;
} /** Without a status and a reason the service was not reached. */ & (
  | { kind: 'failed'; status: number | null; detail: string }
  /** The connection ended before the answer did. */
  | { kind: 'cut' }
  | { kind: 'endless' }
  /** The service sent the request on to somebody else, who got nothing of it. */
  | { kind: 'moved'; origin: string }
);

export type ModelReply =
  | {
      kind: 'answered';
      calls: FunctionCall[];
      /** The reply in the form in which the next question has to repeat it. */
      messages: ModelMessage[];
      tokens: ServiceTokens | null;
    }
  | ServiceFailure;

export type HearPiece = (type: 'text' | 'reasoning', text: string) => Promise<void>;
