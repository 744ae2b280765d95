/*
 * Lets fake windows answer the questions of `UnsavedWork` and checks whether it allows an end, and
 * what the user is asked first. Each page is asked twice at most in kind: a bare question that the
 * fake page answers by itself, then one carrying `lost`, which most tests answer through
 * `takeAnswer`. The id of the newest question ties such an answer to the promise that waits for
 * it.
 */
import { expect, it, vi } from 'vitest';
import { FakeWindow } from '../../../platform/testing/fake_window';
import type { LeavingQuestion } from '../../../shared/api/window_records';
import { createTestBinding } from '../../openservice/testing/test_binding';
import { createTestBrowser } from '../browser/testing/test_browser';
import { UnsavedWork } from './unsaved_work';

const newestQuestion = ({ page }: FakeWindow) => page.sent.at(-1)?.[1] as LeavingQuestion | undefined;

/** A window whose page would lose this; without anything it doesn't even answer. */
function openWindow(unsavedWork: UnsavedWork, lost?: string[], use = {}) {
  const window = new FakeWindow();
  const send = window.page.send.bind(window.page);
  window.page.send = (channel, question) => {
    send(channel, question);
    const { id, lost: all } = question as LeavingQuestion;
    // Only the bare question is answered here. An empty `lost` array in a question is truthy too,
    // so a question about ending work also stays open for the test to answer.
    if (lost && !all) queueMicrotask(() => unsavedWork.takeAnswer({ id, lost, ...use }));
  };
  return { window, binding: createTestBinding({ window }) };
}

it('puts what all windows and their web pages would lose to the user at once', async () => {
  const unsavedWork = new UnsavedWork();
  const first = openWindow(unsavedWork, ['New trigger']);
  const second = openWindow(unsavedWork, ['New member', 'New trigger']);
  const idle = openWindow(unsavedWork, []);
  const { browser, views } = createTestBrowser();
  await browser.openTab({ url: 'https://a.example/' });
  const [view] = views.fromPartition('persist:inapp-browser').views;
  if (view) view.isUnsaved = true;
  second.binding.inAppBrowser = browser;
  // Both the first and the second window would lose something; the focused one is chosen to ask
  // for all of them.
  second.window.isFocused = true;
  const bindings = [first, second, idle].map(({ binding }) => binding);

  // The names follow the order of the bindings, with the web page after its own window's names.
  // `New trigger` is held by two windows but listed once.
  for (const mayLeave of [false, true]) {
    const closing = unsavedWork.mayClose(bindings);
    await expect
      .poll(() => newestQuestion(second.window)?.lost)
      .toEqual(['New trigger', 'New member', 'https://a.example/']);
    unsavedWork.takeAnswer({ id: newestQuestion(second.window)?.id, mayLeave });
    expect(await closing).toBe(mayLeave);
  }
  // A reload leaves the tabs alone.
  const reload = unsavedWork.mayReload(bindings);
  await expect.poll(() => newestQuestion(second.window)?.lost).toEqual(['New trigger', 'New member']);
  // Without its page there is nothing left to lose.
  second.window.page.processGone.emit('crashed');
  // The end of the page resolves the open question without an answer, and only an explicit
  // `mayLeave: false` keeps the windows.
  expect(await reload).toBe(true);
  expect(await unsavedWork.isUserAway([first.binding])).toBe(false);
  expect(await unsavedWork.mayClose([idle.binding])).toBe(true);
});

it('asks in a main window that answers before agents are cut off', async () => {
  const unsavedWork = new UnsavedWork();
  const [file, main, silent] = [
    openWindow(unsavedWork, []),
    openWindow(unsavedWork, []),
    openWindow(unsavedWork),
  ];
  // A browser is what makes a window a main one. The file window comes first in the list, yet the
  // question goes to `main`.
  for (const { binding } of [main, silent]) binding.inAppBrowser = createTestBrowser().browser;
  const ending = unsavedWork.mayClose([file.binding, main.binding], true);
  await expect.poll(() => newestQuestion(main.window)).toMatchObject({ lost: [], endsWork: true });
  unsavedWork.takeAnswer({ id: newestQuestion(main.window)?.id, mayLeave: false });
  expect(await ending).toBe(false);

  // With no main window among the bindings, the choice falls back to the whole list, here the file
  // window.
  const lastEnding = unsavedWork.mayClose([file.binding], true);
  await expect.poll(() => newestQuestion(file.window)).toMatchObject({ lost: [], endsWork: true });
  unsavedWork.takeAnswer({ id: newestQuestion(file.window)?.id, mayLeave: false });
  expect(await lastEnding).toBe(false);

  vi.useFakeTimers();
  const silentEnding = unsavedWork.mayClose([silent.binding], true);
  // Enough for all the waiting: 1,000 ms for the first question, then rounds of 1,000 ms plus a
  // pause of 100 ms, started until 10,000 ms have passed. The tenth round starts at 9,900 ms, so
  // it is over after about 12,000 ms.
  await vi.advanceTimersByTimeAsync(15_000);
  vi.useRealTimers();
  expect(await silentEnding).toBe(true);
});

