import { isJSONObject, type JSONObject } from '@ai-sdk/provider';
import {
  isRecord,
  type JsonRecord,
  listOf,
  parseRecord,
  recordOf,
  recordsOf,
  textOf,
} from '../../shared/api/json_record';
import { plainReason, reasonOf } from './service_reason';
import type { SaidPiece, ThoughtFinder } from './thought_finder';

const END = '[DONE]';

/** Arguments are texts of JSON; some services send the object itself. */
function tidyCall({ function: called, ...call }: JsonRecord): JsonRecord {
  const { arguments: input, ...named } = recordOf(called);
  return { ...call, function: { ...named, arguments: isRecord(input) ? JSON.stringify(input) : input } };
}

/** A choice in pieces: what it says and what it thinks come one after the other. */
function tidyChoice({ delta, finish_reason: reason }: JsonRecord, thoughts: ThoughtFinder): JsonRecord[] {
  const { role: _role, reasoning_details: _details, content, tool_calls: calls, ...others } = recordOf(delta);
  if (textOf(others, 'reasoning_content', 'reasoning')) thoughts.passThought();
  const deltas = [
    others,
    ...(typeof content === 'string' ? thoughts.take(content).map(describePiece) : []),
    ...(Array.isArray(content) ? [{ content }] : []),
    ...(Array.isArray(calls) ? [{ tool_calls: recordsOf(calls).map(tidyCall) }] : []),
  ].filter((piece) => Object.keys(piece).length > 0);
  return [...deltas.map((piece) => ({ delta: piece })), ...(reason ? [{ finish_reason: reason }] : [])];
}

const describePiece = ({ type, text }: SaidPiece): JsonRecord => ({
  [type === 'text' ? 'content' : 'reasoning_content']: text,
});

const describeChoice = (choice: JsonRecord): object => ({ choices: [{ index: 0, ...choice }] });

/**
 * The chunks of a streamed answer in the one form that the client library reads. Services that call themselves
 * OpenAI-compatible leave members out or put others in, and some refuse in the middle of the stream.
 */
export function tidyChunks(
  body: ReadableStream<Uint8Array>,
  thoughts: ThoughtFinder,
  noteDetail: (detail: JSONObject) => void,
): ReadableStream<Uint8Array> {
  const decoder = new TextDecoder();
  const encoder = new TextEncoder();
  let rest = '';
  let reason: unknown;
  /** What a service counts in the end, its mark for the end, or one piece for all says that the answer is whole. */
  let hasEnded = false;
  /** All that has come, as long as there was no event; null from then on. */
  let whole: string | null = '';

  function tidy(data: string): object[] {
    if (data === END) {
      hasEnded = true;
      return [];
    }
    const chunk = parseRecord(data);
    const detail = chunk ? reasonOf(chunk.choices ? chunk.error : chunk) : plainReason(data);
    // What was said before still comes first.
    if (detail) return [{ error: { message: detail } }];
    const choice = recordsOf(chunk?.choices)[0];
    const usage = chunk?.usage;
    for (const detail of listOf(recordOf(choice?.delta).reasoning_details)) {
      if (isJSONObject(detail)) noteDetail(detail);
    }
    reason = choice?.finish_reason || reason;
    hasEnded ||= !choice && isRecord(usage);
    return [
      ...(choice ? tidyChoice(choice, thoughts).map(describeChoice) : []),
      ...(isRecord(usage) ? [{ choices: [], usage }] : []),
    ];
  }

  /** What is still to say when the service has nothing to add. */
  function end(): object[] {
    const isWhole = reason === undefined ? hasEnded : reason === 'stop';
    const pieces = thoughts.end(isWhole).map(describePiece);
    return [
      ...pieces.map((delta) => describeChoice({ delta })),
      ...(reason === undefined && hasEnded ? [describeChoice({ finish_reason: 'stop' })] : []),
    ];
  }

  function readLine(line: string): object[] {
    // Unlike a dot this takes the line ends that stand within copied texts.
    const [, data] = /^data:\s*([^\r]*?)\s*$/.exec(line) ?? [];
    if (data) whole = null;
    else if (whole !== null) whole += line;
    return data ? tidy(data) : [];
  }

  /** An answer in one piece has in its message what the others have in their chunks. */
  function readWhole(): object[] {
    const answer = parseRecord(whole ?? '');
    const choices = recordsOf(answer?.choices).map((choice) => ({ ...choice, delta: choice.message }));
    hasEnded ||= isRecord(choices[0]?.delta);
    return choices.length > 0 ? tidy(JSON.stringify({ ...answer, choices })) : [];
  }

  const write = (chunks: readonly object[], controller: TransformStreamDefaultController<Uint8Array>) => {
    for (const chunk of chunks) controller.enqueue(encoder.encode(`data: ${JSON.stringify(chunk)}\n\n`));
  };

  const tidier = new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, controller) {
      const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines) write(readLine(line), controller);
    },
    flush(controller) {
      write(readLine(rest), controller);
      write(readWhole(), controller);
      write(end(), controller);
    },
  });
  return body.pipeThrough(tidier);
}
