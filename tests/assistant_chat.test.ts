/*
 * Talks to the assistant through the page of the running application: answers that grow, an
 * approval, a failure, a stopped turn, cleared pictures, and what is still there after a reload
 * and a restart. Messages are typed and sent as a user would, and a turn counts as ended when the
 * stop button has gone. Helpers made from the first `page` work only until the restart; after it
 * the test goes through `application.page`. Some buttons are found by their English names, so the
 * language is set first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { byId, eventually, pastePicture } from './harness';

async function openAssistant(page: Page): Promise<void> {
  // Set before the reload, which keeps the hash and lets the page start with both.
  await page.evaluate(() => {
    localStorage.setItem('tessarin-locale', 'en-US');
    location.hash = '#assistant';
  });
  await page.reload();
  await page.waitForSelector(`${byId('assistant-quick-card-1')}:enabled`, { visible: true });
}

it('holds a conversation with the assistant and finds it again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-chat-'));
  let application = await launchApplication({ folder });
  const { page } = application;
  const say = async (text: string) => {
    await page.click(byId('assistant-textarea'));
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  const answers = () =>
    page.$$eval('[data-message-role="assistant"]', (items) => items.map((item) => item.textContent));
  // An empty string while there is no answer yet, so that the polls can search it at once.
  const latestAnswer = async () => (await answers()).at(-1) ?? '';
  /** Waits for the running turn to end. */
  const settled = () => page.waitForSelector(byId('assistant-stop-button'), { hidden: true });
  try {
    await openAssistant(page);

    // Seen from inside the page: on a busy machine the answer may be whole before anyone outside looks.
    await page.evaluate((selector) => {
      // Holds the different lengths of the first answer, empty ones left out. Lengths of 4, 9 and
      // 15 make a size of 3, which passes the check for more than 2; an answer that came whole
      // would leave 1.
      const lengths = new Set<number>();
      Object.assign(window, { answerLengths: lengths });
      new MutationObserver(() => {
        const length = document.querySelector(selector)?.textContent?.length;
        if (length) lengths.add(length);
      }).observe(document.body, { subtree: true, childList: true, characterData: true });
    }, '[data-message-role="assistant"]');
    await say('Hello');
    await eventually('an answer that grows', () => page.evaluate('answerLengths.size > 2'));
    await settled();
    expect(await latestAnswer()).toContain('scripted agent');

    await say('approval');
    await page.locator('::-p-aria(Approve[role="button"])').click();
    // Until the turn goes on, nothing there can be stopped.
    await eventually('what was approved', async () => (await latestAnswer()).includes('Approved, and done.'));
    await settled();

    await say('turn-failure');
    await eventually('the failure’s words for those who hear the screen', () =>
      page.$eval(byId('answer-announcement'), ({ textContent }) => textContent?.includes('for show')),
    );

    await say('silence');
    await eventually('the last turn', async () => (await latestAnswer()).includes('moment of silence'));
    await page.click(byId('assistant-stop-button'));
    await settled();
    // Counted after the stop, so the reload has to bring back as many answers as the screen
    // showed, the stopped one included.
    const spoken = await answers();

    await page.reload();
    await eventually('the conversation', async () => (await answers()).length === spoken.length);
    expect(await latestAnswer()).toContain('moment of silence');
    // `$` looks once and does not wait, so by now no turn may seem to run.
    expect(await page.$(byId('assistant-stop-button'))).toBeNull();

    await page.type(byId('assistant-textarea'), 'Unsent words');
    await application.stop();
    application = await launchApplication({ folder });
    // The assistant is not on show: its screen comes behind the one that is.
    await application.page.waitForSelector(byId('assistant-textarea'));
    // The condition is the field's own text: while that is empty the poll goes on.
    await eventually('the unsent words', () =>
      application.page.$eval(byId('assistant-textarea'), (field) => 'value' in field && field.value),
    );
  } finally {
    await application.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
});

it('has no picture of a cleared conversation in the next message', async () => {
  const application = await launchApplication();
  const { page } = application;
  const field = byId('assistant-textarea');
  const countPictures = () => page.$$eval('[data-message-role="user"] img', ({ length }) => length);
  try {
    await openAssistant(page);
    const send = async () => {
      await page.waitForSelector(`${byId('assistant-send-button')}:enabled`);
      await page.click(byId('assistant-send-button'));
      // Exactly one, which is what the second call checks: a picture from the cleared conversation
      // would make two.
      await eventually('the picture', async () => (await countPictures()) === 1);
    };
    await pastePicture(application, field);
    await send();
    await page.waitForSelector(byId('assistant-stop-button'), { hidden: true });

    await page.locator('::-p-aria(Mention in the composer: square.png)').click();
    // The composer then holds two pictures, one mentioned from the sent message and one pasted
    // anew; only the latter may be left after the clearing.
    await pastePicture(application, field);
    await eventually('both pictures', () =>
      page.$$eval(`${field} [contenteditable=false]`, ({ length }) => length === 2),
    );
    await page.type(field, ' /clear');
    await page.keyboard.press('Enter');
    await page.locator('::-p-aria(Clear Context[role="button"])').click();
    await eventually('a new conversation', async () => (await countPictures()) === 0);
    await send();
  } finally {
    await application.stop();
  }
});
