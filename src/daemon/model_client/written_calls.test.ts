/*
 * Feeds answers to WrittenCalls one sign at a time and checks what becomes of them: calls in the
 * end, or text that is passed on unchanged. The first table holds answers made only of calls, the
 * second those that turn out to be text and how early that is known, and the last the
 * conversations in which a call may have to stay text. Each reading needs a new WrittenCalls,
 * which keeps what it holds back from one sign to the next.
 */
import type { ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import { WrittenCalls } from './written_calls';

/**
 * The empty `more` puts a closing brace before the end of the call: what ends there can't be
 * parsed yet, and only the last brace makes it whole.
 */
const call = (message: string, name = 'chat_send') =>
  JSON.stringify({ name, arguments: { message, more: {} } }, null, 1);

/** What is passed on of an answer that comes sign by sign, how much of it had come by then, and the calls in the end. */
function read(answer: string, hasOthers = false, messages: readonly ModelMessage[] = []) {
  const written = new WrittenCalls(['chat_send', 'chat_stop'], messages);
  let said = '';
  let knownAt: number | null = null;
  for (const [index, sign] of [...answer].entries()) {
    const text = written.take(sign);
    said += text ?? '';
    // Counts from 1 and keeps the first time; null means that nothing was let go before the end.
    if (text !== null) knownAt ??= index + 1;
  }
  const { calls, text } = written.end(hasOthers);
  return { said: said + text, knownAt, calls: calls.map(({ name, input }) => [name, input.message]) };
}

test.each([
  ['bare', call('Write {this}: "}"'), [['chat_send', 'Write {this}: "}"']]],
  ['in a block of code', `\`\`\`json\n${call('a')}\n\`\`\`\n`, [['chat_send', 'a']]],
  [
    'between tags',
    `<tool_call>\n${call('a')}\n</tool_call>\n<tool_call>${call('b', 'chat_stop')}</tool_call>`,
    [
      ['chat_send', 'a'],
      ['chat_stop', 'b'],
    ],
  ],
])('calls are found that a model writes as text, %s', (_how, answer, calls) => {
  expect(read(answer)).toEqual({ said: '', knownAt: null, calls });
  // With `hasOthers` the same text is held just as long, but `end` gives it back whole and without
  // calls.
  expect(read(answer, true)).toEqual({ said: answer, knownAt: null, calls: [] });
});

// In the package.json the name still fits chat_send at its c, the 22nd sign, and no longer at its
// a, the 23rd. The call that breaks off fits up to its last sign, so only `end` gives its text
// back.
test.each([
  ['an ordinary answer', 'Yes, of course.', 1],
  ['a package.json', '```json\n{\n  "name": "cat-food",\n  "arguments": {} }\n```', 23],
  ['code', '```python\nprint()\n```', 11],
  ['a call with a word about it', `${call('a')}\nThat sends it.`, call('a').length + 2],
  ['a call without arguments', '{"name": "chat_send", "version": 1}', 24],
  ['a call that breaks off', call('a').slice(0, -3), null],
])('the text is shown as soon as it can be no call: %s', (_what, answer, knownAt) => {
  expect(read(answer)).toEqual({ said: answer, knownAt, calls: [] });
});

const heard = (
  value: string,
  type: 'text' | 'error-text' = 'text',
  toolName = 'chat_send',
): ModelMessage => ({
  role: 'tool',
  content: [{ type: 'tool-result', toolCallId: '1', toolName, output: { type, value } }],
});
/**
 * The members of the input stand in another order than in `call`, so the same call has to be known
 * whatever their order.
 */
const made = (message: string, toolName = 'chat_send'): ModelMessage => ({
  role: 'assistant',
  content: [{ type: 'tool-call', toolCallId: '1', toolName, input: { more: {}, message } }],
});

test.each<[string, ModelMessage[], boolean]>([
  ['a paste to be formatted', [{ role: 'user', content: `Format this: ${call('b')}` }], false],
  ['an example', [{ role: 'user', content: 'Show me a call of chat_send. Only the JSON.' }], false],
  ['a file that was read', [heard(call('a').replace(/\s/g, ''))], false],
  ['a mail with its breaks', [heard('{&quot;name&quot;: &quot;chat_se=\nnd&quot;, …')], false],
  ['a wish', [{ role: 'user', content: 'Tell Moe “a” by chat_send.' }], true],
  ['a call of something else', [{ role: 'user', content: call('a', 'chat_stop') }], true],
  ['a long file that was cut', [heard('{"json": 1}\n[Call chat_send again to see it.]')], true],
  ['the same call', [made('a'), heard('Sent.')], false],
  ['the same call after another', [made('a'), heard('Sent.'), made('b'), heard('Sent.')], true],
  ['a circle', [made('a'), made('b'), made('a'), made('b')], false],
  ['a refusal', [made('b'), heard('No.', 'error-text')], true],
  ['two refusals', [made('b'), heard('No.', 'error-text'), made('c'), heard('No.', 'error-text')], false],
])('a call stays text that only repeats what was there: %s', (_what, messages, isCall) => {
  const { calls, said } = read(call('a'), false, messages);
  expect([calls.length, said]).toEqual(isCall ? [1, ''] : [0, call('a')]);
});
