// Refuses a text that exists in Chinese alone: whoever reads English would find it in the middle of the screen.
//
// Chinese may stand
// - in a text table: a file `..._texts.ts` or the interface's catalog, under `zh` or `zh-CN` beside `en` or `en-US`,
//   or right before its English in a list or a call (`pair('技能', 'Skills')`);
// - where it is read and not said: in a regular expression, in a comparison, in `includes` and its like, and in lists and
//   calls whose name ends with `words`;
// - below a comment that says why it is Chinese, with this very word.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseAst } from 'vite';

const source = resolve(dirname(fileURLToPath(import.meta.url)), '..', 'src');
const HAN = /\p{Script=Han}/u;
const READING_CALLS = ['includes', 'startsWith', 'endsWith', 'indexOf'];
const COMPARISONS = ['===', '!==', '==', '!='];

const textOf = (node) => {
  if (node?.type === 'JSXText' || (node?.type === 'Literal' && typeof node.value === 'string'))
    return node.value;
  return node?.type === 'TemplateLiteral' ? node.quasis.map(({ value }) => value.raw).join('') : undefined;
};
const nameOf = (node) =>
  String(node?.name?.name ?? node?.key?.name ?? node?.key?.value ?? node?.id?.name ?? '');
const isEnglish = (node) => textOf(node) !== undefined && !HAN.test(textOf(node));

/** Whether the parent shows that one of its parts is no text for a user, or has its English beside it. */
function explains(parent, node) {
  const siblings = parent.properties ?? parent.elements ?? parent.arguments ?? parent.attributes;
  if (siblings?.includes(node)) {
    const isNamed = (names) => siblings.some((other) => names.includes(nameOf(other)));
    if (['zh', 'zh-CN'].includes(nameOf(node))) return isNamed(['en', 'en-US']);
    if (isEnglish(siblings[siblings.indexOf(node) + 1])) return true;
  }
  if (/words$/i.test(nameOf(parent) || (parent.callee?.name ?? ''))) return true;
  // The two halves of a table that is put together in steps.
  if (nameOf(parent) === 'zh' || parent.callee?.object?.name === 'zh') return true;
  if (parent.type === 'BinaryExpression') return COMPARISONS.includes(parent.operator);
  return parent.type === 'CallExpression' && READING_CALLS.includes(parent.callee.property?.name);
}

function findChinese(node, parent, found) {
  if (Array.isArray(node)) {
    for (const part of node) findChinese(part, parent, found);
    return;
  }
  if (typeof node?.type !== 'string' || (parent && explains(parent, node))) return;
  if (HAN.test(textOf(node) ?? '')) found.push(node);
  for (const part of Object.values(node))
    if (part && typeof part === 'object') findChinese(part, node, found);
}

const problems = [];
for (const entry of readdirSync(source, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !/\.tsx?$/.test(entry.name) || /\.test\.tsx?$/.test(entry.name)) continue;
  const file = join(entry.parentPath, entry.name);
  const path = relative(source, file).split(sep).join('/');
  // The compiler compares the two sides of a table. The gallery shows samples to developers.
  if (/_texts\.ts$|^interface\/(texts\/\w+|gallery)\//.test(path)) continue;
  const text = readFileSync(file, 'utf8');
  if (!HAN.test(text)) continue;
  let end = 0;
  for (const statement of parseAst(text, { lang: file.endsWith('x') ? 'tsx' : 'ts' }).body) {
    const comment = text.slice(end, statement.start);
    end = statement.end;
    if (/\bChinese\b/.test(comment)) continue;
    const found = [];
    findChinese(statement, undefined, found);
    for (const { start } of found) {
      const line = text.slice(0, start).split('\n').length;
      const [above = '', own = ''] = text.split('\n').slice(Math.max(0, line - 2), line);
      if (!/\/\/.*\bChinese\b/.test(above)) problems.push(`src/${path}:${line}: ${own.trim()}`);
    }
  }
}

for (const problem of new Set(problems)) console.error(problem);
if (problems.length > 0) {
  console.error(`${problems.length} texts exist in Chinese alone (see scripts/check_languages.mjs).`);
  process.exit(1);
}
