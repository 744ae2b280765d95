import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { removeLeftovers } from './leftovers';

test('only what an earlier process was writing goes', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'leftovers-'));
  const core = join(folder, 'core');
  mkdirSync(core);
  const temporary = (digit: string) => `user.json.${'00000000-0000-4000-8000-00000000000'}${digit}.tmp`;
  const unpacking = '.extract-00000000-0000-4000-8000-000000000003';
  mkdirSync(join(core, unpacking, 'assets'), { recursive: true });
  utimesSync(join(core, unpacking), 1, 1);
  const old = [temporary('1'), 'user.json', 'notes.tmp', 'report.2026.tmp'];
  for (const name of [...old, temporary('2')]) writeFileSync(join(core, name), '');
  for (const name of old) utimesSync(join(core, name), 1, 1);
  await removeLeftovers(folder);
  expect(readdirSync(core).sort()).toEqual(['notes.tmp', 'report.2026.tmp', 'user.json', temporary('2')]);
  rmSync(folder, { recursive: true });
});
