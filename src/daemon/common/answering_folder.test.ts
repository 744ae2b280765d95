/*
 * Checks how requests for silent folders are shared, by replacing `statfs` with calls that hang
 * until the test rejects them and by moving the clock by hand. Two hung folders fill the shared
 * threads, further ones go to workers, and a late rejection ends the silence.
 */
import fs from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { afterAll, expect, test, vi } from 'vitest';
import { requireAnswer } from './answering_folder';

const comeBack: (() => void)[] = [];
const statfs = vi
  .spyOn(fs, 'statfs')
  .mockImplementation(
    () => new Promise((_resolve, reject) => comeBack.push(() => reject(new Error('ENOENT')))),
  );
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
// Passes the spy on to modules that import `statfs` by name; without it they would still call the
// real one.
syncBuiltinESMExports();
afterAll(() => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
});

test('waits for a folder once, says which one is away, and keeps threads for those that answer', async () => {
  const away = ['/away/1', '/away/2'].map((folder) => requireAnswer(folder).catch(String));
  // Both calls are still open, so these two folders are looked up in workers. A missing folder
  // counts as answered, too.
  await requireAnswer(tmpdir(), '/nowhere');
  vi.advanceTimersByTime(15_000);
  expect(await Promise.all([...away, requireAnswer('/away/1').catch(String)])).toEqual(
    ['/away/1', '/away/2', '/away/1'].map((folder) => `Refusal: The folder doesn’t answer: ${folder}`),
  );
  // The third request for `/away/1` met the one still open, so it asked nothing anew.
  expect(statfs).toHaveBeenCalledTimes(2);

  statfs.mockRejectedValue(new Error('ENOENT'));
  // The late rejections clear the marks of silence a little later, hence the repeated tries below.
  for (const answer of comeBack) answer();
  await vi.waitFor(() => requireAnswer('/away/1'));
});
