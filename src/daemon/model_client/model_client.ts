import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import type { JSONObject } from '@ai-sdk/provider';
import {
  APICallError,
  type FinishReason,
  InvalidArgumentError,
  InvalidResponseDataError,
  JSONParseError,
  jsonSchema,
  type LanguageModel,
  type LanguageModelUsage,
  streamText,
  TypeValidationError,
  tool,
} from 'ai';
import { isRecord, recordOf } from '../../shared/api/json_record';
import { BrokenOff } from './broken_off';
import { hearRefusal } from './early_refusal';
import { endWithLastEvent } from './last_event';
import { isUnreadableCall } from './model_failure';
import type {
  FunctionCall,
  HearPiece,
  ModelReply,
  ModelRequest,
  ServiceFailure,
  ServiceTokens,
  Shortfall,
} from './model_request';
import { isNearby } from './nearby_service';
import { joinDetails, keepSentAlong } from './repeated_calls';
import { Repetition } from './repetition';
import { openServiceFetch, type ServiceFetch } from './service_fetch';
import { codesIn, plainReason, reasonIn } from './service_reason';
import { ThoughtFinder } from './thought_finder';
import { tidyChunks } from './tidy_chunks';
import { SERVICE_NAME, type Tuning } from './tunings';
import { WrittenCalls, withCalls } from './written_calls';

/*
 * The client library and all that it brings are loaded with this file: the daemon imports it with the first
 * message that a model answers, and nothing else may import it but as types.
 */

// Warnings of settings that a model passes over are no news for the daemon's log.
globalThis.AI_SDK_LOG_WARNINGS = false;

function openModel(
  { protocol, address, modelId, countsTokens }: ModelRequest,
  fetch: ServiceFetch['fetch'],
): LanguageModel {
  const baseURL = address.baseUrl.replace(/\/+$/, '');
  // Without a key of its own the library would look for one in the environment.
  const apiKey = address.key ?? 'none';
  switch (protocol) {
    case 'openai-responses':
      return createOpenAI({ baseURL, apiKey, fetch }).responses(modelId);
    case 'anthropic':
      return createAnthropic({ baseURL, apiKey, fetch })(modelId);
    case 'gemini':
      return createGoogleGenerativeAI({ baseURL, apiKey, fetch })(modelId);
    case 'openai-compatible': {
      const service = createOpenAICompatible({
        name: SERVICE_NAME,
        baseURL,
        fetch,
        ...(address.key !== null && { apiKey: address.key }),
        includeUsage: countsTokens,
      });
      return service(modelId);
    }
  }
}

/** A status of success doesn't mean that there is an answer, and not every answer has the form that it should have. */
function readAnswers(
  fetch: ServiceFetch['fetch'],
  tidy: (body: ReadableStream<Uint8Array>) => ReadableStream<Uint8Array>,
): ServiceFetch['fetch'] {
  return async (input, init) => {
    const response = await fetch(input, init);
    if (!response.ok || !response.body) return response;
    return new Response(tidy(endWithLastEvent(hearRefusal(response.body))), response);
  };
}

/** How long a service asks its callers to wait: it tells milliseconds, seconds, or the date when that is over. */
function readWaitSeconds(headers: Readonly<Record<string, string>> = {}): number | undefined {
  const { 'retry-after-ms': exact = '', 'retry-after': after = '' } = headers;
  const told = [parseFloat(exact) / 1000, parseFloat(after), (Date.parse(after) - Date.now()) / 1000];
  return told.find((seconds) => seconds >= 0);
}

function offerTools({ functions, protocol }: ModelRequest) {
  // By itself this protocol makes every argument a required one; others don't know the word.
  const strictness = protocol === 'openai-responses' ? { strict: false } : {};
  return Object.fromEntries(
    functions.map(({ name, description, parameters }) => [
      name,
      tool({ description, inputSchema: jsonSchema(parameters), ...strictness }),
    ]),
  );
}

/** No request takes more. Some services count below zero, and send what a computer makes of that. */
const MOST_TOKENS = 1e9;

const isTokenCount = (count = 0): boolean => count >= 0 && count <= MOST_TOKENS;

