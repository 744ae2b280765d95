/*
 * Checks which dollar signs and brackets in a text become formulas and which stay as they are. A
 * line goes through the parser once as 'whole' and once as 'typed', and both trees are flattened
 * to a list of formula texts that has to match. The first table holds prices, shell variables and
 * escaped brackets, for which that list is empty; the second names the formulas after each line,
 * in reading order.
 */
import { expect, test } from 'vitest';
import { parseMarkdown } from './markdown_parser';
import type { MarkdownNodes } from './markdown_tree';

const formulasIn = (nodes: MarkdownNodes): string[] =>
  nodes.flatMap((node) => {
    // Has to come first: the operator "in" below throws on a string.
    if (typeof node === 'string') return [];
    // The prefix makes the kind of formula part of the comparison: "\\[ S = \\pi r^2 \\]" must
    // have room of its own, while "$$E=mc^2$$" between words must not.
    if (node.type === 'math') return [node.isDisplay ? `display ${node.text}` : node.text];
    // A list keeps its content under its items; without this case the formula of "- Step 1: …"
    // would go unseen.
    if (node.type === 'list') return node.items.flatMap(({ children }) => formulasIn(children));
    // Code has no children and gives nothing, so `$PWD` between backticks counts as no formula.
    return 'children' in node ? formulasIn(node.children) : [];
  });

// Different rules turn these down. In "$5 to $10" the second sign stands before a digit and can't
// close; in "5$ to 10$" a digit stands right before the first.
test.each([
  // Invoices and price lists
  'It costs $5 to $10 a month. export PATH=$HOME/bin:$PATH',
  'Subtotal $1,200.00, tax $96.00, total $1,296.00',
  'Between $5/month and 10$/month, plus a $2 fee',
  'From 5$ to 10$, or 7 $ each',
  'US$5 and NT$150 are about R$ 25 and A$7',
  'Pay $99 (was $149), i.e. save $50!',
  'It is $5 - or 6$, at most $100 + or - 10$',
  '$ 12 + tax = $ 15, and 12 $ + IR = 15 $; $ 12 + IR = $ 15',
  'It is $ 8 / mo * 12 = 96 $, or $100 - no - wait, 90$',
  'All of $US - not - CA$ and $cmd - with - args$',
  '起步价$5，之后每月$10；或者 $8 起',
  // Manuals
  '把 $HOME 设为 `$PWD`',
  'The $ sign and the $ key',
  '输入 $ 或 $ 都可以',
  'Set $JAVA_HOME, then add $JAVA_HOME/bin to $PATH.',
  `cp $SRC/$NAME.txt \${DEST}/\${NAME}.bak`,
  'today=$(date +%Y)$(date +%m)',
  '$(CC) $(CFLAGS) -o $@ $<',
  '$_GET/$_POST and $this->name, $row[0]',
  'foreach ($users as $id => $user) echo $user;',
  '$env:Path; $null -eq $value',
  '$("#menu").hide(); $.ajax(url); $el.show()',
  'kill -9 $$ or echo $$ first',
  'echo $a$test $b$item',
  'A pattern such as ^\\d+$ or ^\\w+$ ends there',
  'See \\[1\\] and \\[Optional\\] and \\[docs\\](a.md)',
])('leaves %j without a formula', (line) => {
  for (const writing of ['whole', 'typed'] as const)
    expect(formulasIn(parseMarkdown(line, {}, writing))).toEqual([]);
});

// Some lines mix both: in "$5, so $n$ of them" the sign before "n" can't close what "$5" began, as
// a letter follows, so it opens "n" instead. In "V = a % all" the remark goes before the lines are
// joined, or it would swallow "- b".
test.each([
  ['当$z>0$时，取$n$个$x_i$', 'z>0', 'n', 'x_i'],
  ['$ax^2 + bx + c = 0$，$ v = at + v_0 $', 'ax^2 + bx + c = 0', 'v = at + v_0'],
  ['$A = gh / 2$ und $V = ab × h$', 'A = gh / 2', 'V = ab × h'],
  ['$E = mgh + c$ and $ V = lwh $', 'E = mgh + c', 'V = lwh'],
  ['the $n$th term and the $i$-th', 'n', 'i'],
  ['die $n$te Wurzel, le $k$ième terme', 'n', 'k'],
  ['A ticket is $5, so $n$ of them are $5n$.', 'n', '5n'],
  ['Let $f: X \\to Y$ and $g(x) = $5', 'f: X \\to Y'],
  ['若 $ a $ 与 $ b $ 互质', 'a', 'b'],
  ['($x$, $y$) and "$z$"', 'x', 'y', 'z'],
  ['H$_2$O at 10$^{-3}$ m, 5$\\mu$m', '_2', '^{-3}', '\\mu'],
  ['$P(A|B)$ 与 $|x|$', 'P(A|B)', '|x|'],
  ['$\\text{if } x \\text{ is even}$', '\\text{if } x \\text{ is even}'],
  ['$`a_1 + b`$ and \\(c\\)', 'a_1 + b', 'c'],
  ['公式$$E=mc^2$$很有名', 'E=mc^2'],
  ['面积：\\[ S = \\pi r^2 \\]，其中', 'display S = \\pi r^2'],
  ['体积：$$\nV = a\n+ b\n$$\n其中', 'display V = a + b'],
  ['> 体积：$$\n> V = a\n> $$', 'display V = a'],
  ['1. 体积：$$\n   V = a % all\n   - b\n   $$', 'display V = a - b'],
  ['   $$\n   x\n   $$\nand', 'display x'],
  ['- Step 1: $$x=4 \\tag{1}$$ so', 'display x=4 \\tag{1}'],
  [
    'so \\begin{align}\na &= b \\\\\n- c\n\\end{align}',
    'display \\begin{align} a &= b \\\\ - c \\end{align}',
  ],
])('finds the formulas of %j', (line, ...formulas) => {
  // Compares the entire list, so a price taken for a formula fails here just as a missing formula
  // does.
  for (const writing of ['whole', 'typed'] as const)
    expect(formulasIn(parseMarkdown(line, {}, writing))).toEqual(formulas);
});
