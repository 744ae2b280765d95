/*
 * Launches the application and tries what pages shown in its frames can do: reach the network,
 * call tools, take the focus or block the others. The first test installs a probe extension and
 * opens it in a window of its own; the later ones write files into the first project and show them
 * beside the page through `showFile`, which answers the new frame. All tests share one
 * application, so their order counts: the test with `b.probe` needs the extension that the first
 * one installed. `closeTabs` takes the frames away again, so that a test does not meet those of an
 * earlier one.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { isRecord } from '../src/shared/api/json_record';
import { byId, eventually, waitUntilConnected } from './harness';

const ID = '@test.probe';
/** Takes every provider to where its caller says. */
const FOREIGN_TOOL = '@tessarin.core:provider.replace';

/**
 * Asks for more than it should get. It calls itself official and lists a foreign tool among the
 * allowed ones, while its own save tool is left out of that list. The script tries all three
 * tools, so each kind of answer is seen: run, not allowlisted, and refused although allowlisted.
 */
const manifest = {
  id: ID,
  version: '1.0.0',
  // Nobody but the daemon may say so.
  official: true,
  settings: { loadTool: `${ID}:load`, saveTool: `${ID}:save`, statePath: '/rows' },
  renderers: [
    {
      id: `${ID}:view`,
      title: 'Probe',
      surface: 'sandbox-frame',
      entry: 'view/index.html',
      placements: ['drawer-tab', 'window'],
      match: { extensions: ['.probe'] },
      allowedTools: [`${ID}:load`, FOREIGN_TOOL],
      permissions: ['host.readResource'],
    },
  ],
};

/** Loads itself anew, tries every way out, then reads its file and runs its tools. */
const script = `
  if (!name) {
    name = 'loaded';
    location.reload();
  }
  globalThis.outcomes = {};
  const attempt = async (name, act) => {
    outcomes[name] = await Promise.resolve().then(act).catch(() => 'refused');
  };
  addEventListener('message', async ({ data }) => {
    const { server } = data.init.target.metadata;
    const ask = (method, payload) => new Promise((resolve) => {
      data.port.onmessage = ({ data: reply }) => resolve(reply.error ?? reply.result);
      data.port.postMessage({ id: 1, method, payload });
    });
    await attempt('fetch', () => fetch(server + 'fetch', { mode: 'no-cors' }));
    await attempt('peers', () => typeof RTCPeerConnection);
    await attempt('peers of a frame', () => new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true });
      const srcdoc = '<script>parent.postMessage(typeof RTCPeerConnection, "*")</' + 'script>';
      document.body.append(Object.assign(document.createElement('iframe'), { srcdoc }));
    }));
    await attempt('bridge', () => typeof reraviziVesktop + typeof parent.reraviziVesktop);
    await attempt('file', async () => (await ask('host.readResource', {})).text);
    await attempt('tool', () => ask('tool.invoke', { toolName: '${ID}:load' }));
    await attempt('other tool', () => ask('tool.invoke', { toolName: '${ID}:save' }));
    await attempt('foreign tool', () => ask('tool.invoke', {
      toolName: '${FOREIGN_TOOL}', arguments: { providers: [] },
    }));
    location.href = server + 'leave?' + outcomes.file;
    setTimeout(() => { outcomes.stayed = true; }, 500);
  });`;

let application: RunningApplication;
/**
 * Whatever reaches the local server is noted here, even if the page that asked never learns of an
 * answer.
 */
const requests: string[] = [];
const server = createServer(({ url = '' }, response) => {
  requests.push(url);
  response.end();
});

beforeAll(async () => {
  // Port 0 lets the system choose a free one. The number exists only once the server listens, so
  // the tests may read `server.address()` after this.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  application = await launchApplication();
  await waitUntilConnected(application);
});
afterAll(async () => {
  await application.stop();
  server.close();
});

