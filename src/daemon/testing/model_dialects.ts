/*
 * Builds the frames of a streamed answer as plain objects and leaves writing them to the caller.
 * `findDialect` picks a dialect by the request's path; the caller then sends what `begin`,
 * `think`, `say` and `end` return, in that order, with `say` once for each piece of text. Only the
 * chat completions dialect carries reasoning, planned calls and a chosen end reason.
 */
import type { JsonRecord } from '../../shared/api/json_record';

export interface PlannedCall {
  name: string;
  /** A text goes out as it is, so it may be broken. */
  arguments: JsonRecord | string;
  /**
   * Without one, `describeCall` numbers the call by its position, so the first becomes `call0`.
   */
  id?: string;
  /** Members that the service sends along. */
  beside?: JsonRecord;
}

/** The frames of a streamed answer in one of the protocols that model providers speak. */
export interface Dialect {
  /** `input` is what the service counts of the request. */
  begin(input: number): object[];
  /**
   * Optional, so callers must allow for its absence; a dialect without it shows no reasoning.
   */
  think?(text: string): object[];
  say(text: string): object[];
  end(input: number, calls: readonly PlannedCall[], reason?: string): object[];
}

/**
 * The output count that each dialect reports, however long the text is. With an input of 1200,
 * `contents` gives a total of 1234.
 */
const output = 34;

const chunk = (delta: object, finish_reason: string | null = null) => ({
  id: 'c1',
  choices: [{ index: 0, delta, finish_reason }],
});

const completions: Dialect = {
  begin: () => [chunk({ role: 'assistant' })],
  think: (text) => [chunk({ reasoning_content: text })],
  say: (text) => [chunk({ content: text })],
  // Calls go out together in one frame before the finish reason, and the usage follows in a frame
  // without choices. A given `reason` wins over the derived one: one call and no reason makes
  // three frames, the second with `tool_calls`; no calls makes two, the first with `stop`.
  end: (input, calls, reason) => [
    ...(calls.length > 0 ? [chunk({ tool_calls: calls.map(describeCall) })] : []),
    chunk({}, reason ?? (calls.length > 0 ? 'tool_calls' : 'stop')),
    {
      id: 'c1',
      choices: [],
      usage: {
        prompt_tokens: input,
        completion_tokens: output,
        prompt_tokens_details: { cached_tokens: 300 },
      },
    },
  ],
};

/**
 * `beside` is spread after `index`, `id` and `type` and before `function`, so it can replace the
 * first three but not the function itself.
 */
const describeCall = ({ name, arguments: values, id, beside }: PlannedCall, index: number) => ({
  index,
  id: id ?? `call${index}`,
  type: 'function',
  ...beside,
  function: { name, arguments: typeof values === 'string' ? values : JSON.stringify(values) },
});

/**
 * Shared by the opening and the closing frame, so its content is empty in both and the text
 * travels in the deltas alone.
 */
const item = { type: 'message', id: 'm1', role: 'assistant', status: 'completed', content: [] };
const responses: Dialect = {
  begin: () => [
    { type: 'response.created', response: { id: 'r1', created_at: 0, model: 'steady' } },
    { type: 'response.output_item.added', output_index: 0, item },
  ],
  say: (delta) => [
    { type: 'response.output_text.delta', item_id: 'm1', output_index: 0, content_index: 0, delta },
  ],
  end: (input) => [
    { type: 'response.output_item.done', output_index: 0, item },
    { type: 'response.completed', response: { usage: { input_tokens: input, output_tokens: output } } },
  ],
};

const messages: Dialect = {
  // The input count goes out in the first frame, the output count only in the `message_delta` of
  // `end`.
  begin: (input) => [
    {
      type: 'message_start',
      message: {
        id: 'm1',
        type: 'message',
        role: 'assistant',
        content: [],
        usage: { input_tokens: input, output_tokens: 0 },
      },
    },
    { type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } },
  ],
  say: (text) => [{ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } }],
  end: (_input) => [
    { type: 'content_block_stop', index: 0 },
    { type: 'message_delta', delta: { stop_reason: 'end_turn' }, usage: { output_tokens: output } },
    { type: 'message_stop' },
  ],
};

/**
 * Without a `finishReason` the member is undefined, which `JSON.stringify` drops, so just the
 * closing frame shows one.
 */
const candidate = (text: string, finishReason?: string) => ({
  candidates: [{ content: { role: 'model', parts: [{ text }] }, finishReason }],
});
const contents: Dialect = {
  begin: () => [],
  say: (text) => [candidate(text)],
  end: (input) => [
    {
      ...candidate('', 'STOP'),
      usageMetadata: {
        promptTokenCount: input,
        candidatesTokenCount: output,
        totalTokenCount: input + output,
      },
    },
  ],
};

/** The protocol that a path belongs to. */
export function findDialect(path: string): Dialect | undefined {
  if (path === '/v1/chat/completions') return completions;
  if (path === '/v1/responses') return responses;
  if (path === '/v1/messages') return messages;
  // Searched for within the path rather than compared, since the model's name stands before the
  // colon, as in `models/steady:streamGenerateContent`.
  return path.includes(':streamGenerateContent') ? contents : undefined;
}
