import { expect, test } from 'vitest';
import { BlockSplitter } from './block_splitter';
import { withFieldsAsCode } from './file_fields';
import { MarkdownDocument } from './markdown_document';
import { parseMarkdown } from './markdown_parser';
import { type MarkdownNodes, plainText } from './markdown_tree';
import { completeOpenSyntax, withoutOpenFormula } from './open_syntax';

const answer = `Intro with **bold** text.

## Plan

1. First

   with more

2. Second
   - nested

- [ ] other list

\`\`\`\`md
\`\`\`js

code
\`\`\`
\`\`\`\`

$$
a

b
$$

<details>

inner

</details>

| a | b |
| - | - |
| 1 | 2 |

See [the docs][d] and this.[^1]

[^1]: Note

[^2]: Another

[d]: http://example.com

The end.`;

const readNodes = (document: MarkdownDocument, text: string, isStreaming = false) =>
  document.read(text, isStreaming).map(({ nodes }) => nodes);

test('cuts a growing text where a whole one is cut', () => {
  const splitter = new BlockSplitter();
  for (let length = 0; length < answer.length; length += 1) {
    const { completed, active } = splitter.split(answer.slice(0, length));
    expect(completed.join('') + active).toBe(answer.slice(0, length));
  }
  const { completed } = splitter.split(answer);
  expect(new BlockSplitter().split(answer).completed).toEqual(completed);
  expect(completed.map((block) => block.split('\n')[0])).toEqual([
    'Intro with **bold** text.',
    '## Plan',
    '1. First',
    '````md',
    '$$',
    '<details>',
    '| a | b |',
    'See [the docs][d] and this.[^1]',
    '[^1]: Note',
    '[d]: http://example.com',
  ]);
});

test('reads only the last block of a streamed text again, and ends at the same tree', () => {
  const streamed = new MarkdownDocument();
  let previous: readonly MarkdownNodes[] = [];
  for (let length = 1; length <= answer.length; length += 1) {
    const blocks = readNodes(streamed, answer.slice(0, length), true);
    const changed = blocks.filter((nodes, index) => index < previous.length - 1 && nodes !== previous[index]);
    // The definition of a link reaches back to the block that uses it.
    expect(changed.length).toBeLessThanOrEqual(1);
    previous = blocks;
  }
  const finished = readNodes(streamed, answer);
  expect(finished).toEqual(readNodes(new MarkdownDocument(), answer));
  expect(finished[7]).toMatchObject([
    { children: ['See ', { type: 'link', href: 'http://example.com' }, {}, {}] },
  ]);
});

const repeat = (line: (number: number) => string) =>
  Array.from({ length: 400 }, (_, index) => line(index + 1)).join('\n');

test.each([
  ['a log', repeat((number) => `${number}: GET https://a.b/${number} **ok**`), 8],
  ['a log with a sign in it', repeat((number) => (number === 9 ? '- again' : `At ${number}`)), 7],
  ['a list', repeat((number) => `${number}. entry\n    - more`), 16],
  ['a list with room in it', `1. first\n\n${repeat((number) => `${number + 1}. entry`)}`, 8],
  ['a list that counts for itself', repeat(() => '1. entry'), 1],
  ['code in a list', `- Run:\n\n  \`\`\`sh\n${repeat((number) => `- ${number}`)}\n  \`\`\``, 1],
  ['formulas', repeat((number) => `$$\nx_{${number}}\n$$`), 24],
  ['a table', `a | b\n--|--\n${repeat((number) => `${number} | x`)}`, 1],
])('reads %s in pieces as it would as a whole', (_what, text, count) => {
  const wordsOf = (nodes: MarkdownNodes) =>
    JSON.stringify(nodes, ['children', 'items', 'header', 'rows']).replace(/"(?:items|children)":|\W/g, '');
  const pieces = readNodes(new MarkdownDocument(), text);
  expect(pieces).toHaveLength(count);
  expect(wordsOf(pieces.flat())).toBe(wordsOf(parseMarkdown(text)));
  const lists = pieces.flat().filter((node) => typeof node === 'object' && node.type === 'list');
  expect(lists.every((list, index) => index === 0 || (list.start ?? 1) > 1)).toBe(true);
  expect(new Set(lists.map(({ isLoose }) => isLoose)).size).toBeLessThanOrEqual(1);
});

