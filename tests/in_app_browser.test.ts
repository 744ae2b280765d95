/*
 * Serves two small pages on this machine and uses them in the in-app browser as a user would:
 * typing an address, following a link, writing, copying and going back. The view shows a page as a
 * picture on a canvas, so the test cannot look into the page's document. It reads the tab's title,
 * the address bar and a pixel instead, and the pages are made to show there what reached them.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { byId, eventually } from './harness';

/** Pages with one thing that fills them; their titles tell what happened. */
const pages: Readonly<Record<string, string>> = {
  '/': '<title>Start</title><a href="/form" style="position:fixed;inset:0;background:rgb(0,128,0)"></a>',
  '/form': `<title>Form</title>
    <textarea oninput="document.title = this.value" style="position:fixed;inset:0;width:100%"></textarea>`,
};

const server = createServer(({ url = '' }, response) => {
  // An unknown path, such as that of an icon, gets an empty page instead of an error.
  response.setHeader('content-type', 'text/html').end(`<!doctype html>${pages[url] ?? ''}`);
});
// Port 0 lets the system choose a free one, which can be asked for only once the server listens.
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => server.close());

it('opens a page, follows a link in it, takes what is typed and goes back', async () => {
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const application = await launchApplication();
  const { page } = application;
  const show = async (id: string) => page.waitForSelector(byId(id), { visible: true });
  const showsTab = (title: string) =>
    eventually(`a tab "${title}"`, () =>
      page.$$eval(
        '[data-testid^="inapp-browser-tab-tab_"]',
        (tabs, wanted) => tabs.some((tab) => tab.textContent === wanted),
        title,
      ),
    );
  const showsAddress = (address: string) =>
    eventually(`the address ${address}`, () =>
      page.$eval(
        byId('inapp-browser-address-bar'),
        (field, wanted) => field instanceof HTMLInputElement && field.value === wanted,
        address,
      ),
    );
  /** The colour in the middle of the picture. */
  const readColour = () =>
    page.$eval(`${byId('inapp-browser-view')} canvas`, (canvas) => {
      // The empty string equals no colour, so the polling goes on until there is a picture.
      if (!(canvas instanceof HTMLCanvasElement) || canvas.width === 0) return '';
      const probe = new OffscreenCanvas(1, 1).getContext('2d');
      // Moves the middle of the picture onto the only pixel of the probe: a canvas of 800 by 600
      // is drawn at -400, -300, so its point 400, 300 lands at 0, 0.
      probe?.drawImage(canvas, -canvas.width / 2, -canvas.height / 2);
      // Leaves out the fourth value, alpha; the start page's green becomes "0,128,0".
      return probe?.getImageData(0, 0, 1, 1).data.slice(0, 3).join() ?? '';
    });
  try {
    await page.evaluate(() => {
      location.hash = '#browser';
    });
    await (await show('browser-empty-address-input'))?.click();
    // Typed without its scheme, which the address bar must nevertheless show later.
    await page.keyboard.type(site.replace('http://', ''));
    await page.keyboard.press('Enter');
    await showsTab('Start');
    // The title may arrive before the picture, so the picture is awaited by itself.
    await eventually('the page’s green', async () => (await readColour()) === '0,128,0');

    const view = await show('inapp-browser-view');
    // A click goes to the middle of the element, and the link fills the page, so it cannot miss.
    // The same holds for the text field of the form.
    await view?.click();
    await showsTab('Form');
    await showsAddress(`${site}/form`);
    await view?.click();
    await page.keyboard.type('Hello, 你好');
    await showsTab('Hello, 你好');

    const pressWithControl = async (key: 'a' | 'c' | 'l' | 'v') => {
      await page.keyboard.down('Control');
      await page.keyboard.press(key);
      await page.keyboard.up('Control');
    };
    await pressWithControl('a');
    await pressWithControl('c');
    await pressWithControl('l');
    // The copied text may take a while to reach the clipboard, so pasting is repeated. Selecting
    // everything first makes each try replace the one before instead of adding to it.
    await eventually('the copied text', async () => {
      await pressWithControl('a');
      await pressWithControl('v');
      return page.$eval(
        byId('inapp-browser-address-bar'),
        (field) => field instanceof HTMLInputElement && field.value === 'Hello, 你好',
      );
    });

    await (await show('browser-history-back'))?.click();
    await showsTab('Start');
    await showsAddress(`${site}/`);
    await eventually('the page’s green again', async () => (await readColour()) === '0,128,0');
  } finally {
    await application.stop();
  }
});
