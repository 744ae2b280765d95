import { parseRecord } from '../../shared/api/json_record';
import { BrokenOff } from './broken_off';
import { codesIn, plainReason, reasonIn, statusIn } from './service_reason';

/** No refusal is longer, and neither is what comes before the first event of an honest answer. */
const LONGEST_START = 65_536;

/**
 * Some services refuse with a status of success: with a record or a page in place of the events, or with a record of
 * their own as the first one. The body passes through; a refusal ends it with the service's reason.
 */
export function hearRefusal(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  const decoder = new TextDecoder();
  /** Null once the answer has begun. */
  let start: string | null = '';

  function refuse(text: string, detail = reasonIn(text)): void {
    if (!detail) return;
    throw new BrokenOff({ kind: 'failed', status: statusIn(text), detail, code: codesIn(text) }, detail);
  }

  function hear(text: string): void {
    if (start === null) return;
    start += text;
    // A dot, or `^` with the flag m, would stop at the line ends that stand within copied texts.
    const [, event] = /(?:^|[\r\n])data:([^\r\n]*)[\r\n]/.exec(start) ?? [];
    if (event !== undefined) refuse(event);
    if (event !== undefined || start.length > LONGEST_START) start = null;
  }

  const listener = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      if (start !== null) hear(decoder.decode(chunk, { stream: true }));
      controller.enqueue(chunk);
    },
    flush() {
      hear('\n');
      // What is left of it without the fields of events.
      const text = start?.replace(/(^|[\r\n])(event|id|retry|):[^\r\n]*/g, '$1') ?? '';
      // Some services answer in one piece, whatever they were asked.
      if (!parseRecord(text)?.choices) refuse(text, reasonIn(text) || plainReason(text));
    },
  });
  return body.pipeThrough(listener);
}
