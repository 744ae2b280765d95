import { expect, test } from 'vitest';
import { redactSensitiveDaemonText, truncateDaemonLogTail } from './daemon_text_masking';

test.each([
  ['proxy HTTPS://anna:p%3Aw@host:1/', 'proxy HTTPS://anna:***@host:1/'],
  ['http://a@b:p@w@h http://a:p/w@h http://h:80/@a', 'http://a@b:***@h http://a:***@h http://h:80/@a'],
  ['Authorization : Bearer abc def\nnext', 'Authorization : [REDACTED]\nnext'],
  ['proxy_authorization: Basic eA==; q=1', 'proxy_authorization: [REDACTED]; q=1'],
  ['got Bearer   abc.DEF_~+/=- then', 'got Bearer [REDACTED] then'],
  ['Bearer abcde', 'Bearer abcde'],
  ['{"apiKey" : "a\\"b", "id": "1"}', '{"apiKey" : "[REDACTED]", "id": "1"}'],
  ['TESSARIN_DAEMON_TOKEN=abc,x', 'TESSARIN_DAEMON_TOKEN=[REDACTED],x'],
  ["access_token: 'a b' password=x)y", 'access_token: [REDACTED] password=[REDACTED])y'],
  ['Client_Secret="a b";', 'Client_Secret=[REDACTED];'],
  ['sk-abcdefghijkl sk-abcdefghijk', 'sk-[REDACTED] sk-abcdefghijk'],
  ['tokens used: 12', 'tokens used: 12'],
])('%s', (text, masked) => {
  expect(redactSensitiveDaemonText(text)).toBe(masked);
});

test('a long text keeps its end, masked before it is cut', () => {
  const text = `password=${'s'.repeat(40)} ${'x'.repeat(1990)}`;
  expect(truncateDaemonLogTail(text)).toBe(`...${'x'.repeat(1533)}`);
  expect(truncateDaemonLogTail(`ab ${'s'.repeat(10)} password=${'s'.repeat(40)}`, 4)).toBe(
    '...rd=[REDACTED]',
  );
  expect(truncateDaemonLogTail(' a\r\nb ')).toBe('a\nb');
});
