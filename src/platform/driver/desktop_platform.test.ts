/*
 * Runs the desktop platform against a real browser and looks at the result from both sides: in the
 * host by the ports, and in the page by scripts it runs there. The platform, one window, a folder
 * and a local server are made once and shared, so a test finds the page as the one before has left
 * it. Tests that reload, close or lead away their page make a window of their own and destroy it.
 * Where only a user could act, the tests send input through the browser's debugging session.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { openTestDesktop } from '../../../tests/test_desktop';
import { Failure } from '../../shared/api/failure';
import { CLOSING_EVENT } from '../../shared/api/window_records';
import type { MenuItem, MenuRole } from '../app_port';
import type { Platform } from '../platform';
import type { WindowPort } from '../window_port';
import { chooseByFileField } from './page/file_field';
import { DriverWindow } from './window/driver_window';

/**
 * Browser and page answer in their own time, so a state is read again and again for up to ten
 * seconds. The function may run many times; some tests below count on that and repeat a key press
 * or a request in it.
 */
const eventually = (read: () => unknown) => expect.poll(read, { timeout: 10_000 });

const folder = mkdtempSync(join(tmpdir(), 'desktop-platform-'));
const entryPath = join(folder, 'index.html');
let platform: Platform;
let window: WindowPort;
let server: Server;
let foreignAddress: string;

/**
 * Windows share one partition unless a test names another, as the one with session rules does to
 * keep them from the rest. The size of 800 by 600 is what later tests measure zoom and drop
 * positions against.
 */
function createWindow(partition = 'persist:test', holdsUnsavedWork?: () => Promise<boolean>): WindowPort {
  return platform.windows.create({
    holdsUnsavedWork,
    width: 800,
    height: 600,
    minimumWidth: 400,
    minimumHeight: 300,
    title: 'test',
    backgroundColor: '#0c0f14',
    bridgeScriptPath: join(folder, 'bridge.js'),
    partition,
  });
}

// The files must be written before the window is made, since it gets the path of the bridge script
// and then loads the page that imports the module.
beforeAll(async () => {
  // The transport is a name that this script finds; putting it on the window is what lets the
  // page's scripts use it as bridge.
  writeFileSync(join(folder, 'bridge.js'), 'window.bridge = platformTransport;');
  // The module notes the type of bridge at the moment it runs. Had the bridge script come later,
  // it would hold undefined as text instead of object.
  writeFileSync(join(folder, 'module.js'), 'export const seen = typeof bridge;');
  writeFileSync(
    entryPath,
    `<!doctype html><title>page</title><script type="module">import { seen } from './module.js'; window.seen = seen</script>`,
  );
  // A stranger's page tells its opener or parent which names it finds.
  server = createServer((request, response) => {
    // Sends back the authorization header it was given, so that a page can tell what the session's
    // rule has added.
    if (request.url === '/headers') {
      response.end(request.headers.authorization);
      return;
    }
    response.setHeader('access-control-allow-origin', '*');
    response.setHeader('content-type', 'text/html');
    response.end(`<script>
      window.names = Object.getOwnPropertyNames(window).filter((name) => /bridge|watch_|menuKeys/.test(name));
      parent.postMessage(window.names, '*');
    </script>`);
  }).listen(0, '127.0.0.1');
  // The flag gives the browser made-up media devices, so that requests for a microphone or camera
  // don't depend on the machine.
  platform = await openTestDesktop(folder, ['--use-fake-device-for-media-stream']);
  platform.bridge.handle('echo', (_event, payload) => payload);
  // Port 0 lets the system choose a free one, so the address can be put together only when the
  // server listens.
  foreignAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  window = createWindow();
  await window.page.loadFile(entryPath, { query: { space: 'a b' }, fragment: 'start' });
});

afterAll(async () => {
  server.close();
  const exited = new Promise<void>((resolve) => {
    // Leaving the platform ends in process.exit, which would take the test run with it. The
    // replacement resolves a promise instead, and the folder is removed only after the shutdown
    // has come that far.
    vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
  });
  platform.app.exit(0);
  await exited;
  rmSync(folder, { recursive: true });
});

/** Gives the means to do what only the system or the user does otherwise. */
async function driveBrowser(target: WindowPort) {
  // The port has no access to the debugging session; the check narrows the type to the class that
  // has it, and fails loudly for a window of another kind.
  if (!(target instanceof DriverWindow)) throw new Error('Not a window of this driver.');
  return target.page.attached;
}

function pretendMac(): void {
  // Only this process sees the other platform; the browser stays what it is. The getter is put
  // back when the test ends, even if it fails, so that later tests see the real system.
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  onTestFinished(() => system.mockRestore());
}

