import { randomUUID } from 'node:crypto';
import type { ModelMessage } from 'ai';
import { isRecord, parseRecord } from '../../shared/api/json_record';
import type { FunctionCall } from './model_request';
import { isInCircles, isQuoted } from './quoted_calls';

/** What stands around calls: blanks, the marks of a block of code, and tags. */
const AROUND = /^(?:\s+|```\w*(?=\s|$)|<\/?tool_call>)+/;
const MARKS = ['```', '<tool_call>', '</tool_call>'];
/** Holds all of a call that tells which function is meant, also with blanks. */
const LONGEST_BEGINNING = 1000;

const withoutAround = (text: string): string => text.replace(AROUND, '');

/** Finds the calls that small models write as the text of their answers. */
export class WrittenCalls {
  /** All of the answer, as long as it may be nothing but calls. */
  private held: string | null;
  private readonly calls: FunctionCall[] = [];
  private endOfCalls = 0;

  private readonly names: readonly string[];

  /** `offered` are the names of functions, and `messages` what the model answers to. */
  constructor(
    offered: readonly string[],
    private readonly messages: readonly ModelMessage[],
  ) {
    this.names = offered.filter((name) => !isQuoted(name, messages));
    this.held = this.names.length > 0 ? '' : null;
  }

  /** What can be passed on by now; null as long as that may be a call. */
  take(text: string): string | null {
    if (this.held === null) return text;
    const start = this.held.length;
    this.held += text;
    for (let end = this.held.indexOf('}', start); end >= 0; end = this.held.indexOf('}', end + 1))
      this.readCall(this.held, end + 1);
    const next = this.held.slice(this.endOfCalls, this.endOfCalls + LONGEST_BEGINNING);
    return this.mayBeCall(withoutAround(next)) ? null : this.release();
  }

  /** The calls, where the whole answer consists of them; else the text that was held back. */
  end(hasOthers: boolean): { calls: readonly FunctionCall[]; text: string } {
    const { held, calls } = this;
    const isText = held === null || withoutAround(held.slice(this.endOfCalls)) !== '';
    return isText || hasOthers || calls.length === 0 || isInCircles(calls, this.messages)
      ? { calls: [], text: this.release() }
      : { calls, text: '' };
  }

  private release(): string {
    const { held } = this;
    this.held = null;
    return held ?? '';
  }

  private readCall(text: string, end: number): void {
    const { name, arguments: input } = parseRecord(withoutAround(text.slice(this.endOfCalls, end))) ?? {};
    const known = this.names.find((offered) => offered === name);
    if (known === undefined || !isRecord(input)) return;
    this.calls.push({ callId: `call_${randomUUID()}`, name: known, input });
    this.endOfCalls = end;
  }

  private mayBeCall(text: string): boolean {
    if (MARKS.some((mark) => mark.startsWith(text))) return true;
    const begun = text.replace(/\s+/g, '');
    return this.names.some((name) => {
      const beginning = `{"name":"${name}","arguments":{`;
      return beginning.startsWith(begun) || begun.startsWith(beginning);
    });
  }
}

/** An answer whose text was calls, as one of a model that makes them in their own form. */
export const withCalls = (
  messages: readonly ModelMessage[],
  calls: readonly FunctionCall[],
): ModelMessage[] =>
  messages.map((message) => {
    if (message.role !== 'assistant') return message;
    const { content } = message;
    const others = typeof content === 'string' ? [] : content.filter(({ type }) => type !== 'text');
    const made = calls.map(({ callId: toolCallId, name: toolName, input }) => ({
      type: 'tool-call' as const,
      toolCallId,
      toolName,
      input,
    }));
    return { ...message, content: [...others, ...made] };
  });
