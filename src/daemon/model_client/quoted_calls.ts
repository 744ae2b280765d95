import { isDeepStrictEqual } from 'node:util';
import type { ModelMessage } from 'ai';
import type { FunctionCall } from './model_request';

/** A text that holds calls, or wants one to be written. */
const ABOUT_CALLS = /json|arguments|\{/i;

/** What the user, files, results and events have brought into a conversation. */
function readForeign({ role, content }: ModelMessage): string {
  if (role !== 'user' && role !== 'tool') return '';
  if (typeof content === 'string') return content;
  const texts = content.map((part) => {
    if (part.type === 'text') return part.text;
    if (part.type === 'tool-result') return 'value' in part.output ? JSON.stringify(part.output.value) : '';
    return part.type === 'file' ? JSON.stringify(part.providerOptions ?? '') : '';
  });
  return texts.join('\n');
}

/**
 * Whether a conversation itself is about calls of a function, so that a model may only repeat or format one, or write an
 * example. Escapes and line breaks may stand anywhere in the name, as in mails.
 */
export const isQuoted = (name: string, messages: readonly ModelMessage[]): boolean =>
  messages.some((message) => {
    // This stands under long results that were cut.
    const text = readForeign(message).replaceAll(`Call ${name} again`, '');
    return ABOUT_CALLS.test(text) && text.replace(/\\n|\W/g, '').includes(name);
  });

/** Whether a model has lost its way in a turn: it makes the same calls again, or was refused them twice in a row. */
export function isInCircles(calls: readonly FunctionCall[], messages: readonly ModelMessage[]): boolean {
  const turn = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1);
  const made = turn.flatMap(({ role, content }) =>
    role === 'assistant' && typeof content !== 'string'
      ? content.filter((part) => part.type === 'tool-call')
      : [],
  );
  const results = turn.flatMap(({ role, content }) =>
    role === 'tool' ? content.filter((part) => part.type === 'tool-result') : [],
  );
  const latest = results.slice(-2);
  return calls.every(({ name, input }) => {
    const same = made.filter((call) => call.toolName === name && isDeepStrictEqual(call.input, input));
    const isRefused = latest.every(
      ({ toolName, output }) => toolName === name && output.type === 'error-text',
    );
    // After other calls it may look once more at what they have changed.
    return (
      same.length > 1 || (same.length > 0 && same[0] === made.at(-1)) || (latest.length > 1 && isRefused)
    );
  });
}
