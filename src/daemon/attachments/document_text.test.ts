import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { AttachmentStore } from './attachment_store';
import { readAttachments } from './document_text';

test('a document is read again after nobody could read it, and no more once its text is known', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-documents-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const attachments = new AttachmentStore(folder);
  // The ending alone makes it a document. Its bytes mustn't decode as text, or `readDocument`
  // would return null without asking the reader.
  const file = { name: 'letter.docx', mimeType: '', bytes: Buffer.from([0, 1, 2]) };
  const { id } = attachments.add('s', file);
  const known: unknown[] = [];
  // Null and text that isn't JSON count as unread, so nothing is kept. The third answer is a valid
  // document, though an empty one: it is kept, and the fourth is never asked for.
  for (const answer of [null, 'Segmentation fault', '{"text":"","pages":0}', '{"text":"Late","pages":1}']) {
    const reader = async () => (answer === null ? null : Buffer.from(answer));
    await readAttachments(attachments, 's', [id], new AbortController().signal, reader);
    known.push(attachments.textOf('s', id));
  }
  const damaged = { text: '', pages: 0 };
  expect(known).toEqual([null, null, damaged, damaged]);
});