/** Writes a value so that everything that a copy may lose shows. Runs on both sides. */
function write(value: unknown): string {
  // The suffix keeps a bigint apart from a number of the same value: 2n is written 2n, and 2 is
  // written 2.
  if (typeof value === 'bigint') return `${value}n`;
  // Text gets quotes, so that the string "1" and the number 1 don't look alike.
  if (typeof value !== 'object' || value === null)
    return typeof value === 'string' ? JSON.stringify(value) : String(value);
  if (value instanceof Date) return `Date ${value.getTime()}`;
  if (value instanceof Error) return `Error ${value.name} ${value.message} ${write(value.cause)}`;
  if (Array.isArray(value)) return `[${value.map(write).join()}]`;
  // Reads the kind out of texts such as [object Uint8Array], where cutting 8 characters in front
  // and one at the end leaves Uint8Array. So a typed array that arrives as one of another type
  // shows.
  const tag = Object.prototype.toString.call(value).slice(8, -1);
  if (tag === 'ArrayBuffer') return `ArrayBuffer ${new Uint8Array(value as ArrayBuffer).join()}`;
  if (ArrayBuffer.isView(value)) return `${tag} ${[...(value as Uint8Array)].join()}`;
  // Members that are undefined may be lost on the way, while null ones and places in a list may
  // not: { gone: undefined, none: null, list: [undefined, null] } is written
  // {none:null,list:[undefined,null]}.
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  return `{${members.map(([name, member]) => `${name}:${write(member)}`)}}`;
}

describe('the bridge', () => {
  // The values stand as source text because they are made twice, in the page and in the host. Some
  // are chosen for what a careless copy would lose: half a surrogate pair can't be written in
  // UTF-8, and an own member called __proto__ would set the prototype if it were simply assigned.
  it.each([
    ['plain data', `{ text: 'ä\\u2028"\\n\\ud800', list: [1, -2.5, true, null, []], empty: {} }`],
    ['absent and null members', '{ gone: undefined, none: null, list: [undefined, null] }'],
    ['nothing', 'undefined'],
    [
      'nested bytes',
      '{ files: [{ bytes: new Uint8Array([0, 255]) }], part: new Uint8Array([1, 2, 3]).subarray(1) }',
    ],
    ['other binary values', '[new Uint8Array([7]).buffer, new Float32Array([0.5, -1]), new Uint8Array()]'],
    ['what JSON has no word for', '[new Date(5), NaN, -Infinity, 2n ** 70n]'],
    ['an error with its cause', `{ meta: new TypeError('bad', { cause: [new Uint8Array([1])] }) }`],
    ['names that mean something to JavaScript', `JSON.parse('{"__proto__":{"constructor":[1]}}')`],
    ['a long text', `'long ä '.repeat(100_000)`],
  ])('carries %s both ways', async (_name, source) => {
    // The source is part of the channel's name, which gives the cases handlers of their own.
    const channel = `value ${source}`;
    let received: unknown;
    platform.bridge.handle(channel, (_event, payload) => {
      received = payload;
      return payload;
    });
    // The text of the function write goes into the page and runs there, so it may use nothing from
    // this module but itself. The answer is thus written in the page, before any way back could
    // change it.
    const answer = await window.page.runScript(
      `bridge.invoke(${JSON.stringify(channel)}, ${source}).then(${write})`,
    );
    // Makes the value a third time, in the host and without any transport, as the measure for both
    // directions.
    const expected = write(new Function(`return ${source}`)());
    expect({ received: write(received), answer }).toEqual({ received: expected, answer: expected });
  });

  it('carries 200 MiB to the host and 86 MiB back', async () => {
    // The marks are 7 in the first byte and 8 and 9 in the last two. The answer is the end of the
    // same bytes, so it begins with 0 and still ends with 8 and 9.
    const [sent, back] = [200 * 1024 ** 2, 86 * 1024 ** 2];
    platform.bridge.handle('large', (_event, payload) => {
      const { bytes } = payload as { bytes: Uint8Array };
      // A view of the last 86 MiB of a larger buffer: the page must get this part and not the
      // whole buffer behind it.
      return { received: [bytes.length, bytes.at(0), bytes.at(-1)], bytes: bytes.subarray(-back) };
    });
    const answer = await window.page.runScript(`(async () => {
      const sent = new Uint8Array(${sent});
      sent.set([7], 0);
      sent.set([8, 9], ${sent} - 2);
      const { bytes, received } = await bridge.invoke('large', { bytes: sent });
      return { received, back: [bytes.constructor.name, bytes.length, bytes.at(0), bytes.at(-2), bytes.at(-1)] };
    })()`);
    expect(answer).toEqual({ received: [sent, 7, 9], back: ['Uint8Array', back, 0, 8, 9] });
  });

  // Small and large values take turns, so that a small one overtaking a large one would show. The
  // page notes the length where there is one and else the value itself, and the handler's answer
  // must come after all five pushes.
  it('keeps the order of pushes and answers, whatever they carry', async () => {
    const large = new Uint8Array(300_000);
    platform.bridge.handle('pushes', () => {
      for (const value of [1, large, 2, 'x'.repeat(300_000), 3]) window.page.send('push', value);
      return 'answer';
    });
    const order = await window.page.runScript(`(async () => {
      const seen = [];
      const remove = bridge.subscribe('push', (value) => seen.push(value.length ?? value));
      seen.push(await bridge.invoke('pushes'));
      remove();
      return seen;
    })()`);
    expect(order).toEqual([1, 300_000, 2, 300_000, 3, 'answer']);
  });

  it('refuses with the very message of the handler and its details, and says who asked', async () => {
    platform.bridge.handle('refuse', (event) => {
      const { page, frame } = event;
      // The last part of the frame's address holds the query and fragment of the first loading,
      // with the space in "a b" written as a plus sign.
      const asker = `"${frame?.url.split('/').at(-1)}" ${frame?.isTopFrame} ${page === window.page}`;
      throw new Failure(`Not ${asker}`, { status: 409, code: 'TAKEN' });
    });
    // The message of an error isn't among its enumerable members, so spreading it gives the
    // details alone, and the message is taken separately.
    const ask = (channel: string) =>
      window.page.runScript(`bridge.invoke('${channel}').catch((error) => [error.message, { ...error }])`);
    expect(await ask('refuse')).toEqual([
      'Not "index.html?space=a+b#start" true true',
      { status: 409, code: 'TAKEN' },
    ]);
    // A channel without a handler refuses as well, instead of leaving the page waiting, and
    // carries no details.
    expect(await ask('nobody')).toEqual(["No handler registered for 'nobody'", {}]);
  });

  it('is there before module scripts, and not in frames or on other pages', async () => {
    expect(await window.page.runScript('seen')).toBe('object');
    // The stranger's page posts the names it finds to its parent. The listener is there before the
    // frame is added, so the message can't be missed.
    const inFrame = await window.page.runScript(`new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true });
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${foreignAddress}' }));
    })`);
    expect(inFrame).toEqual([]);
    // A frame without an address shares the page's origin, so its window can be looked into
    // directly, with no message needed.
    const inOwnFrame = await window.page.runScript(`(() => {
      const frame = document.createElement('iframe');
      document.body.append(frame);
      return Object.getOwnPropertyNames(frame.contentWindow).filter((name) => /bridge|watch_/.test(name));
    })()`);
    expect(inOwnFrame).toEqual([]);
  });
});

