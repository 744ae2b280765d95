import { afterAll, expect, it } from 'vitest';
import { openAgentBrowser } from '../../../../tests/agent_browser_site';

/** Pages on which an action can miss what it was told to do. What happened there stands in their titles. */
const pages: Record<string, string> = {
  // The page glides wherever it scrolls.
  '/gliding': `<title>Still</title><style>html { scroll-behavior: smooth } button { display: block; margin: 80px }</style>
    <script>
      for (let n = 0; n < 30; n += 1)
        document.write('<button onclick="document.title = this.textContent">Delete ' + n + '</button>');
    </script>
    <textarea placeholder="Note"></textarea>`,
  '/text': `<style>body { width: 300px } a { color: blue }</style>
    <p>In running text <a href="#first" onclick="document.title = 'first'">a link may well go over the end</a> of its
    line, and <a href="#second" onclick="document.title = 'second'">the next one may do so as well</a>, where others
    are.</p>`,
  '/covered': `<button onclick="document.title = 'pressed'">Pay</button>
    <div style="position: fixed; inset: 0" aria-label="Cookies" onclick="document.title = 'cookies'"></div>`,
  '/choices': `<select aria-label="Country" onchange="document.title = this.value"><option value="de">Germany
      <option value="fr">France</select>
    <input type="date" aria-label="Day" value="2026-01-02">
    <form onchange="document.title = [...new FormData(this).values()].join()">
      <label><input type="checkbox" name="a" value="r"> Red</label>
      <label><input type="checkbox" name="a" value="g"> Green</label>
      <label style="cursor: pointer"><input type="checkbox" name="a" value="b" style="opacity: 0"><i>☐</i> Blue</label>
    </form>`,
  '/link': `<a href="javascript:'<title>Written</title><button>Next</button>'">Go</a>`,
  '/plain': `<div contenteditable aria-label="Plain" style="white-space: pre-wrap"
      oninput="document.title = this.innerText.replaceAll('\\n', '/').replaceAll(' ', '.')">old</div>`,
  // As large editors do: a document of its own, drawn when a script that wrote has ended, and lines that begin with the indentation before them.
  '/editor': `<div id="editor" contenteditable aria-label="Own" style="white-space: pre">old</div>
    <script>
      let lines = ['old'];
      const draw = () => queueMicrotask(() => {
        editor.replaceChildren(...lines.map((line) => {
          const element = document.createElement('div');
          element.append(line || document.createElement('br'));
          return element;
        }));
        getSelection().selectAllChildren(editor.lastChild);
        getSelection().collapseToEnd();
        document.title = lines.join('/').replaceAll(' ', '.');
      });
      const dropSelected = () => {
        if (!getSelection().isCollapsed) lines[lines.length - 1] = '';
      };
      editor.onkeydown = (event) => {
        if (event.key !== 'Enter') return;
        event.preventDefault();
        if (!event.shiftKey) return void (document.title = 'sent');
        const indentation = /^ */.exec(lines.at(-1))[0];
        dropSelected();
        lines.push(indentation);
        draw();
      };
      editor.onbeforeinput = (event) => {
        event.preventDefault();
        const isAll = getSelection().toString().trim() === lines.join('\\n').trim();
        dropSelected();
        if (isAll) lines = [''];
        lines.push(lines.pop() + (event.data ?? ''));
        draw();
      };
    </script>`,
};

const { ask, close, siteUrl } = await openAgentBrowser((request, response) => {
  response
    .setHeader('content-type', 'text/html; charset=utf-8')
    .end(`<!doctype html>${pages[request.url ?? '']}`);
});
afterAll(close);

/** Does one thing after the other on a new page, and answers its title, or why something can't be done. */
async function act(page: string, ...steps: [path: string, body: object][]): Promise<unknown> {
  await ask('/open', { url: siteUrl + page, newTab: true });
  for (const [path, body] of steps) {
    const { status, body: answer } = await ask(path, body);
    if (status !== 200) return answer.error;
  }
  return (await ask('/status')).body.title;
}

it('presses what it was asked to press, or says why not', async () => {
  const link = (text: string): [string, object] => ['/click', { text }];
  expect([
    await act('/gliding', link('Delete 12')),
    await act('/gliding', ['/type', { placeholder: 'Note', text: 'x' }]),
    await act('/text', link('a link may')),
    await act('/text', link('the next one')),
    await act('/covered', link('Pay')),
    await act('/choices', link('Green'), link('Blue')),
  ]).toEqual([
    'Delete 12',
    'Still',
    'first',
    'second',
    '[ELEMENT_NOT_FOUND] “Pay”被“Cookies”遮挡，无法操作',
    'g,b',
  ]);
});

it('writes what it was asked to write, or says why not', async () => {
  const text = 'if (a) {\n    b();\n\n  c();\n}';
  const write = (label: string, words: string, clear = true): [string, object] => [
    '/type',
    { label, text: words, clear },
  ];
  const refusal = (label: string) => `[BROWSER_TYPE_FAILED] 文本未能写入目标输入框（${label}）`;
  expect([
    await act('/editor', write('Own', text)),
    await act('/editor', write('Own', ' and new\nlines', false)),
    await act('/plain', write('Plain', text)),
    await act('/choices', write('Country', 'france')),
    await act('/choices', write('Country', 'Spain')),
    await act('/choices', write('Day', '12/31/2026')),
  ]).toEqual([
    'if.(a).{/....b();//..c();/}',
    'old.and.new/lines',
    'if.(a).{/....b();//..c();/}',
    'fr',
    refusal('Country'),
    refusal('Day'),
  ]);
  // What was refused has changed nothing.
  const day = await ask('/query', { selector: 'input[type=date]', attributes: ['value'] });
  expect(day.body.matches).toMatchObject([{ attributes: { value: '2026-01-02' } }]);
});

it('goes on in a page that a link has written anew', async () => {
  expect(await act('/link', ['/click', { text: 'Go' }], ['/click', { text: 'Next' }])).toBe('Written');
});
