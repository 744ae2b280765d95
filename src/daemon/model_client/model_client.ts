import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import {
  APICallError,
  extractReasoningMiddleware,
  InvalidArgumentError,
  jsonSchema,
  type LanguageModel,
  type LanguageModelUsage,
  RetryError,
  streamText,
  tool,
  wrapLanguageModel,
} from 'ai';
import { isRecord, recordOf } from '../../shared/api/json_record';
import { BrokenOff } from './broken_off';
import { hearRefusal } from './early_refusal';
import type {
  FunctionCall,
  FunctionOffer,
  HearPiece,
  ModelReply,
  ModelRequest,
  ServiceFailure,
  ServiceTokens,
} from './model_request';
import { openServiceFetch, type ServiceFetch } from './service_fetch';
import { SERVICE_NAME } from './tunings';

/*
 * The client library and all that it brings are loaded with this file: the daemon imports it with the first
 * message that a model answers, and nothing else may import it but as types.
 */

// What a model leaves out of a request is no news for the daemon's log.
globalThis.AI_SDK_LOG_WARNINGS = false;

function openModel(
  { protocol, address, modelId }: ModelRequest,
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
        includeUsage: true,
      });
      // Local servers often leave the reasoning in the text, between these tags.
      return wrapLanguageModel({
        model: service(modelId),
        middleware: extractReasoningMiddleware({ tagName: 'think' }),
      });
    }
  }
}

/** A status of success doesn't mean that there is an answer. */
function hearRefusals({ fetch }: ServiceFetch): ServiceFetch['fetch'] {
  return async (input, init) => {
    const response = await fetch(input, init);
    return response.ok && response.body ? new Response(hearRefusal(response.body), response) : response;
  };
}

function offerTools(functions: readonly FunctionOffer[]) {
  return Object.fromEntries(
    functions.map(({ name, description, parameters }) => [
      name,
      tool({ description, inputSchema: jsonSchema(parameters) }),
    ]),
  );
}

function tokensOf(usage: LanguageModelUsage): ServiceTokens | null {
  const { inputTokens, outputTokens, inputTokenDetails, outputTokenDetails, raw } = usage;
  if (inputTokens === undefined) return null;
  // The library counts nothing where a service says nothing.
  const tellsOfCache = /cache/.test(JSON.stringify(raw ?? {}));
  return {
    input: inputTokens,
    output: outputTokens ?? 0,
    reasoning: outputTokenDetails.reasoningTokens ?? 0,
    cacheRead: tellsOfCache ? (inputTokenDetails.cacheReadTokens ?? 0) : null,
    cacheWrite: tellsOfCache ? (inputTokenDetails.cacheWriteTokens ?? 0) : null,
  };
}

/** What went wrong, with the service's own words where it has any. */
function describeFailure(error: unknown, hasSpoken: boolean): ServiceFailure {
  const last = RetryError.isInstance(error) ? error.lastError : error;
  // The library wraps what goes wrong in the middle of an answer.
  for (const reason of [last, last instanceof Error && last.cause]) {
    if (reason instanceof BrokenOff) return reason.describe(hasSpoken);
  }
  if (APICallError.isInstance(last) && last.statusCode !== undefined) {
    const { statusCode: status, message: detail } = last;
    // A request that began well and failed later has lost its connection.
    return status === 200 ? { kind: 'cut', hasSpoken } : { kind: 'failed', hasSpoken, status, detail };
  }
  if (last instanceof Error) {
    if (hasSpoken) return { kind: 'cut', hasSpoken };
    // The library itself refuses a tuning that the protocol doesn't know.
    const detail = InvalidArgumentError.isInstance(last) ? last.message : '';
    return { kind: 'failed', hasSpoken, status: null, detail };
  }
  // Failures in the middle of a stream come as the service's own records, or as their text.
  const { message, error: inner } = recordOf(last);
  const detail = message ?? recordOf(inner).message ?? (isRecord(last) ? JSON.stringify(last) : last);
  return { kind: 'failed', hasSpoken, status: null, detail: String(detail) };
}

/** Asks a model and passes its words on as they come. Fails only when it is stopped. */
export async function askModel(request: ModelRequest, hear: HearPiece): Promise<ModelReply> {
  const { address, signal } = request;
  const service = openServiceFetch(address.proxy);
  const calls: FunctionCall[] = [];
  let tokens: ServiceTokens | null = null;
  let isWhole = false;
  let hasSpoken = false;
  const passOn: HearPiece = (type, text) => {
    hasSpoken = true;
    return hear(type, text);
  };
  try {
    const answer = streamText({
      model: openModel(request, hearRefusals(service)),
      system: request.instructions || undefined,
      messages: [...request.messages],
      tools: offerTools(request.functions),
      providerOptions: request.tuning,
      maxRetries: request.retries,
      abortSignal: signal,
      // The library would write failures, with the whole request, into the daemon's log.
      onError: () => undefined,
    });
    for await (const part of answer.fullStream) {
      signal.throwIfAborted();
      if (part.type === 'text-delta') await passOn('text', part.text);
      else if (part.type === 'reasoning-delta') await passOn('reasoning', part.text);
      else if (part.type === 'tool-call' && !part.invalid) {
        calls.push({ callId: part.toolCallId, name: part.toolName, input: recordOf(part.input) });
      } else if (part.type === 'error') return describeFailure(part.error, hasSpoken);
      else if (part.type === 'finish-step') {
        tokens = tokensOf(part.usage);
        // What the library says of an answer without any end.
        isWhole = part.finishReason !== 'other' || part.rawFinishReason !== undefined;
      }
    }
    signal.throwIfAborted();
    if (!isWhole) return { kind: 'cut', hasSpoken };
    return { kind: 'answered', calls, tokens, messages: (await answer.response).messages };
  } catch (error) {
    signal.throwIfAborted();
    return describeFailure(error, hasSpoken);
  } finally {
    await service.close();
  }
}