describe('a page', () => {
  // The same navigation is tried twice, first with a listener that refuses it and then without
  // one. It needs its own window, which ends up on the stranger's page.
  it('stays when its navigation is refused, and has no bridge where it may go', async () => {
    const other = createWindow();
    await other.page.loadFile(entryPath);
    const asked: unknown[] = [];
    const stop = other.page.navigationRequested.subscribe((event, { url, frameUrl }) => {
      // The second value tells that the request names the address the page still has while it is
      // asked.
      asked.push([url, frameUrl === other.page.url]);
      event.preventDefault();
    });
    await other.page.runScript(`window.mark = 1; location.href = '${foreignAddress}'`);
    await eventually(() => asked).toEqual([[foreignAddress, true]]);
    // The mark lives in the document's window, so finding it proves that the page was kept and not
    // loaded again.
    expect(await other.page.runScript('[mark, typeof bridge]')).toEqual([1, 'object']);

    stop();
    await other.page.runScript(`location.href = '${foreignAddress}'`);
    await eventually(() => other.page.url).toBe(foreignAddress);
    await eventually(() => other.page.runScript('window.names')).toEqual([]);
    other.destroy();
  });

  it('opens no windows, and tells which ones it wanted itself', async () => {
    // The list is to hold the page's own open call and the user's click on its link, and nothing
    // from the frame, whose addresses have frame in place of page.
    const wanted: string[] = [];
    const stop = window.page.newWindowRequested.subscribe((url) => wanted.push(url));
    // Scripts put in by innerHTML don't run, so the page's click and open call are made by hand
    // here; those in the frame's own document run by themselves. Waiting for the frame to load
    // makes sure that its attempts come first.
    const opened = await window.page.runScript(`(async () => {
      const attempts = (name) => \`
        <a target="_blank" style="display: block; height: 40px" href="https://a.test/\${name}/link">link</a>
        <script>
          document.querySelector('a').click();
          open('https://a.test/\${name}/open');
        </\` + 'script>';
      const frame = Object.assign(document.createElement('iframe'), { srcdoc: attempts('frame'), sandbox: 'allow-scripts' });
      const loaded = new Promise((resolve) => { frame.onload = resolve; });
      document.body.style.margin = 0;
      document.body.innerHTML = attempts('page');
      document.querySelector('a').click();
      document.body.append(frame);
      await loaded;
      return open('https://a.test/page/open');
    })()`);
    const browser = await driveBrowser(window);
    // Input sent through the session counts as the user's, unlike a click made by a script. The
    // page's link fills the top 40 pixels, so 20 hits it; the frame begins below, and 70 falls on
    // its link.
    const click = async (y: number) => {
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await browser.send('Input.dispatchMouseEvent', { type, x: 20, y, button: 'left', clickCount: 1 });
    };
    await click(70); // The frame's link.
    await click(20);
    await eventually(() => wanted).toEqual(['https://a.test/page/open', 'https://a.test/page/link']);
    expect(opened).toBe(null);
    // The shared window must be the only one, which also needs the tests before this one to have
    // destroyed theirs.
    expect(platform.windows.getAll()).toEqual([window]);
    stop();
  });

  it('doesn’t even greet a server to which a frame may not go', async () => {
    let connections = 0;
    // Counts connections and not requests: the browser may connect ahead of a request, and even
    // that would tell the server something.
    server.on('connection', () => {
      connections += 1;
    });
    const refused: string[] = [];
    const stop = window.page.frameNavigationRequested.subscribe((event, { url }) => {
      // The loading of frame.html is a navigation of the frame too and must pass, or its script
      // would never try the refused address.
      if (url !== foreignAddress) return;
      event.preventDefault();
      refused.push(url);
    });
    // From a file, as the application's own frames are: only those does the browser hold until they are watched.
    writeFileSync(join(folder, 'frame.html'), `<script>location.href = "${foreignAddress}"</script>`);
    await window.page.runScript(`{
      const frame = { src: 'frame.html', sandbox: 'allow-scripts' };
      document.body.append(Object.assign(document.createElement('iframe'), frame));
    }`);
    await eventually(() => refused).toEqual([foreignAddress]);
    // That nothing happens can't be waited for, so a late connection gets 300 ms to show itself.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(connections).toBe(0);
    stop();
  });

  // The three ways are a click with Control, a middle click and Enter with Shift. Each must open a
  // page, and the secret in the link's query must still not reach the server.
  it('can’t send anything out by the address of a window that it has the user open', async () => {
    const other = createWindow();
    await other.page.loadFile(entryPath);
    const asked: string[] = [];
    const opened: string[] = [];
    server.on('connection', () => asked.push('connection'));
    server.on('request', ({ url = '' }) => asked.push(url));
    // The page's listeners hold back both click events at the window in the capture phase, so that
    // a handler further down never hears of them. The protection must hold without it.
    await other.page.runScript(`{
      document.body.innerHTML = '<a style="position: fixed; inset: 0" href="${foreignAddress}?secret">link</a>';
      for (const name of ['click', 'auxclick'])
        addEventListener(name, (event) => event.stopImmediatePropagation(), true);
    }`);
    const browser = await driveBrowser(other);
    // New pages attach to the connection as sessions. Counting them shows that the browser really
    // did open something, without which silence at the server would prove nothing.
    browser.connection()?.on('sessionattached', (session) => opened.push(session.id()));
    // The protocol's bits for modifier keys, here for Control and Shift.
    const [control, shift] = [2, 8];
    for (const press of [{ button: 'left', modifiers: control }, { button: 'middle' }] as const)
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await browser.send('Input.dispatchMouseEvent', { type, x: 20, y: 20, clickCount: 1, ...press });
    // The link has the focus since the first click.
    const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, modifiers: shift };
    await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '\r', ...key });
    await eventually(() => opened.length).toBe(3);
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(asked).toEqual([]);
    other.destroy();
  });

  it('has the browser offer nothing for a link in a frame on a Mac, where that leads to the user’s own windows', async () => {
    pretendMac();
    const other = createWindow();
    await other.page.loadFile(entryPath);
    // The frame stops the event at its own window and reports whether it was already refused by
    // then. A refusal that came only after the page's own listeners would be reported as false.
    writeFileSync(
      join(folder, 'link.html'),
      `<a style="position: fixed; inset: 0" href="${foreignAddress}?secret">link</a><script>
        getSelection().selectAllChildren(document.body);
        addEventListener('contextmenu', (event) => {
          event.stopImmediatePropagation();
          parent.postMessage(event.defaultPrevented, '*');
        }, true);
      </script>`,
    );
    // Other messages may arrive too, so the page keeps booleans only.
    await other.page.runScript(`{
      addEventListener('message', ({ data }) => { if (typeof data === 'boolean') window.isRefused = data; });
      const frame = { src: 'link.html', sandbox: 'allow-scripts', style: 'position: fixed; inset: 0' };
      document.body.append(Object.assign(document.createElement('iframe'), frame));
    }`);
    const browser = await driveBrowser(other);
    const press = { x: 50, y: 50, button: 'right', clickCount: 1 } as const;
    // The frame may not have loaded at the first press, so the right click is repeated until the
    // answer is true.
    await eventually(async () => {
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await browser.send('Input.dispatchMouseEvent', { type, ...press });
      return other.page.runScript('window.isRefused');
    }).toBe(true);
    other.destroy();
  });

  it('saves files that its scripts have made, and hears whether they are there', async () => {
    const session = await driveBrowser(window);
    // Sends the downloads to the test's folder, where the path in the notice can be compared with
    // the file that is there.
    await session.send('Page.setDownloadBehavior', { behavior: 'allow', downloadPath: folder });
    // The second address names a blob that doesn't exist, so this download fails and its notice
    // has a name but no path.
    await window.page.runScript(`{
      window.notices = [];
      bridge.subscribe('desktop:download-ended', (notice) => notices.push(notice));
      const save = (href, download) => Object.assign(document.createElement('a'), { href, download }).click();
      save(URL.createObjectURL(new Blob(['text'])), 'saved.txt');
      save('blob:file:///gone', 'lost.txt');
    }`);
    const notices = [
      { kind: 'unsaved', name: 'lost.txt' },
      { kind: 'saved', path: join(folder, 'saved.txt') },
    ];
    // Two downloads may end in either order, so only their presence is compared.
    await eventually(() => window.page.runScript('notices')).toEqual(expect.arrayContaining(notices));
    expect(existsSync(join(folder, 'saved.txt'))).toBe(true);
  });

  // The listener merely notes the addresses and refuses nothing, yet the document has to stay. A
  // blob's address has a random part, so the first five characters are compared: about and blob:
  // with its colon.
  it('keeps its document when a script leads it to an address without a request', async () => {
    const refused: string[] = [];
    const stop = window.page.navigationRequested.subscribe((_event, { url }) =>
      refused.push(url.slice(0, 5)),
    );
    await window.page.runScript(`window.mark = 1; location.href = 'about:blank'`);
    await window.page.runScript(
      `location.href = URL.createObjectURL(new Blob(['x'], { type: 'text/html' }))`,
    );
    await eventually(() => refused).toEqual(['about', 'blob:']);
    expect(await window.page.runScript('mark')).toBe(1);
    stop();
  });

  it('has no way back to what the browser showed before it', async () => {
    // BrowserProcess opens a page at a data: address before anything else is loaded. A step back
    // to that would take the mark away.
    await window.page.runScript('window.mark = 2; history.back()');
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(await window.page.runScript('window.mark')).toBe(2);
  });
});

