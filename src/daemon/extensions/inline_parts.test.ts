/*
 * Runs inlineParts on a page in a small extension folder and compares the whole result. The part
 * files are written once and then only read, while each case overwrites page.html, so the cases
 * can't run side by side.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { inlineParts } from './inline_parts';

const folder = mkdtempSync(join(tmpdir(), 'tessarin-parts-'));
const rootPath = join(folder, 'extension');
const page = join(rootPath, 'view', 'page.html');

beforeAll(() => {
  mkdirSync(join(rootPath, 'view', 'my parts'), { recursive: true });
  const files = {
    '../secret.js': 'secret',
    'shared.js': 'shared()',
    'view/a.js': '\ufeffa("$&")',
    'view/b.js': 'b("<!-- <script> </SCRIPT>")',
    'view/my parts/c.css': 'p::after { content: "</style><script>" }',
  };
  for (const [path, text] of Object.entries(files)) writeFileSync(join(rootPath, path), text);
  // The link stands inside the extension but leads to secret.js outside it, so a check of the
  // path's text alone would let it through.
  symlinkSync('../../secret.js', join(rootPath, 'view', 'link.js'));
});
afterAll(() => rmSync(folder, { recursive: true }));

// Addresses count from the page's folder, even /a.js, and lose their query and fragment before the
// lookup. The deferred script moves behind the closing html tag, while the module keeps its place.
// The $& in a.js would be garbled if the text served as a replacement pattern.
it.each([
  ['<script src="a.js"></script>', '<script>a("$&")</script>'],
  ["<SCRIPT id='x\"' src = ../shared.js>unused</SCRIPT >.", '<script id="x&quot;">shared()</script>.'],
  ['<script src=b.js?v=1></script>.', '<script>b("<!-- <script> <\\/SCRIPT>")\n//--></script>.'],
  [
    '<head><script defer src=a.js></script><script type=module src=/a.js></script><body><p></html>',
    '<head><script type="module">a("$&")</script><body><p></html><script defer="">a("$&")</script>',
  ],
  [
    "<link media=print href='my%20parts/c.css#x' rel=stylesheet>",
    `<style media="print" href="my%20parts/c.css#x" rel="stylesheet">p::after { content: "<\\/style><script>" }</style>`,
  ],
])('writes the files of %s into the page', async (text, outcome) => {
  writeFileSync(page, text);
  expect(String(await inlineParts(page, { rootPath, linkedDirectories: [], isExtension: true }))).toBe(
    outcome,
  );
});

it.each([
  [
    'no file of the extension',
    '../../secret.js',
    'link.js',
    '%2e%2e/../secret.js',
    'gone.js',
    '.',
    'a%00.js',
  ],
  ['an address of the web', 'https://a.test/a.js', '//a.test/a.js', 'data:text/javascript,a()'],
])('leaves a page as it is whose tags name %s', async (_what, ...addresses) => {
  const tags = addresses.map((address) => `<script src='${address}'></script><link rel=icon href=a.js>`);
  // In latin1 the first character and \xff both become the byte 0xFF, which isn't valid UTF-8, so
  // a page decoded and encoded again would differ. Where no tag is replaced, the bytes come back
  // as read.
  const bytes = Buffer.from(`\ufeff<!-- <script src="a.js"></script> -->\xff${tags.join('')}`, 'latin1');
  writeFileSync(page, bytes);
  expect(await inlineParts(page, { rootPath, linkedDirectories: [], isExtension: true })).toEqual(bytes);
});
