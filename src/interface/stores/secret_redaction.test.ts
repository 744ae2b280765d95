/*
 * Runs texts, named values and whole argument objects through the redaction and compares the exact
 * result. Each table holds things to hide beside lookalikes that must stay, since hiding too much
 * would spoil prose, code and schemas for the reader. Further tests cover nested JSON and the time
 * that a very long text takes.
 */
import { describe, expect, it } from 'vitest';
import { redactArguments, redactNamedValue, redactSecrets } from './secret_redaction';

/**
 * Names secrets without holding any: after the names stand objects, lists or a boolean, and in
 * "required" only commas. It must come back unchanged.
 */
const schema = JSON.stringify({
  type: 'object',
  properties: {
    password: { type: 'string', minLength: 8 },
    api_key: { type: ['string', 'null'], default: null },
    cookie: { type: 'object' },
    secret: true,
    max_tokens: { type: 'number' },
  },
  required: ['password', 'api_key', 'cookie'],
});
/**
 * Each level puts the JSON into a string of other JSON, so the backslashes before an inner quote
 * grow from 1 to 3 to 7 at depths 1 to 3.
 */
const nested = (value: unknown, depth: number): string =>
  depth === 0 ? JSON.stringify(value) : JSON.stringify({ body: nested(value, depth - 1) });

describe('a text', () => {
  // Some rows sit at the limits: "1234567" is one character short of the eight that a bearer
  // credential needs, and "none" is short of the six after a header. "Basic training" stays
  // because its decoded text doesn't begin with a name and a colon.
  it.each([
    // Headers
    ['Authorization: Bearer abc123\nAccept: x', 'Authorization: [REDACTED]\nAccept: x'],
    ['proxy-authorization = ApiKey k-123456', 'proxy-authorization = [REDACTED]'],
    ['X-Api-Key: abcde', 'X-Api-Key: [REDACTED]'],
    ['authorization: none', 'authorization: none'],
    ['a bearer 1234567, a Bearer  12345678', 'a bearer 1234567, a Bearer [REDACTED]'],
    ['curl -H "Basic dXNlcjpwYXNzd29yZA=="', 'curl -H "Basic [REDACTED]"'],
    ...[
      'Basic training for new recruits',
      'basic JavaScript tutorial 2024',
      'Bearer certificates explained',
      'cookie: the best recipe',
    ].map((text) => [text, text]),
    ['Set-Cookie: a="b"; Path=/\nHost: x', 'Set-Cookie: [REDACTED]\nHost: x'],
    // JSON
    ['{"password":"a b, \\"c\\\\","user":"u"}', '{"password":[REDACTED],"user":"u"}'],
    ['{"pin_password" : 12.5, "id": 7}', '{"pin_password" : [REDACTED], "id": 7}'],
    ['{"Authorization":"Basic eA==abcd","q":1}', '{"Authorization":"[REDACTED]","q":1}'],
    [
      '{"set-cookie":["a=b","c=d"],"cookie":"e","q":1}',
      '{"set-cookie":[REDACTED],"cookie":[REDACTED],"q":1}',
    ],
    ['{"token":"0123abcd","next_token":"4"}', '{"token":"[REDACTED]","next_token":"4"}'],
    ['{"id":1,"clientSecret":"cut off he', '{"id":1,"clientSecret":[REDACTED]'],
    [schema, schema],
    // Environment and code
    ['OPENAI_API_KEY=sk-1,2;3)4 node x.js', 'OPENAI_API_KEY=[REDACTED] node x.js'],
    ['export AWS_SECRET_ACCESS_KEY="a\nb"\nHOME=/', 'export AWS_SECRET_ACCESS_KEY=[REDACTED]\nHOME=/'],
    ['echo GITHUB_TOKEN=ghp_12345678', 'echo GITHUB_TOKEN=[REDACTED]'],
    ["connect(dbPassword='a b', user=x)", 'connect(dbPassword=[REDACTED], user=x)'],
    ['Server=x;Password=p;Port=1', 'Server=x;Password=[REDACTED];Port=1'],
    ['password: { type: String }, 9 tokens: 12', 'password: { type: String }, 9 tokens: 12'],
    // Commands
    ['tool --db-password hunter2 --verbose', 'tool --db-password [REDACTED] --verbose'],
    ["tool --api-key 'a b' --password --user x", 'tool --api-key [REDACTED] --password --user x'],
    ['["--token", "a b", "--user"]', '["--token", [REDACTED], "--user"]'],
    // Addresses
    ['https://x/?token=a&x=1&api_key=b', 'https://x/?token=[REDACTED]&x=1&api_key=[REDACTED]'],
  ])('%s', (text, redacted) => {
    expect(redactSecrets(text)).toBe(redacted);
  });

  it('hides a cookie whatever its length', () => {
    // 2000 characters come before the first "=", beyond the 999 in which the rule looks for one,
    // so only its branch for long lines can match.
    const cookie = `${'long_name_'.repeat(200)}=1`;
    expect(redactSecrets(`Cookie: ${cookie}`)).toBe('Cookie: [REDACTED]');
  });

  it.each([1, 2, 3])('hides a password in JSON that stands in JSON %i times', (depth) => {
    const text = nested({ password: 'a "quoted\\" \\', name: 'Ann' }, depth);
    const redacted = redactSecrets(text);
    expect(redacted).not.toContain('quoted');
    // The expected text is cut from the input itself: the key and all from the comma before "name"
    // must survive with their backslashes.
    expect(redacted).toBe(text.replace(/(password\\*":)\\*"a.*?(,\\*"name)/, '$1[REDACTED]$2'));
  });

  it('is read in one pass, however long it is', () => {
    // About two million characters, with long runs of escapes, dashes and backslashes. A pattern
    // that started anew at each of them would need time by the square of the length and miss the
    // limit.
    const text = `{"password":"${'\\\\a\\"'.repeat(300_000)}","line":"${'-'.repeat(300_000)}${'\\'.repeat(300_000)}"}`;
    const start = performance.now();
    expect(redactSecrets(text).slice(0, 30)).toBe('{"password":[REDACTED],"line":');
    expect(performance.now() - start).toBeLessThan(2000);
  });
});

it.each([
  ['apiKey', 'a b', '[REDACTED]'],
  ['headers', '{"Authorization":"Bearer 12345678"}', '{"Authorization":"[REDACTED]"}'],
  ['maxOutputTokens', '4096', '4096'],
])('the value of %s', (name, value, redacted) => {
  expect(redactNamedValue(name, value)).toBe(redacted);
});

// The code stays because it doesn't begin with a bracket or brace; as a plain text it would lose
// the word after "password:". The schema's password is an object, which is walked through and not
// hidden, while the number 7 is replaced.
it('hides what stands under the name of a secret among arguments, and leaves code alone', () => {
  const code = 'const token = readToken(); // password: see vault';
  const schema = { password: { type: 'string' } };
  expect(
    redactArguments({ apiKey: 'sk-1', headers: '{"cookie":"a=b"}', login: { password: 7 }, schema, code }),
  ).toEqual({
    apiKey: '[REDACTED]',
    headers: '{"cookie":[REDACTED]}',
    login: { password: '[REDACTED]' },
    schema,
    code,
  });
});
