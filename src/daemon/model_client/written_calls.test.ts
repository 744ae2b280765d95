import { expect, test } from 'vitest';
import { WrittenCalls } from './written_calls';

const call = (message: string, name = 'chat_send') =>
  JSON.stringify({ name, arguments: { message, more: {} } }, null, 1);

/** What is passed on of an answer that comes sign by sign, how much of it had come by then, and the calls in the end. */
function read(answer: string, hasOthers = false) {
  const written = new WrittenCalls(['chat_send', 'chat_stop']);
  let said = '';
  let knownAt: number | null = null;
  for (const [index, sign] of [...answer].entries()) {
    const text = written.take(sign);
    said += text ?? '';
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
  expect(read(answer, true)).toEqual({ said: answer, knownAt: null, calls: [] });
});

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
