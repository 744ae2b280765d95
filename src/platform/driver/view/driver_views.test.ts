/*
 * Runs browsers behind the platform's view port against a local web server, and checks what views
 * report, refuse, draw and save. One platform, server and temporary folder serve the whole run, so
 * cookies of the shared partition and the contents of the downloads folder pass from one test to
 * the next. Pages act through small scripts and answer through their title, body or requests,
 * which the tests then read. What a view tells arrives through subscriptions or, once it is shown
 * in a window, as packets of a picture stream. Such news comes in its own time, so most checks
 * poll until the expected state is there.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { openTestDesktop } from '../../../../tests/test_desktop';
import { readPackets } from '../../../interface/browser/view/packet_reader';
import {
  type BrowserViewDialog,
  type BrowserViewInput,
  type BrowserViewNotice,
  VIEW_PACKET,
} from '../../../shared/api/browser_view';
import type { Platform } from '../../platform';
import type { LoginChallenge, ViewDownloadEnd, ViewPort } from '../../view_port';
import { DriverApp } from '../driver_app';
import { ByteServer } from '../page/byte_server';
import { DriverViews } from './driver_views';

/**
 * Tries the assertion again until it holds or ten seconds are over, and has to be awaited. It is
 * content with the first match, so it can't show that nothing further comes; tests that need this
 * wait first or compare the whole list.
 */
const eventually = (read: () => unknown) => expect.poll(read, { timeout: 10_000 });

/**
 * Goes to the test desktop and also takes the downloads, the window's page and the extension. It
 * is removed at the very end, after the application has exited.
 */
const folder = mkdtempSync(join(tmpdir(), 'driver-views-'));
/**
 * These three are set in `beforeAll`, so tests may read them in their bodies but not while the
 * file is being loaded.
 */
let platform: Platform;
let server: Server;
let site: string;
/** A service of the host's, such as the daemon. */
const secret = createServer((_request, response) => {
  // Lets any page read the answer. Without this header a fetch from the test site would fail by
  // the browser's cross-origin rule, and 'nothing' would not prove that the port itself is closed
  // to pages.
  response.setHeader('access-control-allow-origin', '*');
  response.end('secret');
}).listen(0, '127.0.0.1');

/**
 * Replaced with each request for '/film' by a function that ends that very response; before the
 * first one it does nothing.
 */
let finishFilm = () => {};

/** When pages with a pulse were last heard. */
let lastBeatMs = 0;

/** Each page by its path; any other one only has a title. */
const pages: Record<string, string> = {
  '/stuck': `<script>
    setTimeout(() => {
      document.body.append('Wait');
      requestAnimationFrame(() => setTimeout(() => { for (;;); }));
    }, 1000);
  </script>`,
  '/flood': `<script>
    for (let n = 0; n < 40; n += 1) try { history.pushState(null, '', '?' + n + 'x'.repeat(20000)); } catch {}
  </script>`,
  '/alive': `<script>setInterval(() => fetch('/beat'), 50)</script>`,
  '/windows': `<script>
    window.open('/alone');
    onkeydown = ({ key }) => {
      if (key === 'c') {
        document.body.append(Object.assign(document.createElement('iframe'), { src: 'mailto:a@b.c' }));
        return;
      }
      const opened = window.open(key === 'a' ? '/new' : 'about:blank');
      if (key === 'b') setTimeout(() => { opened.location = '/later'; }, 300);
    };
  </script>`,
  '/plans': `<script>onkeydown = ({ key }) => {
    const plan = '<svg xmlns="http://www.w3.org/2000/svg"><title>Plan</title></svg>';
    const opened = window.open(
      key === 'c' ? 'tel:1' : URL.createObjectURL(new Blob([plan], { type: 'image/svg+xml' })),
    );
    setInterval(() => { if (opened.closed) document.title = 'closed'; }, 50);
  }</script>`,
  // Writes into a window of its own, in two steps, and sends it to a file in the end.
  '/invoices': `<script>
    onkeydown = ({ key }) => {
      const opened = window.open('', 'invoice');
      opened.document.write('Loading');
      setTimeout(() => {
        if (key === 'f') opened.location = '/file';
        else {
          opened.document.open();
          opened.document.write('<title>Invoice ' + key + '</title>Sum');
          opened.document.close();
        }
      }, 300);
    };
  </script>`,
  // Saves a file whenever it is clicked, and two by itself.
  '/files': `<body style="height: 500px"><script>
    const save = (name) => Object.assign(document.createElement('a'), { href: '/file', download: name }).click();
    onclick = () => { save(); save(); };
    setTimeout(onclick, 5500);
  </script>`,
  // Written anew: a date whose sign fills the field, one with its sign at the end, and a button that opens a list.
  '/pickers': `<script>onload = () => {
    document.write(\`<style>input, button { position: absolute; left: 0; width: 200px; height: 30px }
      [type=date]::-webkit-calendar-picker-indicator { position: absolute; inset: 0; width: auto; height: auto }</style>
      <input type="date" style="top: 0"><input type="month" style="top: 50px"><select><option>one</select>
      <button style="top: 100px" onclick="document.querySelector('select').showPicker()">Choose</button>
      <input type="color" hidden>
      <button style="top: 150px" onclick="document.querySelector('[type=color]').click()">Colour</button>\`);
    document.close();
  }</script>`,
  // A link to a program, one to an address that leads there, and one in a frame without an origin.
  '/programs': `<style>a { position: absolute; left: 0; width: 200px; height: 30px }</style>
    <a href="tel:1" style="top: 0">Call</a><a href="/program" style="top: 50px">Join</a>
    <a href="/program" target="_blank" style="top: 270px">Join in a window</a>
    <iframe src="data:text/html,<a href='tel:1' style='position: absolute; inset: 0'>Call</a>"
      style="position: absolute; left: 0; top: 100px; border: 0"></iframe>`,
  '/cinema': `<video controls></video><script>onclick = () => document.querySelector('video').requestFullscreen();
    onpointerdown = ({ pressure }) => { document.title = pressure; };</script>`,
  '/use': `<select style="display: block" onchange="document.title = this.value"><option>one<option>two</select>
    <textarea>copied</textarea>
    <input list="fruits" title="A fruit" style="position: absolute; left: 0; top: 150px; width: 100px">
    <datalist id="fruits"><option>apple<option>banana</datalist>
    <script>addEventListener('keydown', (event) => { document.title += event.key; });</script>`,
};

