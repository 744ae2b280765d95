/*
 * Sends control requests to an agent browser and checks on small pages that a click or a text
 * reaches the element that was meant, or is refused with a reason. The pages' own handlers write
 * into the title what happened to them, so reading the title after the last step tells which
 * element was really hit. One browser and one site serve all tests, while each test takes a
 * session of its own and opens new tabs in it. Most tests run side by side; the two that pick the
 * newest tab from the common list do not, since a tab of another test could be taken for theirs.
 */
import { afterAll, expect, it, vi } from 'vitest';
import { openAgentBrowser } from '../../../../tests/agent_browser_site';
import type { JsonRecord } from '../../../shared/api/json_record';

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
  // Several lists know the same words. What an open one offers hangs at the end of the page, and no role tells it.
  '/lists': `<style>div { width: 200px; height: 30px; cursor: pointer }</style>
    <div id="smoker">No</div><div id="pets">Yes</div>
    <div id="town" role="combobox" tabindex="0"><span><input placeholder="Pick one" style="pointer-events: none"></span></div>
    <button onclick="document.title = 'form'">Send</button>
    <button onclick="document.title = 'chat'" style="position: fixed; right: 0; bottom: 0">Send</button>
    <script>
      for (const list of document.querySelectorAll('div'))
        list.onclick = () => {
          const offer = document.createElement('section');
          offer.style = 'position: absolute; top: 200px';
          offer.innerHTML = '<div>Yes</div><div>No</div>';
          offer.onclick = ({ target }) => { document.title = list.id + ' ' + target.textContent; };
          document.body.append(offer);
        };
    </script>`,
  // The list is always there, and holds what somebody else has written.
  '/mail': `<div role="option" tabindex="0" style="cursor: pointer"><b>Send</b> Please reply</div>
    <button onclick="document.title += 1">Send</button><button onclick="document.title += 2">Reply all</button>`,
  // The middle of the table is another row's button, and the dialog's button and heading bear the name of the rows' buttons.
  '/rows': `<style>td { height: 40px } dialog { position: fixed; top: 30px }</style>
    <table tabindex="0" onclick="document.title += event.target.textContent">
      <tr><td>Apple<td><button onclick="sure.showModal()">Delete</button><tr><td>Pear<td><button>Delete</button><tr><td>Cherry<td></table>
    <p>Delete with care</p><dialog id="sure"><h2>Delete</h2><button onclick="document.title += 'sure'">Delete</button></dialog>`,
  // The list lies over the button that its entry nearly names, and opens in its own time.
  '/late': `<button onclick="setTimeout(() => { list.hidden = false; }, 600)">Sort</button> <button onclick="document.title += 'saved'">Save</button>
    <div id="list" role="listbox" hidden style="position: absolute; top: 60px" onclick="document.title += event.target.textContent">
      <div role="option">Saved on</div><div role="option">Name</div></div>`,
  // Other products have their buttons on their pictures, and further ones come with the size. A chat lies over all of it.
  '/product': `<style>div { position: relative } i, #chat { position: absolute } img { width: 200px; height: 200px }
      #chat { position: fixed; inset: 250px 0 0 }</style>
    <button onclick="others.innerHTML += others.innerHTML">Size 40</button><button onclick="document.title += 'this'">Buy</button>
    <textarea aria-label="Review"></textarea><button onclick="document.title += 'review'">Send</button>
    <section id="others"><div><a href="#boot"><img></a><a href="#boot">Boot</a>
      <i style="inset: 90px"><button onclick="document.title += 'other'">Buy</button></i></div></section>
    <div id="chat"><input aria-label="Question"><button onclick="document.title += 'question'">Send</button></div>`,
  // Neither list shows anything at first. One is a box of no height, the other stands outside the window.
  '/closed': `<style>section { position: absolute; top: 40px; height: 0; overflow: hidden } aside { position: fixed; left: -200px }</style>
    <button onclick="document.title += 'page'">Delete</button> <button onclick="document.title += 'next'">Next ›</button>
    <button onclick="document.querySelector('section').style.height = 'auto'">List</button>
    <button onclick="document.querySelector('aside').style.left = 0">Drawer</button><p>${'Words under the lists. '.repeat(50)}</p>
    <section onclick="document.title += event.target.textContent"><button>Next week</button><br><button>Delete</button></section>
    <aside><p>Sure?</p><button onclick="document.title += 'drawer'">Delete</button></aside>`,
  // All that is placed here bears the name of a button of the page. The menu lies within its card, over nothing else.
  '/opened': `<style>div { position: relative; width: 300px; height: 50px } .placed { position: absolute; right: 0 }
      .row:not(:hover) .placed { display: none }</style>
    <button onclick="document.title += 'ticked'">Delete</button>
    <div><button onclick="menu.hidden = !menu.hidden">Actions</button>
      <span id="menu" class="placed" hidden><button onclick="document.title += 'menu'">Delete</button></span></div>
    <button onclick="list.innerHTML += list.innerHTML.replace('hidden', '')">Further rows</button>
    <div id="list"><p class="placed"><button hidden onclick="document.title += 'other'">Delete</button></p></div>
    <input aria-label="Note"><button onclick="document.title += 'note'">Send</button><button onclick="chat.hidden = false">Help</button>
    <p id="chat" hidden style="position: fixed; bottom: 0"><input aria-label="Question"><button onclick="document.title += 'question'">Send</button></p>
    <button onclick="notice.hidden = false">Report</button>
    <p id="notice" hidden style="position: fixed; top: 0; right: 0"><button onclick="document.title += 'notice'">Send</button></p>
    <div class="row"><label><input type="checkbox">Draft</label>
      <span class="placed"><button onclick="document.title += 'row'">Delete</button></span></div>
    <div class="row"><button>Tools</button>
      <span class="placed" style="top: 50px"><button onclick="document.title += 'tools'">Delete</button></span></div>
    <p class="row"><label><input type="checkbox">Letter</label>
      <span class="placed"><button onclick="document.title += 'letter'">Delete</button></span></p>
    <p onmouseenter="tools.hidden = false; tools.style.top = offsetTop + 'px'"><label><input type="checkbox">Bill</label></p><p>Deed</p>
    <i id="tools" class="placed" hidden><button onclick="document.title += 'bill'">Delete</button></i>
    <button onclick="for (const mark of document.querySelectorAll('b')) mark.hidden = false">Choose</button>
    <div>Oak<b class="placed" hidden><button onclick="document.title += 'oak'">Delete</button></b></div>
    <div>Elm<b class="placed" hidden><button onclick="document.title += 'elm'">Delete</button></b></div>`,
  '/forms': `<form onsubmit="document.title = 'news'; return false"><input aria-label="Email"><button>Send</button></form>
    <form onsubmit="document.title = 'question'; return false"><span id="part"></span><button>Send</button></form><script>
      part.attachShadow({ mode: 'open' }).innerHTML = '<input aria-label="Question">';
    </script>`,
  // The first takes presses only once its page has looked at the words.
  '/disabled': `<input aria-label="Name" oninput="setTimeout(() => { pay.disabled = false; }, 200)">
    <button id="pay" disabled onclick="document.title = 'paid'">Pay</button><button onclick="document.title = 'later'">Pay later</button>
    <button disabled style="pointer-events: none">Save</button><button onclick="document.title = 'as'">Save as</button>`,
  '/full': `${Array.from({ length: 40 }, (_, index) => `<a href="#${index}">Link ${index}</a>`).join(' ')}
    <div style="position: fixed; bottom: 0"><button>Agree</button></div>`,
  '/asking': `<button onclick="document.title = confirm('Delete all?')">Delete</button>`,
  '/shop': `<button onclick="window.open(location.href.replace('127.0.0.1', 'localhost').replace('shop', 'oauth2/authorize'))">
      Sign in</button><script>onmessage = ({ data }) => { document.title = data; };</script>`,
  '/oauth2/authorize': `<button onclick="opener.postMessage('signed in', '*'); window.close()">Allow</button>`,
  '/results': `<a href="/plain" target="_blank">Result</a> <a href="/asking" target="_blank" rel="opener">Details</a>
    <button onclick="requestAnimationFrame(() => { document.title = 'menu'; })">More</button>`,
  '/link': `<a href="javascript:'<title>Written</title><button>Next</button>'">Go</a>`,
  // The elements that one sees here are not those that take the press.
  '/unseen': `<style>.over { position: absolute; inset: 0; opacity: 0 } .card { position: relative; width: 200px }</style>
    <div class="card"><label for="file">Photo</label><input id="file" type="file" class="over" onclick="document.title = 'file'"></div>
    <div class="card"><button>Video</button><input type="file" class="over" onclick="document.title = 'video'"></div>
    <input type="radio" id="week" style="position: absolute; clip-path: inset(50%); pointer-events: none"
      onchange="document.title = 'week'"><label for="week">Week</label>
    <label><input type="checkbox" onchange="document.title = 'agreed'" style="width: 0; height: 0; opacity: 0">
      I have read all of <a href="#terms" onclick="document.title = 'terms'">the terms of this shop</a> and agree</label>
    <h3><a name="row">Second row</a></h3><ul><li onclick="document.title = 'row'"><span style="pointer-events: none">Second row</span></ul>
    <div class="card"><h3>Lisbon</h3><a href="#lisbon" class="over" onclick="document.title = 'card'">Read</a></div>
    <ul onclick="document.title = event.target.id"><li role="treeitem" id="folder">Papers
      <ul><li role="treeitem" id="first">One<li role="treeitem" id="second">Two</ul></ul>
    <div class="card"><h3>Porto</h3></div><p>Only words</p>
    <table id="files"><tr><td>Delete me.txt</table>
    <a id="leave">Log out</a><ul><li onclick="document.title = 'others'">Log out others</ul><script>
      leave.addEventListener('click', () => { document.title = 'left'; });
      files.addEventListener('click', () => { document.title = 'selected'; });
    </script>
    <div class="card" style="cursor: pointer" onmousedown="document.title = 'fruits'"><span class="over" style="right: 20px">
      <input role="combobox" style="opacity: 0; width: 100%"></span><span style="display: block; pointer-events: none">Pick a fruit</span></div>
    <label for="tree">Tree</label><div class="card" onmousedown="document.title = 'trees'"><span style="position: absolute; inset: 0 20px 0 0">
      <input role="combobox" id="tree" style="width: 100%"></span><span style="display: block; position: relative">Oak</span></div>
    <button onclick="document.title = 'cancelled'"><i style="position: absolute; width: 1px; height: 1px; overflow: hidden">İptal</i>✕</button>
    <div style="position: fixed; inset: auto 0 0; height: 20px"><a href="#buy" class="over">Buy</a></div>
    <style>.cut { display: block; width: 60px; height: 20px; overflow: hidden; white-space: nowrap }</style>
    <a href="#cut" class="cut" onclick="document.title = 'minutes'">Minutes of the long meeting in May</a>
    <a href="#cut" class="cut" style="text-indent: -999px" onclick="document.title = 'settings'">Settings</a>`,
  '/fields': `<form onsubmit="return false" oninput="document.title = [...new FormData(this)].map(([name, value]) => name + value).join()">
      <label>Email address <input name="a"></label> <label for="b">Address *</label> <input id="b" name="b">
      <label>Company name <input name="c" placeholder="Example"></label> <input name="d" aria-label="Middle name"></form>`,
  '/order': `<label>Name <input value="Ada"></label> <label>Country <select><option value="de">Germany
      <option value="fr" selected> France </select></label> <label>Extras <select multiple><option selected>Card
      <option selected>Box</select></label> <label>Note <textarea>Ring\ntwice</textarea></label>
    <div contenteditable aria-label="Letter">Dear <b>Bob</b></div> <div role="combobox" aria-label="Fruit">Apple</div>
    <label>Old <input type="password" value="secret" id="old"></label> <label>New <input autocomplete="new-password" value="secret"></label>
    <label>Again <input name="pwd2" value="secret"></label> <label>PIN <input style="-webkit-text-security: disc" value="secret"></label>
    <label>Mot de passe <input type="password" value="secret" id="shown"></label><script>shown.type = 'text'</script>
    <label>Send a new one to <input name="password_email" value="ada@a.test"></label>
    <label>Agreed <input type="checkbox" value="yes" checked></label> <button onclick="old.type = 'text'">Show</button>`,
  // The picker knows the date by its keys, and Enter writes the date that it knows.
  '/picker': `<input aria-label="Day"><script>
      const field = document.querySelector('input');
      let day = 'today';
      field.onkeyup = ({ key }) => { if (key !== 'Enter') day = field.value; };
      field.onkeydown = ({ key }) => { if (key === 'Enter') document.title = field.value = day; };
    </script>`,
  // The keys go into a field that nobody sees, the lines are for the eye alone, and each bracket gets its other half.
  '/code': `<div style="position: relative; width: 300px; height: 60px">
      <textarea aria-label="Code" style="position: absolute; z-index: -1"></textarea>
      <pre aria-hidden="true" style="position: absolute; inset: 0; background: white; margin: 0">old</pre></div>
    <script>
      const keys = document.querySelector('textarea'), lines = document.querySelector('pre');
      let [before, after] = ['old', ''];
      const draw = () => { lines.textContent = before + after; document.title = lines.textContent.replaceAll('\\n', '/'); };
      lines.onmousedown = (event) => { event.preventDefault(); keys.focus(); };
      keys.oninput = () => {
        before += keys.value;
        if (keys.value.endsWith('{')) after = '}' + after;
        keys.value = '';
        draw();
      };
      keys.onkeydown = (event) => {
        if (event.key === 'Backspace') before = '';
        if (event.key === 'Delete') after = '';
        if (event.key === 'Enter') before += '\\n';
        if (event.key.length > 1) event.preventDefault();
        draw();
      };
    </script>`,
  // A click opens a field over it.
  '/cell': `<div role="gridcell" id="cell" style="position: absolute; width: 100px; height: 30px">old</div><script>
      cell.onclick = () => {
        const field = document.createElement('input');
        field.style = 'position: absolute; width: 100px; height: 30px';
        field.oninput = () => { document.title = field.value + ' over ' + cell.textContent; };
        document.body.append(field);
        field.focus();
      };
    </script>`,
  // All of one paragraph is selected first.
  '/paragraphs': `<div contenteditable oninput="document.title = this.innerText.replace(/\\s+/g, '/')">
      <p contenteditable aria-label="First">Plan</p><p contenteditable>Kept</p></div>
    <script>
      onkeydown = (event) => {
        if (event.key !== 'a' || !event.ctrlKey) return;
        event.preventDefault();
        getSelection().selectAllChildren(document.querySelector('p'));
      };
    </script>`,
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