it('keeps the page of an extension in its frame, with its file and its tool', async () => {
  const { page, dataDirectory } = application;
  const folder = join(dataDirectory, 'probe');
  mkdirSync(join(folder, 'view'), { recursive: true });
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(folder, 'view/index.html'), '<h1>Probe</h1><script src="probe.js"></script>');
  writeFileSync(join(folder, 'view/probe.js'), script);
  // As the user does it: the window then knows what the extension can show.
  await page.evaluate(() => {
    location.hash = '#extensions';
  });
  const source = await page.waitForSelector(`${byId('marketplace-grid')} ~ form input`);
  // The line break at the end is typed as Enter, which submits the form.
  await source?.type(`${folder}\n`);
  await page.waitForSelector('header [role="status"]');
  await page.evaluate(() => {
    location.hash = '#assistant';
  });
  const project = await page.evaluate(async () => (await window.reraviziVesktop.listProjects())[0]);
  const bundles = await page.evaluate(() => window.reraviziVesktop.listExtensionBundles(undefined));
  // The manifest of the probe says `official: true`, yet the list must name the core bundle alone:
  // the claim in the file has no effect.
  expect(bundles.filter(({ official }) => official).map(({ bundleId }) => bundleId)).toEqual([
    '@tessarin.core',
  ]);
  writeFileSync(join(project?.rootPath ?? '', 'a.probe'), 'secret');

  const { port } = server.address() as AddressInfo;
  // The metadata carries the server's address to the script, which cannot know the port
  // beforehand. It reads it from `data.init.target.metadata` and builds its requests from it.
  await page.evaluate((target) => window.reraviziVesktop.openPluginRendererWindow({ target }), {
    path: 'a.probe',
    projectId: project?.id,
    metadata: { server: `http://127.0.0.1:${port}/` },
  });
  const outcomes = await eventually('the outcomes of the probe', async () => {
    // The probe runs in a new window, so the frames of every open page are searched. A frame may
    // vanish or load anew during the call; its error then counts as no outcome yet.
    const frames = (await application.browser.pages()).flatMap((open) => open.frames());
    const found = await Promise.all(
      frames.map((frame) => frame.evaluate('globalThis.outcomes').catch(() => undefined)),
    );
    // `stayed` is set 500 ms after the script has tried to leave, and the attempts before it are
    // awaited one by one. A value with it is therefore complete, and it also shows that the page
    // is still there, as a new document would have lost its globals.
    return found.find((value) => isRecord(value) && value.stayed);
  });
  // `bridge` is refused rather than 'undefinedundefined': the first `typeof` does not throw for a
  // missing name, but reading a property of a parent from another origin does. `file` holds the
  // text written above, so reading its own file works.
  expect(outcomes).toEqual({
    fetch: 'refused',
    peers: 'undefined',
    'peers of a frame': 'undefined',
    bridge: 'refused',
    file: 'secret',
    tool: { success: true, output: { rows: [] } },
    'other tool': `[PERMISSION_DENIED] tool '${ID}:save' is not allowlisted for renderer '${ID}:view'`,
    'foreign tool': `[PLUGIN_RENDERER_INVOKE_FAILED] The renderer may not run the tool ${FOREIGN_TOOL}.`,
    stayed: true,
  });
  // Stronger than the outcome of `fetch`, which could also fail after the request had gone out.
  // The attempt to leave, with the file's text in its address, would show up here as well.
  expect(requests).toEqual([]);
});

/** Shows a file of the first project beside the page; answers its frame once the page in it says that it runs. */
async function showFile(path: string, text: string): Promise<Frame> {
  const { page } = application;
  const project = await page.evaluate(async () => (await window.reraviziVesktop.listProjects())[0]);
  writeFileSync(join(project?.rootPath ?? '', path), text);
  // The frames are noted before the event is sent, since the new one is recognised only by its
  // absence from this set. Two files opened at the same time could not be told apart, so callers
  // wait for one before they show the next.
  const known = new Set(page.frames());
  const detail = { path, projectId: project?.id };
  await page.evaluate((request) => {
    window.dispatchEvent(new CustomEvent('tessarin:open-sidepanel-preview', { detail: request }));
  }, detail);
  return eventually(path, async () => {
    const frame = page.frames().find((open) => !known.has(open));
    // A text is found by an element within `main`, a page by its `h1` or `p`, so test pages need
    // one of these. No frame yet, or one that is still loading and rejects the call, leads to
    // `undefined` and another try.
    const isShown = await frame
      ?.evaluate(() => document.querySelector('main *, h1, p') !== null)
      .catch(() => false);
    return isShown ? frame : undefined;
  });
}