describe('the desktop', () => {
  it('knows the paths of dropped files when the page gets them', async () => {
    // Without the refused dragover the browser would send no drop event. The position, 790 of 800
    // pixels across, is read as well, to show that the drop arrives where it was made.
    await window.page.runScript(`{
      addEventListener('dragover', (event) => event.preventDefault());
      addEventListener('drop', ({ dataTransfer, clientX, isTrusted }) => {
        window.dropped = [[...dataTransfer.files].map(bridge.getPathForFile), clientX];
      });
    }`);
    const browser = await driveBrowser(window);
    const data = { items: [], files: [entryPath, folder], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await browser.send('Input.dispatchDragEvent', { type, x: 790, y: 590, data });
    await eventually(() => window.page.runScript('window.dropped')).toEqual([[entryPath, folder], 790]);
  });

  it('learns what the user chooses in the browser’s own dialog', async () => {
    const session = await driveBrowser(window);
    // The system's dialog can't be worked from here. With interception the browser reports the
    // field instead, and setting its files stands for the user's choice. The listener must be
    // there before the field is opened.
    await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
    session.once('Page.fileChooserOpened', ({ backendNodeId }) =>
      session.send('DOM.setFileInputFiles', { files: [entryPath], backendNodeId }),
    );
    const field = { isMultiple: true, extensions: ['html'] };
    expect(await chooseByFileField(session, field)).toEqual([entryPath]);
    await session.send('Page.setInterceptFileChooserDialog', { enabled: false });
  });

  it('asks the rules of its session about media, copying and loopback headers', async () => {
    const asked: string[] = [];
    const session = platform.sessions.fromPartition('persist:ruled');
    // This rule answers queries about a state, the next one real requests. That is why the
    // microphone is denied at first and granted once a request for sound has been allowed.
    session.setPermissionCheckRule(({ permission }) => permission === 'clipboard-sanitized-write');
    session.setPermissionRequestRule(({ permission, mediaTypes, isMainFrame, securityOrigin }) => {
      asked.push([permission, mediaTypes, isMainFrame, securityOrigin].join());
      // Sound alone is allowed. Together with a camera the types join to audio,video, and the
      // whole request is refused.
      return mediaTypes?.join() === 'audio';
    });
    session.setLoopbackHeaderRule(({ headers }) => ({ ...headers, Authorization: 'Bearer secret' }));
    const ruled = createWindow('persist:ruled');
    await ruled.page.loadFile(entryPath);
    const stateOf = (name: string) =>
      ruled.page.runScript(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`);
    await eventually(() => stateOf('microphone')).toBe('denied');
    expect([await stateOf('clipboard-write'), await stateOf('geolocation')]).toEqual(['granted', 'denied']);
    await ruled.page.runScript('navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => undefined)');
    expect(await stateOf('microphone')).toBe('granted');
    const refusal =
      'navigator.mediaDevices.getUserMedia({ audio: true, video: true }).catch(({ name }) => name)';
    expect(await ruled.page.runScript(refusal)).toBe('NotAllowedError');
    // Two entries for two requests: the queries about states never reached the request rule.
    expect(asked).toEqual(['media,audio,true,file://', 'media,audio,video,true,file://']);
    expect(
      await ruled.page.runScript(`fetch('${foreignAddress}headers').then((answer) => answer.text())`),
    ).toBe('Bearer secret');
    ruled.destroy();
  });

  it('reads and writes the clipboard, and decodes images', async () => {
    const { clipboard, decodeImage } = platform.desktop;
    await clipboard.writeText('ä "text"');
    // With text on the clipboard there is no picture to read, which is undefined and not an error.
    expect([await clipboard.readText(), await clipboard.readPng()]).toEqual(['ä "text"', undefined]);
    const bitmap = Buffer.from(
      'Qk06AAAAAAAAADYAAAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAAAAAAAAAAAAAAAAAAAAAAAAD/AA==',
      'base64',
    );
    const png = (await decodeImage(bitmap)).toPng();
    // A PNG file has these three letters in its bytes 1 to 3, after a first byte that is no
    // letter.
    expect(Buffer.from(png.subarray(1, 4)).toString()).toBe('PNG');
    await clipboard.writePng(png);
    expect((await decodeImage((await clipboard.readPng()) ?? png)).isEmpty).toBe(false);
    // Bytes that are no picture give an empty image instead of a rejected promise.
    expect((await decodeImage(new Uint8Array([1, 2, 3]))).isEmpty).toBe(true);
  });
});

describe('the processes', () => {
  it('show what they use', async () => {
    // The first result isn't used. Between the two calls the page is kept busy for 700 ms, so that
    // the second has a tab to show as the busiest process.
    await platform.app.getProcessMetrics();
    await window.page.runScript('{ const end = Date.now() + 700; while (Date.now() < end); }');
    const processes = await platform.app.getProcessMetrics();
    expect(processes[0]).toMatchObject({ pid: process.pid, type: 'Browser' });
    // A process without a figure counts as 0 here and so fails the check like one with too small a
    // figure.
    expect(processes.filter(({ workingSetKb = 0 }) => workingSetKb < 1000)).toEqual([]);
    // The host's own process runs other tests as well.
    const busiest = processes.slice(1).toSorted((first, second) => second.cpuPercent - first.cpuPercent)[0];
    expect(busiest?.type).toBe('Tab');
  });
});

describe('a window', () => {
  it('knows its display', async () => {
    // The display may become known only some time after the window is there; until then the id is
    // undefined and the reading is repeated.
    await eventually(() => window.display?.id).toBeGreaterThan(0);
  });

  it('keeps its page while hidden, and closes only when nobody objects', async () => {
    const other = createWindow();
    const browser = await driveBrowser(other);
    await other.page.loadFile(entryPath);
    const events: string[] = [];
    for (const name of ['maximized', 'unmaximized', 'minimized', 'restored', 'closed'] as const)
      other[name].subscribe(() => events.push(name));
    // The request to close is refused and turned into hiding, so the page goes on with its mark
    // and only its visibility changes.
    const stop = other.closeRequested.subscribe((event) => {
      event.preventDefault();
      other.hide();
    });
    await other.page.runScript('window.mark = 1');
    // As the window's own close button does.
    await browser.send('Page.close');
    await eventually(() => other.page.runScript('[mark, document.visibilityState]')).toEqual([1, 'hidden']);
    other.show();
    await eventually(() => other.page.runScript('document.visibilityState')).toBe('visible');
    // A minimized window has to remember that it was maximized: restoring brings it back to that,
    // and only unmaximize leads to the 800 by 600 it was made with.
    other.maximize();
    other.minimize();
    await eventually(() => other.isMinimized).toBe(true);
    other.restore();
    await eventually(() => other.isMinimized).toBe(false);
    expect(other.isMaximized).toBe(true);
    other.unmaximize();
    await eventually(() => other.isMaximized).toBe(false);
    await eventually(() => other.getContentSize()).toEqual({ width: 800, height: 600 });

    // Leaving the page is no closing of the window.
    await other.page.runScript('setTimeout(() => location.reload())');
    // A reload makes a new document, in which the mark is undefined. The window itself must
    // outlive this.
    await eventually(() => other.page.runScript('window.mark')).toBe(undefined);
    // Nor is it when a busy page takes its time to agree.
    await other.page.runScript(`{
      window.mark = 2;
      setTimeout(() => { for (const end = Date.now() + 2500; Date.now() < end; ); });
    }`);
    await browser.send('Page.reload');
    await eventually(() => other.page.runScript('window.mark')).toBe(undefined);
    expect(other.isDestroyed).toBe(false);
    // Who is asked about a reload may refuse it, by which key it ever came.
    const reloads: unknown[] = [];
    const stopAsking = other.reloadRequested.subscribe((event, options) => {
      event.preventDefault();
      reloads.push(options);
    });
    // A page that has only just begun has nothing to lose, and isn't asked.
    await eventually(async () => {
      await other.page.runScript('window.mark = 3');
      // Asks again only while no request has been heard, so that the list ends with a single
      // entry. The command may fail when the reload is refused, which is no concern here.
      if (reloads.length === 0) browser.send('Page.reload', { ignoreCache: true }).catch(() => undefined);
      return reloads;
    }).toEqual([{ ignoreCache: true }]);
    expect(await other.page.runScript('window.mark')).toBe(3);
    // A reload by the page's own script isn't asked about: it goes through although the listener
    // would refuse it, and the count stays at one.
    await other.page.runScript('setTimeout(() => location.reload())');
    await eventually(() => other.page.runScript('window.mark')).toBe(undefined);
    expect(reloads).toHaveLength(1);
    stopAsking();
    // Takes away the last objection, so that the same command as at the beginning now ends the
    // window.
    stop();
    await browser.send('Page.close');
    await eventually(() => other.isDestroyed).toBe(true);
    // The first minimized and restored come from hiding and showing, which also count as such. The
    // return to the maximized state is told as restored and not as a second maximized.
    expect(events.join()).toBe('minimized,restored,maximized,minimized,restored,unmaximized,closed');
  });

  it('is hidden also while it fills the screen', async () => {
    const other = createWindow();
    await other.page.loadFile(entryPath);
    // Subscribed before the page asks for the full screen, so that the change can't slip by.
    // Hiding must wait for it, or it would meet an ordinary window.
    const filled = new Promise((resolve) => other.fullScreenChanged.subscribe(resolve));
    await other.page.runScript('document.documentElement.requestFullscreen()');
    await filled;
    other.hide();
    await eventually(() => other.page.runScript('document.visibilityState')).toBe('hidden');
    other.destroy();
  });

  it('is kept by nothing but unsaved work on a Mac, which closes it to shut down', async () => {
    pretendMac();
    let hasUnsavedTab = true;
    const other = createWindow('persist:test', async () => hasUnsavedTab);
    // This refusal would keep the window elsewhere. Here it must have no effect, since the window
    // is closed in the end all the same.
    other.closeRequested.subscribe((event) => event.preventDefault());
    const browser = await driveBrowser(other);
    await other.page.loadFile(entryPath);
    // The browser asks by a dialog whether to leave the page, and a result of false means that the
    // page stays. The listener comes before the command so that a quick answer isn't missed.
    const close = async () => {
      const answered = new Promise((resolve) => browser.once('Page.javascriptDialogClosed', resolve));
      await browser.send('Page.close');
      return answered;
    };
    expect(await close()).toMatchObject({ result: false });
    hasUnsavedTab = false;
    // The page itself can object too, by refusing the closing event. It does so once, which leaves
    // nothing in the way of the next attempt.
    await other.page.runScript(
      `addEventListener('${CLOSING_EVENT}', (event) => event.preventDefault(), { once: true })`,
    );
    expect(await close()).toMatchObject({ result: false });
    await eventually(() => {
      // The browser passes over a request that comes before the page has heard the last answer.
      browser.send('Page.close').catch(() => undefined);
      return other.isDestroyed;
    }).toBe(true);
  });

  it('goes on in a new one where the old one can’t be restored', async () => {
    const other = createWindow();
    if (!(other instanceof DriverWindow)) throw new Error('Not a window of this driver.');
    await other.page.loadFile(entryPath, { fragment: 'place' });
    // Makes the window take the other way when it is shown again: a new page instead of the old
    // one.
    vi.spyOn(other.page, 'canRestoreWindow', 'get').mockReturnValue(false);
    // Noted now, because it is the old page whose end is checked below.
    const { targetId } = other.page;
    await other.page.runScript('window.mark = 1');
    other.hide();
    other.show();
    // The place in the address is carried over and the bridge is there again, but the mark is gone
    // with the old document. Inside a list its undefined arrives as null.
    await eventually(() => other.page.runScript('[location.hash, window.mark, typeof bridge]')).toEqual([
      '#place',
      null,
      'object',
    ]);
    // The session is fetched anew for each reading, since the window may have changed its page in
    // between.
    await eventually(async () => {
      const { targetInfos } = await (await driveBrowser(other)).send('Target.getTargets');
      return targetInfos.some((target) => target.targetId === targetId);
    }).toBe(false);
    // The end of the old page must not be taken for the closing of the window.
    expect(other.isDestroyed).toBe(false);
    other.destroy();
    await eventually(() => other.isDestroyed).toBe(true);
  });

  it('runs menu items by their keys', async () => {
    const used: unknown[] = [];
    platform.app.setMenu([
      {
        kind: 'submenu',
        label: 'File',
        items: [
          { kind: 'action', label: 'New', accelerator: 'Ctrl+Shift+K', run: (user) => used.push(user) },
        ],
      },
    ]);
    const browser = await driveBrowser(window);
    // On a Russian keyboard.
    const key = { key: 'Л', code: 'KeyK', windowsVirtualKeyCode: 75, modifiers: 2 + 8 };
    await eventually(async () => {
      // A busy page learns of its keys a little later.
      await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
      await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
      return used.at(0);
    }).toBe(window);
  });

  // The columns are the character, the key's place, its number, the bit for Shift, the page's
  // width afterwards and the number of places to press it in. Zooming in by 1.1 makes 800 pixels
  // 727, and zooming out to 0.9 makes them 888.
  it.each([
    ['“+” in Sweden', '+', 'Minus', 187, 0, 727],
    ['Shift and “+” in Germany', '*', 'BracketRight', 187, 8, 727],
    ['“-” in Germany', '-', 'Slash', 189, 0, 888],
    ['“-” on the 6 in France', '-', 'Digit6', 54, 0, 888],
    // Over a tab it belongs to the page.
    ['Shift and “-” in Japan', '=', 'Minus', 189, 8, 888, 1],
    ['“=” with letters in its place', 'ช', 'Equal', 187, 0, 727],
  ])('changes its zoom by %s, also in a tab', async (_name, key, code, keyCode, shift, width, places = 2) => {
    const roles = (['zoomIn', 'zoomOut', 'resetZoom'] as const).map(
      (role): MenuItem => ({ kind: 'role', role, label: '' }),
    );
    platform.app.setMenu(roles);
    // The script is a mere text that does nothing. Waiting for its answer lets the page hear of
    // the new menu's keys before the first press.
    await window.page.runScript('"The page knows of its keys."');
    const browser = await driveBrowser(window);
    const modifiers = 2 + shift;
    const pressed = { kind: 'key', action: 'down', key, code, keyCode, modifiers } as const;
    // The first press goes to the page itself, the second is sent as input of the window's views,
    // as from a tab. A row with one place leaves out the second.
    for (const press of [
      () =>
        browser.send('Input.dispatchKeyEvent', {
          type: 'rawKeyDown',
          key,
          code,
          windowsVirtualKeyCode: keyCode,
          modifiers,
        }),
      () => platform.views.sendInput(window, { ...pressed, location: 0, isRepeat: false }),
    ].slice(0, places)) {
      await press();
      await eventually(() => window.page.runScript('innerWidth')).toBe(width);
      // Back to 800 pixels after each press, so that the second starts from the same zoom as the
      // first and the next case does too.
      platform.app.useMenuItem({ kind: 'role', role: 'resetZoom', label: '' }, window);
      await eventually(() => window.page.runScript('innerWidth')).toBe(800);
    }
  });

  it('edits its texts and changes its zoom by the menu', async () => {
    const choose = (role: MenuRole) => platform.app.useMenuItem({ kind: 'role', role, label: '' }, window);
    await window.page.runScript(`{
      document.body.innerHTML = '<input value="text">';
      document.querySelector('input').focus();
    }`);
    // The items are chosen without waiting in between, so the outcome, an empty field, also shows
    // that the selection came before the cut.
    for (const role of ['selectAll', 'cut', 'zoomIn'] as const) choose(role);
    await eventually(() =>
      window.page.runScript(`[document.querySelector('input').value, innerWidth]`),
    ).toEqual(['', Math.round(800 / 1.1)]);
    // Undo takes back the cut, which brings the text into the field again, while the zoom is reset
    // by its own item.
    choose('undo');
    choose('resetZoom');
    await eventually(() =>
      window.page.runScript(`[document.querySelector('input').value, innerWidth]`),
    ).toEqual(['text', 800]);
  });
});
