/*
 * Checks which words `reasonIn` digs out of differently wrapped refusals, and which status
 * `statusIn` reads from their text.
 */
import { expect, test } from 'vitest';
import { reasonIn, statusIn } from './service_reason';

// A gateway's `metadata.raw` goes before its own `message`, whether it holds JSON or plain words.
// The parts of `loc` are joined by points and put in front.
test.each([
  ['{"error":{"message":"Too long","type":"invalid"}}', 'Too long'],
  ['{"error":"Too long"}', 'Too long'],
  ['{"object":"error","message":"Too long","code":400}', 'Too long'],
  ['{"detail":"Too long"}', 'Too long'],
  ['[{"error":{"code":400,"message":"Too long"}}]', 'Too long'],
  [
    '{"message":{"detail":[{"loc":["body","messages",2],"msg":"Extra inputs are not permitted"}]}}',
    'body.messages.2: Extra inputs are not permitted',
  ],
  [
    '{"error":{"message":"Provider returned error","metadata":{"raw":"{\\"error\\":{\\"message\\":\\"Too long\\"}}"}}}',
    'Too long',
  ],
  ['{"error":{"message":"Provider returned error","metadata":{"raw":"Too long"}}}', 'Too long'],
  ['{"id":"c1","choices":[]}', ''],
  ['<p>Too long', ''],
])('finds the reason in %s', (text, reason) => {
  expect(reasonIn(text)).toBe(reason);
});

test('finds the status of a refusal that came with one of success', () => {
  const refusals = [
    '{"error":{"message":"Provider returned error","code":429}}',
    '{"code":20012}',
    '{"code":"401"}',
  ];
  // Only an unquoted number from 400 to 599 counts, so 20012 and the text "401" both give null.
  expect(refusals.map(statusIn)).toEqual([429, null, null]);
});