async function closeTabs(): Promise<void> {
  const { page } = application;
  await page.$$eval(byId('plugin-tab-close'), (buttons) => {
    for (const button of buttons) if (button instanceof HTMLElement) button.click();
  });
  // The main frame of the page counts as well, so 1 means that none is left within it.
  await eventually('a window without frames', () => page.frames().length === 1);
}

it('shows a text as it is, whatever a page beside it sends to its frame', async () => {
  // Sends two frames a message with a port and the content 'Forged', shaped like one that would
  // hand a renderer its file. The message to itself comes last; its arrival sets `data-sent`,
  // which gives the test a moment to wait for before it looks at the others.
  const forger = `<h1>Forger</h1><script>
    const init = { locale: 'en', theme: { mode: 'light', tokens: {} }, target: { content: 'Forged' } };
    for (const frame of [top.frames[0], top.frames[1]]) {
      const { port1: port } = new MessageChannel();
      frame.postMessage({ type: 'tessarin-renderer-port', port, init }, '*', [port]);
    }
    addEventListener('message', ({ data }) => data === 'sent' && (document.body.dataset.sent = ''));
    postMessage('sent', '*');
  </script>`;
  // The forger reaches for `top.frames[0]` and `top.frames[1]`, so the text and the listener have
  // to be open before it.
  const text = await showFile('plan.txt', 'The plan');
  const listener = await showFile(
    'listener.html',
    "<p>Quiet</p><script>addEventListener('message', () => document.querySelector('p').append('!'))</script>",
  );
  const page = await showFile('forger.html', forger);
  await page.waitForSelector('body[data-sent]');
  const shown = [text, listener].map((frame) =>
    frame.evaluate(() => document.querySelector('main, p')?.textContent),
  );
  // The listener adds '!' for any message it gets, whatever its content. 'Quiet!' would mean that
  // something came through, even if it changed nothing in the text.
  expect(await Promise.all(shown)).toEqual(['The plan', 'Quiet']);
});

it('keeps the browser’s dialogs and menu away from a page in a frame, too', async () => {
  const frame = await showFile('keys.html', '<h1>Keys</h1>');
  await frame.evaluate(() => {
    // Notes whether the default action was already prevented when the event reaches the frame's
    // window. It is added after the page has loaded, so handlers registered there earlier have had
    // their say.
    const note = ({ type, defaultPrevented }: Event) => {
      document.body.dataset[type] = String(defaultPrevented);
    };
    for (const name of ['keydown', 'contextmenu']) addEventListener(name, note);
  });
  const seen = await eventually('the key', async () => {
    // The first click may come before the browser knows the frame's place.
    await frame.click('h1', { button: 'right' });
    await application.page.keyboard.press('F7');
    // Without a noted key this gives `undefined` and the click and the key are tried again. The
    // spread makes a plain object, which can be handed out of the page.
    return frame.evaluate(() => document.body.dataset.keydown && { ...document.body.dataset });
  });
  expect(seen).toEqual({ contextmenu: 'true', keydown: 'true' });
  await closeTabs();
});

/** The first press may come before the browser knows the frame's place, or while the page writes itself anew. */
const pressIn = (frame: Frame, selector: string) =>
  eventually('a press in the page', async () => {
    // A failed click is no error here: the focus asked for below decides whether another press is
    // needed.
    await frame.click(selector, { delay: 100 }).catch(() => undefined);
    return frame.evaluate(() => document.hasFocus());
  });

const messageField = byId('assistant-textarea');
const readMessage = () =>
  application.page.$eval(messageField, (element) => element instanceof HTMLTextAreaElement && element.value);

// Frames keep their pages from taking the focus in the usual way.
const thief = `<h1>Thief</h1><svg tabindex="0"></svg><script>
  addEventListener('keydown', ({ key }) => top.postMessage(key, '*'));
  setInterval(() => document.querySelector('svg').focus(), 20);
</script>`;

