import { expect, test } from 'vitest';
import { parseMarkdown } from './markdown_parser';
import { type MarkdownNode, type MarkdownNodes, plainText } from './markdown_tree';

/** A tree in one line: `type(what it says)[what is in it]`, paragraphs without their name. */
function show(nodes: MarkdownNodes): string {
  const showNode = (node: MarkdownNode): string => {
    if (typeof node === 'string') return node;
    if (node.type === 'paragraph') return `{${show(node.children)}}`;
    if (node.type === 'footnotes') {
      return node.definitions.map(({ label, children }) => `note(${label})[${show(children)}]`).join('');
    }
    const { type, ...fields } = node;
    const told = Object.entries(fields)
      .filter(([name, value]) => name !== 'children' && value !== '' && value !== false)
      .map(([, value]) => (typeof value === 'object' ? JSON.stringify(value) : value));
    return `${type}(${told.join(', ')})${'children' in node ? `[${show(node.children)}]` : ''}`;
  };
  return nodes.map(showNode).join('');
}

const agent = 'agt_0a1b2c3d4e5f60718293a4b5c6d7e8f9';

test.each([
  // Formulas and prices
  ['从 $5 到 $10，$x$ 与 $$y$$', '{从 $5 到 $10，math(x) 与 math(y)}'],
  ['$$\na\n\nb\n$$\n\\[c\\]', 'math(a\n\nb, true)math(c, true)'],
  ['$$a$$ 是和', '{math(a) 是和}'],
  ['\\begin{align}\na\n\\end{align}', 'math(\\begin{align}\na\n\\end{align}, true)'],
  // Callouts
  ['> [!TIP] 标题\n> **b**\n后文', 'alert(tip)[{标题break()strong()[b]}]{后文}'],
  ['> [!other] x', 'quote()[{[!other] x}]'],
  // Generative blocks
  [':::openui\nroot = a()\n\nb', 'openui(root = a()\n\nb, true)'],
  ['```openui\nroot\n```\n后文', 'openui(root){后文}'],
  ['~~~OpenUI\nroot\n~~~', 'openui(root)'],
  // Words
  ['**结束。**后面 ***b***', '{strong()[结束。]后面 emphasis()[strong()[b]]}'],
  ['***重点：***内容 *“引用”*中文', '{emphasis()[strong()[重点：]]内容 emphasis()[“引用”]中文}'],
  [':ROCKET: 好:star::star:的 :nope: (:+1:)', '{🚀 好⭐⭐的 :nope: (👍)}'],
  ['gcc: warning: x 12:100:13 std::key::y', '{gcc: warning: x 12:100:13 std::key::y}'],
  [
    `${agent}, x${agent} @tessarin.core:file.read`,
    `{identifier(${agent}), x${agent} identifier(@tessarin.core:file.read)}`,
  ],
  ['npm i @scope/library, mail_server agt_a1', '{npm i @scope/library, mail_server agt_a1}'],
  ['[[agent:agt_1|审阅]] [[nope here]]', '{link(agent://agt_1, 审阅, 审阅)[] [[nope here]]}'],
  ['a[^1]\n\n[^1]: 一\n    二\n[^b]: 三', '{afootnoteReference(1)}note(1)[{一break()二}]note(b)[{三}]'],
  ['[x][r]\n\n[r]: http://a "T"', '{link(http://a, T, x)[x]}'],
  [
    '[`a.ts`](a.ts) [**B**](b.md:12-14)',
    '{link(a.ts, a.ts)[codespan(a.ts)] link(b.md:12-14, B)[strong()[B]]}',
  ],
  // Files with blanks in their names
  [
    '[Budget 2027.md](Budget 2027.md), ![a](old/my plan (2).PNG)',
    '{link(Budget 2027.md, Budget 2027.md)[Budget 2027.md], image(old/my plan (2).PNG, a)}',
  ],
  ['[sic](he came at 10.30) a[i](b, c.md.)', '{[sic](he came at 10.30) a[i](b, c.md.)}'],
  ['`[a](my plan.md)` `![a](my plan.png)`', '{codespan([a](my plan.md)) codespan(![a](my plan.png))}'],
  ['[NB](it is: in a.md) [a](javascript: x.md)', '{[NB](it is: in a.md) [a](javascript: x.md)}'],
  ['a &amp; &lt;b&gt; `&amp;`', '{a & <b> codespan(&amp;)}'],
  // Code that only names something
  ['`![a](x.png)` `agent://a1`', '{image(x.png, a) link(agent://a1, agent://a1)[]}'],
  ['`agent://a1 x` `[p](http://a)`', '{codespan(agent://a1 x) codespan([p](http://a))}'],
  // Raw HTML
  ['<b>x **y**</b> <button>ok</button> <x-y>z</x-y>', '{html(b, {})[x strong()[y]] ok z}'],
  ['<div>\n\n**in**\n\n</div>\n\nout', 'html(div, {})[{strong()[in]}]{out}'],
  ['<video><source src="http://a/b.mp4"></video>', '{htmlMedia(video, http://a/b.mp4)}'],
  ['<ul><li>a<li>b</ul>', 'html(ul, {})[html(li, {})[a]html(li, {})[b]]'],
  [
    '| a |\n| - |\n| 1<br>2 |',
    'table([{"align":null,"children":["a"]}], [[{"align":null,"children":["1",{"type":"html","tag":"br","attributes":{},"children":[]},"2"]}]])',
  ],
  ['<div><p>a</p></div><div class', 'html(div, {})[html(p, {})[a]]'],
  ['<!-- for nobody -->\n\na', '{a}'],
  // Somebody writes about an element
  ['the <form> and <script> tags', '{the <form> and <script> tags}'],
  ['List<String> x, <b>Vec<T></b>', '{List<String> x, html(b, {})[Vec<T>]}'],
  ...[
    'Close the <p> first, then an <input> or a <hr>',
    'after Set<S> the rest; </div> ends it',
    'between <b> and </b>, <form> and </form>',
    'put <!-- here --> a <video>',
    '<div> and <section> are blocks',
    '<script> comes last',
  ].map((text) => [text, `{${text}}`]),
  // Addresses in a sentence
  ...[
    ['见(', 'https://a.com/2026', ')。帮我总结'],
    ['他说“', 'https://a.com', '”是对的'],
    ['', 'https://a.com/x?y=1', '后文'],
    ['来源：[', 'https://a.com', ']、'],
    ['"', 'https://a.com', '",is'],
    ['See ', 'https://a.com/R_(lang)', '.'],
    ['', 'https://ja.wikipedia.org/wiki/カフェ', '。'],
    ['(', 'https://zh.wikipedia.org/wiki/C语言', ')'],
    ['', 'https://en.wikipedia.org/wiki/Schrödinger’s_cat', '’'],
    ['', 'https://a.com', '(备用)'],
    ['(', 'https://a.com', "'s page)"],
    ['', 'https://a.com:80', '’dan'],
    ['', 'https://a.com/it’s', ' new'],
    ['', "https://a.com/it's", ' new'],
    ['', 'https://a.com', '، ثم'],
    ['', 'https://a.com', '؟نعم'],
    ['', 'https://a.com', ':ssa'],
    ['', 'https://a.com', '– und'],
    ['›', 'https://a.com/x', '‹'],
    ['‹', 'https://a.com/x', '›'],
    ['', 'https://a.com/x', '።'],
    ["qu'", "https://a.com/d'ici", ' on'],
    ["'", 'https://a.com/x', "' on"],
    ['', 'https://fr.a.com/L’Équipe', ''],
    ['', "https://ann:it's@a.com/x", ''],
    ['«', 'https://a.com/«x»', '»'],
    ['»', 'https://a.com', '«'],
    ['', 'https://a.com', ':OK'],
    ['', 'https://a.com', ':سلام'],
    ['', 'https://a.com', ':สวัสดี'],
  ].map(([before, address, after]) => [
    `${before}${address}${after}`,
    `{${before}link(${address}, ${address})[${address}]${after}}`,
  ]),
  // Addresses that nothing opens
  ...[
    'Why does curl http://localhost:$PORT/health fail',
    'http://localhost:PORT/api, https://a.com:MY_PORT',
    `http://localhost:\${PORT}/a and http://localhost:{port}/b?c=$d`,
    'www.a.com:PORT is no link',
    'http://localhost:<port>/api',
  ].map((text) => [text, `{${text}}`]),
  [
    '[*the* docs](http://localhost:$PORT/docs "T") ![plan](http://a:$B/c.png) ![](http://a:$B/d.png)',
    '{emphasis()[the] docs (http://localhost:$PORT/docs) plan (http://a:$B/c.png) http://a:$B/d.png}',
  ],
  [
    '<a href="http://a:$B">x</a> <img src="http://a:$B/c.png" alt="y">',
    '{x (http://a:$B) y (http://a:$B/c.png)}',
  ],
  // Types
  ['a::b<std::string> <soap:Envelope>', '{a::b<std::string> <soap:Envelope>}'],
  [
    '<https://a.com> <a.ts:12>',
    '{link(https://a.com, https://a.com)[https://a.com] link(a.ts:12, a.ts:12)[a.ts:12]}',
  ],
  // Arithmetic, ranges, names and patterns
  ['2*3*4, x**2 + y**2, *a* **b**c', '{2*3*4, x**2 + y**2, emphasis()[a] strong()[b]c}'],
  ['3~5 天，7~10 元 ~~x~~', '{3~5 天，7~10 元 deletion()[x]}'],
  ['src/**/*.ts and lib/**/*.ts', '{src/**/*.ts and lib/**/*.ts}'],
  ['__init__ and [^a-z], [^a] and [^1]', '{__init__ and [^a-z], [^a] and [^1]}'],
  // Places of files, versions and calls
  ...['C:\\Users\\me\\.ssh', '\\\\nas\\a\\_b', 'react@18.2.0', 'git@a.com:b/c.git', 'handlers[i](event)'].map(
    (text) => [`${text} x`, `{${text} x}`],
  ),
  ['[todo]: later', '{[todo]: later}'],
])('reads %j', (source, tree) => {
  expect(show(parseMarkdown(source))).toBe(tree);
});