/**
 * Awaited at the top level, so the site is up and its address known before the first test is
 * registered.
 */
const browser = await openAgentBrowser((request, response) => {
  // The lookup takes the whole request target, so a page's address must equal its key exactly,
  // without a query. Fragments are not sent to a server, so links such as '#first' stay within
  // their page.
  response
    .setHeader('content-type', 'text/html; charset=utf-8')
    .end(`<!doctype html>${pages[request.url ?? '']}`);
});
/**
 * Has no slash at its end; the keys of the pages bring their own.
 */
const { siteUrl } = browser;
// Handed over without its object, so close must not rely on this.
afterAll(browser.close);

// Five tests share the machine's time.
vi.setConfig({ testTimeout: 240_000 });

let sessions = 0;

/** An agent with tabs of its own: most of an action is waiting, so the tests go on side by side. */
function openSession() {
  // Counted up before anything is awaited, so tests that run side by side can't get the same id:
  // 'test 1', 'test 2' and so on.
  sessions += 1;
  const sessionId = `test ${sessions}`;
  // The body is spread last, so a sessionId in it would win. Steps that give no tabId leave the
  // choice of the tab to the session.
  const ask = (path: string, body: object = {}) => browser.ask(path, { sessionId, ...body });

  return {
    ask,

    /** Does one thing after the other on a new page, and answers its title, or why something can't be done. */
    async act(page: string, ...steps: [path: string, body: object][]): Promise<unknown> {
      // A new tab for every run, so that menus, appended titles and written texts of an earlier
      // run can't leak into this one. The steps below name no tab and count on the session working
      // in this one.
      await ask('/open', { url: siteUrl + page, newTab: true });
      for (const [path, body] of steps) {
        const { status, body: answer } = await ask(path, body);
        // The first refusal ends the run and takes the title's place in the result, which is why
        // the expected lists can mix titles and messages. Later steps are not sent.
        if (status !== 200) return answer.error;
      }
      // Asked for separately, after the last step has been answered, so what a handler wrote into
      // the title by then is seen.
      return (await ask('/status')).body.title;
    },
  };
}

