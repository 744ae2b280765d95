/*
 * Checks that a long text is divided into the same pieces whether it comes whole or grows delta by
 * delta, for prose, for code kept in one piece and for code too long for that.
 */
import { expect, it } from 'vitest';
import type { AnyPart } from '../testing/any_part';
import { divideLongText, LONG_TEXT } from './long_text';
import { appendStreamingDelta } from './message_parts';

const paragraph = `${'word '.repeat(50)}end.\n\n`;
const prose = paragraph.repeat(1000);
const makeCode = (lines: number) => `\`\`\`ts\n${'const answer = 42;\n\n'.repeat(lines)}\`\`\``;
const code = `${prose.slice(0, LONG_TEXT / 2)}\n\n${makeCode(10_000)}\n${prose}`;
/**
 * The block has 1,200,009 characters, more than twice LONGEST_CODE, so it is cut near 500,000 and
 * 1,000,000 and three pieces result.
 */
const endlessCode = `${makeCode(60_000)}\nDone.`;

it('divides a long text between its blocks, code only where it has no end', () => {
  expect(divideLongText(prose.slice(0, LONG_TEXT))).toHaveLength(1);
  const pieces = divideLongText(prose);
  expect(pieces.length).toBeGreaterThan(5);
  expect(pieces.join('\n\n')).toBe(prose);
  expect(divideLongText(code)[0]).toContain(makeCode(10_000));
  const cut = divideLongText(endlessCode);
  expect(cut).toHaveLength(3);
  for (const piece of cut.slice(0, -1)) {
    expect([piece.startsWith('```ts\n'), piece.endsWith('\n```')]).toEqual([true, true]);
  }
});

it.each([
  ['prose', prose],
  ['code', code],
  ['code without an end', endlessCode],
])('finds the same pieces of %s while it grows', (_what, text) => {
  let parts: ReturnType<typeof appendStreamingDelta> = [];
  for (let start = 0; start < text.length; start += 977) {
    parts = appendStreamingDelta(parts, 'text', 'p', text.slice(start, start + 977));
  }
  expect(parts.map((part: AnyPart) => part.text)).toEqual(divideLongText(text));
  expect(new Set(parts.map(({ id }) => id)).size).toBe(parts.length);
});

it('takes a line that is longer than a piece for no beginning of code', () => {
  // Without a newline the cuts fall at the bare length and drop nothing, hence the join on the
  // empty text; taken for a fence, the line would be said again in later pieces.
  const line = '```a'.repeat(LONG_TEXT / 2);
  expect(divideLongText(line).join('')).toBe(line);
});
