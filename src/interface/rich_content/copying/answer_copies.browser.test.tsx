/*
 * Checks what reaches the clipboard when parts of a drawn answer are copied. Markdown is rendered
 * into the page, a selection is set, and a made-up copy event carries a DataTransfer that the
 * installed listeners fill, so the HTML and the plain text can be compared. The listeners and the
 * React root are set up before each test and taken down after it, and a test may render into that
 * root again. Drawing goes on after the render call, so tests wait for the page to show what they
 * need before they copy.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Markdown } from '../markdown/markdown';
import { installAnswerCopies } from './answer_copies';

/**
 * The list starts at 3 so that a lost start number would show, and the second line of code is
 * indented so that lost blanks would.
 */
const ANSWER = `## Result

See [the report](https://a.test/) and $x^2$:

3. \`one\` & **two**
4. three

| a | b |
|---|---|
| 1 | 2 |

\`\`\`ts
const a = 1;
  done();
\`\`\`

\`\`\`svg
<svg viewBox="0 0 1 1"><rect width="1" height="1" /></svg>
\`\`\``;

let root: Root;
let uninstall = () => {};
beforeEach(async () => {
  uninstall = installAnswerCopies();
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  root.render(<Markdown text={ANSWER} />);
  // One formula, one keyword (const) and one picture make three: the formula, the highlighted code
  // and the drawing have all arrived.
  await vi.waitFor(() => expect(document.querySelectorAll('.katex, .hljs-keyword, img')).toHaveLength(3));
  // A picture that isn't complete is copied as its alternative text, which would fail the check
  // for a PNG below.
  await document.querySelector('img')?.decode();
});
afterEach(() => {
  uninstall();
  root.unmount();
  document.body.replaceChildren();
});

/** Copies from a text of the page to another one, as the user does with the pointer. */
function copy(first: string, last: string): { html: string; text: string } {
  // The selection runs from the first text node with the one word to the last node with the other,
  // so the same word given twice can span a whole list.
  const texts: Text[] = [];
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const start = texts.find(({ data }) => data.includes(first)) as Text;
  const end = texts.findLast(({ data }) => data.includes(last)) as Text;
  // The end offset lies behind the last word: with "done", the brackets and the semicolon after it
  // stay out.
  getSelection()?.setBaseAndExtent(
    start,
    start.data.indexOf(first),
    end,
    end.data.indexOf(last) + last.length,
  );
  const clipboardData = new DataTransfer();
  const event = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });
  // Dispatching runs the listeners before it returns, so the data can be read on the next line.
  // The event has to bubble, since the copying listener sits on the document.
  start.parentElement?.dispatchEvent(event);
  return { html: clipboardData.getData('text/html'), text: clipboardData.getData('text/plain') };
}

it('copies what was written, without styles and controls', () => {
  // The selection ends inside the code, so the drawing after it is missing here and gets a check
  // of its own below.
  expect(copy('Result', 'done')).toEqual({
    html: [
      '<h2>Result</h2><p>See <a href="https://a.test/">the report</a> and $x^2$:</p>',
      '<ol start="3"><li><code>one</code> &amp; <strong>two</strong></li><li>three</li></ol>',
      '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>2</td></tr></tbody></table>',
      '<pre>const a = 1;\n  done</pre>',
    ].join(''),
    text: 'Result\n\nSee the report and $x^2$:\n\n3. one & two\n4. three\n\na\tb\n1\t2\n\nconst a = 1;\n  done',
  });
  // Selecting the whole answer takes in the drawing, too, which has no address in the web and is
  // therefore painted on a canvas and handed over as a PNG.
  const everything = document.querySelector('.markdown') as Element;
  getSelection()?.selectAllChildren(everything);
  const clipboardData = new DataTransfer();
  everything.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
  expect(clipboardData.getData('text/html')).toContain('<img src="data:image/png;base64,');
});

