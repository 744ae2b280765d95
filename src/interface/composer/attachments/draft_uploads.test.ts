import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { getComposerTexts } from '../composer_texts';
import { createDraftUploads } from './draft_uploads';
import { explainRefusal } from './refused_files';

it('uploads what is pasted meanwhile, too, and goes on telling what was refused', async () => {
  const finish: (() => void)[] = [];
  scriptBridge({
    async uploadAttachmentBytes({ fileName, sessionId }) {
      await new Promise<void>((resolve) => finish.push(resolve));
      if (fileName === 'big.md') throw Object.assign(new Error('no'), { code: 'PAYLOAD_TOO_LARGE' });
      const id = `${fileName} in ${sessionId}`;
      const stored = { attachmentId: id, name: fileName ?? '', mimeType: 'text/plain', sizeBytes: 1 };
      return { canceled: false, attachments: [{ ...stored, contentHash: 'h', createdAtUnixMs: 1 }] };
    },
  });
  let sessionId = 's';
  const [here, elsewhere] = [Symbol(), Symbol()];
  const place = atom(here);
  const uploads = createDraftUploads(async () => ({ projectId: 'p', sessionId }), place);
  const [first, second] = ['big.md', 'b.txt'].map((name) => uploads.paste([new File(['x'], name)]));
  await expect.poll(() => finish.length).toBe(1);
  // The user is elsewhere by now.
  sessionId = 'other';
  place.set(elsewhere);
  finish[0]?.();
  expect(await first).toEqual([]);
  await expect.poll(() => finish.length).toBe(2);
  finish[1]?.();
  expect(await second).toMatchObject([{ attachmentId: 'b.txt in s' }]);
  const listMissing = () => uploads.missing.get().map((file) => explainRefusal(file, getComposerTexts()));
  expect([uploads.isUploading.get(), listMissing()]).toEqual([false, []]);
  // The refusal is told where it happened, until the file is tried again or the message has gone.
  place.set(here);
  const told = ['“big.md”太大，这类文件最大 512 KB。'];
  expect(listMissing()).toEqual(told);
  const again = ['big.md', 'c.txt'].map((name) => uploads.paste([new File(['x'], name)]));
  for (const index of [2, 3]) {
    await expect.poll(() => finish.length).toBe(index + 1);
    expect(listMissing()).toEqual(told);
    finish[index]?.();
  }
  await Promise.all(again);
  expect(listMissing()).toEqual(told);
  uploads.forgetMissing(here);
  expect(listMissing()).toEqual([]);
});

it('brings the files of a draft along into the session that it is sent to, or says which one can’t come', async () => {
  const bytes = { ada: 'Hello', gone: null };
  scriptBridge({
    async readAttachment({ attachmentId, sessionId }) {
      const text = sessionId === 'old' ? bytes[attachmentId as keyof typeof bytes] : null;
      if (text) return { ok: true, mime: 'text/plain', bytes: new TextEncoder().encode(text) };
      return { ok: false, errorCode: 'NOT_FOUND', message: 'It is gone' };
    },
    async uploadAttachmentBytes({ fileName = '', sessionId, bytes: given }) {
      const attachmentId = `${new TextDecoder().decode(given)} in ${sessionId}`;
      const stored = { name: fileName ?? '', mimeType: 'text/plain', sizeBytes: 5, contentHash: 'h' };
      return { canceled: false, attachments: [{ attachmentId, ...stored, createdAtUnixMs: 1 }] };
    },
  });
  const uploads = createDraftUploads(async () => ({ projectId: 'p', sessionId: 'new' }), atom(Symbol()));
  const fileOf = (attachmentId: string, sessionId: string) =>
    ({ type: 'file', attachmentId, name: `${attachmentId}.txt`, mimeType: 'text/plain', sessionId }) as const;
  const here = [{ type: 'text', text: 'Read ' } as const, fileOf('here', 'new')];
  expect(await uploads.bringAlong(here)).toBe(here);
  expect(await uploads.bringAlong([...here, fileOf('ada', 'old')])).toEqual([
    ...here,
    { ...fileOf('Hello in new', 'new'), name: 'ada.txt' },
  ]);
  expect(await uploads.bringAlong([...here, fileOf('gone', 'old')])).toBe(null);
  expect(uploads.missing.get()).toMatchObject([{ name: 'gone.txt', message: 'It is gone' }]);
});