function tokensOf(usage: LanguageModelUsage): ServiceTokens | null {
  const { inputTokens, outputTokens = 0, inputTokenDetails, outputTokenDetails, raw } = usage;
  if (inputTokens === undefined || !isTokenCount(inputTokens) || !isTokenCount(outputTokens)) return null;
  const { cacheReadTokens = 0, cacheWriteTokens = 0 } = inputTokenDetails;
  const { reasoningTokens = 0 } = outputTokenDetails;
  // The library counts nothing where a service says nothing.
  const tellsOfCache =
    /cache/.test(JSON.stringify(raw ?? {})) &&
    isTokenCount(cacheReadTokens) &&
    isTokenCount(cacheWriteTokens);
  return {
    input: inputTokens,
    output: outputTokens,
    reasoning: isTokenCount(reasoningTokens) ? reasoningTokens : 0,
    cacheRead: tellsOfCache ? cacheReadTokens : null,
    cacheWrite: tellsOfCache ? cacheWriteTokens : null,
  };
}

/** Leaves a model that may write little the half of it for its answer. */
function limitThoughts({ tuning, mostOutputTokens }: ModelRequest): Tuning {
  const { budgetTokens } = recordOf(tuning.anthropic?.thinking);
  const most = Math.floor((mostOutputTokens ?? Number.POSITIVE_INFINITY) / 2);
  if (typeof budgetTokens !== 'number' || budgetTokens <= most) return tuning;
  return { anthropic: { ...tuning.anthropic, thinking: { type: 'enabled', budgetTokens: most } } };
}

/** Nothing but the library's own limit for models that it doesn't know would hold where the service says nothing. */
function limitOutput({ mostOutputTokens }: ModelRequest, tuning: Tuning): number | undefined {
  if (mostOutputTokens === null) return undefined;
  // The library adds what the model may think.
  const { budgetTokens } = recordOf(tuning.anthropic?.thinking);
  return mostOutputTokens - (typeof budgetTokens === 'number' ? budgetTokens : 0);
}

/** The failure behind an error, with the service's own words where it has any. */
function describeFailure(error: unknown, hasSpoken: boolean): ServiceFailure {
  // The library wraps what goes wrong in the middle of an answer.
  for (const reason of [error, error instanceof Error && error.cause]) {
    if (reason instanceof BrokenOff) return reason.describe(hasSpoken);
  }
  if (APICallError.isInstance(error) && error.statusCode !== undefined) {
    const { statusCode: status, responseBody: body = '', responseHeaders, message } = error;
    // A request that began well and failed later has lost its connection.
    if (status === 200) return { kind: 'cut', hasSpoken };
    const detail = reasonIn(body) || plainReason(body) || message;
    const waitSeconds = readWaitSeconds(responseHeaders);
    return { kind: 'failed', hasSpoken, status, detail, code: codesIn(body), waitSeconds };
  }
  if (error instanceof Error) {
    if (JSONParseError.isInstance(error) || TypeValidationError.isInstance(error)) {
      return { kind: 'unclear', hasSpoken };
    }
    if (hasSpoken || InvalidResponseDataError.isInstance(error)) return { kind: 'cut', hasSpoken };
    // The library itself refuses a tuning that the protocol doesn't know, as a service would.
    if (InvalidArgumentError.isInstance(error))
      return { kind: 'failed', hasSpoken, status: 400, detail: error.message };
    const { code } = recordOf(error.cause);
    const hasHungUp = code === 'UND_ERR_SOCKET' || code === 'ECONNRESET';
    return { kind: 'failed', hasSpoken, status: null, detail: '', hasHungUp };
  }
  // Failures in the middle of a stream come as the service's own records, or as their text.
  const { message, error: inner } = recordOf(error);
  const detail = message ?? recordOf(inner).message ?? (isRecord(error) ? JSON.stringify(error) : error);
  return { kind: 'failed', hasSpoken, status: null, detail: String(detail) };
}

/** How services say that they themselves broke off. Most words that the library doesn't know, as `eos`, are good ends. */
const BROKEN_ENDS = ['error', 'network_error', 'insufficient_system_resource'];