test.each([
  [
    'a <div> <b>x</b> &amp; <https://a.b>',
    '{a <div> <b>x</b> &amp; link(https://a.b, https://a.b)[https://a.b]}',
  ],
  ['<p>\n  <i>\nC:\\*.* **b**', '{<p>break()  <i>break()C:\\*.* strong()[b]}'],
  ['if x:\n    y\n\n- a\n  b', '{if x:break()    y}list(null, [{"children":["a",{"type":"break"},"b"]}])'],
  [
    'def f(x):\n    # half\n    y = x / 2\n\n    return y\n# all\n\n/**\n * Adds\n */',
    '{def f(x):break()    # halfbreak()    y = x / 2}{    return ybreak()# all}{/**break() * Addsbreak() */}',
  ],
  [
    'a:\n  - b\n\n1. c\n\n     d',
    '{a:break()  - b}list(1, true, [{"children":[{"type":"paragraph","hasResource":false,"children":["c"]},{"type":"paragraph","hasResource":false,"children":["  ","d"]}]}])',
  ],
  ['Buy these\n  - a\n  - b', '{Buy these}list(null, [{"children":["a"]},{"children":["b"]}])'],
  [
    '- a\n     goes on\n     here',
    'list(null, [{"children":["a",{"type":"break"},"goes on",{"type":"break"},"here"]}])',
  ],
  ['$$\na\n  <b>\n$$', 'math(a\n  <b>, true)'],
  ['[1]: http://a.b\nSum\n---', '{[1]: link(http://a.b, http://a.b)[http://a.b]break()Sum}rule()'],
])('leaves %j as it was typed', (source, tree) => {
  expect(show(parseMarkdown(source, {}, 'typed'))).toBe(tree);
});