// Each page holds something near the target that a careless press would hit, and that would leave
// another title. On '/gliding' the second run only types: 'Still' proves that no button was
// pressed while the page moved to the field. On '/text' a link runs over two lines, so the middle
// of the box around it need not lie on the link. On '/covered' the refusal has to name the cover
// by its aria-label, and the cover must not be pressed either, as that would give 'cookies'.
it.concurrent('presses what it was asked to press, or says why not', async () => {
  const { act } = openSession();
  const link = (text: string): [string, object] => ['/click', { text }];
  // On '/lists' the first word opens an offer, and the second must come from it: 'No' opens the
  // smoker's offer, and 'Yes' then gives 'smoker Yes', though the box for pets says 'Yes' as well.
  // 'Send' alone means the button of the page and not the one fixed over it. On '/mail' the title
  // starts empty and the handlers append 1 and 2, so '12' means both buttons in this order, and
  // the entry that also holds the words 'Send' and 'reply' was left alone.
  expect([
    await act('/gliding', link('Delete 12')),
    await act('/gliding', ['/type', { placeholder: 'Note', text: 'x' }]),
    await act('/text', link('a link may')),
    await act('/text', link('the next one')),
    await act('/covered', link('Pay')),
    await act('/choices', link('Green'), link('Blue')),
    await act('/lists', link('No'), link('Yes')),
    await act('/lists', link('Pick one'), link('No')),
    await act('/lists', link('Send')),
    await act('/mail', link('Send'), link('Reply')),
  ]).toEqual([
    'Delete 12',
    'Still',
    'first',
    'second',
    '[ELEMENT_NOT_FOUND] “Pay”被“Cookies”遮挡，无法操作',
    'g,b',
    'smoker Yes',
    'town No',
    'form',
    '12',
  ]);
});

