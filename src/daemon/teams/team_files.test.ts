/*
 * Tries TeamFiles on real folders below one temporary directory, which is deleted after the last
 * test. The first three tests share one folder and count on their order: the notes folder has to
 * outlast the first two, and the third removes it. The other two build folders of their own in the
 * same base.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { TeamFiles } from './team_files';

const base = mkdtempSync(join(tmpdir(), 'tessarin-team-files-'));
const assetFolder = join(base, 'shared');
mkdirSync(join(assetFolder, 'notes'), { recursive: true });
writeFileSync(join(assetFolder, 'notes/plan.md'), 'Plan');
// The link points to the parent of the shared folder, so 'way-out/shared' comes back to the shared
// folder by a detour, and 'way-out' lies inside while its target doesn't.
symlinkSync(base, join(assetFolder, 'way-out'));
const files = new TeamFiles({ id: 'team', assetFolder });
afterAll(() => rmSync(base, { recursive: true }));

test.each(['.', '/', 'notes/..', '..', 'notes/../..', 'way-out/shared', 'way-out'])(
  'the path %j removes neither the shared folder nor anything around it',
  async (path) => {
    await expect(files.remove(path)).rejects.toThrow('leads out of the shared folder');
    expect(readdirSync(assetFolder)).toEqual(['notes', 'way-out']);
  },
);

test('no folder goes that holds the application’s own data', async () => {
  const data = join(assetFolder, 'home/app/data');
  mkdirSync(data, { recursive: true });
  vi.stubEnv('TESSARIN_DATA_DIR', data);
  // Kept as functions, so that the renaming starts only after the removal has been refused.
  for (const attempt of [() => files.remove('home'), () => files.rename('home', 'away')])
    await expect(attempt()).rejects.toThrow('application’s own data');
  // With the variable gone the same removal succeeds, so the refusals hung on the data folder
  // alone; it also clears the folder away for the next test.
  vi.unstubAllEnvs();
  await files.remove('home');
  expect(readdirSync(assetFolder)).toEqual(['notes', 'way-out']);
});

test('every way to write a folder’s path means that folder', async () => {
  const upload = (folder: string, name: string) =>
    files.store(folder, [{ name, bytes: Buffer.of(1) }], false);
  expect(await upload('/notes', 'a.txt')).toMatchObject([{ path: 'notes/a.txt' }]);
  await files.remove('notes/.');
  await expect(files.list('notes')).rejects.toThrow('File or folder not found: notes');
  expect(readdirSync(assetFolder)).toEqual(['way-out']);
});

test('an upload takes no file’s place whose name only a Mac writes differently, and a Mac’s own notes aren’t listed', async () => {
  const fromMac = join(base, 'from-mac');
  mkdirSync(fromMac);
  // The file is empty and the upload below has one byte, so the size tells which of them is on the
  // disk.
  for (const name of ['.DS_Store', 'Ü.txt'.normalize('NFD')]) writeFileSync(join(fromMac, name), '');
  const shared = new TeamFiles({ id: 'team', assetFolder: fromMac });
  const upload = shared.store('', [{ name: 'Ü.txt', bytes: Buffer.of(1) }], false);
  await expect(upload).rejects.toThrow('There is already');
  // Removing takes the name exactly as written, unlike storing and listing, so the composed
  // spelling doesn't reach the decomposed file.
  await expect(shared.remove('Ü.txt')).rejects.toThrow('not found');
  const lists = await Promise.all([shared.list(''), shared.list('', 'ü')]);
  expect(lists.map(({ entries }) => entries.map(({ sizeBytes }) => sizeBytes))).toEqual([[0], [0]]);
});

test('a list that is too long leaves out whole folders, those of tools first, which a search finds all the same', async () => {
  const checkout = join(base, 'checkout');
  for (const folder of ['node_modules/many', 'src/deep'])
    mkdirSync(join(checkout, folder), { recursive: true });
  // As many files as a list may hold: alone they just fit, after other entries they don't.
  for (let index = 0; index < 5000; index += 1)
    writeFileSync(join(checkout, `node_modules/many/${index}`), '');
  writeFileSync(join(checkout, 'src/deep/Main.ts'), '');
  const shared = new TeamFiles({ id: 'team', assetFolder: checkout });
  const pathsOf = async (...request: Parameters<TeamFiles['list']>) => {
    const { truncated, entries } = await shared.list(...request);
    return { truncated, paths: entries.map(({ path }) => path) };
  };
  // Five paths are collected before the walk reaches the 5000 files; 5 + 5000 is over the limit,
  // so that folder's contents are dropped whole.
  expect(await pathsOf('')).toEqual({
    truncated: true,
    paths: ['node_modules', 'src', 'src/deep', 'src/deep/Main.ts', 'node_modules/many'],
  });
  expect((await pathsOf('node_modules/many')).paths).toHaveLength(5000);
  expect(await pathsOf('', 'deep/main')).toEqual({ truncated: false, paths: ['src/deep/Main.ts'] });
  expect(await pathsOf('', 'many/4999')).toEqual({ truncated: false, paths: ['node_modules/many/4999'] });
});
