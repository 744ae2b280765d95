/*
 * Checks when a message goes out, or stays in the draft, while files or spoken words are on their
 * way. Each test gets a new editor and a new tracker, and settles the uploads by hand to fix the
 * order of events.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createDraftEditor } from '../draft/draft_editor';
import type { DraftPart } from '../draft/draft_parts';
import { createArrivingFiles } from './arriving_files';

const image: DraftPart = { type: 'image', attachmentId: 'i', name: 'a.png', mimeType: 'image/png' };

let editor: ReturnType<typeof createDraftEditor>;
let files: ReturnType<typeof createArrivingFiles>;
const send = vi.fn();
// A message that has waited is sent from a timer, so the tests decide when that timer runs.
vi.useFakeTimers();

beforeEach(() => {
  send.mockReset();
  editor = createDraftEditor();
  editor.adopt([], 'here');
  files = createArrivingFiles();
});

/** Gives one file; the answer brings it in. */
function give(count?: number): (parts: DraftPart[] | null) => Promise<void> {
  let bring = (_: DraftPart[] | null) => {};
  const upload = new Promise<DraftPart[] | null>((resolve) => {
    bring = resolve;
  });
  // The insertion point belongs to the conversation adopted above, and counts as here until
  // another one is adopted.
  files.add(editor.insertionPoint(), upload, count);
  return async (parts) => {
    bring(parts);
    // Lets the promise handlers run as well as the timer that they set.
    await vi.runAllTimersAsync();
  };
}

it('sends a message with the pictures that were pasted right before', async () => {
  // Both are given before the message is sent, so it waits for both.
  const [bringFirst, bringSecond] = [give(1), give(1)];
  files.send(send);
  expect(files.arrival.get()).toBe('sent when there');
  // The first file has made it.
  expect(files.show('session')).toBe(false);
  await bringFirst([image]);
  expect(send).not.toHaveBeenCalled();
  await bringSecond([image]);
  expect(send).toHaveBeenCalledOnce();
  expect(files.arrival.get()).toBe('none');
  files.send(send);
  expect(send).toHaveBeenCalledTimes(2);
});

// With a count of 1, an empty list is too short and keeps the message. Without a count, null is
// what marks the failure. In the row with the same draft, showing "a" ties the message to that
// session and showing "b" then gives it up.
it.each([
  ['a file was refused', 1, [], () => {}],
  ['the upload of chosen files failed', undefined, null, () => {}],
  ['the user is in another conversation', 1, [image], () => editor.adopt([], 'there')],
  ['the user is in another one with the same draft', 1, [image], () => ['a', 'b'].map(files.show)],
  ['the user writes on', 1, [image], () => files.keep()],
])('keeps the message when %s', async (_, count, parts, change) => {
  const bring = give(count);
  files.send(send);
  change();
  await bring(parts);
  expect(send).not.toHaveBeenCalled();
});

it.each([
  ['sends a message with the words that were being written down', true, 1],
  ['keeps a message whose words have failed', false, 0],
])('%s', async (_, isThere, sent) => {
  const tellArrival = files.expectWords({ isHere: () => true });
  // Words alone don't count as arriving files. They show only once a message waits for them.
  expect(files.arrival.get()).toBe('none');
  files.send(send);
  expect([files.arrival.get(), send.mock.calls.length]).toEqual(['sent when written down', 0]);
  const isKept = tellArrival(isThere);
  await vi.runAllTimersAsync();
  expect([isKept, send.mock.calls.length]).toEqual([!isThere, sent]);
});

it('waits for files that the user has chosen, but not for him to choose them', async () => {
  let expectFiles = (_: number) => {};
  let bring = (_: DraftPart[]) => {};
  void files.choose(editor.insertionPoint(), (expect) => {
    expectFiles = expect;
    return new Promise((resolve) => {
      bring = resolve;
    });
  });
  files.send(send);
  // The picker is open but nothing is chosen, so there is nothing to wait for.
  expect(send).toHaveBeenCalledOnce();
  // From here on the insertion point is expected, and the next message has to wait.
  expectFiles(1);
  files.send(send);
  expect(send).toHaveBeenCalledOnce();
  bring([image]);
  await vi.runAllTimersAsync();
  expect(send).toHaveBeenCalledTimes(2);
});