function shortfallOf(reason: FinishReason, rawReason: string | undefined): Shortfall | null {
  if (reason === 'length' || rawReason === 'model_length') return 'limit';
  if (rawReason === 'sensitive') return 'withheld';
  if (rawReason === 'MALFORMED_FUNCTION_CALL') return 'garbled';
  // A model that says itself that it won't has ended its answer as any other.
  return reason === 'content-filter' && rawReason !== 'stop' && rawReason !== undefined ? 'withheld' : null;
}

/** Asks a model and passes its words on as they come. Fails only when it is stopped. */
export async function askModel(request: ModelRequest, hear: HearPiece): Promise<ModelReply> {
  const { address, signal, protocol } = request;
  const tuning = limitThoughts(request);
  const service = openServiceFetch(address.proxy);
  const calls: FunctionCall[] = [];
  const thoughts = new ThoughtFinder(request.opening);
  const isSmall = isNearby(address.baseUrl, protocol);
  const written = new WrittenCalls(
    isSmall ? request.functions.map(({ name }) => name) : [],
    request.messages,
  );
  const repetition = isSmall ? new Repetition() : null;
  let details: JSONObject[] = [];
  let tokens: ServiceTokens | null = null;
  let shortfall: Shortfall | null = null;
  let isWhole = false;
  let hasSpoken = false;
  const fail = (error: unknown): ModelReply => {
    const failure = describeFailure(error, hasSpoken);
    if (!hasSpoken || !isUnreadableCall(failure)) return failure;
    const nothing = { misread: '', opening: request.opening, calls: [], messages: [], tokens: null };
    return { kind: 'answered', hasSpoken, shortfall: 'garbled', ...nothing };
  };
  const passOn: HearPiece = (type, text) => {
    hasSpoken = true;
    return hear(type, text);
  };
  const tidy = (body: ReadableStream<Uint8Array>) =>
    protocol === 'openai-compatible'
      ? tidyChunks(body, thoughts, (detail) => {
          details = joinDetails(details, detail);
        })
      : body;
  try {
    const answer = streamText({
      model: openModel(request, readAnswers(service.fetch, tidy)),
      system: request.instructions || undefined,
      messages: [...request.messages],
      tools: offerTools(request),
      providerOptions: tuning,
      maxOutputTokens: limitOutput(request, tuning),
      // `attempts` in `model_failure` says what is tried next.
      maxRetries: 0,
      abortSignal: signal,
      // The library would write failures, with the whole request, into the daemon's log.
      onError: () => undefined,
    });
    for await (const part of answer.fullStream) {
      signal.throwIfAborted();
      if (part.type === 'text-delta' || part.type === 'reasoning-delta') repetition?.read(part.text);
      if (part.type === 'text-delta') {
        const text = written.take(part.text);
        if (text !== null) await passOn('text', text);
      } else if (part.type === 'reasoning-delta') await passOn('reasoning', part.text);
      else if (part.type === 'tool-call' && !part.invalid) {
        calls.push({ callId: part.toolCallId, name: part.toolName, input: recordOf(part.input) });
      } else if (part.type === 'error') return fail(part.error);
      else if (part.type === 'finish-step') {
        tokens = tokensOf(part.usage);
        shortfall = shortfallOf(part.finishReason, part.rawFinishReason);
        const { finishReason, rawFinishReason } = part;
        // The library says `other` of an answer without any end.
        isWhole =
          rawFinishReason === undefined ? finishReason !== 'other' : !BROKEN_ENDS.includes(rawFinishReason);
      }
    }
    signal.throwIfAborted();
    if (!isWhole) return { kind: 'cut', hasSpoken };
    const held = written.end(calls.length > 0);
    if (held.text !== '') await passOn('text', held.text);
    calls.push(...held.calls);
    const response = await answer.response;
    const messages = held.calls.length > 0 ? withCalls(response.messages, held.calls) : response.messages;
    const { misread, opening } = thoughts;
    return {
      kind: 'answered',
      hasSpoken,
      shortfall,
      misread,
      opening,
      calls,
      tokens,
      messages:
        protocol === 'openai-compatible'
          ? keepSentAlong(messages, { reasoningDetails: details, misread })
          : messages,
    };
  } catch (error) {
    signal.throwIfAborted();
    return fail(error);
  } finally {
    await service.close();
  }
}