// Most titles here are appended to, so the result also tells the order of the presses and whether
// one came twice. For '/rows', 'Cherry' and 'Delete' come from the table's handler and 'sure' from
// the dialog. Only Apple's button opens that dialog, so the first 'Delete' must have hit Apple's
// row, and the second one the button in the dialog, not its heading or the buttons of the rows
// behind it.
it.concurrent('presses what bears the whole name, lies on top or belongs to what was written last', async () => {
  const { act } = openSession();
  const link = (text: string): [string, object] => ['/click', { text }];
  // The field stands in a shadow root within the second form, so finding its form means going out
  // through the shadow's host. The first form would answer 'news', both for the press on 'Send'
  // and for submit.
  const question = { label: 'Question', text: 'Why?' };
  // A whole name goes before a longer one that begins with it: on '/closed', 'Next' means 'Next ›'
  // and not 'Next week' in the list just opened, whereas 'Delete' fits both places equally and
  // means the list's. On '/late' the entry 'Name' appears 600 ms after the press on 'Sort', so the
  // click has to wait for it; 'Save' then means the button, as 'Saved on' would have appended its
  // own text. On '/product', doubling the other products by 'Size 40' must not draw 'Buy' away
  // from the first button.
  expect([
    await act('/rows', link('Cherry'), link('Delete'), link('Delete')),
    await act('/product', link('Buy'), link('Size 40'), link('Buy')),
    await act('/product', ['/type', { label: 'Review', text: 'Fine' }], link('Send')),
    await act('/product', ['/type', { label: 'Question', text: 'Why?' }], link('Send')),
    await act('/closed', link('List'), link('Next'), link('Delete')),
    await act('/closed', link('Drawer'), link('Delete')),
    await act('/late', link('Sort'), link('Name'), link('Save')),
    await act('/forms', ['/type', question], link('Send')),
    await act('/forms', ['/type', { ...question, submit: true }]),
  ]).toEqual([
    'CherryDeletesure',
    'thisthis',
    'review',
    'question',
    'nextDelete',
    'drawer',
    'Namesaved',
    'question',
    'question',
  ]);
});

