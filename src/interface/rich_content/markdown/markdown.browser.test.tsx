/*
 * Checks what Markdown puts on a real page, where layout, hit testing, focus and scrolling can be
 * measured. Each test draws through `show` into a root made just before it; a second `show`
 * updates the same component, so it acts as a text that grew or a prop that changed. Rendering
 * returns before React has drawn, and formulas, diagrams and colours come later still, so the
 * tests poll for a result before they measure anything. Calls that would leave the page go to a
 * scripted bridge, whose `calls` record them in order.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { notify } from '../../design/notify';
import { activeLocale } from '../../texts/active_locale';
import { Markdown, type MarkdownProps } from './markdown';

let root: Root;

// The locale is fixed because some tests compare labels such as the one of the copy button word
// for word.
beforeEach(() => {
  activeLocale.set('zh-CN');
  root = createRoot(document.body.appendChild(document.createElement('div')));
});

// Unmounting comes first, so that React takes its elements down while they are still in the page.
// Clearing the body then also removes what single tests appended beside the root.
afterEach(() => {
  root.unmount();
  removeBridge();
  document.body.replaceChildren();
});

const show = (text: string, props: MarkdownProps = {}) => root.render(<Markdown text={text} {...props} />);
const find = (selector: string) => document.querySelector(selector);

test('draws a long text from its ends, then all of it, and finds each place in it at once', async () => {
  const parts = Array.from({ length: 400 }, (_, index) => `## Part ${index}\n\nWords ${index}.`);
  // This stub never runs its callback, so what waits for idle time stays undrawn and the state
  // halfway can be examined for as long as the test needs.
  vi.stubGlobal('requestIdleCallback', () => 0);
  show(['[go](#part-200)', ...parts].join('\n\n'));
  await expect.element(page.getByText('Part 0')).toBeVisible();
  // The last heading is there although the one in the middle is not: drawing starts at both ends,
  // with a Room between them.
  expect([find('#part-200'), find('#part-399')]).toEqual([null, expect.any(Element)]);
  // The click reaches followFragment, which draws everything synchronously before it looks for the
  // id. Without that step part 200 would not exist yet and nothing would scroll.
  await page.getByText('go', { exact: true }).click();
  await expect.element(page.getByText('Part 200')).toBeInViewport();

  vi.unstubAllGlobals();
  // The new key makes a new component. The old one keeps `isWhole` set after the click and would
  // draw all 400 headings at once, which would prove nothing about idle time.
  root.render(<Markdown key="again" text={parts.join('\n\n')} />);
  await vi.waitFor(() => expect(document.querySelectorAll('h2')).toHaveLength(400), 10_000);
  // Headings and paragraphs are no divs, so a div directly inside the message would be a Room that
  // was left behind.
  expect(find('.markdown > div')).toBeNull();
});

// `first` is how many of the 200 rows show while idle time is withheld. The selector for lists
// passes over items with an inline style, so these don't count as drawn.
test.each([
  {
    kind: 'table',
    head: '| a | b |\n|--|--|\n',
    row: (index: number) => `| ${index} | x |`,
    at: 'td:first-child',
    first: 40,
  },
  { kind: 'list', head: '', row: (index: number) => `1. ${index}`, at: 'li:not([style])', first: 100 },
])('draws a long $kind from its ends, then all of it', async ({ head, row, at, first }) => {
  vi.stubGlobal('requestIdleCallback', () => 0);
  const text = head + Array.from({ length: 200 }, (_, index) => row(index)).join('\n');
  show(text);
  const rows = () => [...document.querySelectorAll(at)].map(({ textContent }) => textContent);
  await vi.waitFor(() => expect(rows()).toHaveLength(first));
  // Rows 0 and 199 together show that the drawn ones come from both ends and not just from the
  // start.
  expect([rows()[0], rows().at(-1)]).toEqual(['0', '199']);
  vi.unstubAllGlobals();
  root.render(<Markdown key="again" text={text} />);
  await vi.waitFor(() => expect(rows()).toHaveLength(200), 10_000);
});

// The finished part ends with a blank line, so its heading, paragraph and list are closed before
// the tail begins. Nothing written afterwards may change them.
test('streams a text without touching its finished blocks, and never jumps', async () => {
  const finished = '# 标题\n\n一段**文字**。\n\n- 一\n- 二\n\n';
  const tail = 'The `last` paragraph is **still** being [written](http://example.com/page), word by word.';
  show(`${finished}T`, { streaming: true });
  await vi.waitFor(() => expect(find('.markdown > p:last-child')?.textContent).toBe('T'), 15_000);

  // The last child is left out because it is the paragraph that grows.
  const blocks = [...(find('.markdown')?.children ?? [])].slice(0, -1);
  const changes: MutationRecord[] = [];
  const observer = new MutationObserver((records) => changes.push(...records));
  for (const block of blocks)
    observer.observe(block, { childList: true, subtree: true, characterData: true });
  const tops = blocks.map((block) => block.getBoundingClientRect().top);
  let height = 0;
  // Steps of three cut through marks, as in a half-written link or `**sti`. The tail has 89
  // characters and the last step shows 88, so its full stop arrives only with the final `show`.
  for (let length = 1; length <= tail.length; length += 3) {
    show(finished + tail.slice(0, length), { streaming: true });
    // A frame has to pass before measuring, or the height would still be that of an earlier step.
    await new Promise(requestAnimationFrame);
    const shown = find('.markdown')?.getBoundingClientRect().height ?? 0;
    // The height may stay the same but not shrink: a half-written address that took up a line and
    // then vanished would make the page jump.
    expect(shown).toBeGreaterThanOrEqual(height);
    height = shown;
  }
  // Words are wrapped in such a span only while they fade in, so this has to be caught while the
  // typewriter is still writing.
  await vi.waitFor(() => expect(find('[data-stream-word]')?.className).toContain('stream-typewriter-word'));
  const last = find('.markdown > p:last-child');
  show(finished + tail);
  await vi.waitFor(() => expect(find('.markdown > p:last-child')?.textContent).toContain('word by word.'));

  // Compares the element itself, not its text: the end of streaming must update the paragraph in
  // place and not replace it.
  expect(find('.markdown > p:last-child')).toBe(last);
  expect(find('[data-stream-word]')).toBeNull();
  expect(blocks.map((block) => block.getBoundingClientRect().top)).toEqual(tops);
  expect(changes).toEqual([]);
});

// The first paragraph and the second list item begin with Latin code but count as right-to-left,
// so code has no say in the direction. The second header cell holds only `b` and still follows its
// table.
test('lets a text begin where its language does, and code at the left', async () => {
  show('`npm i` ثم\n\n1. واحد\n\n   `a` ثم\n\n- [ ] اثنان\n\n| אב | b |\n|--|--|\n\n```\nab\n```\n\nEnd');
  await expect.element(page.getByText('End')).toBeVisible();
  const places = ['p', 'ol', 'ol p', 'th', 'th + th', 'code', 'pre', '> p:last-child'];
  expect(
    places.map((place) => getComputedStyle(find(`.markdown ${place}`) ?? document.body).direction),
  ).toEqual(['rtl', 'rtl', 'rtl', 'rtl', 'rtl', 'ltr', 'ltr', 'ltr']);
  const [box, task] = ['input', '.task-list-item'].map((place) => find(place)?.getBoundingClientRect());
  // In a right-to-left item the box stands beyond the right edge of the text. NaN makes the
  // comparison fail if the item is missing.
  expect(box?.left).toBeGreaterThanOrEqual(task?.right ?? Number.NaN);
});

test('a number lies beside its equation, however narrow that is', async () => {
  const place = document.querySelector('body > div') as HTMLElement;
  // The container shrinks to its content, which leaves no spare width where the number could lie
  // by chance.
  place.style.width = 'fit-content';
  show('\\begin{equation}\nE = mc^2\n\\end{equation}');
  await vi.waitFor(() => expect(find('.eqn-num')).not.toBeNull(), 15_000);
  // Equal widths mean that nothing overflows and no scrollbar is needed. If the formula is
  // missing, 0 is compared with undefined and the test fails.
  const { scrollWidth = 0, clientWidth } = find('.math-formula') ?? {};
  expect(scrollWidth).toBe(clientWidth);
  const [formula, number] = ['.formula-lines', '.katex-tag'].map((part) =>
    find(part)?.getBoundingClientRect(),
  );
  expect(number?.left).toBeGreaterThanOrEqual(formula?.right ?? Number.NaN);
});

test('colours code once its fence is closed, and copies it as it was written', async () => {
  const { calls } = scriptBridge({ writeClipboardText: async () => {} });
  const code = 'const a = "<b>";\n';
  // The fence is still open here, so the code has to appear as plain text without any
  // highlighting.
  show(`\`\`\`ts\n${code}`, { streaming: true });
  await expect.element(page.getByTestId('code-block')).toHaveTextContent('const a');
  expect(find('pre [class^=hljs]')).toBeNull();
  show(`\`\`\`ts\n${code}\n\`\`\``);
  await vi.waitFor(() => expect(find('.hljs-keyword')?.textContent).toBe('const'), { timeout: 10_000 });
  // The spans of the highlighter must not alter the text: `<b>` stays literal, and of the two line
  // breaks before the closing fence one belongs to the code.
  expect(find('pre')?.textContent).toBe(code);

  const button = page.getByTestId('code-copy');
  await button.click();
  await expect.element(button).toHaveTextContent('已复制');
  expect(calls).toEqual([['writeClipboardText', code]]);
  await expect.element(button, { timeout: 3000 }).toHaveTextContent('复制代码');
});

// `First` above dashes is a heading in markdown and `***` a rule, while the dashes inside the
// fence are part of the code. Only the first two may react to the prop.
test('leaves the rules of an answer out, but no line of its code', async () => {
  const text = 'First\n---\n\n1. Write\n\n   ```yaml\n   a: 1\n   ---\n   b: 2\n   ```\n\n***\n\nLast';
  show(text, { withoutRules: true });
  await vi.waitFor(() => expect(find('pre')?.textContent).toBe('a: 1\n---\nb: 2'));
  expect(find('h2, hr')).toBeNull();
  show(text);
  // The text is unchanged, so the prop alone has to bring back one h2 and one hr, two elements
  // together.
  await vi.waitFor(() => expect(document.querySelectorAll('h2, hr')).toHaveLength(2));
});

test('draws a diagram, and leaves the source of a broken one readable', async () => {
  show('```mermaid\ngraph LR\n  A --> B\n```\n\n```mermaid\ngraph LR\n  A --> [[\n```');
  const diagram = page.getByTestId('mermaid-container');
  await expect.element(diagram, { timeout: 10_000 }).toBeVisible();
  expect(diagram.element().getBoundingClientRect().height).toBeGreaterThan(20);
  // The message is followed by the source of the diagram, and the `s` flag lets the pattern run
  // across its line breaks.
  await expect.element(page.getByTestId('mermaid-error')).toHaveTextContent(/Mermaid 解析错误:.*graph LR/s);

  await page.getByTestId('diagram-toggle').first().click();
  await expect.element(page.getByTestId('code-block').first()).toHaveTextContent(/A --> B/);
  await page.getByTestId('diagram-toggle').first().click();
  await diagram.click();
  const percent = page.getByTestId('diagram-zoom-percent');
  // The keys below go to whatever has the focus, so they must wait until it has moved into the
  // lightbox.
  await expect.poll(() => document.querySelector('.diagram-lightbox:focus-within')).not.toBeNull();
  // Each key changes the zoom by 25: from 100 to 125, 150, back to 125 and again to 150.
  await userEvent.keyboard('++-+');
  await expect.element(percent).toHaveTextContent('150%');
  // At its limit the button keeps the focus, and the keys go on.
  await userEvent.keyboard('{Tab}{Tab}{Enter}{Enter}{Enter}{Enter}{Enter}{Enter}');
  await expect.element(percent).toHaveTextContent('25%');
  // From 25 the first plus gives 50, `r` returns to 100 and the last plus gives 125.
  await userEvent.keyboard('+r+');
  await expect.element(percent).toHaveTextContent('125%');
  await userEvent.keyboard('{Escape}');
  await expect.element(percent).not.toBeInTheDocument();
});

test('runs nothing of a message and lets none of it out of its place', async () => {
  const attack = 'document.documentElement.dataset.hacked = "1"';
  show(`<img src=x onerror='${attack}'> <svg onload='${attack}'></svg> <details open ontoggle='${attack}'>a</details>

<div class="fixed inset-0" style="position:fixed;inset:0">cover</div>

\`\`\`svg
<svg viewBox="0 0 9 9" onload='${attack}'>
  <style>body { display: none }</style><script>${attack}</script><rect width="9" height="9"/>
</svg>
\`\`\`

$\\href{javascript:alert(1)}{x} \\rule{999em}{999em} \\kern-99em y$`);
  await expect.element(page.getByTestId('svg-container').getByRole('img')).toBeVisible();
  await vi.waitFor(() => expect(find('.katex')).not.toBeNull(), 15_000);
  // Asked only after the picture and the formula have appeared, so that the handlers had time to
  // run if they had reached the page.
  expect(document.documentElement.dataset.hacked).toBeUndefined();
  expect(find('.markdown script, .markdown [style*=fixed], .markdown [href^=java]')).toBeNull();
  const root = find('.markdown');
  const { right, top } = root?.getBoundingClientRect() ?? new DOMRect();
  expect(root?.contains(document.elementFromPoint(right - 5, top + 5))).toBe(true);
  // The rule of 999em has to stay inside the message and must not make the page scroll sideways.
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(window.innerWidth);
});

// `\raisebox` lowers the box by 5em and `\smash[b]` hides that depth from the layout, so without
// clipping it would hang over the paragraph below. The three tags put the formula into different
// kinds of parents.
test.each(['span', 'a', 'div'])('a formula in <%s> covers nothing below the message', async (tag) => {
  const question = document.body.appendChild(document.createElement('p'));
  question.style.height = '200px';
  show(`<${tag}>\n\n$\\smash[b]{\\raisebox{-5em}{\\colorbox{white}{Fine}}}$\n\n</${tag}>`);
  await vi.waitFor(() => expect(find('.colorbox')).not.toBeNull(), 15_000);
  const { left, bottom } = find('.colorbox')?.getBoundingClientRect() ?? new DOMRect();
  // The rectangle of the box still reaches down here even where it is cut off, so the topmost
  // element at this point tells whether it covers the paragraph.
  expect(document.elementFromPoint(left + 5, bottom - 5)).toBe(question);
});

test('tells the pointer and the keyboard where a link leads', async () => {
  // Without a bridge the click would open a tab in front of this page, which then draws only once a second.
  scriptBridge({ openInAppBrowserTab: async () => ({ tabId: 'docs' }) });
  show('[docs](https://example.com/a) and [more](https://example.com/b)');
  const card = page.getByRole('tooltip');
  await page.getByRole('link', { name: 'docs' }).hover();
  await expect.element(card).toHaveTextContent('example.com/a');
  await page.getByRole('link', { name: 'docs' }).click();
  // The click left the focus on the first link, so one Tab leads to the second. The pointer has
  // not moved, and the card must follow the focus all the same.
  await userEvent.keyboard('{Tab}');
  await expect.element(card).toHaveTextContent('example.com/b');
  expect(document.activeElement).toBe(page.getByRole('link', { name: 'more' }).element());
});

test('follows links without leaving the page', async () => {
  const error = '[PROXY_NOT_FOUND] No such proxy';
  const { calls } = scriptBridge({
    // The call succeeds and carries its failure in `error`, so the message has to be read from the
    // result.
    openInAppBrowserTab: async () => ({ tabId: '', error }),
    openExternal: async () => {},
  });
  const before = document.body.appendChild(document.createElement('div'));
  before.id = 'part-2';
  const scrolled: string[] = [];
  // A plain function is needed here, since an arrow function would not receive the element as
  // `this`.
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    scrolled.push(this.tagName);
  });
  show(
    '[docs](https://example.com/a) [down](#part-2) <a href="docs/a.md">file</a> [Ann](mailto:a@b.c)\n\n## Part 2',
  );
  for (const name of ['docs', 'down', 'file', 'Ann']) await page.getByRole('link', { name }).click();
  // Four links are clicked but two calls are expected: the fragment is followed within the page,
  // and the relative path `docs/a.md` opens nothing.
  expect(calls).toEqual([
    ['openInAppBrowserTab', 'https://example.com/a'],
    ['openExternal', 'mailto:a@b.c'],
  ]);
  expect(scrolled).toContain('H2');
  const [toast] = notify.raw.getToasts();
  // The code in brackets is taken off before a person sees the message.
  expect(toast).toMatchObject({ title: 'No such proxy' });
  vi.restoreAllMocks();
});
