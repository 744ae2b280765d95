import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import {
  APICallError,
  extractReasoningMiddleware,
  jsonSchema,
  type LanguageModel,
  type LanguageModelUsage,
  RetryError,
  streamText,
  tool,
  wrapLanguageModel,
} from 'ai';
import { isRecord, recordOf } from '../../shared/api/json_record';
import type {
  FunctionCall,
  FunctionOffer,
  HearPiece,
  ModelReply,
  ModelRequest,
  ServiceTokens,
} from './model_request';

/*
 * The client library and all that it brings are loaded with this file: the daemon imports it with the first
 * message that a model answers, and nothing else may import it but as types.
 */

const SERVICE_NAME = 'service';

function openModel({ protocol, address, modelId }: ModelRequest): LanguageModel {
  const baseURL = address.baseUrl.replace(/\/+$/, '');
  // Without a key of its own the library would look for one in the environment.
  const apiKey = address.key ?? 'none';
  switch (protocol) {
    case 'openai-responses':
      return createOpenAI({ baseURL, apiKey }).responses(modelId);
    case 'anthropic':
      return createAnthropic({ baseURL, apiKey })(modelId);
    case 'gemini':
      return createGoogleGenerativeAI({ baseURL, apiKey })(modelId);
    case 'openai-compatible': {
      const service = createOpenAICompatible({
        name: SERVICE_NAME,
        baseURL,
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

function offerTools(functions: readonly FunctionOffer[]) {
  return Object.fromEntries(
    functions.map(({ name, description, parameters }) => [
      name,
      tool({ description, inputSchema: jsonSchema(parameters) }),
    ]),
  );
}

const tokensOf = (usage: LanguageModelUsage): ServiceTokens | null =>
  usage.inputTokens === undefined
    ? null
    : {
        input: usage.inputTokens,
        output: usage.outputTokens ?? 0,
        reasoning: usage.outputTokenDetails.reasoningTokens ?? 0,
      };

/** What a service says of a failure stands in its answer, in one of a few usual places. */
function describeFailure(error: unknown): ModelReply {
  const last = RetryError.isInstance(error) ? error.lastError : error;
  if (APICallError.isInstance(last)) {
    // It began well, so it is the connection that failed.
    if (last.statusCode === 200) return { kind: 'cut' };
    return { kind: 'failed', status: last.statusCode ?? null, detail: last.message || 'No reason given.' };
  }
  // Failures in the middle of a stream come as the service's own records.
  const record = isRecord(last) ? last : { message: String(last) };
  const message = record.message ?? recordOf(record.error).message ?? JSON.stringify(record);
  return { kind: 'failed', status: null, detail: String(message) };
}

/** Asks a model and passes its words on as they come. Fails only when it is stopped. */
export async function askModel(request: ModelRequest, hear: HearPiece): Promise<ModelReply> {
  const { signal } = request;
  const answer = streamText({
    model: openModel(request),
    system: request.instructions,
    messages: [...request.messages],
    tools: offerTools(request.functions),
    maxRetries: request.retries,
    abortSignal: signal,
    // The library would write failures, with the whole request, into the daemon's log.
    onError: () => undefined,
  });
  const calls: FunctionCall[] = [];
  let tokens: ServiceTokens | null = null;
  let isWhole = false;
  try {
    for await (const part of answer.fullStream) {
      signal.throwIfAborted();
      if (part.type === 'text-delta') await hear('text', part.text);
      else if (part.type === 'reasoning-delta') await hear('reasoning', part.text);
      else if (part.type === 'tool-call' && !part.invalid) {
        calls.push({ callId: part.toolCallId, name: part.toolName, input: recordOf(part.input) });
      } else if (part.type === 'error') return describeFailure(part.error);
      else if (part.type === 'finish-step') {
        tokens = tokensOf(part.usage);
        isWhole = part.rawFinishReason !== undefined;
      }
    }
    signal.throwIfAborted();
    if (!isWhole) return { kind: 'cut' };
    return { kind: 'answered', calls, tokens, messages: (await answer.response).messages };
  } catch (error) {
    signal.throwIfAborted();
    return describeFailure(error);
  }
}