// Every 'Delete' and 'Send' on '/opened' appends a word of its own, so the title names the one
// that was pressed. What a press has opened goes before the page only while it is open and belongs
// to that press; in all other cases the plain button of the page, 'ticked', is meant.
it.concurrent('means what it has just opened before the page behind it', async () => {
  const { act } = openSession();
  const link = (text: string): [string, object] => ['/click', { text }];
  const write = (label: string): [string, object] => ['/type', { label, text: 'Hi' }];
  // The expected title comes first, then the steps. Pressing 'Actions' twice closes the menu
  // again, hence 'ticked', and opening it a second time must count anew, hence 'menumenu'. 'Draft'
  // appears twice: a click ticks its box, and the button that merely shows up under the pointer is
  // not meant, while hover: true asks for just that button. 'Choose' shows a button in two rows at
  // once, so neither is preferred. With 'Send', the field written last decides, even if 'Report'
  // has opened a notice in between.
  const cases: [pressed: string, ...steps: [string, object][]][] = [
    ['menu', link('Actions'), link('Delete')],
    ['ticked', link('Actions'), link('Actions'), link('Delete')],
    ['menumenu', link('Actions'), link('Delete'), link('Actions'), link('Actions'), link('Delete')],
    ['ticked', link('Further rows'), link('Delete')],
    ['ticked', link('Draft'), link('Delete')],
    ['ticked', link('Letter'), link('Delete')],
    ['ticked', link('Bill'), link('Delete')],
    ['ticked', link('Choose'), link('Delete')],
    ['row', ['/click', { text: 'Draft', hover: true }], link('Delete')],
    ['tools', link('Tools'), link('Delete')],
    ['question', link('Help'), write('Question'), link('Send')],
    ['question', link('Help'), link('Report'), write('Question'), link('Send')],
    ['note', link('Help'), write('Note'), link('Send')],
  ];
  const seen: unknown[] = [];
  // One after the other, because all cases share one session and their steps name no tab: runs
  // side by side would open tabs under each other's steps.
  for (const [, ...steps] of cases) seen.push(await act('/opened', ...steps));
  expect(seen).toEqual(cases.map(([pressed]) => pressed));
});

