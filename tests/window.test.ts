/*
 * Launches the application and checks how its window starts, moves between screens and keeps what
 * the user chose. Each test has a launch and a temporary folder of its own and cleans up in
 * `finally`: first the application stops, then the folder is removed. The second and third tests
 * also launch from that folder, so one can start the application again on the same data and the
 * other can prepare the browser's profile beforehand.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { byId, eventually, waitUntilConnected } from './harness';

it('starts on the assistant, returns from the settings to the same work screen, takes files there, and has a title in the user’s language', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-shared-'));
  const application = await launchApplication();
  const { page } = application;
  try {
    expect(new URL(page.url()).hash).toBe('#assistant');
    await page.evaluate(() => localStorage.setItem('tessarin-locale', 'en-US'));
    await page.reload();
    await eventually(
      'an English window title',
      async () => (await page.title()) === 'tessarin - Agent Workspace',
    );

    await waitUntilConnected(application);
    const workHash = await page.evaluate(async (assetFolder) => {
      const { id } = await window.reraviziVesktop.createTeam({
        title: 'Ferry',
        description: '',
        assetFolder,
      });
      location.hash = `#work?teamId=${id}`;
      // Read back from the location, so that the comparison after the settings uses the hash as
      // the browser writes it.
      return location.hash;
    }, folder);
    // The handle stays bound to this one element. If the pane were built anew on the way back, the
    // old element would be detached and no longer visible.
    const workScreen = await page.waitForSelector('[data-testid="kept-pane-work"]', { visible: true });
    await page.click('[data-testid="space-settings-trigger"]');
    await page.waitForSelector('[data-testid="nav-icon-rail"]', { hidden: true });
    await page.evaluate(() => history.back());
    await page.waitForSelector('[data-testid="nav-icon-rail"]', { visible: true });
    expect(new URL(page.url()).hash).toBe(workHash);
    expect(await workScreen?.isVisible()).toBe(true); // The same element as before.

    await page.waitForSelector('.work-tabs', { visible: true });
    /** How far the title runs into the tabs, and what the rail and a preview leave of the page. */
    const measure = async (width: number) => {
      await page.setViewport({ width, height: 760 });
      return page.evaluate(() => {
        // A missing element is replaced by the body. Without a rail the difference below would not
        // reach 320, so the check fails instead of throwing.
        const find = (selector: string) => document.querySelector(selector) ?? document.body;
        const title = find('.work-breadcrumb');
        const edgeOf = (selector: string) => find(selector).getBoundingClientRect().right;
        const middle = edgeOf('.work-page') - edgeOf('[data-testid="project-group-member-rail"]');
        // A title that fits has equal widths and gives 0. For the middle, a page ending at 640
        // beside a rail ending at 300 leaves 340, which is readable; a rail ending at 330 leaves
        // 310, which is not.
        return { covered: title.scrollWidth - title.clientWidth, isReadable: middle >= 320 };
      });
    };
    const roomy = { covered: 0, isReadable: true };
    expect(await measure(640)).toEqual(roomy);
    await page.evaluate(() => {
      const detail = { title: 'Notes', text: 'A thought', language: 'markdown' };
      window.dispatchEvent(new CustomEvent('tessarin:open-sidepanel-preview', { detail }));
    });
    await page.waitForSelector('.side-drawer', { visible: true });
    // The calls are awaited one after the other, as both set the width of the same page. The
    // preview stays open for the two of them.
    expect([await measure(1000), await measure(1160)]).toEqual([roomy, roomy]);
    // Ends the fixed size before the point for the drop is worked out.
    await page.setViewport(null);

    await page.evaluate(() => {
      location.hash += '&tab=files';
    });
    const files = await page.waitForSelector('[data-testid="team-files-workspace"]', { visible: true });
    const path = join(application.profileFolder, 'Résumé.txt');
    writeFileSync(path, 'a letter');
    // The drag goes through the browser's protocol because a script in the page could not hand
    // over a file by its path. The three events follow the order of a real drag and share one
    // point.
    const session = await page.createCDPSession();
    const place = (await files?.clickablePoint()) ?? { x: 0, y: 0 };
    const data = { items: [], files: [path], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, ...place, data });
    await page.waitForSelector('::-p-text(Uploaded 1 file)');
    await page.waitForSelector('::-p-text(Uploaded 1 file)');
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true });
  }
});

it('looks into the storage only behind its styles, and begins in the colour of the chosen theme', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-theme-'));
  // Not a constant: the test starts the application a second time on the same folder, and
  // `finally` has to stop the latest one.
  let application = await launchApplication({ folder });
  try {
    const { page, dataDirectory } = application;
    await page.evaluate(() => localStorage.setItem('kyt.theme', 'dark'));
    // Runs in each new document before the page's own scripts, so it takes effect with the reload
    // below.
    await page.evaluateOnNewDocument(() => {
      // The bridge script has looked there once there is a bridge.
      const areEarly = ['reraviziVesktop' in window];
      const { getItem } = Storage.prototype;
      Storage.prototype.getItem = function (key) {
        // Notes `true` for a look into the storage while the document has no style sheet yet. A
        // single `true`, or a bridge that was already there at the start, fails the test.
        areEarly.push(document.styleSheets.length === 0);
        return getItem.call(this, key);
      };
      Object.assign(window, { areEarly });
    });
    await page.reload();
    expect(await page.evaluate(() => new Set(Object(window).areEarly).has(true))).toBe(false);
    const preferences = join(dataDirectory, 'core/user.json');
    // The second launch can only know the theme from disk, so the file must hold it before the
    // application stops.
    await eventually(
      'the theme',
      () => existsSync(preferences) && /"dark"/.test(readFileSync(preferences, 'utf8')),
    );
    await application.stop();

    application = await launchApplication({ folder });
    const startPage = readFileSync(join(application.profileFolder, 'browser/tessarin.html'), 'utf8');
    const colours = await application.page.evaluate(async (source) => {
      // The stored start page is rendered in a frame of the running page, so that its computed
      // colour can be compared with that of the interface.
      const frame = document.createElement('iframe');
      frame.srcdoc = source;
      document.body.append(frame);
      await new Promise((resolve) => frame.addEventListener('load', resolve));
      const pages = [document.body, frame.contentDocument?.documentElement ?? frame];
      return pages.map((one) => getComputedStyle(one).backgroundColor);
    }, startPage);
    expect(colours).toEqual(['rgb(12, 15, 20)', 'rgb(12, 15, 20)']);
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true });
  }
});

it('saves what the user changes where pages may store nothing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-forgetful-'));
  // The preferences have to lie in the profile before the launch, as the browser reads them when
  // it starts.
  const settings = join(folder, 'profile/browser/Default');
  mkdirSync(settings, { recursive: true });
  const profile = { default_content_setting_values: { cookies: 2 } };
  writeFileSync(join(settings, 'Preferences'), JSON.stringify({ profile }));
  const application = await launchApplication({ folder });
  try {
    const { page } = application;
    // Shows that the setting took effect. Without this the test could pass with the storage still
    // open.
    await expect(page.evaluate(() => localStorage.length)).rejects.toThrow('denied');
    await waitUntilConnected(application);
    await page.click(byId('yolo-mode-indicator'));
    await page.waitForSelector(`${byId('yolo-mode-indicator')}[aria-pressed=true]`);
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true });
  }
});
