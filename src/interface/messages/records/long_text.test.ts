import { expect, it } from 'vitest';
import type { AnyPart } from '../testing/any_part';
import { divideLongText, LONG_TEXT } from './long_text';
import { appendStreamingDelta } from './message_parts';

const paragraph = `${'word '.repeat(50)}end.\n\n`;
const prose = paragraph.repeat(1000);
const code = `${prose.slice(0, LONG_TEXT / 2)}\n\n\`\`\`ts\n${'const answer = 42;\n'.repeat(10_000)}\`\`\`\nDone.`;

it('divides a long text between its blocks, and code so that each piece is whole', () => {
  expect(divideLongText(prose.slice(0, LONG_TEXT))).toHaveLength(1);
  const pieces = divideLongText(prose);
  expect(pieces.length).toBeGreaterThan(5);
  expect(pieces.join('\n\n')).toBe(prose);
  for (const piece of divideLongText(code).slice(1, -1)) {
    expect([piece.startsWith('```ts\n'), piece.endsWith('\n```')]).toEqual([true, true]);
  }
});

it.each([
  ['prose', prose],
  ['code', code],
])('finds the same pieces of %s while it grows', (_what, text) => {
  let parts: ReturnType<typeof appendStreamingDelta> = [];
  for (let start = 0; start < text.length; start += 977) {
    parts = appendStreamingDelta(parts, 'text', 'p', text.slice(start, start + 977));
  }
  expect(parts.map((part: AnyPart) => part.text)).toEqual(divideLongText(text));
  expect(new Set(parts.map(({ id }) => id)).size).toBe(parts.length);
});

it('takes a line that is longer than a piece for no beginning of code', () => {
  const line = '```a'.repeat(LONG_TEXT / 2);
  expect(divideLongText(line).join('')).toBe(line);
});
