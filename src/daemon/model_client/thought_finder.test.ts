import { expect, test } from 'vitest';
import { type Opening, type SaidPiece, ThoughtFinder } from './thought_finder';

const join = (pieces: SaidPiece[], type: SaidPiece['type']) =>
  pieces.flatMap((piece) => (piece.type === type ? piece.text : [])).join('');

test.each<[string, Opening, string[], object]>([
  ['tags in pieces', 'text', ['<th', 'ink>Hm', 'm</thin', 'k>\n\nYes'], { said: 'Yes', thought: 'Hmm' }],
  [
    'an end without a beginning',
    'text',
    ['Hm', 'm</think>\n\nYes'],
    { said: 'HmmYes', misread: 'Hmm', next: 'thoughts' },
  ],
  [
    'the same the next time',
    'thoughts',
    ['Hm', 'm</think>Yes'],
    { said: 'Yes', thought: 'Hmm', next: 'thoughts' },
  ],
  [
    'the same of a model that is known for it',
    null,
    ['Hmm</think>Yes'],
    { said: 'Yes', thought: 'Hmm', next: 'thoughts' },
  ],
  [
    'an answer without thoughts where some were expected',
    'thoughts',
    ['Yes'],
    { said: 'Yes', thought: 'Yes' },
  ],
  ['the same before anybody knows', null, ['Ye', 's'], { said: 'Yes' }],
  [
    'tags that are spoken of',
    'text',
    ['Write `<think>`, `', '</think>` and a < b'],
    { said: 'Write `<think>`, `</think>` and a < b' },
  ],
])('tells thoughts from words: %s', (_case, opening, texts, expected) => {
  const finder = new ThoughtFinder(opening);
  const pieces = [...texts.flatMap((text) => finder.take(text)), ...finder.end(true)];
  const { misread, opening: next } = finder;
  const usual = { said: '', thought: '', misread: '', next: 'text' };
  expect({ said: join(pieces, 'text'), thought: join(pieces, 'reasoning'), misread, next }).toEqual({
    ...usual,
    ...expected,
  });
});