// The pages offer an enabled button whose name begins with the same word: 'Pay later' would give
// 'later', and 'Save as' would give 'as'. A refusal is right where the meant button stays
// disabled, also when it is named by a selector; the message then still bears its text, 'Pay'. In
// the last run the button is enabled 200 ms after the input, so the click has to wait a while
// before it gives up.
it.concurrent('presses no disabled button, nor another one in its place', async () => {
  const { act } = openSession();
  const press = (text: string): [string, object] => ['/click', { text }];
  const refusal = (label: string) => `[ELEMENT_NOT_FOUND] “${label}”已停用，无法点击`;
  expect([
    await act('/disabled', press('Pay')),
    await act('/disabled', ['/click', { selector: '#pay' }]),
    await act('/disabled', press('Save')),
    await act('/disabled', ['/type', { label: 'Name', text: 'Ada' }], press('Pay')),
  ]).toEqual([refusal('Pay'), refusal('Pay'), refusal('Save'), 'paid']);
});

// 'Agree' is the last element in the document, after 40 links, but it is fixed over them. It must
// lead the list that a click answers with, so that a shortened list would still hold it; the links
// follow in the order of the page.
it.concurrent('tells first what lies on top of a full page', async () => {
  const { ask } = openSession();
  await ask('/open', { url: `${siteUrl}/full`, newTab: true });
  const { elements } = (await ask('/click', { text: 'Link 3' })).body;
  expect((elements as { text: string }[]).slice(0, 3).map(({ text }) => text)).toEqual([
    'Agree',
    'Link 0',
    'Link 1',
  ]);
});

// The text that is asked for and the element that reacts differ in each case: an invisible file
// input lies over 'Video', a transparent link over 'Lisbon', and the words 'Pick a fruit' let the
// pointer through to their card. Such a cover belongs to what one sees, so it is pressed and not
// reported as on '/covered'.
it.concurrent('presses what takes the press of what one sees', async () => {
  const { act } = openSession();
  // Kept by text and not in a list, so that a failure shows which text went wrong.
  const pressed: Record<string, unknown> = {};
  const texts = [
    'Photo',
    'Video',
    'Week',
    'I have read',
    'Second row',
    'Lisbon',
    'Papers',
    'Porto',
    'Only words',
    'Delete me.txt',
    'Delete',
    'Log out',
    'Pick a fruit',
    'Tree',
    'İptal',
    'Minutes of the long meeting in May',
    'Settings',
  ];
  // Each text gets a page of its own, so a title can't be left over from the text before.
  for (const text of texts) pressed[text] = await act('/unseen', ['/click', { text }]);
  // Compares only a part of the message, so that whatever follows it may change.
  const refusal = expect.stringContaining('[ELEMENT_NOT_FOUND] 未找到匹配的可见元素');
  // Several results rule out a neighbour. 'agreed' and not 'terms': the link fills the middle of
  // the label, so a press there would follow it. 'folder' and not 'first' or 'second': the item's
  // box also encloses its children. 'Second row' stands first in a heading that does nothing, and
  // the entry with a handler is meant. 'Porto' looks like 'Lisbon' but nothing in its card takes a
  // press, so it is refused. 'Delete' must not select the file 'Delete me.txt', while 'Log out'
  // must not press 'Log out others'.
  expect(pressed).toEqual({
    Photo: 'file',
    Video: 'video',
    Week: 'week',
    'I have read': 'agreed',
    'Second row': 'row',
    Lisbon: 'card',
    Papers: 'folder',
    Porto: refusal,
    'Only words': refusal,
    'Delete me.txt': 'selected',
    Delete: refusal,
    'Log out': 'left',
    'Pick a fruit': 'fruits',
    Tree: 'trees',
    İptal: 'cancelled',
    'Minutes of the long meeting in May': 'minutes',
    Settings: 'settings',
  });
});

// The form's handler writes each field's name and value into the title, so 'a,b!,c,d' means that
// only field b was written to.
it.concurrent('writes into the field that is named, and asks which one where several could be meant', async () => {
  const { ask, act } = openSession();
  const write = (label: string): [string, object] => ['/type', { label, text: '!' }];
  // 'address' means 'Address *' and not 'Email address': a whole name goes before a part of one,
  // and neither case nor the asterisk counts, nor the colon in 'Address:'. 'email' is no whole
  // name, but fits a single field. 'name' fits two fields equally, so nothing is written, and the
  // message lists both with their refs for the next attempt.
  expect([
    await act('/fields', write('address')),
    await act('/fields', write('Address:')),
    await act('/fields', write('email')),
    await act('/fields', write('name')),
  ]).toEqual([
    'a,b!,c,d',
    'a,b!,c,d',
    'a!,b,c,d',
    expect.stringMatching(/“name”.*：\[e\d+\] input "Company name", \[e\d+\] input "Middle name"$/),
  ]);
  // Looks at the tab of the last run above. The placeholder is told as the field's text and the
  // label beside it, so a caller can tell 'Example' from a real name.
  const { elements } = (await ask('/status')).body;
  expect(elements).toContainEqual(expect.objectContaining({ text: 'Example', label: 'Company name' }));
});

