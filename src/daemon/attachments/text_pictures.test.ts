/*
 * Checks what withoutPictures leaves of notebooks and of other texts. For notebooks, readOutputs
 * wraps outputs in a single code cell and gives back what became of them; the odd ones are
 * compared as whole strings, so their spacing counts, too. Other texts lose only long pictures
 * that are written as data addresses.
 */
import { expect, test } from 'vitest';
import { withoutPictures } from './text_pictures';

/**
 * Exactly 8000 letters, the fewest that LONG_PICTURE takes; one less and the picture would stay.
 */
const long = 'iVBOR/8+'.repeat(1000);

const readOutputs = (...outputs: object[]) => {
  const notebook = { cells: [{ cell_type: 'code', source: ['plot()'], outputs }], nbformat: 4 };
  return JSON.parse(withoutPictures('Lab 3.ipynb', JSON.stringify(notebook))).cells[0].outputs;
};

// Forms of one output share a single placeholder: once the plot's data became one, the page that
// holds nothing but its script is dropped. A table keeps its script, as its rows may come from
// there.
test.each([
  [
    'a plot',
    { 'image/png': long, 'text/plain': ['<Figure size 640x480>'] },
    { 'image/png': '[Picture]', 'text/plain': ['<Figure size 640x480>'] },
  ],
  [
    'a plot that a program draws',
    {
      'application/vnd.plotly.v1+json': { data: [{ x: [1, 2] }] },
      'text/html': [
        '<div>  <div id="a" class="plotly-graph-div"></div>',
        '<script>Plotly.newPlot("a")</script></div>',
      ],
    },
    { 'application/vnd.plotly.v1+json': '[Picture]' },
  ],
  [
    'one that has only its page',
    { 'text/html': '<html><body><div id="a"></div><script>Plotly.newPlot("a")</script></body></html>' },
    { 'text/html': '[Picture]' },
  ],
  [
    'a table with a button',
    { 'text/html': ['<table><td>7</td></table><script>sort()</script>'], 'text/plain': ['7'] },
    { 'text/html': ['<table><td>7</td></table><script>sort()</script>'], 'text/plain': ['7'] },
  ],
])('a notebook has %s in its cell', (_, data, read) => {
  const error = { output_type: 'error', ename: 'ValueError', traceback: ['line 1'] };
  expect(readOutputs({ output_type: 'display_data', data }, error)).toEqual([
    { output_type: 'display_data', data: read },
    error,
  ]);
});

const nest = (depth: number) => `${'['.repeat(depth)}1${']'.repeat(depth)}`;

// Nesting beyond 100 levels gives back the text as it came. The line break in the second deep one
// matters, since such a notebook would otherwise be written indented.
test.each([
  [
    '\ufeff{"cells":[{"attachments":{"a":{"image/png":"iVBOR"}}}]}',
    '{"cells":[{"attachments":{"a":{"image/png":"[Picture]"}}}]}',
  ],
  [
    '{"worksheets":[{"cells":[{"outputs":[{"png":"iVBOR"}]}]}]}',
    '{"worksheets":[{"cells":[{"outputs":[{"png":"[Picture]"}]}]}]}',
  ],
  ['{"metadata":{"widgets":{"a":1},"b":2},"cells":[]}', '{"metadata":{"b":2},"cells":[]}'],
  [`{"cells":${nest(9000)}}`, `{"cells":${nest(9000)}}`],
  [`{"cells":\n${nest(2000)}}`, `{"cells":\n${nest(2000)}}`],
  [
    '{"cells":[{"outputs":[{"data":{"text/html":{"toString":1}}}]}]}',
    '{"cells":[{"outputs":[{"data":{"text/html":{"toString":1}}}]}]}',
  ],
])('an odd notebook is read: %#', (text, read) => {
  expect(withoutPictures('Old.ipynb', text)).toBe(read);
});

const logo = `<img src="data:image/png;base64,${long.slice(99)}">`;
/**
 * Has no comma, so the pattern runs through 20 million letters and still finds nothing.
 */
const endless = `data:image/a${';a'.repeat(10_000_000)}`;
const hiddenPage = `Content-Transfer-Encoding: base64\n\n${long}`;

test.each([
  [`<img src="data:image/png;base64,${long}"> and`, '<img src="[Picture]"> and'],
  [`[1]: <data:image/png;base64,${long}>`, '[1]: <[Picture]>'],
  [logo, logo],
  [endless, endless],
  [hiddenPage, hiddenPage],
])('of another text only a long picture is left out: %#', (text, read) => {
  expect(withoutPictures('mail.eml', text)).toBe(read);
});