// Part of a heading or of an entry comes without its element, while a mark or a code block stays
// around even a part of its words.
it.each([
  ['a word of a heading', 'Res', 'Res', 'Res', 'Res'],
  ['a word with its mark', 'tw', 'tw', '<strong>tw</strong>', 'tw'],
  ['an entry of a list', 'three', 'three', 'three', 'three'],
  ['lines of code', 'const', 'done', '<pre>const a = 1;\n  done</pre>', 'const a = 1;\n  done'],
])('copies %s', (_, first, last, html, text) => {
  expect(copy(first, last)).toEqual({ html, text });
});

// Each row holds a title, the Markdown, the first and last words of the selection, then the text
// before the HTML, the other way round than in the table above.
it.each([
  [
    'the whole of an address of which the page shows the beginning',
    '1. https://doi.org/10.1016/S0140-6736 and [the study](https://a.test/b)',
    ['doi', 'study'],
    'https://doi.org/10.1016/S0140-6736 and the study',
    '<a href="https://doi.org/10.1016/S0140-6736">https://doi.org/10.1016/S0140-6736</a> and <a href="https://a.test/b">the study</a>',
  ],
  [
    'the part that is selected of an address',
    '<https://doi.org/10.1016/S0140-6736>',
    ['10.1', '10.1016'],
    '10.1016',
    '<a href="https://doi.org/10.1016/S0140-6736">10.1016</a>',
  ],
  [
    'the rest of an address that is selected from its middle on',
    'See https://www.a.test/b/c/d?e=1 now',
    ['test/b', 'now'],
    'test/b/c/d?e=1 now',
    '<a href="https://www.a.test/b/c/d?e=1">test/b/c/d?e=1</a> now',
  ],
  [
    'the rest of the last word of an address, of which the page shows the beginning',
    '<https://a.test/b/c/%C3%9Cbersicht-2027>',
    ['sich', '…'],
    'sicht-2027',
    '<a href="https://a.test/b/c/%C3%9Cbersicht-2027">sicht-2027</a>',
  ],
  [
    'the reading of a word behind it',
    'また<ruby>食<rt>た</rt></ruby>べる',
    ['また', 'べる'],
    'また食(た)べる',
    '<p>また<ruby>食<rp>(</rp><rt>た</rt><rp>)</rp></ruby>べる</p>',
  ],
  [
    'numbered lines as LaTeX takes them between dollar signs',
    'Let\n\\begin{align*}a &= b \\tag{3.1} \\\\ c &= d\\end{align*}\n\nbe',
    ['Let', 'be'],
    'Let\n\n$$\\begin{aligned}a &= b \\quad\\text{(3.1)} \\\\ c &= d\\end{aligned}$$\n\nbe',
    '<p>Let</p><div>$$\\begin{aligned}a &amp;= b \\quad\\text{(3.1)} \\\\ c &amp;= d\\end{aligned}$$</div><p>be</p>',
  ],
])('copies %s', async (_, answer, [first = '', last = ''], text, html) => {
  // The key makes React mount a new answer instead of updating the one from the setup.
  root.render(<Markdown key="other" text={answer} />);
  await vi.waitFor(() => expect(document.querySelector('.markdown')?.textContent).toContain(last));
  expect(copy(first, last)).toEqual({ html, text });
});

it('copies what lies in the conversation of a selection that ends below it', () => {
  root.render(
    <>
      <div className="message-list">
        <Markdown text="The root: $x^2$" />
      </div>
      <p>Below</p>
    </>,
  );
  // The copy itself is repeated until it succeeds: before the new texts are drawn, no node holds
  // "root" and the helper throws.
  return vi.waitFor(() =>
    expect(copy('root', 'Below')).toEqual({ html: '<p>root: $x^2$</p>', text: 'root: $x^2$' }),
  );
});