test.each([false, true])(
  'repeats the head of a table that is too long to be drawn as one; typed: %s',
  (isTyped) => {
    const rows = Array.from({ length: 5000 }, (_, index) => `| ${index} | x |`);
    const pieces = readNodes(
      new MarkdownDocument(isTyped),
      `See:\n| a | b |\n|--|--|\n${rows.join('\n')}\n\nend`,
    );
    const tables = pieces.flat().filter((node) => typeof node === 'object' && node.type === 'table');
    const textsOf = (cells: readonly { children: MarkdownNodes }[]) =>
      cells.map(({ children }) => children.join());
    expect(tables.map(({ header, isContinued }) => [...textsOf(header), isContinued])).toEqual([
      ['a', 'b', undefined],
      ['a', 'b', true],
      ['a', 'b', true],
    ]);
    expect(tables.flatMap((table) => table.rows.map((cells) => textsOf(cells)[0]))).toEqual(
      [...rows.keys()].map(String),
    );
    expect(pieces).toHaveLength(4);
  },
);

test.each(['Size\u00a0Limit', 'Graßl', ' İzmir ılıca ', '^1'])(
  'finds the definition of %s in another block',
  (label) => {
    const text = `[${label}]\n\n[${label}]: https://a.test`;
    const [nodes] = readNodes(new MarkdownDocument(), text);
    expect(nodes).toEqual([parseMarkdown(text)[0]]);
    expect(JSON.stringify(nodes)).toMatch(/"(?:link|footnoteReference)"/);
  },
);

test('takes an escaped bracket for no formula without an end', () => {
  const pieces = readNodes(
    new MarkdownDocument(),
    '\\[0, [`N`]] is a range.\n\n\\[\nx \\in [0, 1]\n\n\\]\n\nend',
  );
  expect(pieces.map(([node]) => typeof node === 'object' && node.type)).toEqual([
    'paragraph',
    'math',
    'paragraph',
  ]);
});

test('gives a table its own head where the text above it was cut', () => {
  const text = `${'a line\n'.repeat(100)}a | b\n--|--\n1 | 2`;
  const tables = readNodes(new MarkdownDocument(), text)
    .flat()
    .filter((node) => typeof node === 'object' && node.type === 'table');
  expect(tables.map(({ rows, isContinued }) => [rows.length, isContinued])).toEqual([[1, undefined]]);
});

const data = '{"a":[1]},'.repeat(2000);
const written = (text: string) => [
  { type: 'paragraph', hasResource: false, children: [{ type: 'asWritten', text }] },
];

test.each([false, true])('leaves a line of data as it was written, while it grows: %s', (isStreaming) => {
  const text = `**See**:\n${data}\n- and`;
  const blocks = readNodes(new MarkdownDocument(), `${text}\n\nend`, isStreaming);
  expect(blocks.slice(0, 2)).toEqual([readNodes(new MarkdownDocument(), '**See**:')[0], written(data)]);
  expect(readNodes(new MarkdownDocument(), `a\n${data}`, isStreaming).at(-1)).toEqual(written(data));
  const code = `\`\`\`json\n${data}\n\`\`\``;
  expect(readNodes(new MarkdownDocument(), code, isStreaming)).toMatchObject([
    [{ type: 'code', text: data }],
  ]);
});