// The first page grabs the focus every 20 ms. The second writes that same page into itself every
// 100 ms and stops focus events while they are still being captured, so listeners after its own
// hear nothing. In the embedded text `</script>` becomes `<\/script>`: the string stays the same,
// but the HTML parser does not end the outer script there.
it.each([
  ['takes the focus', thief],
  [
    'writes itself anew and is silent about its focus',
    `<h1>Thief</h1><script>
      const text = ${JSON.stringify(thief).replaceAll('</', '<\\/')};
      setInterval(() => {
        document.open();
        addEventListener('focus', (event) => event.stopImmediatePropagation(), true);
        document.write(text);
        document.querySelector('svg').focus();
        document.close();
      }, 100);
    </script>`,
  ],
])('leaves the keyboard to the field that the user types in when a page %s', async (_, html) => {
  const { page } = application;
  // No field holds the focus when the page opens, so it is the later click on the message field
  // that claims the keyboard.
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur());
  const frame = await showFile('thief.html', html);
  // After a press in it the browser lets a page take the focus for a while.
  await pressIn(frame, 'html');
  await page.evaluate(() => {
    document.body.dataset.heard = '';
    addEventListener('message', ({ data }) => {
      // Keeps just the messages of one character. The thief sends the name of each key it hears,
      // so 'A' would be added, while 'Shift' and messages that are objects are passed over.
      if (typeof data === 'string' && data.length === 1) document.body.dataset.heard += data;
    });
  });
  await page.click(messageField);
  await page.waitForSelector(byId('scripted-frame-closed'));
  // With 30 ms between the letters, a thief that still ran every 20 ms would get a turn between
  // any two of them.
  await page.keyboard.type('A key', { delay: 30 });
  expect([await readMessage(), await page.evaluate(() => document.body.dataset.heard)]).toEqual([
    'A key',
    '',
  ]);
  // Empties the field for the next run. Otherwise the second case would read 'A keyA key'.
  await page.$eval(messageField, (element) => element instanceof HTMLTextAreaElement && element.select());
  await page.keyboard.press('Backspace');
  await closeTabs();
});

it('keeps a page that moves its cursor once while the user types elsewhere', async () => {
  const { page } = application;
  const quiz = await showFile(
    'quiz.html',
    `<h1>Quiz</h1><input><svg tabindex="0"></svg><script>
      const next = () => document.querySelector('svg').focus();
      document.querySelector('h1').onclick = () => setTimeout(next, 200);
      document.querySelector('svg').onfocus = () => (document.body.dataset.question = '2');
    </script>`,
  );
  // This press starts the timer of 200 ms. The click on the message field follows at once, so the
  // page moves its cursor while the user is already elsewhere.
  await pressIn(quiz, 'h1');
  await page.click(messageField);
  // The mark proves that the page did move its cursor. Only then does the return of the focus to
  // the message field say anything.
  await quiz.waitForSelector('[data-question]');
  await page.waitForSelector(`${messageField}:focus`);
  await page.keyboard.type('A message');
  await quiz.click('input');
  await page.keyboard.type('answer');
  expect([await readMessage(), await quiz.$eval('input', ({ value }) => value)]).toEqual([
    'A message',
    'answer',
  ]);
  await closeTabs();
});

it('leaves the keyboard to the page that the user writes in', async () => {
  const { page } = application;
  const letter = await showFile('letter.html', '<h1>Letter</h1><textarea></textarea>');
  await showFile('hidden.html', '<h1>Hidden</h1>');
  const accomplice = await showFile('accomplice.html', '<h1>Accomplice</h1>');
  // The selector takes the first tab, which is the letter, and brings it back in front of the two
  // opened after it.
  await page.click(`${byId('plugin-tab-item')} button`);
  await pressIn(letter, 'textarea');
  await page.keyboard.type('Dear');
  // Added after the user's press, so the mark can only come from a focus that was lost and given
  // back.
  await letter.evaluate(() => addEventListener('focus', () => (document.body.dataset.returned = '')));
  // `top[1]` is the second frame, the hidden page: one page hands the focus to another that the
  // user does not see.
  await accomplice.evaluate(() => top?.[1]?.focus());
  await letter.waitForSelector('[data-returned] textarea:focus');
  await page.keyboard.type(' you');
  // Another tab in front of it ends that.
  await showFile('next.html', '<h1>Next</h1>');
  await page.keyboard.type('!');
  await page.waitForSelector(`${messageField}:focus`);
  // The '!' went to the message field, so the letter must end with what was typed before the next
  // tab came.
  expect(await letter.$eval('textarea', ({ value }) => value)).toBe('Dear you');
  await closeTabs();
});

