/*
 * Runs `readEntries` on a real temporary folder whose listing is altered so that each entry claims
 * to be a link. The kinds can then come only from the `lstat` lookup, which must tell a file, a
 * folder and a true link apart.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readEntries } from './folder_entries';

test('files and folders that the system lists as links are what they are, and real links stay links', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-entries-'));
  writeFileSync(join(folder, 'file'), '');
  mkdirSync(join(folder, 'folder'));
  symlinkSync(folder, join(folder, 'link'));
  const listAsLinks = async () => {
    const entries = await readdir(folder, { withFileTypes: true });
    // These replace the methods of real entries, so names stay right while every kind is wrong.
    const asLink = { isSymbolicLink: () => true, isFile: () => false, isDirectory: () => false };
    return entries.map((entry) => Object.assign(entry, asLink));
  };
  const entries = await readEntries(folder, listAsLinks);
  // Removed before the expectation, so that a failed one leaves no folder behind; the kinds have
  // been looked up by then.
  rmSync(folder, { recursive: true });
  const kinds = entries.map((entry) => [entry.name, [entry.isFile(), entry.isDirectory()]]);
  expect(Object.fromEntries(kinds)).toEqual({
    file: [true, false],
    folder: [false, true],
    link: [false, false],
  });
});
