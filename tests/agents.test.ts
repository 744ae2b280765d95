/*
 * Drives the whole application through its page, as a user would with mouse and keyboard. One long
 * test goes through two conversations in turn, and each step builds on what the earlier ones left
 * on the screen. What the agent says is read from the message items, by polling until the expected
 * words appear.
 */
import { expect, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { byId, eventually, pastePicture } from './harness';

it('talks to an agent, marks what it says behind the user’s back, and keeps conversations apart', async () => {
  const application = await launchApplication();
  const { page } = application;
  // Tries again when the element is drawn anew meanwhile.
  const click = (id: string) => page.locator(byId(id)).click();
  // The keys go to whatever has the focus, so the click on the input must come first.
  const say = async (text: string) => {
    await click('agent-user-chat-input');
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  const conversation = () =>
    page.$$eval('[data-slot="message-item"]', (items) => items.map((item) => item.textContent).join('\n'));
  const hears = (words: string) =>
    eventually(`"${words}"`, async () => (await conversation()).includes(words));
  try {
    // Language and place are set before the reload, so that the page starts anew with both.
    await page.evaluate(() => {
      localStorage.setItem('tessarin-locale', 'en-US');
      location.hash = '#agents';
    });
    await page.reload();
    await click('agent-session-tab-user');
    await page.waitForSelector(`${byId('agent-user-chat-input')}:not([aria-disabled="true"])`);

    // The picture is still on its way, and brings the conversation into being.
    await pastePicture(application, byId('agent-user-chat-input'));
    // Long enough for a busy machine to open the other tab.
    await say('silence 8');
    await hears('square.png');
    await hears('moment of silence');
    await click('agent-session-tab-reflection');
    // The other tab is in front now, so the sign of a running turn has to show on the user's tab.
    // This must be seen before the silence ends.
    await page.waitForSelector(`${byId('agent-session-tab-user')} [role="status"]`, { visible: true });
    await click('agent-session-tab-user');
    await hears('I am back.');

    await click('agent-session-new');
    await eventually('an empty conversation', async () => (await conversation()) === '');
    await say('reasoning');
    await hears('the answer is 42');
    // The stop button is hidden once the turn is over; only then is the conversation complete
    // enough to reload.
    await page.waitForSelector(byId('agent-user-chat-stop'), { hidden: true });

    await page.reload();
    await hears('the answer is 42');
    // The reload has to bring back the second conversation alone, without words of the first.
    expect(await conversation()).not.toContain('I am back.');
    await click('agent-session-pill-1');
    await hears('I am back.');

    await say('silence');
    // Makes sure that the turn is running before the agents' page is left.
    await page.waitForSelector(byId('agent-user-chat-stop'));
    await click('nav-assistant-button');
    // Leaving ends the turn, which changes the conversation once more.
    await new Promise((resolve) => setTimeout(resolve, 500));
    // The words came while another page was open, so the navigation has to mark them as unread.
    expect(await page.$(byId('nav-agents-unread-dot'))).not.toBeNull();
  } finally {
    // Runs after a failed step too, or the application would outlive the test.
    await application.stop();
  }
});
