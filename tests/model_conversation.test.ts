/*
 * Adds a provider in the settings, talks with two of its models and restarts the application, with
 * a local model service at the other end. Desk holds the user's gestures for one running
 * application; the restart needs a new Desk, since the old one keeps the stopped application. The
 * service's answers tell how many messages and pictures it was given, so the expected texts show
 * how much of the conversation each request carried.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { SERVICE_KEY, startModelService } from '../src/daemon/testing/model_service';
import { byId, eventually, pastePicture } from './harness';

/** What a user does in the windows of an application that may be started again in between. */
class Desk {
  constructor(private readonly application: RunningApplication) {}

  get page() {
    return this.application.page;
  }

  /** Waits until the element stands still. */
  click(selector: string): Promise<void> {
    return this.page.locator(selector).click();
  }

  fill(id: string, text: string): Promise<void> {
    return this.page.locator(byId(id)).fill(text);
  }

  async waitUntilGone(selector: string): Promise<void> {
    await this.page.waitForSelector(selector, { hidden: true });
  }

  async open(route: string): Promise<void> {
    // Only the hash changes, so the page moves to another screen without being loaded again.
    await this.page.evaluate((hash) => {
      location.hash = hash;
    }, route);
  }

  async say(text: string): Promise<void> {
    // The keyboard types into whatever has the focus, so the field must get it first.
    await this.click(byId('assistant-textarea'));
    await this.page.keyboard.type(text);
    await this.page.keyboard.press('Enter');
  }

  async choose(model: string): Promise<void> {
    await this.click(byId('model-select-trigger'));
    // The test id joins provider and model, as in model-item-Local-endless, so this finds only
    // models of a provider named Local.
    await this.click(byId(`model-item-Local-${model}`));
  }

  /** Waits for the whole answer. */
  async hears(text: string): Promise<void> {
    // The order matters: before the answer begins there may be no stop button yet, and waiting for
    // it to go would succeed at once.
    await this.seesAnswer(text);
    await this.waitUntilGone(byId('assistant-stop-button'));
  }

  seesAnswer(text: string): Promise<true> {
    return eventually(text, async () => {
      const answers = await this.page.$$eval('[data-message-role="assistant"]', (items) =>
        items.map((item) => item.textContent),
      );
      // Only the latest answer counts, so an earlier one with the same words cannot pass. While
      // there is none, at(-1) is undefined and the polling goes on.
      return answers.at(-1)?.includes(text) || undefined;
    });
  }
}

it('talks with a model of a provider that the user has added, and goes on after a restart', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-models-'));
  const service = await startModelService();
  let application = await launchApplication({ folder });
  try {
    let desk = new Desk(application);
    await desk.page.evaluate(() => localStorage.setItem('tessarin-locale', 'en-US'));
    await desk.page.reload();

    await desk.open('#space-memory?tab=models');
    await desk.click(byId('capability-pill-providers'));
    await desk.click(byId('btn-create-provider'));
    await desk.click(byId('model-preset-custom'));
    await desk.fill('input-bind-account-alias', 'Local');
    // As many would write it; the service is found beside it, and its models with it.
    await desk.fill('input-bind-account-base-url', service.baseUrl.replace('/v1', ''));
    await desk.fill('input-bind-account-token', SERVICE_KEY);
    await desk.click(byId('btn-save-provider-account'));
    await desk.waitUntilGone('[role="dialog"]');

    await desk.open('#assistant');
    // Shows that the new provider's model has reached the composer, which the first message needs.
    await desk.page.waitForSelector('::-p-text(Local/steady)');
    await pastePicture(application, byId('assistant-textarea'));
    // Pasting finishes in its own time; a message sent before the name appears could go without
    // the picture.
    await desk.page.waitForSelector('::-p-text(square.png)');
    await desk.say('What is this?');
    await desk.hears('I was given 1 messages and 1 pictures. You said: What is this?');

    await desk.choose('endless');
    await desk.say('Tell me a story');
    // hears would not do here: it waits for the stop button to go, which is what the click below
    // brings about.
    await desk.seesAnswer('You said: Tell me a story');
    await desk.click(byId('assistant-stop-button'));
    // The service itself must notice the stop; a text that merely ceases to grow in the window
    // would not prove it.
    await eventually('the end of the request', () => service.requests.at(-1)?.wasStopped);
    await desk.waitUntilGone(byId('assistant-stop-button'));

    await desk.choose('steady');
    await desk.say('Thank you');
    // Two questions, their two answers and the new question make 5. The answer that was broken off
    // counts as well, and the picture of the first question is sent again.
    await desk.hears('I was given 5 messages and 1 pictures. You said: Thank you');

    await application.stop();
    application = await launchApplication({ folder });
    desk = new Desk(application);
    await desk.open('#assistant');
    // Nothing has been said since the restart, so this answer comes from the kept conversation.
    await desk.hears('You said: Thank you');
    await desk.say('Where were we?');
    // The answer to the thanks and the new question add two: 5 + 2 = 7.
    await desk.hears('I was given 7 messages and 1 pictures. You said: Where were we?');
    // By now this is the output of the second run, which worked with the provider as it was
    // stored.
    expect(application.output.join('')).not.toContain(SERVICE_KEY);
  } finally {
    await application.stop();
    await service.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
});