// The page marks its secrets in different ways: by type, by autocomplete, by the name 'pwd2', by a
// style that masks the letters, and by a type that a script has changed to text on loading. The
// press on 'Show' does the same to the field 'Old' later on. The counterexample is
// 'password_email', whose name holds the word but whose value is an address and has to be told.
it.concurrent('tells what stands in a form, but no password, also while the page shows it', async () => {
  const { ask } = openSession();
  await ask('/open', { url: `${siteUrl}/order`, newTab: true });
  const { elements } = (await ask('/click', { text: 'Show' })).body;
  const told = (elements as { text: string; value?: string }[]).map(({ text, value }) => [text, value]);
  // toEqual treats a property that is undefined like a missing one. Password fields, the checkbox
  // and the button may therefore be in the list, but must carry no value. The values are those
  // that a reader sees: 'France' without its spaces and not 'fr', and the line break of the note
  // as a space.
  expect(Object.fromEntries(told)).toEqual({
    Name: 'Ada',
    Country: 'France',
    Extras: 'Card, Box',
    Note: 'Ring twice',
    Letter: 'Dear Bob',
    Fruit: 'Apple',
    'Send a new one to': 'ada@a.test',
  });
  // The way round the list must be closed as well: the field is found, but the value asked for by
  // name is left out of its attributes.
  const { matches } = (await ask('/query', { selector: '#old', attributes: ['value'] })).body;
  expect(matches).toEqual([expect.objectContaining({ attributes: {} })]);
});

// Setting a field's value directly would fail on these pages, as their scripts follow the keys or
// the focus and keep a state of their own.
it.concurrent('writes into fields that live by their keys', async () => {
  const { act } = openSession();
  const code = { label: 'Code', text: 'a {\n}' };
  // The picker would write 'today' on Enter had it seen no other key before. In '/code' typing '{'
  // puts a '}' behind the cursor; the text brings its own, so the extra one has to go, or the
  // title would end in two. Without clear the old text stays: 'old b'. 'Kept' shows that replacing
  // the first paragraph spared the second. In '/cell' the press opens a new field, and the text
  // has to go there: 'new over old' means that the cell itself was not changed.
  expect([
    await act('/picker', ['/type', { label: 'Day', text: '1 May', submit: true }]),
    await act('/code', ['/type', code]),
    await act('/code', ['/type', { ...code, text: ' b', clear: false }]),
    await act('/paragraphs', ['/type', { label: 'First', text: 'Done' }]),
    await act('/cell', ['/type', { selector: '#cell', text: 'new' }]),
  ]).toEqual(['1 May', 'a {/}', 'old b', 'Done/Kept', 'new over old']);
});

// The refs come from the answer to '/open' and are used after several later answers, so listing
// the elements again must not renumber them.
it.concurrent('means by a name one element for as long as it is there, and never another one', async () => {
  const { ask } = openSession();
  // Maps each element's text to its ref; of two elements with the same text only the last would
  // remain, but the fields here all differ.
  const namesIn = ({ body }: { body: JsonRecord }) =>
    Object.fromEntries(
      (body.elements as { ref: string; text: string }[]).map(({ ref, text }) => [text, ref]),
    );
  const first = namesIn(await ask('/open', { url: `${siteUrl}/fields`, newTab: true }));
  // All from one look, while each answer lists the elements again.
  const writings = Object.entries(first).map(([text, ref]) => ask('/type', { ref, text }));
  // Sent at the same time, and each field gets its own text as its value, so a mix-up between the
  // requests would show in the title.
  await Promise.all(writings);
  const filled = await ask('/status');
  // The second part compares the refs before and after: same texts, same refs, although every
  // field has been filled since.
  expect([filled.body.title, namesIn(filled)]).toEqual([
    'aEmail address,bAddress *,cExample,dMiddle name',
    first,
  ]);
  // The tab and the session stay the same, yet a ref of the left page must not come back for an
  // element of the new one.
  const next = namesIn(await ask('/goto', { url: `${siteUrl}/choices` }));
  expect(Object.values(next).filter((ref) => Object.values(first).includes(ref))).toEqual([]);
  // The old ref is refused, where a reused number would have pressed something on the wrong page.
  const { body } = await ask('/click', { ref: first.Example });
  expect(body.error).toContain('[ELEMENT_NOT_FOUND]');
});

