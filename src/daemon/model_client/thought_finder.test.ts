/*
 * Feeds texts to a `ThoughtFinder` and joins the pieces it returns by type, so that only what
 * counts as said or thought matters, not how it is cut. The first table varies the opening and
 * checks what is learned for the next answer. The second begins with `text` and varies what
 * surrounds the tags.
 */
import { expect, test } from 'vitest';
import { type Opening, type SaidPiece, ThoughtFinder } from './thought_finder';

const join = (pieces: SaidPiece[], type: SaidPiece['type']) =>
  pieces.flatMap((piece) => (piece.type === type ? piece.text : [])).join('');

// With `text`, `Hm` is passed on before the end tag shows that it was thought, so `Hmm` stays in
// `said` and is also `misread`; with null it is held back and comes out as reasoning.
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
    'the same after code that the thoughts have left open',
    null,
    ['```py\nx = 1\n</th', 'ink>\n\n```py\nx = 2\n```'],
    { said: '```py\nx = 2\n```', thought: '```py\nx = 1\n', next: 'thoughts' },
  ],
  [
    'code with both tags before anybody knows',
    null,
    ['```\n<think>\n</think>\n```\nYes'],
    { said: '```\n<think>\n</think>\n```\nYes' },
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
  // An answer that was taken for nothing but thoughts is given again as text by `end(true)`, hence
  // `Yes` in both.
  const pieces = [...texts.flatMap((text) => finder.take(text)), ...finder.end(true)];
  // Read after `end`, which may still change `opening`.
  const { misread, opening: next } = finder;
  const usual = { said: '', thought: '', misread: '', next: 'text' };
  expect({ said: join(pieces, 'text'), thought: join(pieces, 'reasoning'), misread, next }).toEqual({
    ...usual,
    ...expected,
  });
});

const fence = (...lines: string[]) => ['```py', ...lines, '```'].join('\n');
/**
 * Outside of code this lone end tag would count, since no space stands right before it.
 */
const pattern = 're.sub(r".*?</think>", "", text)';

// In the last row the end tag follows a quotation mark and is passed over, but the place behind
// it, 13, is remembered. As no other end comes, the thoughts from there on, `Yes`, are given again
// as the answer.
test.each<[string, string, string, string?]>([
  ['in a block of code', `So:\n${fence(pattern)}\nDone.`, `So:\n${fence(pattern)}\nDone.`],
  ['in one with tildes in a list', '1. ~~~\n   <think>\n   ~~~', '1. ~~~\n   <think>\n   ~~~'],
  ['in one that never ends', '```\n<think>\nHm\n</think>\nYes', '```\n<think>\nHm\n</think>\nYes'],
  ['in indented code', 'So:\n\n    <think>\n    </think>', 'So:\n\n    <think>\n    </think>'],
  ['in code within a line', `Use \`${pattern}\`.`, `Use \`${pattern}\`.`],
  ['among words', 'Write <think>so</think> or </think> there.', 'Write <think>so</think> or </think> there.'],
  [
    'after some words',
    'Let me see. <think>Hm</think>Yes.\n<think>Oh</think>No',
    'Let me see. Yes.\nNo',
    'HmOh',
  ],
  [
    'in code within thoughts',
    `<think>${fence('<think>', '</think>')}</think>Yes`,
    'Yes',
    fence('<think>', '</think>'),
  ],
  ['after unfinished code within thoughts', '<think>```\nHm\n</think>Yes', 'Yes', '```\nHm\n'],
  ['after a quotation within thoughts', '<think>"Yes"</think>Yes', 'Yes', '"Yes"</think>Yes'],
])('takes a tag for what it is, however the answer comes: %s', (_case, text, said, thought = '') => {
  // Once whole and once character by character, where the beginning of a tag must be held back
  // until the rest has come.
  for (const texts of [[text], [...text]]) {
    const finder = new ThoughtFinder('text');
    const pieces = [...texts.flatMap((piece) => finder.take(piece)), ...finder.end(true)];
    const { opening: next } = finder;
    expect({ said: join(pieces, 'text'), thought: join(pieces, 'reasoning'), next }).toEqual({
      said,
      thought,
      next: 'text',
    });
  }
});
