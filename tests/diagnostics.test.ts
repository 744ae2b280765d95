/*
 * Checks two places where the application shows its own workings: the inspector of the last model
 * call and the page's log of bridge calls. Both tests send a recognisable secret and then look for
 * its masked trace. The inspector needs a finished chat, so the first test waits for one before it
 * opens anything.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { eventually, waitUntilConnected } from './harness';

let application: RunningApplication;
beforeAll(async () => {
  application = await launchApplication();
  await waitUntilConnected(application);
});
afterAll(() => application.stop());

it('inspects the last model call in debug mode, without its passwords', async () => {
  const { page } = application;
  await page.evaluate(async () => {
    const bridge = window.reraviziVesktop;
    const [{ id: projectId = '' } = {}] = await bridge.listProjects();
    const { sessionId = '' } = await bridge.createSession({ projectId });
    // Made before startChat, so that a quick answer cannot complete unheard.
    const ended = new Promise<void>((resolve) => {
      bridge.onChatStreamEvent(({ type }) => type === 'completed' && resolve());
    });
    await bridge.startChat({
      requestId: 'login',
      sessionId,
      projectId,
      userPrompt: 'Log in with {"password":"hunter2","user":"Ann"}',
      spaceId: 'spc_default_workstation',
      mode: 'solo',
    });
    await ended;
    // Marked as the context usage ring of a composer is.
    document.body.insertAdjacentHTML(
      'beforeend',
      '<button id="ring" data-debug-inspect="turn-context" style="position:fixed;top:50%">ring</button>',
    );
  });
  // In the text field, where a window begins, the arrows move the caret.
  await page.focus('#ring');
  const keys = ['ArrowRight', 'ArrowLeft', 'ArrowDown', 'ArrowUp'] as const;
  // The four keys are pressed twice over, in this order, before the click with Alt.
  for (const key of [...keys, ...keys]) await page.keyboard.press(key);
  await page.keyboard.down('Alt');
  await page.click('#ring');
  await page.keyboard.up('Alt');
  // A missing section gives undefined and an empty one an empty string; both keep the polling
  // going.
  const shown = await eventually('the capture', () =>
    page.evaluate(() => document.querySelector('[data-testid="debug-mode-section-messages"]')?.textContent),
  );
  // Only the password's value is replaced; the key and the user's name must remain readable.
  expect(shown).toContain('Log in with {"password":[REDACTED],"user":"Ann"}');
});

it('logs the calls of the page without what it copies', async () => {
  const log = await application.page.evaluate(async () => {
    await Reflect.get(window, '__desktopBridgeOverride').writeClipboardText('pair-token-5f2a');
    return JSON.stringify(window.__tessarinPerf?.ipcLog);
  });
  // The log names type and length in place of the argument: pair-token-5f2a has 15 characters.
  expect(log).toContain('"method":"writeClipboardText","argsSummary":"string(15)"');
  expect(log).not.toContain('5f2a');
});
