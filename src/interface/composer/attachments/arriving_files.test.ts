import { beforeEach, expect, it, vi } from 'vitest';
import { createDraftEditor } from '../draft/draft_editor';
import type { DraftPart } from '../draft/draft_parts';
import { createArrivingFiles } from './arriving_files';

const image: DraftPart = { type: 'image', attachmentId: 'i', name: 'a.png', mimeType: 'image/png' };

let editor: ReturnType<typeof createDraftEditor>;
let files: ReturnType<typeof createArrivingFiles>;
const send = vi.fn();

beforeEach(() => {
  send.mockReset();
  editor = createDraftEditor();
  editor.adopt([], 'here');
  files = createArrivingFiles();
});

/** Pastes one file; the answer brings it in. */
function paste(): (parts: DraftPart[]) => Promise<void> {
  let bring = (_: DraftPart[]) => {};
  const upload = new Promise<DraftPart[]>((resolve) => {
    bring = resolve;
  });
  files.add(editor.insertionPoint(), upload, 1);
  return async (parts) => {
    bring(parts);
    await new Promise((done) => setTimeout(done, 5));
  };
}

it('sends a message with the pictures that were pasted right before', async () => {
  const [bringFirst, bringSecond] = [paste(), paste()];
  files.send(send);
  expect(files.arrival.get()).toBe('sent when there');
  await bringFirst([image]);
  expect(send).not.toHaveBeenCalled();
  await bringSecond([image]);
  expect(send).toHaveBeenCalledOnce();
  expect(files.arrival.get()).toBe('none');
  files.send(send);
  expect(send).toHaveBeenCalledTimes(2);
});

it.each([
  ['a file was refused', () => [], () => {}],
  ['the user is in another conversation', () => [image], () => editor.adopt([], 'there')],
  ['the user writes on', () => [image], () => files.keep()],
])('keeps the message when %s', async (_, parts, change) => {
  const bring = paste();
  files.send(send);
  change();
  await bring(parts());
  expect(send).not.toHaveBeenCalled();
});