it('copies a long paragraph as one, and all of it before the page has drawn it', async () => {
  const log = Array.from({ length: 300 }, (_, index) => `did ${index}`).join('\n');
  // The dollar signs in inline code mustn't be taken for the start of a formula, or the
  // environment behind them would keep its name.
  const formula = (name: string) => `\n\n\`$$\`\n\n$$\\begin{${name}}a\\end{${name}}$$`;
  const copyAll = () => {
    getSelection()?.selectAllChildren(document.querySelector('.markdown') as Element);
    const clipboardData = new DataTransfer();
    document
      .querySelector('.markdown')
      ?.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
    return clipboardData.getData('text/plain');
  };
  // A callback that is never called keeps the rest of the text undrawn for as long as the test
  // needs it.
  vi.stubGlobal('requestIdleCallback', () => 0);
  root.render(<Markdown key="log" text={log} isTyped />);
  await vi.waitFor(() => expect(document.querySelector('[data-undrawn]')).not.toBeNull());
  // The undrawn rest is copied as a block of its own, with an empty line before it that the log
  // doesn't have.
  expect(copyAll().replaceAll('\n\n', '\n')).toBe(log);
  root.render(<Markdown key="formula" text={log + formula('align') + log} />);
  // Waits until the formula itself is in the undrawn part, so that its new name comes from the
  // source text and not from a drawn formula.
  await vi.waitFor(() => expect(document.querySelector('[data-undrawn*="{align}"]')).not.toBeNull());
  expect(copyAll()).toContain(formula('aligned'));
  // With the real callback back, drawing can finish; the pieces then have to join into one
  // paragraph, without empty lines to take out.
  vi.unstubAllGlobals();
  root.render(<Markdown key="again" text={log} isTyped />);
  await vi.waitFor(() => expect(document.querySelector('[data-undrawn]')).toBeNull());
  expect(copyAll()).toBe(log);
});

it('copies all of a long list that the page is still drawing', async () => {
  vi.stubGlobal('requestIdleCallback', () => 0);
  const entries = Array.from({ length: 300 }, (_, index) => `${index + 1}. entry`);
  root.render(<Markdown key="long" text={`${'1. entry\n'.repeat(300)}\nEnd`} />);
  await vi.waitFor(() => expect(document.querySelector('[data-undrawn-rows]')).not.toBeNull());
  // This selection doesn't touch the list, so copying it mustn't force the remaining rows to be
  // drawn.
  expect(copy('End', 'End').text).toBe('End');
  expect(document.querySelector('[data-undrawn-rows]')).not.toBeNull();
  // Now the list is touched, and its rows are drawn in the capture phase, before the copying
  // listener reads them. The source says "1." 300 times, but the copy counts up to 300.
  expect(copy('entry', 'entry').text.split('\n')).toEqual(entries);
  vi.unstubAllGlobals();
});

it('shows and copies one head of a table that is drawn in pieces', async () => {
  // Twenty rows of 9000 letters make a table long enough to be drawn in two pieces.
  const long = 'x'.repeat(9000);
  const rows = Array.from({ length: 20 }, (_, index) => [`${index}`, long]);
  const lines = [['a', 'b'], ['--', '--'], ...rows].map((cells) => `| ${cells.join(' | ')} |`);
  root.render(<Markdown key="table" text={lines.join('\n')} />);
  await vi.waitFor(() => expect(document.querySelectorAll('tbody tr')).toHaveLength(20));
  const heads = [...document.querySelectorAll('thead')];
  // The second piece has a head as well, but one without height.
  expect(heads.map(({ offsetHeight }) => offsetHeight > 0)).toEqual([true, false]);
  const { html, text } = copy('a', long);
  expect(text).toBe([['a', 'b'], ...rows].map((cells) => cells.join('\t')).join('\n'));
  // One table and two head cells, a and b: the hidden head must not be copied, nor a second table
  // begun.
  expect(html.match(/<(?:table|th)>/g)).toEqual(['<table>', '<th>', '<th>']);
});
