/*
 * Writes empty files into a real temporary folder, runs `listProjectFiles` over it, and checks
 * which paths come back, in what order and how many.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { listProjectFiles } from './project_files';

const listOf = async (paths: readonly string[], query: string | null = null) => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-project-'));
  for (const path of paths) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), '');
  }
  const files = await listProjectFiles({ rootPath: folder, linkedDirectories: [] }, { subpath: null, query });
  rmSync(folder, { recursive: true });
  return files;
};

test('lists hidden files that people work on last, and none with passwords or left behind by programs', async () => {
  const shown = ['a.md', 'sub/b.md', '.env.example', '.gitignore', 'sub/.keep', '.github/workflows/ci.yml'];
  const others =
    '.env .ENV.local .env.example.local .prod.env .netrc .npmrc .pgpass .git-credentials .ngrok.yml .id_rsa .bash_history .Rhistory ' +
    '.~lock.a.odt# ._a.md .a.md.swp .DS_Store .git/config .vscode/settings.json sub/.env sub/.env.production ' +
    `.new_${'0'.repeat(32)}`;
  // The order counts as well: the plain files come first, then the hidden ones, upper folders
  // before deeper ones.
  expect(await listOf([...others.split(' '), ...shown])).toEqual(shown);
});

test('a long list has room for hidden files', async () => {
  const files = await listOf(['.gitignore', ...Array.from({ length: 600 }, (_, index) => `${index}.md`)]);
  // All 600 plain files lie in one folder and are read together; the single hidden one takes a
  // place of the 500, which leaves 499 for them.
  expect([files.length, files.at(-1)]).toEqual([500, '.gitignore']);
});