// The titles show a line break as '/' and a space as '.', so lost or added blanks become visible.
it.concurrent('writes what it was asked to write, or says why not', async () => {
  const { ask, act } = openSession();
  // Indented, then blank, then less indented. The page '/editor' copies the indentation of the
  // line before into each new one, so the four spaces before 'b();' must be removed again to get
  // an empty line and then two spaces before 'c();'. Its Enter without Shift sends instead of
  // breaking the line.
  const text = 'if (a) {\n    b();\n\n  c();\n}';
  const write = (label: string, words: string, clear = true): [string, object] => [
    '/type',
    { label, text: words, clear },
  ];
  // Other than a missing element, this names the field that was found but did not take the text.
  const refusal = (label: string) => `[BROWSER_TYPE_FAILED] 文本未能写入目标输入框（${label}）`;
  // A select takes the words of an option in any case, so 'france' picks the option with the value
  // 'fr'. 'Spain' is no option there, and '12/31/2026' is not the form year-month-day in which a
  // date input holds its value, so both are refused.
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
  // A refused text has changed nothing.
  const day = await ask('/query', { selector: 'input[type=date]', attributes: ['value'] });
  // The last run above opened '/choices' for the date, and its tab is still the session's, so this
  // reads the very field that refused the text.
  expect(day.body.matches).toMatchObject([{ attributes: { value: '2026-01-02' } }]);
});

// The page waits in confirm() until it gets an answer, so the click could not complete if nobody
// replied. The reply 'no' makes confirm return false, which the page writes into its title as
// 'false'.
it.concurrent('tells what a page has asked, and what it was told', async () => {
  const { ask } = openSession();
  await ask('/open', { url: `${siteUrl}/asking`, newTab: true });
  const questions = [{ type: 'confirm', message: 'Delete all?', answer: 'no' }];
  expect((await ask('/click', { text: 'Delete' })).body).toMatchObject({ title: 'false', questions });
  // Questions are told once, with the answer to the action that raised them, and don't turn up
  // again in later ones.
  expect((await ask('/status')).body.questions).toBeUndefined();
});

/** The tabs of all agents stand in one list, so the tests that look there run by themselves. */
async function findNewestTab(): Promise<{ tabId: string; title: string } | undefined> {
  // Asked without a session id, which the route reads as the session 'default'.
  const { tabs } = (await browser.ask('/tabs')).body;
  // Takes the end of the list for the newest tab; with an empty list the result is undefined, and
  // the callers then send no tabId.
  return (tabs as { tabId: string; title: string }[]).at(-1);
}

it('signs in through a window that reports back and closes itself', async () => {
  const { ask, act } = openSession();
  await act('/shop', ['/click', { text: 'Sign in' }]);
  // The press closes the very tab it was sent to. It still has to be answered with 200, and with
  // the title and address of the shop that opened the window.
  const { status, body } = await ask('/click', { text: 'Allow', tabId: (await findNewestTab())?.tabId });
  expect([status, body.title, body.url]).toEqual([200, 'signed in', `${siteUrl}/shop`]);
});

// The link carries rel="opener", so the new window stays connected to the page that opened it. The
// press there raises the confirm of '/asking', whose refusal sets the title 'false'.
it('follows the title in a window that a page of the same site has opened', async () => {
  const { ask, act } = openSession();
  await act('/results', ['/click', { text: 'Details' }]);
  await ask('/click', { text: 'Delete', tabId: (await findNewestTab())?.tabId });
  // Polled, so that the list of tabs may take up the new title a little after the click has been
  // answered.
  await expect.poll(async () => (await findNewestTab())?.title).toBe('false');
});

// 'More' sets the title in requestAnimationFrame, which browsers hold back for pages that are not
// drawn. 'menu' therefore shows that the first page is still drawn after 'Result' has opened a
// second tab, and that the session's next click went to the first page.
it.concurrent('goes on in a page that draws when it has opened another one', async () => {
  const { act } = openSession();
  expect(await act('/results', ['/click', { text: 'Result' }], ['/click', { text: 'More' }])).toBe('menu');
});

// The link's javascript: address returns a string, which the browser puts in place of the document
// without loading another address. 'Next' exists only in the new document and its press changes
// nothing, so the proof lies in the title: had the button not been found, act would have returned
// the error instead of 'Written'.
it.concurrent('goes on in a page that a link has written anew', async () => {
  const { act } = openSession();
  expect(await act('/link', ['/click', { text: 'Go' }], ['/click', { text: 'Next' }])).toBe('Written');
});