it('names the files that would not come to their end', async () => {
  const unsavedWork = new UnsavedWork();
  const { window, binding } = openWindow(unsavedWork, []);
  binding.inAppBrowser = createTestBrowser().browser;
  // No page would lose anything, so the download alone brings up the question and `areDownloads`
  // is true.
  const ending = unsavedWork.mayClose([binding], false, ['film.zip']);
  await expect.poll(() => newestQuestion(window)).toMatchObject({ lost: ['film.zip'], areDownloads: true });
  unsavedWork.takeAnswer({ id: newestQuestion(window)?.id, mayLeave: false });
  expect(await ending).toBe(false);
});

it('ends a dictation with its window, which goes when the words are in their draft', async () => {
  const unsavedWork = new UnsavedWork();
  const window = new FakeWindow();
  const binding = createTestBinding({ window });
  // Counts down with each question that has an id. At 2, the first two answers still report a
  // dictation and the third reports none, which gives the sequence expected below.
  let questionsUntilWords = 2;
  const asked: unknown[] = [];
  window.page.send = (channel, value) => {
    const { id, lost } = (value ?? {}) as LeavingQuestion;
    asked.push(lost ?? channel);
    if (!id) return;
    const isDictating = questionsUntilWords > 0;
    questionsUntilWords -= 1;
    const answer = lost ? { mayLeave: false } : { isDictating, lost: isDictating ? ['Voice Input'] : [] };
    queueMicrotask(() => unsavedWork.takeAnswer({ id, ...answer }));
  };
  const [question, end] = ['desktop:leaving-question', 'desktop:window-minimized'];
  expect(await unsavedWork.mayClose([binding])).toBe(true);
  expect(asked.splice(0)).toEqual([question, end, question, end, question]);
  // `mayReload` grants no time for the words by default, so the first answer's `Voice Input`
  // counts as lost at once. The second question only checks that the page can hear, and the third
  // goes to the user, who stays.
  questionsUntilWords = 1;
  expect(await unsavedWork.mayReload([binding])).toBe(false);
  expect(asked).toEqual([question, question, ['Voice Input']]);
});

it('waits only a moment for a page that has no answer', async () => {
  const unsavedWork = new UnsavedWork();
  const { binding } = openWindow(unsavedWork);
  // Not awaited yet, so both calls wait through the same second. Silence counts as nothing to lose
  // but also as just used: closing is allowed, while the user isn't taken to be away.
  const isUserAway = unsavedWork.isUserAway([binding]);
  expect(await unsavedWork.mayClose([binding])).toBe(true);
  // Its user may be writing already.
  expect(await isUserAway).toBe(false);
});

// Away begins at 300,000 ms unused, so 600,000 passes and 60,000 doesn't. Writing is asked about
// the last 5,000 ms, which 100 falls into; a missing `unwrittenMs` counts as never written.
it.each([
  ['left', { unusedMs: 600_000, unwrittenMs: 600_000 }, true, false],
  ['reads in', { unusedMs: 60_000 }, false, false],
  ['writes in', { unusedMs: 100, unwrittenMs: 100 }, false, true],
])('knows a window that the user %s', async (_what, use, isAway, isWriting) => {
  const unsavedWork = new UnsavedWork();
  const { binding } = openWindow(unsavedWork, [], use);
  const answers = [
    await unsavedWork.isUserAway([binding]),
    await unsavedWork.isWriting([binding], performance.now() - 5000),
  ];
  expect(answers).toEqual([isAway, isWriting]);
});
