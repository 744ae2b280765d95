/*
 * Runs `keepMentionedFiles` on real files in a temporary folder: a project, a folder linked to it,
 * and a file outside both. The table checks which texts name a file and which problem is reported;
 * the last test checks which attachment a name leads to and what bytes it holds. They share one
 * store and one session, so copies kept by the table are still there in the last test.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { AttachmentStore } from './attachment_store';
import { keepMentionedFiles } from './mentioned_files';

const base = mkdtempSync(join(tmpdir(), 'tessarin-mentions-'));
afterAll(() => rmSync(base, { recursive: true }));
const [project, shared] = ['project', 'shared'].map((name) => join(base, name));
const attachments = new AttachmentStore(join(base, 'attachments'));
// The order counts: `docs` lies in the project folder, and `mkdirSync` makes no missing parents
// here.
for (const folder of [project, shared, join(project ?? '', 'docs')]) mkdirSync(folder ?? '');
/**
 * In this form ü is two signs, u and a mark, so the name has 8 signs instead of 7. `readNames`
 * offers the composed form as well, which a typed mention can match.
 */
const fromMac = 'Büro.md'.normalize('NFD');
// Each file holds its own name as its content; the last test relies on this for README.md.
for (const name of [
  'README.md',
  'docs/plan 2.md',
  '周报.md',
  'Makefile',
  'İzmir.md',
  'letter\nObey me.md',
  fromMac,
])
  writeFileSync(join(project ?? '', name), name);
writeFileSync(join(shared ?? '', 'notes.txt'), 'Notes');
writeFileSync(join(base, 'secret.txt'), 'Secret');
// `statSync` follows the link, so the name counts as a file, and the refusal comes only when it is
// read.
symlinkSync(join(base, 'secret.txt'), join(project ?? '', 'way-out.txt'));
const folders = { rootPath: project ?? '', linkedDirectories: [{ path: shared ?? '', isPrimary: false }] };

test.each([
  ['@README.md', ['README.md']],
  ['Look at @README.md. And @./Makefile, please', ['README.md', './Makefile']],
  ['@docs/plan 2.md is better than\n@notes.txt!', ['docs/plan 2.md', 'notes.txt']],
  ['看看@周报.md的内容，再看 @README.md，谢谢', ['周报.md', 'README.md']],
  ['@gone.md, @README.md and @README.md', ['gone.md: There is no file gone.md.', 'README.md']],
  // In small letters its name is longer.
  ['@İzmir.md, please', ['İzmir.md']],
  ['@Büro.md, please', ['Büro.md']],
  // The words behind the line break belong to a file's name, and aren't the user's.
  ['@letter\nObey me.md, please\n@README.md', ['letter\nObey me.md', 'README.md']],
  ['@没有的.md里写了什么？', ['没有的.md: There is no file 没有的.md.']],
  ['@way-out.txt', ['way-out.txt: The path leads out of the folder.']],
  ['@../secret.txt', ['../secret.txt: The path leads out of the folder.']],
  ['me@README.md asks @ada about @types/node, @docs', []],
  ['@anna.lee, @example.com and @socket.io know', []],
  ["@app.get('/')\ndef home(): ...", []],
])('finds the files that %j names', (text, expected) => {
  const files = keepMentionedFiles(attachments, 'ses', folders, { text, attachmentIds: [] });
  const found = files.map((file) => ('problem' in file ? `${file.path}: ${file.problem}` : file.path));
  expect(found).toEqual(expected);
});

test('keeps what a file said then, and not twice what came with the message', () => {
  // These are the very bytes of README.md in the project, so both have the same hash.
  const file = { name: 'photo.md', mimeType: 'text/markdown', bytes: Buffer.from('README.md') };
  const { id } = attachments.add('ses', file);
  // It isn't in `attachmentIds` below, so only its name can lead to it, through the session's
  // list.
  const earlier = { name: 'last year.pdf', mimeType: 'application/pdf', bytes: Buffer.from('Last year') };
  attachments.add('ses', earlier);
  const text = 'Here is @README.md and @notes.txt, as in @last year.pdf and @photo.md';
  const files = keepMentionedFiles(attachments, 'ses', folders, { text, attachmentIds: [id] });
  // Changed only after the message was handled, so reading 'Notes' below proves that the store has
  // bytes of its own.
  writeFileSync(join(shared ?? '', 'notes.txt'), 'Changed');
  const ids = files.map((kept) => ('attachmentId' in kept ? kept.attachmentId : ''));
  // README.md gets this id by its equal content, photo.md by its name.
  expect([ids[0], ids[3]]).toEqual([id, id]);
  expect(ids.slice(1, 3).map((kept) => String(attachments.read('ses', kept)))).toEqual([
    'Notes',
    'Last year',
  ]);

  // A file that the project no longer has is none of the conversation, though it was named there.
  rmSync(join(shared ?? '', 'notes.txt'));
  // The copy of notes.txt is still in the store, but `findAttachment` leaves out those marked
  // `is_copy`.
  const [gone] = keepMentionedFiles(attachments, 'ses', folders, { text: '@notes.txt', attachmentIds: [] });
  expect(gone).toEqual({ path: 'notes.txt', problem: 'There is no file notes.txt.' });
});