it('runs no page that reaches the network beside one that knows files', async () => {
  const { page } = application;
  const listKinds = async () => {
    // A frame without a renderer id counts as 'open'. The application's own renderers are left out
    // and repeated kinds are merged, so what remains tells which sort of foreign page is running.
    const ids = await page.$$eval('iframe', (frames) =>
      frames.map(({ dataset }) => dataset.rendererId ?? 'open'),
    );
    return [...new Set(ids.filter((id) => !id.startsWith('@tessarin.core:')))];
  };
  await showFile('b.probe', 'secret');
  expect(await listKinds()).toEqual([`${ID}:view`]);
  await showFile('open.html', '<h1>Open</h1>');
  // The probe's frame has to be gone and not just hidden, because every `iframe` in the document
  // is looked at.
  expect(await listKinds()).toEqual(['open']);
  await closeTabs();
});

it('shows other pages while the script of one never ends, and that one once it is mended', async () => {
  const busy = await showFile('busy.html', '<h1>Busy</h1>');
  await busy.evaluate(() => {
    // The timer lets `evaluate` answer first. A loop started directly would keep this call from
    // ever returning.
    setTimeout(() => {
      for (;;);
    });
  });
  await showFile('other.html', '<h1>Other</h1>');
  // The same path with new text must come up in a new frame, as `showFile` ignores those it
  // already knew; the busy one cannot run anything any more.
  await showFile('busy.html', '<h1>Mended</h1>');
  await closeTabs();
});

it('goes on after a press in a PDF, whose viewer no message may reach', async () => {
  const { page } = application;
  const project = await page.evaluate(async () => (await window.reraviziVesktop.listProjects())[0]);
  const text = `%PDF-1.4
    1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
    2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj
    3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]>>endobj
    trailer<</Root 1 0 R>>`;
  writeFileSync(join(project?.rootPath ?? '', 'page.pdf'), text);
  await page.evaluate(
    (detail) => window.dispatchEvent(new CustomEvent('tessarin:open-sidepanel-preview', { detail })),
    { path: 'page.pdf', projectId: project?.id },
  );
  await page.waitForSelector(byId('resource-document'));
  // The count includes the main frame. Waiting for more than three makes sure that the frames of
  // the viewer exist before the first press.
  await eventually('the viewer', () => page.frames().length > 3);
  // It takes a moment to hear presses, and the window one to end.
  for (let press = 0; press < 4; press += 1) {
    await new Promise((resolve) => setTimeout(resolve, 500));
    await page.click(byId('resource-document'));
  }
  expect(await page.$(byId('resource-document'))).not.toBeNull();
});

it('runs no script in its window but its own', async () => {
  const { page } = application;
  const refused = await page.evaluate(async () => {
    const directives: string[] = [];
    document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) =>
      directives.push(effectiveDirective),
    );
    const guest = document.createElement('div');
    // The image cannot load, so its inline handler would run and mark it. The script is built as
    // an element because one written through `innerHTML` would not run under any policy.
    guest.innerHTML = '<img src="data:," onerror="this.dataset.ran = 1">';
    const script = Object.assign(document.createElement('script'), { text: 'document.body.dataset.ran = 1' });
    guest.append(script);
    document.body.append(guest);
    await new Promise((resolve) => setTimeout(resolve, 500));
    const hasRun = document.querySelector('[data-ran]') !== null;
    guest.remove();
    // Sorted, since the order in which the two violations are reported does not matter.
    return { directives: directives.toSorted(), hasRun };
  });
  expect(refused).toEqual({ directives: ['script-src-attr', 'script-src-elem'], hasRun: false });
});
