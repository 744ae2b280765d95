/*
 * Drives the application's page through two flows that need services outside it, with made
 * services installed into the page in their place. One application is launched for both tests, so
 * they share its page and its data. The made services hang on the page's `window`, which is why
 * they go in after the last reload and why the tests move about by changing the hash alone. Each
 * test acts through the page and then checks what the page shows or what the made services noted.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { byId, eventually, waitUntilConnected } from './harness';
import { installMadeServices } from './made_services';

let application: RunningApplication;

beforeAll(async () => {
  application = await launchApplication();
  await waitUntilConnected(application);
  const { page } = application;
  await page.evaluate(() => {
    localStorage.setItem('tessarin-locale', 'en-US');
    location.hash = '#assistant';
  });
  await page.reload();
  await page.waitForSelector(byId('assistant-textarea'));
  await page.evaluate(installMadeServices);
});
afterAll(() => application.stop());

const click = (id: string) => application.page.locator(byId(id)).click();
const open = (hash: string) =>
  application.page.evaluate((wanted) => {
    location.hash = wanted;
  }, hash);
const confirmSignIn = () => application.page.evaluate(() => window.madeServices.confirmSignIn());
const sees = (text: string) => application.page.waitForSelector(`::-p-text(${text})`, { visible: true });

it('signs in with and without a code, also when nobody looks at it any more', async () => {
  const { page } = application;
  await open('#space-memory?tab=providers&provider=codex');
  // The window has read its providers before the made ones were there.
  await click('btn-refresh-capabilities');
  // This account only stands for the sign-in that is to come, and must not take the place of the real one.
  await click('provider-account-enabled-default');
  await click('detail-oauth-login-btn');
  await sees('ABCD-1234');
  await confirmSignIn();
  await sees('Signed in as acct_7f3');
  await click('btn-save-detail-config');
  await page.waitForSelector(byId('capability-detail-drawer'), { hidden: true });

  await open('#space-memory?tab=providers&provider=antigravity');
  await click('detail-oauth-login-btn');
  // `openedPages` keeps the entry of the first sign-in too, so 2 means that this second one has
  // opened its page. Closing the drawer earlier could come before the sign-in has begun.
  await eventually('the page of the provider', () =>
    page.evaluate(() => window.madeServices.openedPages.length === 2),
  );
  // The drawer goes before the confirmation, so the account has to arrive without the view that
  // asked for it.
  await click('btn-close-detail');
  await confirmSignIn();
  for (const name of ['codex', 'antigravity']) {
    await page.waitForSelector(`${byId(`provider-group-row-${name}`)} ::-p-text(1 account)`);
  }
  expect(await page.evaluate(() => window.madeServices.openedPages)).toEqual([
    'https://auth.openai.com/codex/device',
    'https://accounts.google.com',
  ]);
});

it('pairs a robot for a connector though the robots could not be listed', async () => {
  const { page, dataDirectory } = application;
  const teamId = await page.evaluate(async (assetFolder) => {
    const bridge = window.reraviziVesktop;
    // The defaults let an empty list of spaces give the id '' instead of a failed destructuring.
    const [{ id: spaceId = '' } = {}] = await bridge.listSpaces();
    const { id } = await bridge.createTeam({ spaceId, title: 'Press', description: '', assetFolder });
    return id;
  }, dataDirectory);
  await open(`#work?teamId=${teamId}&tab=conversation`);
  await click('project-rail-actions-trigger');
  await click('add-team-connector-btn');
  await click('channel-preset-feishu');
  await click('channel-create-next-btn');
  // Seeing the failed listing first makes sure that the pairing below starts from that state.
  await sees('The messenger does not answer.');
  await click('feishu-qr-start-btn');
  await page.waitForSelector(byId('feishu-qr-image'));
  await page.evaluate(() => window.madeServices.scan());
  await page.waitForSelector(byId('feishu-robot-option'));
  await click('channel-create-submit-btn');
  await sees('Connector activity');
  expect(await page.$(byId('team-connector-create-panel'))).toBeNull();
});
