import { expect, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { eventually, waitUntilConnected } from './harness';

it('starts on the assistant, returns from the settings to the same work screen, and has a title in the user’s language', async () => {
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
      return location.hash;
    }, application.dataDirectory);
    const workScreen = await page.waitForSelector('[data-testid="kept-pane-work"]', { visible: true });
    await page.click('[data-testid="space-settings-trigger"]');
    await page.waitForSelector('[data-testid="nav-icon-rail"]', { hidden: true });
    await page.evaluate(() => history.back());
    await page.waitForSelector('[data-testid="nav-icon-rail"]', { visible: true });
    expect(new URL(page.url()).hash).toBe(workHash);
    expect(await workScreen?.isVisible()).toBe(true); // The same element as before.
  } finally {
    await application.stop();
  }
});
