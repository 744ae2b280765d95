// node scripts/benchmark_browser_view.mjs [rounds]: how many pictures a second the in-app browser draws of a page
// that moves, beside a bare screencast of the same page.
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer from 'puppeteer-core';
import { buildChanged } from './build.mjs';
import { launchApplication } from './launch_application.mjs';
import { setUp } from './setup.mjs';

const ROUND_MS = 4_000;
const rounds = Number(process.argv[2] ?? 5);
/**
 * Sorts a copy, so the counts keep their order. With an even number of values it takes the upper
 * of the middle two: of four values, index 2, the third smallest.
 */
const median = (values) => values.toSorted((left, right) => left - right)[Math.floor(values.length / 2)];

/**
 * The box moves 200 pixels a second and starts over after 800, so one pass takes 4,000 ms, the
 * length of a round. Each step requests the next frame, so the page keeps changing.
 */
const movingPage = `<!doctype html><title>moving</title><body>${'Words that stand still. '.repeat(200)}
  <div style="position: fixed; top: 0; width: 200px; height: 200px; background: teal; will-change: transform"></div>
  <script>
    const [box] = document.getElementsByTagName('div');
    const move = (time) => {
      box.style.transform = 'translateX(' + ((time / 5) % 800) + 'px)';
      requestAnimationFrame(move);
    };
    move(0);
  </script>`;

/** Joins the browser that shows the tabs. */
async function connectToTabs(profileFolder) {
  // The names are relative to the profile folder, hence the join below. A port file outside a
  // `browser-views` path doesn't match, since it would lead to another browser.
  const file = readdirSync(profileFolder, { recursive: true }).find((name) =>
    /browser-views.*DevToolsActivePort$/.test(name),
  );
  const [port] = readFileSync(join(profileFolder, file), 'utf8').split('\n');
  return puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
}

async function countBareImages(session) {
  let images = 0;
  const count = ({ sessionId }) => {
    images += 1;
    // The browser holds back further frames until earlier ones are acknowledged, so without this
    // the count would soon stand still. A failed acknowledgement is swallowed, as an unhandled
    // rejection would end the script.
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined);
  };
  session.on('Page.screencastFrame', count);
  await session.send('Page.startScreencast', { format: 'jpeg', quality: 85, everyNthFrame: 1 });
  await wait(ROUND_MS);
  await session.send('Page.stopScreencast');
  session.off('Page.screencastFrame', count);
  return images;
}

process.env.TESSARIN_BROWSER_PATH = setUp();
await buildChanged();
const site = createServer((_request, response) => {
  response.setHeader('content-type', 'text/html').end(movingPage);
});
// Port 0 lets the system choose a free one, so the address can be read only once the server
// listens.
await new Promise((resolve) => site.listen(0, '127.0.0.1', resolve));
const address = `http://127.0.0.1:${site.address().port}/`;
const application = await launchApplication();
try {
  const { page, profileFolder } = application;
  await page.evaluate((url) => {
    window.drawnImages = 0;
    // Both drawing paths are wrapped before the tab opens, and both raise one counter. The
    // originals run with the caller's `this`, so the pictures still appear.
    const { transferFromImageBitmap } = ImageBitmapRenderingContext.prototype;
    ImageBitmapRenderingContext.prototype.transferFromImageBitmap = function draw(bitmap) {
      window.drawnImages += 1;
      transferFromImageBitmap.call(this, bitmap);
    };
    // A movement runs as a video.
    const { requestVideoFrameCallback } = HTMLVideoElement.prototype;
    HTMLVideoElement.prototype.requestVideoFrameCallback = function follow(listener) {
      return requestVideoFrameCallback.call(this, (...frame) => {
        window.drawnImages += 1;
        listener(...frame);
      });
    };
    location.hash = '#browser';
    return window.reraviziVesktop.openInAppBrowserTab({ url });
  }, address);
  // The rounds begin only when pictures are arriving, so the start of the tab isn't measured.
  await page.waitForFunction(() => window.drawnImages > 5, { timeout: 60_000 });
  const tabs = await connectToTabs(profileFolder);
  const tab = (await tabs.pages()).find((candidate) => candidate.url() === address);
  const session = await tab.createCDPSession();
  const show = (isShown) =>
    page.evaluate((isVisible) => window.reraviziVesktop.setInAppBrowserTabsVisible(isVisible), isShown);

  const images = { view: [], bare: [] };
  // Both ways are measured in turn within a round, so a slow spell of the machine touches both.
  for (let round = 0; round < rounds; round += 1) {
    await show(true);
    await wait(500);
    // The counter is never reset, so a round's result is a difference. The half second before it
    // leaves out the tab's return to view.
    const before = await page.evaluate(() => window.drawnImages);
    await wait(ROUND_MS);
    images.view.push((await page.evaluate(() => window.drawnImages)) - before);
    await show(false);
    images.bare.push(await countBareImages(session));
  }
  // A median of 240 pictures in 4 seconds gives 60.0.
  const perSecond = (counts) => (median(counts) / (ROUND_MS / 1000)).toFixed(1);
  console.log(
    `Pictures a second, median of ${rounds}: in the application ${perSecond(images.view)}, bare ${perSecond(images.bare)}.`,
  );
  await tabs.disconnect();
} finally {
  await application.stop();
  site.close();
}
