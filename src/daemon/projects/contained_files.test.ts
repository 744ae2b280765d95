/*
 * Tries reading, writing and finding files against real folders and links in the system's
 * temporary folder. `shared` stands for the folder that callers may use and `outside` for what
 * they must not reach, with links that lead out, to nothing, or back in. Both are made once for
 * the whole run, so what one test writes is still there for the next. The cases about the
 * application's own data build a home folder each.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { findPlace, readContained, writeAllContained, writeContained } from './contained_files';
import { findProjectFile, listProjectFiles } from './project_files';

const base = mkdtempSync(join(tmpdir(), 'tessarin-contained-'));
afterAll(() => rmSync(base, { recursive: true }));
const folder = join(base, 'shared');
const outside = join(base, 'outside');
// The order counts: `inside` can only be made once `shared` is there.
for (const name of [folder, outside, join(folder, 'inside')]) mkdirSync(name);
writeFileSync(join(outside, 'secret.txt'), 'Secret');
symlinkSync(outside, join(folder, 'way-out'));
symlinkSync(join(outside, 'secret.txt'), join(folder, 'file-out'));
// A write that followed this link would make `not-yet.txt` outside.
symlinkSync(join(outside, 'not-yet.txt'), join(folder, 'nowhere'));
symlinkSync(join(folder, 'inside'), join(folder, 'way-in'));

// Most of these lead out: by dots, as an absolute path or through a link. `.` and `inside` stay
// within but are folders, and a name with a null character can't be used at all.
test.each([
  '../outside/secret.txt',
  'inside/../../outside/secret.txt',
  join(outside, 'secret.txt'),
  'way-out/secret.txt',
  'way-out/new/secret.txt',
  'way-in/../../outside/secret.txt',
  'file-out',
  'nowhere',
  'inside/a\0b',
  '.',
  'inside',
  '../SHARED/secret.txt',
])('neither reads nor writes %j', (path) => {
  expect(() => readContained(folder, path, 100)).toThrow();
  expect(() => writeContained(folder, path, 'Mine')).toThrow();
  // Refusing isn't enough: nothing may have been made on the way. For `way-out/new/secret.txt`, a
  // folder `new` made too early would show up in the first list.
  expect([readdirSync(outside), readdirSync(base)]).toEqual([['secret.txt'], ['outside', 'shared']]);
  expect(readFileSync(join(outside, 'secret.txt'), 'utf8')).toBe('Secret');
});

// Each of these would fail in another way if it were looked up.
test('judges a path that leads out by its text alone', async () => {
  // `secret.txt` is a file, so looking up `x` below it would end in a system error, which
  // `findPlace` reports in other words than `leads out`.
  const path = join(outside, 'secret.txt', 'x');
  expect(() => findPlace(folder, path)).toThrow('leads out');
  const project = { rootPath: folder, linkedDirectories: [] };
  await expect(findProjectFile(project, path)).rejects.toThrow('leads out');
  await expect(findProjectFile(project, '//host/share/picture.png')).rejects.toThrow('leads out');
});

// The path, whether it is within reach, and the projects folder where it isn't `data/projects`.
// `data/mine/plan.md` opens up only when `data/mine` is that folder; naming `data` or `data/core`
// opens nothing.
test.each([
  ['data/projects/plan.md', true],
  ['data/agents/ada/notes.md', true],
  ['data/mine/plan.md', true, 'data/mine'],
  ['data/mine/plan.md', false],
  ['data/mine/plan.md', false, 'data'],
  ['data/core/user.json', false, 'data/core'],
  ['data/providers.json', false],
  ['data/runtime/renderer/1.0.0/index.html', false],
  ['profile/sealing.key', false],
])(
  'in a shared folder that holds the application’s own data, %s is within reach: %s (projects: %s)',
  async (path, isOpen, projects = 'data/projects') => {
    const home = mkdtempSync(join(tmpdir(), 'tessarin-home-'));
    mkdirSync(join(home, path, '..'), { recursive: true });
    writeFileSync(join(home, path), 'Text');
    // A second name for the same file, outside `data` and `profile`: the real place decides, so
    // both names must fare alike.
    symlinkSync(join(home, path), join(home, 'link'));
    vi.stubEnv('TESSARIN_DATA_DIR', join(home, 'data'));
    vi.stubEnv('TESSARIN_PROFILE_DIR', join(home, 'profile'));
    vi.stubEnv('TESSARIN_PROJECTS_DIR', join(home, projects));
    const project = { rootPath: home, linkedDirectories: [] };
    // Tells whether the file is found and whether it can be written. `writeContained` throws at
    // once, so it is called within `then`, where that becomes a rejection and counts as false.
    const isRead = async (name: string) => [
      await findProjectFile(project, name).then(Boolean, () => false),
      await Promise.resolve()
        .then(() => writeContained(home, name, 'New'))
        .then(
          () => true,
          () => false,
        ),
    ];
    expect([await isRead(path), await isRead('link')]).toEqual([
      [isOpen, isOpen],
      [isOpen, isOpen],
    ]);
    // Here the shared folder itself is a link, straight into the folder of the file. Its own data
    // must stay hidden from the list even then.
    symlinkSync(join(home, path, '..'), join(home, 'way-in'));
    const linked = { rootPath: join(home, 'way-in'), linkedDirectories: [] };
    expect(await listProjectFiles(linked, { subpath: null, query: null })).toEqual(
      isOpen ? [basename(path)] : [],
    );
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  },
);

test('a keyboard’s one sign finds a name for which a Mac has written two, and leads out no more than that', async () => {
  // NFD splits `ü` into a `u` and a combining sign, while the names typed in this test have it as
  // one character.
  const written = (name: string) => join(folder, name.normalize('NFD'));
  mkdirSync(written('Büro'));
  writeFileSync(written('Büro/Übersicht.md'), 'Old');
  symlinkSync(outside, written('Tür'));
  const project = { rootPath: folder, linkedDirectories: [] };
  expect(await findProjectFile(project, 'Büro/Übersicht.md')).toBe(written('Büro/Übersicht.md'));
  expect(await listProjectFiles(project, { subpath: null, query: 'übe' })).toHaveLength(1);
  writeContained(folder, 'Büro/Übersicht.md', 'New');
  writeContained(folder, 'Büro/Öl.md', 'Oil');
  // The replaced file keeps its spelling on the disk, and the new one gets the name as it was
  // typed. Both lie in the one folder that was there, not in a second `Büro`.
  expect(readdirSync(written('Büro'))).toEqual(['Öl.md', 'Übersicht.md'.normalize('NFD')].sort());
  expect(String(readContained(folder, 'Büro/Übersicht.md', 100))).toBe('New');
  // The typed name has to find the link first; only then can it be refused for where it leads.
  expect(() => readContained(folder, 'Tür/secret.txt', 100)).toThrow('leads out');
  await expect(findProjectFile(project, 'Tür/secret.txt')).rejects.toThrow('leads out');
});

test('writes files in folders that are still to be made, and replaces others as they are', () => {
  const script = join(folder, 'inside/run.sh');
  writeFileSync(script, 'Old');
  chmodSync(script, 0o750);
  writeContained(folder, 'way-in/run.sh', 'New');
  // An absolute path is fine as long as it lies within the folder.
  writeContained(folder, join(folder, 'a/b/c.txt'), 'Deep');
  // `way-in` leads to `inside`, so the script itself was replaced. The new file has taken over the
  // mode 0o750, so it can still be run.
  expect([readFileSync(script, 'utf8'), statSync(script).mode & 0o777]).toEqual(['New', 0o750]);
  expect(String(readContained(folder, './a/b/c.txt', 100))).toBe('Deep');
  // `file-out` comes last, when the other two are already written under temporary names. Its
  // refusal must leave `run.sh` at `New`, with neither `more.txt` nor a temporary file beside it.
  const files = ['inside/run.sh', 'inside/more.txt', 'file-out'].map((path) => ({ path, content: 'Newer' }));
  expect(() => writeAllContained(folder, files)).toThrow();
  expect([readdirSync(join(folder, 'inside')), readFileSync(script, 'utf8')]).toEqual([['run.sh'], 'New']);
});