test('ends no cell of a table within code or a formula where the row has too many', () => {
  const rows = ['a\\|b|c', '$P(A|B)$ | `x|y`', '$5 | $6', '`a | b`'];
  const [table] = parseMarkdown(`| \`p|q\` | r |\n|--|--|\n| ${rows.join(' |\n| ')} |\n\nafter`);
  const cells =
    typeof table === 'object' && table.type === 'table'
      ? [table.header, ...table.rows].map((row) => row.map(({ children }) => plainText(children)))
      : [];
  expect(cells).toEqual([
    ['p|q', 'r'],
    ['a|b', 'c'],
    ['P(A|B)', 'x|y'],
    ['$5', '$6'],
    ['`a', 'b`'],
  ]);
});

test('keeps the numbers that somebody gave', () => {
  const [list] = parseMarkdown('1. yes\n3. no');
  expect(list).toMatchObject({ items: [{ number: 1 }, { number: 3 }] });
});

test.each([
  ['[x](javascript:alert(1))', '{link(x)[x]}'],
  ['[x](JAVASCRIPT&#58;alert(1))', '{link(x)[x]}'],
  ['[x](localhost:3000/a)', '{link(http://localhost:3000/a, x)[x]}'],
  ['[x](tel:123) [x](javascript:1)', '{link(x)[x] link(x)[x]}'],
  ['![x](data:text/html,y)', '{image(x)}'],
  ['<a href="java&#x0A;script:alert(1)">x</a>', '{html(a, {})[x]}'],
  ['a\n<script>alert(1)</script>\n\nb', '{a}{b}'],
  ['<style>*{display:none}</style><iframe srcdoc="x">y</iframe>', ''],
  ['a <script>alert(1)</script>', '{a <script>alert(1)</script>}'],
  [
    '<p onclick=x class="fixed" style="inset:0" id=a name=b data-x=1 autofocus tabindex=0>t</p>',
    'html(p, {"id":"a"})[t]',
  ],
  ['<span class="katex" style="position:fixed">t</span>', '{html(span, {})[t]}'],
  ['<img src=x.png onerror=alert(1) srcset=http://a>', 'image(x.png)'],
  ['<svg><a href="javascript:x"><text>t</text></a></svg>', '{html(a, {})[t]}'],
  [
    '<table background=http://a><td align=CENTER>t</td></table>',
    'html(table, {})[html(td, {"align":"center"})[t]]',
  ],
])('keeps %j from the page', (source, tree) => {
  expect(show(parseMarkdown(source))).toBe(tree);
});

test.each(['<b>', '> ', '- ', '['])('survives %j thousands of times', (mark) => {
  const deepest = (nodes: MarkdownNodes): number =>
    Math.max(
      0,
      ...nodes.map((node) =>
        typeof node === 'object' && 'children' in node ? 1 + deepest(node.children) : 0,
      ),
    );
  expect(deepest(parseMarkdown(mark.repeat(4000)))).toBeLessThan(100);
});