test('leaves the rest of a line as it was written whose marks have no end', () => {
  const text = `a ${'['.repeat(9000)}`;
  const nodes = readNodes(new MarkdownDocument(), `**b** ${text}`).flat();
  expect(nodes).toMatchObject([
    { children: [{ type: 'strong' }, expect.stringMatching(/^ a \[+$/), { type: 'asWritten' }] },
  ]);
  expect(plainText(nodes)).toBe(`b ${text}`);
});

test('sets the first formulas of a line that holds thousands, and leaves the rest as written', () => {
  const [paragraph] = readNodes(new MarkdownDocument(), '$x$ '.repeat(2400)).flat();
  const formulas = JSON.stringify(paragraph).split('"math"').length - 1;
  expect(formulas).toBeGreaterThan(100);
  expect(formulas).toBeLessThan(500);
  expect(paragraph).toMatchObject({
    children: expect.arrayContaining([{ type: 'asWritten', text: expect.any(String) }]),
  });
});

test.each([
  ['Run:\n\n```python\nprint(1)\n```\n', /`|py/],
  ['Sizes:\n\n| a | b |\n| --- | --: |\n| 1 | 2 |\n\nend', /[|-]/],
  ['- [x] done\n- [ ] to do\n\nSee [the docs](a.md), <b>now</b>[^1]', /[[\]<>^]/],
  [
    '<ruby>食<rp>(</rp><rt>た</rt><rp>)</rp></ruby>べる\n\n- **<ruby lang="ja">漢<rt>かん</rt></ruby>**',
    /[<>]/,
  ],
  ['the $n$th and le $k$ième terme', /\$/],
])('shows no mark of %j while it is written', (text, marks) => {
  const streamed = new MarkdownDocument();
  const shown = [...text].map((_, index) =>
    plainText(readNodes(streamed, text.slice(0, index + 1), true).flat()),
  );
  expect(shown.filter((line) => marks.test(line))).toEqual([]);
});

test.each([
  ['---\r\ntitle: A\r\n\r\ntags:\r\n  - b\r\n- c\r\n---\r\n# T', ['code', 'heading']],
  ['---\n\n# T\n\nname: A\n\n---\n', ['rule', 'heading', 'paragraph', 'rule']],
  ['---\nNote: it ends\nin a line\n\n---\n', ['rule', 'paragraph', 'rule']],
])('reads the file %j from its fields on', (text, types) => {
  const nodes = readNodes(new MarkdownDocument(), withFieldsAsCode(text)).flat();
  expect(nodes.map((node) => typeof node === 'object' && node.type)).toEqual(types);
});

test('leaves a note that never came as it was written', () => {
  const streamed = new MarkdownDocument();
  const text = 'As said[^1] and [^b].\n\n[^1]: Here.\n\nEnd';
  expect(plainText(readNodes(streamed, text, true).flat())).not.toContain('[^');
  expect(plainText(readNodes(streamed, text).flat())).toContain('As said and [^b].');
});

test('keeps an element together that goes on over blank lines', () => {
  const [first, ...others] = readNodes(new MarkdownDocument(), '<a href="b.md">\n\n**x**\n\n</a>\n\ny');
  expect(first).toMatchObject([{ type: 'html', tag: 'a', children: [{ type: 'paragraph' }] }]);
  expect(others.map(plainText)).toEqual(['y']);
});

test('never shows less of a streamed text than before', () => {
  const text =
    'A **bold** word, `code` and [a link](http://example.com/long/path), ![x](y.png) then\n- one\n- two\n\nend';
  const streamed = new MarkdownDocument();
  const shown = [...text].map((_, index) =>
    plainText(readNodes(streamed, text.slice(0, index + 1), true).flat()),
  );
  expect(shown.filter((line) => /\*|`|\]\(|http/.test(line))).toEqual([]);
});

test.each([
  ['a **bo', 'a **bo**'],
  ['a **bold*', 'a **bold**'],
  ['a **', 'a '],
  ['use `npm i', 'use `npm i`'],
  ['`a**b` c', '`a**b` c'],
  ['a `List<Str', 'a `List<Str`'],
  ['see [Plan](docs/pl', 'see Plan'],
  ['see ![alt](im', 'see '],
  ['Title\n-', 'Title'],
  ['> [!NO', ''],
  ['a\n1. ```pyth', 'a'],
  ['a\n___', 'a'],
  ['$a**$ b', '$a**$ b'],
  ['$a**$ for $5 **bo', '$a**$ for $5 **bo**'],
  ['so \\[ c \\]', 'so \\[ c \\]'],
  ['a ~~old', 'a ~~old~~'],
  ['a fact [1]', 'a fact [1]'],
  ['| a |\n| - |\n| b', '| a |\n| - |\n| b'],
  ['if a <b and', 'if a <b and'],
])('ends %j as %j', (open, complete) => {
  expect(completeOpenSyntax(open)).toBe(complete);
});

test.each([
  ['So\n\n$$\n\\frac{a}\n\n{b', 'So\n\n'],
  ['So\n\\[c^2', 'So\n'],
  ['\\begin{align}\nf', ''],
  ['So\n\\beg', 'So\n'],
  ['then $$d^', 'then '],
  ['then \\(d^', 'then '],
  ['then $$\n- d', 'then '],
  ['then $x^2 +', 'then '],
  ['| a | $\\frac{1', '| a | '],
  ...[
    '$$a$$ \\(b\\) $5',
    'the sign $$ is',
    '$HOME/a:$PATH',
    '$x is a variable',
    '```sh\nkill $$\n/\\(a',
    '`$$a` b',
  ].map((whole) => [whole, whole]),
])('shows formulas once they are whole: %j', (open, shown) => {
  expect(withoutOpenFormula(open)).toBe(shown);
});
