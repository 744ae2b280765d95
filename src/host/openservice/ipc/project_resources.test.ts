import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { resolveRevealTarget } from '../dto/reveal_target.dto';
import { createTestBinding, createTestRpc } from '../testing/test_binding';
import { ProjectResources, revealEntry, type Shell } from './project_resources';

const base = realpathSync(mkdtempSync(join(tmpdir(), 'tessarin-resources-')));
const at = (path: string) => join(base, path);

beforeAll(() => {
  for (const folder of [
    'hub/img/x.png',
    'hub/plain',
    'linked/deep',
    'outside',
    'hub/App.app',
    'linked/.data/projects',
    'linked/.data/mine',
    'linked/profile',
  ])
    mkdirSync(at(folder), { recursive: true });
  const files = ['hub/notes.md', 'hub/img/a.png', 'hub/img/b.PNG', 'hub/img/c10.png', 'hub/img/c9.png'];
  files.push(
    'hub/img/.hidden.png',
    'hub/img/notes.txt',
    'linked/notes.md',
    'linked/deep/only.txt',
    'outside/s',
    'linked/.data/providers.json',
    'linked/.data/projects/plan.md',
    'linked/.data/mine/plan.md',
    'linked/profile/Cookies',
  );
  for (const file of files) writeFileSync(at(file), file);
  symlinkSync(at('outside/s'), at('hub/leak'));
  symlinkSync(at('outside/s'), at('hub/img/d.png'));
  symlinkSync(at('linked/notes.md'), at('hub/between'));
  symlinkSync(at('hub'), at('door'));
});
afterAll(() => rmSync(base, { recursive: true }));

const ownFolders = {
  dataDir: at('linked/.data'),
  profileDir: at('linked/profile'),
  projectsDir: at('linked/.data/mine'),
};

function createResources(rootPath = at('hub')) {
  const project = {
    id: 'p1',
    rootPath,
    linkedDirectories: [{ name: 'docs', path: at('linked'), readOnly: true, isPrimary: true }],
  };
  const shown: string[] = [];
  const shell: Shell = {
    openPath: async (path) => void shown.push(`open ${path}`),
    showItemInFolder: (path) => void shown.push(`select ${path}`),
  };
  const rpc = createTestRpc({ ListProjectsAsync: () => [{ id: 'other' }, project] });
  return { resources: new ProjectResources(rpc, shell, ownFolders), shown };
}

const binding = createTestBinding();
const scope = (path: string) => ({ projectId: 'p1', path });

describe('the files of a project', () => {
  it.each([
    ['@hub/notes.md', 'hub/notes.md'],
    ['@docs/deep/only.txt', 'linked/deep/only.txt'],
    ['notes.md', 'linked/notes.md'],
    ['img/a.png', 'hub/img/a.png'],
    ['between', 'linked/notes.md'],
    [at('hub/notes.md'), 'hub/notes.md'],
    ['@docs/.data/projects/plan.md', 'linked/.data/projects/plan.md'],
    ['@docs/.data/mine/plan.md', 'linked/.data/mine/plan.md'],
    ['@docs/.data/providers.json', 'FORBIDDEN'],
    ['@docs/profile/Cookies', 'FORBIDDEN'],
    ['@hub/../outside/s', 'FORBIDDEN'],
    ['@hub//etc/passwd', 'FORBIDDEN'],
    ['../outside/s', 'FORBIDDEN'],
    ['@nobody/notes.md', 'FORBIDDEN'],
    ['leak', 'FORBIDDEN'],
    [at('outside/s'), 'FORBIDDEN'],
    [`${at('hub')}-other/x`, 'FORBIDDEN'],
  ])('reads %s as %s', async (path, expected) => {
    const answer = await createResources().resources.read(binding, scope(path));
    expect(answer.ok ? Buffer.from(answer.bytes).toString() : answer.errorCode).toBe(expected);
  });

  it('reads a project whose own folder is reached through a link', async () => {
    const { resources } = createResources(at('door'));
    expect(await resources.read(binding, scope('@hub/notes.md'))).toMatchObject({
      ok: true,
      mime: 'text/markdown; charset=utf-8',
      etag: expect.stringMatching(/^W\/"12-\d+"$/),
    });
  });

  it('lists the images beside a file, in the order in which a person counts', async () => {
    const { resources } = createResources();
    const siblings = await resources.listSiblings(binding, scope('@hub/img/a.png'));
    expect(siblings.map(({ path }) => path)).toEqual([
      '@hub/img/a.png',
      '@hub/img/b.PNG',
      '@hub/img/c9.png',
      '@hub/img/c10.png',
    ]);
    expect(await resources.listSiblings(binding, scope('@hub/img'))).toEqual([]);
    expect(await resources.listSiblings(binding, scope('leak'))).toEqual([]);
  });

  it('shows a file in its folder, opens a folder and refuses what lies outside', async () => {
    const { resources, shown } = createResources();
    const answers = await Promise.all(
      ['@hub/notes.md', '@hub/plain', 'leak', 'nothing'].map((path) =>
        resources.reveal(binding, scope(path)),
      ),
    );
    expect(answers).toEqual([true, true, false, false]);
    expect(shown.sort()).toEqual([`open ${at('hub/plain')}`, `select ${at('hub/notes.md')}`]);
  });

  it('never opens a macOS bundle, which would start it', async () => {
    const { shown } = createResources();
    const shell = {
      openPath: async () => void shown.push('open'),
      showItemInFolder: () => void shown.push('select'),
    };
    await revealEntry(at('hub/App.app'), shell, 'darwin');
    expect(shown).toEqual(['select']);
  });
});

describe('a path to reveal', () => {
  const folder = resolve('/p');
  const { href } = pathToFileURL(folder);
  it.each([
    [`${href}/a%20b`, '/p/a b'],
    [`${href}/100%`, '/p/100%'],
    [`${href}/C#%20a?`, '/p/C# a?'],
    [` ${folder}/./x `, '/p/x'],
    ['p', null],
    [{ rootPath: folder, relativePath: 'a/../b' }, null],
    [{ rootPath: folder, relativePath: '\\a\\b\\' }, '/p/a/b'],
    [{ rootPath: '/', relativePath: 'a' }, '/a'],
    [{ rootPath: folder }, '/p'],
    [5, null],
  ])('is read from %j', (target, path) => {
    expect(resolveRevealTarget(target)).toBe(path && resolve(path));
  });
});