// Paths with a behaviour of their own answer and return early. All others fall through to the HTML
// at the end, so a path that no test has prepared still gives a page with a title.
beforeAll(async () => {
  server = createServer((request, response) => {
    const { url = '', headers } = request;
    if (url === '/moved') {
      response.writeHead(302, { location: '/end' }).end();
      return;
    }
    // Leads from an ordinary web address to a scheme that belongs to another program, so a check
    // of the link's own address alone would not notice it.
    if (url === '/program') {
      response.writeHead(302, { location: 'zoommtg://join' }).end();
      return;
    }
    if (url === '/locked') {
      response.writeHead(401, { 'www-authenticate': 'Basic realm="any"' }).end();
      return;
    }
    // Notes the time and goes on to the common answer, because the page doesn't care what it gets
    // back.
    if (url === '/beat') lastBeatMs = performance.now();
    if (url === '/late') {
      setTimeout(() => response.end('late'), 1000);
      return;
    }
    if (url === '/worker') {
      response.setHeader('content-type', 'text/javascript');
      // The worker fetches whatever address it is sent and posts the text back, or 'nothing' on
      // failure. Requests from a worker don't come from the page's own frame, so they are worth a
      // separate attempt.
      response.end(`onmessage = ({ data }) => fetch(data).then((answer) => answer.text(), () => 'nothing')
        .then((text) => postMessage(text))`);
      return;
    }
    if (url === '/file') {
      response.setHeader('content-disposition', 'attachment; filename="a.txt"');
      response.end('text');
      return;
    }
    if (url === '/film') {
      // Sends the head and a first piece but leaves the response open, so the download has begun
      // and can't finish until the test calls `finishFilm`.
      response.writeHead(200, { 'content-type': 'application/zip' }).write('half');
      finishFilm = () => response.end();
      return;
    }
    // Without an expiry this cookie lasts just until the browser closes, which is the kind that a
    // session has to carry over itself when it ends an unused browser.
    if (url === '/cookie') response.setHeader('set-cookie', 'session=1');
    response.setHeader('content-type', 'text/html');
    // A page without an entry in `pages` shows the cookies that its request brought. The first
    // visit to '/cookie' therefore shows nothing of the new cookie, and the next page shows
    // 'session=1'.
    response.end(`<!doctype html><title>page ${url}</title><body>${pages[url] ?? headers.cookie ?? ''}`);
  }).listen(0, '127.0.0.1');
  platform = await openTestDesktop(folder);
  platform.app.setPath('downloads', join(folder, 'downloads'));
  // A server has an address only once it listens, so this is read after the wait for the desktop.
  // The result has no slash at its end; tests add the path with one.
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterAll(async () => {
  server.close();
  secret.close();
  const exited = new Promise<void>((resolve) => {
    // The application's exit ends in `process.exit`, which would take the test runner along. The
    // replacement has to be in place before `exit` is called, and turns that call into the sign
    // that the folder can go.
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
  });
  platform.app.exit(0);
  await exited;
  rmSync(folder, { recursive: true });
});

/**
 * Each call makes a new view, but views of one partition share a browser and its cookies. A test
 * that needs a fresh browser has to name a partition that no other uses.
 */
const open = (partition = 'persist:test') => platform.views.fromPartition(partition).createView();

/** Notes what a view tells of its way, with paths for addresses of the site. */
function record(view: ViewPort): string[] {
  // The array stays live: the subscriptions go on adding after it is returned. Tests start a new
  // section by emptying it in place, since a new array would receive nothing.
  const lines: string[] = [];
  view.loadingStarted.subscribe(() => lines.push('start'));
  view.loadingStopped.subscribe(() =>
    lines.push(`stop, back ${view.canGoBack}, forward ${view.canGoForward}`),
  );
  view.loaded.subscribe(() => lines.push('loaded'));
  view.loadFailed.subscribe(({ description, code }) => lines.push(`failed ${description} ${code}`));
  view.redirected.subscribe((url) => lines.push(`to ${url.replace(site, '')}`));
  view.navigated.subscribe((url, isSameDocument) =>
    lines.push(`${isSameDocument ? 'still' : 'at'} ${url.replace(site, '')}`),
  );
  view.newWindowRequested.subscribe((url) => lines.push(`window ${url.replace(site, '')}`));
  view.navigationRequested.subscribe((event, url) => {
    lines.push(`wants ${url.replace(site, '')}`);
    // The one address that is turned down here, so a test can see a refused navigation beside
    // allowed ones.
    if (url.endsWith('/no')) event.preventDefault();
  });
  return lines;
}

it('tells where a page goes and what became of it', async () => {
  const view = open();
  const lines = record(view);
  await view.loadUrl(`${site}/moved`);
  // `splice(0)` compares and empties in one step, so the next comparison begins with the next
  // load.
  expect(lines.splice(0)).toEqual([
    'start',
    'to /end',
    'at /end',
    'loaded',
    'stop, back false, forward false',
  ]);
  // A page's own way back doesn't end in the empty one with which the view began.
  expect(await view.runScript('history.length')).toBe(1);
  // A load that fails still takes a place in the history: the view is 'at' the address before it
  // is told of the failure, and afterwards it can go back.
  await expect(view.loadUrl('http://127.0.0.1:9/')).rejects.toThrow("ERR_UNSAFE_PORT (-312) loading 'http");
  const failure = ['at http://127.0.0.1:9/', 'failed ERR_UNSAFE_PORT -312'];
  expect(lines.splice(0)).toEqual(['start', ...failure, 'stop, back true, forward false']);
  view.goBack();
  // `goBack` gives no promise, so the last line tells when it is over. Forward is now possible,
  // which shows that the failed address was kept.
  await eventually(() => lines.at(-1)).toBe('stop, back false, forward true');
  expect([view.url, view.title]).toEqual([`${site}/end`, 'page /end']);
  lines.length = 0;

  await view.runScript('location.href = "/no"');
  await eventually(() => lines).toContain('wants /no');
  await view.runScript('history.pushState(1, "", "/pushed")');
  // Start and stop are left out of the comparison. What remains shows that the refused address was
  // asked for but never reached, while the pushed one changed the address within the same
  // document.
  await eventually(() => lines.filter((line) => !/^(start|stop)/.test(line))).toEqual([
    'wants /no',
    'still /pushed',
  ]);
  const setting =
    '[document.visibilityState, matchMedia("(hover: hover) and (pointer: fine)").matches].join()';
  // The view is in no window at this point, yet the page has to take itself for visible and used
  // with a mouse, or it might hold back timers, drawing or menus.
  expect(await view.runScript(setting)).toBe('visible,true');
});

it('gives out the addresses of windows and mails, and opens neither', async () => {
  const view = open();
  await view.loadUrl(`${site}/windows`);
  const lines = record(view);
  // One key at a time, each waiting for its line, keeps the order fixed. Key 'b' opens an empty
  // window and gives it an address 300 ms later; the count allows one line for this, so the empty
  // window must not be reported by itself.
  for (const [index, key] of ['a', 'b', 'c'].entries()) {
    await view.pressKey(key, 0);
    await eventually(() => lines.length).toBe(index + 1);
  }
  expect(lines).toEqual(['window /new', 'window /later', 'wants mailto:a@b.c']);
  // A frame that only looks like the browser's own request for a mail is answered like any other.
  await view.runScript(`new Promise((resolve) => {
    const frame = Object.assign(document.createElement('iframe'), { src: 'https://mail.invalid/?%', onload: resolve });
    document.body.append(frame);
  })`);
  // The frame has loaded by now and added no line, so its address was not mistaken for a mail.
  expect(lines).toHaveLength(3);
});

it('shows the window that a page fills itself, also a second time, until it goes elsewhere', async () => {
  const view = open();
  await view.loadUrl(`${site}/invoices`);
  const opened: ViewPort[] = [];
  view.newWindowRequested.subscribe((_url, takeOver) => {
    // Without `takeOver` there is just an address to open elsewhere. With it the page goes on
    // writing into the window, and calling it gives the view that shows this window.
    if (takeOver) opened.push(takeOver());
  });
  await view.pressKey('1', 0);
  // The page writes 'Loading' first and the title 300 ms later, so polling may see the empty title
  // before 'Invoice 1'.
  await eventually(() => opened.map(({ url, title }) => [url, title])).toEqual([
    ['about:blank', 'Invoice 1'],
  ]);
  let raisings = 0;
  opened[0]?.raised.subscribe(() => {
    raisings += 1;
  });
  await view.pressKey('2', 0);
  // The page uses the window name 'invoice' again, so the same view gets the new content and the
  // list still has one entry. A second window would make it two titles.
  await eventually(() => opened.map(({ title }) => title)).toEqual(['Invoice 2']);
  expect(raisings).toBeGreaterThan(0);
  await view.pressKey('f', 0);
  // Key 'f' sends the window to an address that turns out to be a file. Nothing is left to show in
  // it, so its view ends by itself.
  await eventually(() => opened[0]?.isDestroyed).toBe(true);
  view.close();
});

it('shows a drawing that a page makes itself, and no window for another program', async () => {
  const view = open();
  await view.loadUrl(`${site}/plans`);
  const opened: ViewPort[] = [];
  view.newWindowRequested.subscribe((_url, takeOver) => {
    if (takeOver) opened.push(takeOver());
  });
  await view.pressKey('c', 0);
  // The page looks every 50 ms whether its window is gone, and says so in its title. Waiting for
  // this before the next key means that a window wrongly offered for 'tel:1' would stand before
  // 'Plan' in the list.
  await eventually(() => view.title).toBe('closed');
  await view.pressKey('d', 0);
  await eventually(() => opened.map(({ title }) => title)).toEqual(['Plan']);
  view.close();
});

it('hands on a link that a Mac brings to the browser behind the pages, and doesn’t use it up', async () => {
  const { app, views } = platform;
  if (!(app instanceof DriverApp && views instanceof DriverViews)) throw new Error('Another driver.');
  // A session reads the platform when it launches its browser, so this has to come before the
  // first load, and the partition has to be one whose browser isn't running yet.
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  const take = vi.spyOn(app, 'takeSystemRequest').mockReturnValue();
  onTestFinished(() => {
    system.mockRestore();
    take.mockRestore();
  });
  const view = open('persist:mac');
  await view.loadUrl(`${site}/end`);
  const asked: unknown[] = [];
  server.on('request', ({ url }) => asked.push(url));
  // The last root is taken for that of the browser just started; a target created there stands for
  // a link that the system opens in it.
  const root = (await views.getRoots()).at(-1);
  await root?.send('Target.createTarget', { url: `${site}/clicked` });
  await eventually(() => take.mock.calls).toEqual([[`${site}/clicked`, expect.any(String)]]);
  await eventually(async () => {
    const targets = await root?.send('Target.getTargets');
    return targets?.targetInfos.filter(({ url }) => url.endsWith('/clicked'));
  }).toEqual([]);
  // The address was handed on without ever being requested. A link that works once would otherwise
  // be spent before the user's own browser gets it.
  expect(asked).not.toContain('/clicked');
  view.close();
});

it('has pages ask for nothing in windows that nobody sees', async () => {
  const view = open();
  await view.loadUrl(`${site}/programs`);
  const windows: (ViewPort | undefined)[] = [];
  view.newWindowRequested.subscribe((_url, takeOver) => void windows.push(takeOver?.()));
  // The heights hit the links in turn: 15 the call, 65 the redirect to a program, 115 the link
  // inside the frame, which begins at 100. The frame is 150 high by default and ends at 250, so
  // 285 reaches the last link, which begins at 270.
  for (const y of [15, 65, 115, 285]) await view.click({ x: 20, y });
  const answers = await view.runScript(`(async () => ({
    login: (await fetch('/locked')).status,
    program: await new Promise((resolve) => {
      const frame = Object.assign(document.createElement('iframe'), { src: 'tel:1', onload: () => resolve('refused') });
      document.body.append(frame);
    }),
    features: [
      ...['EyeDropper', 'IdentityCredential', 'PublicKeyCredential', 'documentPictureInPicture', 'showSaveFilePicker']
        .filter((name) => name in window),
      ...['hid', 'serial', 'usb'].filter((name) => name in navigator),
      ...['getDisplayMedia'].filter((name) => name in navigator.mediaDevices),
      ...['pictureInPictureEnabled'].filter((name) => document[name]),
    ],
    frames: frames.length,
  }))()`);
  // The refused login comes back to the page as a plain 401, and the features that would open a
  // window of the browser's own are absent. The two frames are the one in the page and the one
  // added for 'tel:1', which is counted because `frames` is read after it has loaded.
  expect(answers).toEqual({ login: 401, program: 'refused', features: [], frames: 2 });
  expect(view.title).toBe('page /programs');
  // Of the four clicks only the link with a target of its own made a window, and that one is gone
  // again because its address leads to a program.
  await eventually(() => windows.map((window) => window?.isDestroyed)).toEqual([true]);
});

it('leaves the full screen of a film with Escape, also from its own buttons', async () => {
  const view = open();
  await view.loadUrl(`${site}/cinema`);
  const isFull = () => view.runScript('document.fullscreenElement !== null');
  await view.click({ x: 600, y: 500 });
  await eventually(isFull).toBe(true);
  // A mouse without a pressure sensor reports 0.5 while a button is down, by the standard for
  // pointer events. A click sent without pressure would give 0, and pages that draw would ignore
  // it.
  await eventually(() => view.title).toBe('0.5');
  // Tab moves the focus into the film's own controls, so Escape has to work from there as well as
  // from the page.
  await view.pressKey('Tab', 0);
  await view.pressKey('Escape', 0);
  await eventually(isFull).toBe(false);
});

it('keeps the cookies of every partition to itself', async () => {
  const [first, second] = [open(), open('persist:other')];
  // Both browsers have visited the same host before the second round, so a shared store would show
  // the cookie in both bodies.
  await Promise.all([first.loadUrl(`${site}/cookie`), second.loadUrl(`${site}/other`)]);
  await Promise.all([first.loadUrl(`${site}/end`), second.loadUrl(`${site}/end`)]);
  const cookies = await Promise.all([first, second].map((view) => view.runScript('document.body.innerText')));
  expect(cookies).toEqual(['session=1', '']);
  expect(await platform.views.fromPartition('persist:test').getCookies(site)).toEqual([
    { name: 'session', value: '1' },
  ]);
});

it('ends a browser that has had no page for a while, and starts it again for the next one', async () => {
  const session = platform.views.fromPartition('persist:left');
  const first = session.createView();
  await first.loadUrl(`${site}/cookie`);
  // Just these two are replaced, and before the close, so that the wait which the close begins is
  // a simulated one. `pause` comes from another module and keeps real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  first.close();
  // Browsers clear up some time after their last page.
  await pause(1000);
  // Ten minutes lie beyond the five after which a session ends a browser without views.
  vi.advanceTimersByTime(10 * 60_000);
  vi.useRealTimers();
  // A session whose browser has ended answers with an empty list instead of starting one, so this
  // shows the end and doesn't undo it.
  await eventually(() => session.getCookies(site)).toEqual([]); // Nobody is there to ask.

  const second = session.createView();
  await second.loadUrl(`${site}/`);
  // The cookie had no expiry, so the new browser can't have it from its profile: the session read
  // it before closing the old one and set it again at the launch.
  expect(await second.runScript('document.body.innerText')).toBe('session=1');
  second.close();
});

it('gives a page neither a bridge nor a way to the host or to files', async () => {
  const { port } = secret.address() as AddressInfo;
  const view = open();
  await view.loadUrl(`${site}/end`);
  // The service may have started after the browser.
  platform.views.protectPort(port);
  // In the page's own world, which the host's scripts don't share.
  await view.runScript(`new Promise((resolve) => {
    const script = document.createElement('script');
    script.textContent = \`(async () => {
      const reach = (address) => fetch(address).then((answer) => answer.text(), () => 'nothing');
      document.title = [
        Object.getOwnPropertyNames(window).filter((name) => /bridge|reravizi|view_/.test(name)).length,
        await reach('http://127.0.0.1:${port}/'),
        await reach('http://any.localhost:${port}/'),
        await new Promise((resolve) => {
          const worker = new Worker('/worker');
          worker.onmessage = ({ data }) => resolve(data);
          worker.postMessage('http://127.0.0.1:${port}/');
        }),
        await reach('file:///etc/hostname'),
      ].join(' ');
    })()\`;
    document.body.append(script);
    resolve();
  })`);
  // The first number counts traces of the host among the names in the window. Then follow the
  // attempts by address, by a name that leads to the own computer, from a worker and at a file.
  await eventually(() => view.title).toBe('0 nothing nothing nothing nothing');
  await expect(view.loadUrl(`http://localhost:${port}/`)).rejects.toThrow('ERR_BLOCKED_BY_CLIENT');
});

/** A view in a window, and what the window gets to see of it. */
async function openInWindow(pixelRatio: number) {
  // An empty file is enough: it serves as the window's page and as its bridge script.
  writeFileSync(join(folder, 'index.html'), '');
  const window = platform.windows.create({
    width: 800,
    height: 600,
    minimumWidth: 400,
    minimumHeight: 300,
    title: 'test',
    backgroundColor: '#0c0f14',
    bridgeScriptPath: join(folder, 'index.html'),
    partition: 'persist:test',
  });
  await window.page.loadFile(join(folder, 'index.html'));
  const view = open();
  // Half of what the tests expect at a pixel ratio of 2: 400 by 300 becomes an image of 800 by
  // 600.
  view.setBounds({ x: 0, y: 0, width: 400, height: 300 });
  view.showIn(window);
  async function look() {
    const address = await platform.views.openPicture(window, { width: 1000, height: 800, pixelRatio });
    // Browsers know that the name leads to the own computer.
    const headers = { origin: 'file://' };
    // Node may not resolve a name under localhost, so the number takes its place. The origin is
    // the one that the window's page, loaded from a file, would send.
    const { body } = await fetch(address.replace(/[\w.-]+localhost/, '127.0.0.1'), { headers });
    if (!body) throw new Error('There is no picture.');
    return body;
  }
  return { window, view, look };
}

it('leaves windows the way to the host, however many pictures they show', async () => {
  const { window } = await openInWindow(1);
  const server = new ByteServer();
  // Browsers open no more connections than that to one host.
  const pictures = await Promise.all(
    Array.from({ length: 6 }, () => server.offerStream(window, 'file://', () => {})),
  );
  const bytes = await server.offer(window, 'file://', Buffer.from('Yes'));
  // A fetch is over as soon as the head of an answer arrives, so the six pictures stay open while
  // the bytes are asked for. Were all at one host name, that last request would wait for a free
  // connection and the script would not end.
  const read = `Promise.all(${JSON.stringify(pictures)}.map((address) => fetch(address)))
    .then(() => fetch('${bytes}')).then((answer) => answer.text())`;
  expect(await window.page.runScript(read)).toBe('Yes');
  window.destroy();
});

it('takes no flood of long addresses, with which a page holds up all others', async () => {
  const view = open();
  await view.loadUrl(`${site}/flood`);
  // The page tries 40 entries of more than 20,000 characters each and catches what is refused.
  // Fewer than 20 in the history means that most of them were dropped.
  expect(await view.runScript('history.length')).toBeLessThan(20);
  view.close();
});

it('shows the next page though the one before never answers again', async () => {
  const { window, view, look } = await openInWindow(1);
  await view.loadUrl(`${site}/stuck`);
  let images = 0;
  const reading = (async () => {
    // Each image is answered with 'drawn', as a window does after painting it. The loop ends when
    // the window is destroyed, and awaiting `reading` then brings up any error in it.
    for await (const { kind } of readPackets(await look())) {
      if (kind !== VIEW_PACKET.image) continue;
      images += 1;
      platform.views.sendInput(window, { kind: 'drawn' });
    }
  })();
  await eventually(() => images).toBeGreaterThan(0);
  // The page falls into its endless loop about a second after loading, so after this wait it no
  // longer answers.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const imagesBefore = images;
  // Another host name for the same server makes it another site, which a browser that separates
  // sites runs in another process. The stuck one can't hold that back.
  await view.loadUrl(`${site.replace('127.0.0.1', 'localhost')}/next`);
  await eventually(() => images).toBeGreaterThan(imagesBefore);
  window.destroy();
  await reading;
});

it('draws a page in a window and takes what the user does to it', async () => {
  const { window, view, look } = await openInWindow(2);
  await view.loadUrl(`${site}/use`);
  // Who comes later gets the picture, whatever the one before has left undrawn.
  const before = readPackets(await look());
  // Two images are read without a 'drawn', and the changing padding gives the page a reason for a
  // further one. The second reader below must still get its picture.
  for (let images = 0; images < 2; ) {
    const { value } = await before.next();
    if (value?.kind === VIEW_PACKET.image) images += 1;
    await view.runScript(`document.body.style.paddingTop = "${images}px"`);
  }
  await view.runScript('document.body.style.paddingTop = ""');
  const body = await look();
  const notices: BrowserViewNotice[] = [];
  const sizes: string[] = [];
  const send = (input: BrowserViewInput) => platform.views.sendInput(window, input);
  const reading = (async () => {
    for await (const { kind, content } of readPackets(body)) {
      if (kind === VIEW_PACKET.notice) notices.push(JSON.parse(new TextDecoder().decode(content)));
      else {
        sizes.push(readImageSize(content));
        send({ kind: 'drawn' });
      }
    }
  })();
  await eventually(() => sizes.at(-1)).toBe('800x600');

  const press = (key: string, code: string, keyCode: number, modifiers = 0, text?: string) => {
    // A key goes down and up like a real one. `text` is what the key writes, apart from its name:
    // without it the page hears the key but nothing is typed.
    for (const action of ['down', 'up'] as const)
      send({ kind: 'key', action, key, code, keyCode, text, location: 0, isRepeat: false, modifiers });
  };
  const point = (x: number, y: number) => {
    const place = { kind: 'pointer', x, y, button: 0, clickCount: 1, modifiers: 0 } as const;
    send({ ...place, action: 'down', buttons: 1 });
    send({ ...place, action: 'up', buttons: 0 });
  };
  point(20, 20);
  const findPicker = () => notices.find((notice) => notice.kind === 'picker')?.picker;
  await eventually(() => findPicker()?.options.map(({ label }) => label)).toEqual(['one', 'two']);
  // The id ties the choice to the list that was shown, and the value is the option's place counted
  // from zero: '1' picks 'two'.
  send({ kind: 'picked', id: findPicker()?.id ?? 0, value: '1' });
  await eventually(() => view.title).toBe('two');

  await view.runScript('document.querySelector("textarea").select()');
  press('c', 'KeyC', 67, 2);
  await eventually(() => platform.desktop.clipboard.readText()).toBe('copied');
  await platform.desktop.clipboard.writeText('pasted');
  // On a Russian keyboard.
  press('м', 'KeyV', 86, 2);
  press('!', 'Digit1', 49, 8, '！');
  // Here it isn’t the menu's.
  platform.app.setMenu([{ kind: 'role', role: 'zoomOut', label: '' }]);
  press('_', 'Minus', 189, 10);
  send({ kind: 'text', text: '你好' });
  // The selected 'copied' gives way to the pasted word. Then come the wide sign that was given as
  // text for '!', and the two characters sent without any key. '_' came without text and leaves
  // nothing here.
  await eventually(() => view.runScript('document.querySelector("textarea").value')).toBe('pasted！你好');
  // The page adds the name of each key it hears to its title: 'two', then 'c', 'м', '!' and '_'.
  // So shortcuts reach the page too, and text without a key doesn't.
  await eventually(() => view.title).toBe('twocм!_');
  const holdsThinker = () => {
    // The clock stands a minute ahead for this one reading. A recent input can then not be the
    // reason for the answer, just what the user has under way in the page.
    const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000);
    const { holdsUser } = view;
    now.mockRestore();
    return holdsUser;
  };
  await eventually(holdsThinker).toBe(true);

  // The page works the list of what a field offers, and the window draws it.
  point(20, 160);
  press('a', 'KeyA', 65);
  press('p', 'KeyP', 80);
  // The latest notice counts, because the offer shrinks while somebody types and a final notice
  // without suggestions takes the list away.
  const findOffer = () => notices.findLast((notice) => notice.kind === 'suggestions')?.suggestions?.options;
  await eventually(findOffer).toEqual([{ value: 'apple', label: 'apple' }]);
  press('ArrowDown', 'ArrowDown', 40);
  press('Enter', 'Enter', 13);
  await eventually(() => view.runScript('document.querySelector("[list]").value')).toBe('apple');
  await eventually(findOffer).toBeUndefined();
  point(700, 500);
  await eventually(holdsThinker).toBe(false);

  // A frame that the page has written itself: it has no site of its own.
  const answer = view.runScript(
    `new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true });
      const frame = document.body.appendChild(document.createElement('iframe'));
      frame.srcdoc = '<script>parent.postMessage(confirm("Sure?"), "*")</' + 'script>';
    })`,
  );
  const findQuestion = () => notices.findLast((notice) => notice.kind === 'dialog')?.dialog;
  // The frame's own address would tell the user nothing, so the question names the site of the
  // page around it.
  await eventually(findQuestion).toMatchObject({ message: 'Sure?', site: new URL(site).host });
  await expect(view.runScript('1')).rejects.toThrow('[BROWSER_DIALOG_OPEN]');
  const { id = 0 } = findQuestion() ?? {};
  // An answer to some other question has to be ignored. If this one counted, `confirm` would give
  // false and the check below would fail.
  send({ kind: 'answered', id: id - 1, isAccepted: false, text: '' });
  send({ kind: 'answered', id, isAccepted: true, text: '' });
  expect(await answer).toBe(true);

  await view.runScript(`location.href = ${JSON.stringify(`${site}/file`)}`);
  await eventually(() => notices.find((notice) => notice.kind === 'saved')?.path).toMatch(/a.*\.txt$/);
  // A window that is there for a file alone has gone by then.
  view.newWindowRequested.subscribe((_url, takeOver) => void takeOver?.());
  // A page may open a window just after somebody has used it, hence the key. The handler removes
  // itself first, so further presses open nothing.
  await view.runScript(`onkeydown = () => { onkeydown = null; open(${JSON.stringify(`${site}/file`)}); }`);
  press('b', 'KeyB', 66);
  await eventually(() => notices.filter(({ kind }) => kind === 'saved').length).toBe(2);
  // The test of the downloads further down expects exact file names, which depend on the folder
  // being empty.
  rmSync(join(folder, 'downloads'), { recursive: true });

  // Drawn, not written.
  expect(await view.warnsOfLeaving()).toBe(false);
  await view.runScript('document.body.setAttribute("onbeforeunload", "return true")');
  point(20, 20);
  expect(await view.warnsOfLeaving()).toBe(true);
  // Not awaited yet: it stays open until the question is answered, and the answer follows below.
  // Refusing keeps the view alive.
  const leaving = view.leave(() => {});
  await eventually(() => findQuestion()?.type).toBe('beforeunload');
  send({ kind: 'answered', id: findQuestion()?.id ?? 0, isAccepted: false, text: '' });
  await leaving;
  expect(view.isDestroyed).toBe(false);
  // With `keepsUnsaved` the load fails at once instead of asking, so a caller without a user at
  // hand can't lose what was typed.
  await expect(view.loadUrl(`${site}/end`, { keepsUnsaved: true })).rejects.toThrow('[BROWSER_PAGE_UNSAVED]');
  window.destroy();
  await reading;
  // Nobody is there any more to answer.
  expect(await view.runScript('confirm("Sure?")')).toBe(false);
});

it('goes through the proxy of its partition, logs in there and loads its extensions', async () => {
  const proxy = createServer((request, response) => {
    const login = request.headers['proxy-authorization'];
    // The first request is turned away to draw out the login. The answer to the next repeats the
    // address and the decoded name and password; `slice(6)` cuts off 'Basic '.
    if (!login) response.writeHead(407, { 'proxy-authenticate': 'Basic realm="proxy"' }).end();
    else response.end(`${request.url} for ${Buffer.from(login.slice(6), 'base64')}`);
  }).listen(0, '127.0.0.1');
  await once(proxy, 'listening');
  const host = `127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const asked: LoginChallenge[] = [];
  platform.views.setLoginRule((challenge) => {
    asked.push(challenge);
    return { username: 'ann', password: 'secret' };
  });
  const extension = join(folder, 'extension');
  mkdirSync(extension);
  const scripts = [{ matches: ['<all_urls>'], js: ['mark.js'] }];
  const manifest = { manifest_version: 3, name: 'Marker', version: '1.2', content_scripts: scripts };
  writeFileSync(join(extension, 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(extension, 'mark.js'), 'document.title = "marked"');

  const session = platform.views.fromPartition('persist:proxied');
  // This has to come before the extension is loaded, which starts the browser and fixes the proxy.
  // The bypass entry takes back Chromium's habit of going past a proxy to the own computer, so the
  // call further down can't do so either.
  await session.setProxy({ server: `http://${host}`, bypass: '<-loopback>' });
  // Asked before the browser runs, so the list is empty without starting it.
  expect(await session.extensions.list()).toEqual([]);
  const loaded = await session.extensions.load(extension);
  expect(loaded).toMatchObject({ name: 'Marker', version: '1.2', path: extension });
  const view = session.createView();
  await view.loadUrl('http://somewhere.example/');
  expect(await view.runScript('document.body.innerText')).toBe('http://somewhere.example/ for ann:secret');
  // A call between browsers asks others for the own address past any proxy, so it may do that only without one.
  const direct = open();
  await direct.loadUrl(site);
  const asks = [];
  for (const page of [view, direct]) {
    const others = createSocket('udp4').bind(0, '127.0.0.1');
    await once(others, 'listening');
    // The listening begins before the page makes its call, so a quick packet isn't missed. Two
    // seconds of silence count as no packet.
    const isAsked = Promise.race([once(others, 'message').then(() => true), pause(2000, false)]);
    await page.runScript(`(async () => {
      const peer = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${others.address().port}' }] });
      peer.createDataChannel('any');
      await peer.setLocalDescription();
    })()`);
    asks.push(await isAsked);
    others.close();
  }
  // The view without a proxy is the counterpart: it shows that the attempt does reach the socket
  // when allowed, so the silence of the first one means something.
  expect(asks).toEqual([false, true]);
  await eventually(() => view.title).toBe('marked');
  // One challenge for several requests: the browser keeps the login of the proxy and doesn't ask
  // again.
  expect(asked).toEqual([
    { partition: 'persist:proxied', isProxy: true, host: '127.0.0.1', port: Number(host.split(':')[1]) },
  ]);
  await session.extensions.remove(loaded.id);
  expect(await session.extensions.list()).toEqual([]);
  await expect(session.setProxy(undefined)).rejects.toThrow('only before its first page');
  proxy.close();
});

it('keeps what a page sends among the user’s downloads', async () => {
  const view = open();
  await view.loadUrl(`${site}/end`);
  for (let time = 0; time < 2; time += 1) await view.loadUrl(`${site}/file`);
  // The second file gets a number instead of replacing the first. It stands first here because a
  // space sorts before a dot.
  await eventually(() => readdirSync(join(folder, 'downloads')).sort()).toEqual(['a (1).txt', 'a.txt']);
  expect(view.url).toBe(`${site}/end`);
});

it('tells of a file that is long in coming, and lists it until it is there', async () => {
  const { window, view, look } = await openInWindow(1);
  await view.loadUrl(`${site}/end`);
  const notices: string[] = [];
  const reading = (async () => {
    for await (const { kind, content } of readPackets(await look()))
      if (kind === VIEW_PACKET.notice) notices.push(JSON.parse(new TextDecoder().decode(content)).kind);
  })();
  // The load can't be waited for here, since the file ends only with `finishFilm` below.
  view.loadUrl(`${site}/film`).catch(() => undefined);
  await eventually(() => notices).toContain('saving');
  // The address has no ending, so the name takes its '.zip' from the media type.
  expect(platform.views.listDownloads()).toEqual(['film.zip']);
  finishFilm();
  await eventually(() => notices).toContain('saved');
  await eventually(() => platform.views.listDownloads()).toEqual([]);
  window.destroy();
  await reading;
});

it('offers the window every list and calendar that a page opens, and no others', async () => {
  const { window, view, look } = await openInWindow(2);
  await view.loadUrl(`${site}/pickers`);
  const types: string[] = [];
  // Before the first press: nobody tells later what has been opened.
  const packets = readPackets(await look());
  const reading = (async () => {
    for await (const { kind, content } of packets) {
      if (kind !== VIEW_PACKET.notice) continue;
      const notice: BrowserViewNotice = JSON.parse(new TextDecoder().decode(content));
      if (notice.kind === 'picker') types.push(notice.picker.type);
    }
  })();
  // In the date, in the month, on the month's sign, on the buttons.
  for (const [x, y, type] of [
    [20, 15, 'date'],
    [20, 65],
    [190, 65, 'month'],
    [20, 115, 'select'],
    [20, 165, 'color'],
  ] as const) {
    await view.click({ x, y });
    // The second click is in the month field but beside its sign and should open nothing. The
    // pause gives a wrong notice time to arrive, and the full list at the end would show it.
    if (type) await eventually(() => types.at(-1)).toBe(type);
    else await pause(300);
  }
  await view.click({ x: 20, y: 65 });
  await view.pressKey('F4', 0);
  // F4 opens the list of the month field that has the focus, hence 'month' a second time. The
  // click before it added nothing.
  await eventually(() => types).toEqual(['date', 'month', 'select', 'color', 'month']);
  window.destroy();
  await reading;
});

it('asks before it sends a form again, and only then', async () => {
  const { window, view, look } = await openInWindow(1);
  const ways: unknown[] = [];
  server.on('request', ({ url, method }) => url === '/order' && ways.push(method));
  const questions: (BrowserViewDialog | null)[] = [];
  const reading = (async () => {
    for await (const { kind, content } of readPackets(await look())) {
      if (kind !== VIEW_PACKET.notice) continue;
      const notice: BrowserViewNotice = JSON.parse(new TextDecoder().decode(content));
      if (notice.kind === 'dialog') questions.push(notice.dialog);
    }
  })();
  await view.loadUrl(`${site}/end`);
  await view.runScript(
    `document.body.innerHTML = '<form method="post" action="/order">', document.forms[0].submit()`,
  );
  await eventually(() => view.title).toBe('page /order');
  for (const isAccepted of [false, true]) {
    view.reload();
    await eventually(() => questions.at(-1)?.type).toBe('resend');
    const id = questions.at(-1)?.id ?? 0;
    platform.views.sendInput(window, { kind: 'answered', id, isAccepted, text: '' });
    // The notice without a dialog tells that the question is gone. Waiting for it keeps the next
    // round from reading the old one.
    await eventually(() => questions.at(-1)).toBeNull();
  }
  // One POST from the form and one from the accepted reload: the refused reload sent nothing.
  await eventually(() => ways).toEqual(['POST', 'POST']);
  await eventually(() => view.isLoading).toBe(false);
  // Rewriting the entry of the history makes it forget the form, so the reload is a plain GET.
  // Before that the page has to have finished loading, or the old one would be rewritten.
  await view.runScript('history.replaceState(null, "")');
  view.reload();
  await eventually(() => ways).toEqual(['POST', 'POST', 'GET']);
  window.destroy();
  await reading;
});

it('saves a file for each time that somebody uses the page, and no others', async () => {
  const folderOf = () => readdirSync(join(folder, 'downloads')).length;
  const view = open();
  const files: Promise<ViewDownloadEnd>[] = [];
  view.downloadStarted.subscribe(({ ended }) => void files.push(ended));
  await view.loadUrl(`${site}/files`);
  const before = folderOf();
  // These are the two that the page starts by itself after 5.5 seconds. They are announced like
  // others, but nobody has clicked.
  await eventually(() => files.length).toBe(2);
  await view.click({ x: 20, y: 20 });
  await eventually(() => files.length).toBe(4);
  const states = (await Promise.all(files)).map(({ state }) => state);
  // In order: both files without a click are cancelled, then the click pays for one and not for
  // the second. Counting the folder's growth keeps files of earlier tests out of it.
  expect([states, folderOf() - before]).toEqual([['cancelled', 'cancelled', 'completed', 'cancelled'], 1]);
});

it('repeats a load that is not over when it is asked for again', async () => {
  const view = open();
  const loading = view.loadUrl(`${site}/late`);
  await eventually(() => view.isLoading).toBe(true);
  view.reload();
  // The first promise must follow the repeated load and not fail because its own request was
  // broken off.
  await loading;
  expect(view.url).toBe(`${site}/late`);
});

it('ends the page of a view that is closed while it arrives', async () => {
  for (let times = 0; times < 8; times += 1) {
    const view = open();
    const arrived = new Promise<void>((resolve) => {
      // The view is closed at the moment its page arrives, when a page could most easily be left
      // running without a view. Eight rounds give a rare order of events more chances.
      view.navigated.subscribe(() => {
        view.close();
        resolve();
      });
    });
    view.loadUrl(`${site}/alive`).catch(() => undefined);
    await arrived;
  }
  // A page that lived on would be heard every 50 ms, so a second of silence is about twenty missed
  // beats.
  await eventually(() => performance.now() - lastBeatMs > 1000).toBe(true);
});

/** The size in the head of a PNG or in the first frame header of a JPEG. */
function readImageSize(image: Uint8Array): string {
  const bytes = Buffer.from(image);
  // In a PNG the signature takes 8 bytes, and the length and type of the first chunk 4 each, so
  // the width begins at 16 and the height at 20.
  if (bytes[0] === 0x89) return `${bytes.readUInt32BE(16)}x${bytes.readUInt32BE(20)}`;
  let offset = 2;
  // Goes from segment to segment after the two opening bytes. A length counts itself but not the
  // two bytes of its marker: one of 16 at offset 2 leads to 2 + 2 + 16 = 20. The search ends at a
  // baseline frame, so the image has to have one.
  while (bytes[offset + 1] !== 0xc0) offset += 2 + bytes.readUInt16BE(offset + 2);
  // Behind the marker come two bytes of length and one of precision, then the height at 5 and the
  // width at 7, so they are read in reverse to give width before height.
  return `${bytes.readUInt16BE(offset + 7)}x${bytes.readUInt16BE(offset + 5)}`;
}
