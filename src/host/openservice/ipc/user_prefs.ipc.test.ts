/*
 * Tests the preference handlers together with the real service and storage in a temporary folder.
 * Requests go through the gate by channel name, and results are checked both by reading back and
 * in the file on disk. Each test gets its own folder, so a document left by one cannot reach
 * another.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UserPrefsBizService } from '../../bizservice/user_prefs/user_prefs_bizservice';
import { UserPrefsStorage } from '../../call/storage/user_prefs_storage';
import { createTestBinding, createTestGate } from '../testing/test_binding';
import { registerUserPrefsIpc } from './user_prefs.ipc';

let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'prefs-'));
  file = join(folder, 'core/user.json');
  // Keeps the warnings about unreadable documents out of the test output; the spy is undone after
  // each test.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

function openPrefs(environment: NodeJS.ProcessEnv = {}) {
  const storage = new UserPrefsStorage(folder, environment);
  const gate = createTestGate();
  registerUserPrefsIpc(gate, new UserPrefsBizService(storage));
  const binding = createTestBinding();
  return {
    storage,
    get: () => gate.request(binding, 'desktop:user-preferences-get'),
    set: (change: unknown) => gate.request(binding, 'desktop:user-preferences-set', change),
  };
}

test('changes of several writers at once all stay, and null is a value', async () => {
  const { storage, get, set } = openPrefs();
  expect(await get()).toEqual({});
  // All four start before the first has ended, and one goes straight to the storage, so changes
  // have to be put in order there and not in the handlers. The avatar ends as null because the
  // later change wins, and 'no record' is answered with true but changes nothing.
  const answers = await Promise.all([
    set({ nickname: 'n'.repeat(30), avatar: 'robot' }),
    storage.update((document) => ({ ...document, appUpdate: { channel: 'beta' } })),
    set({ avatar: null }),
    set('no record'),
  ]);
  expect(answers).toEqual([true, true, true, true]);
  const stored = { nickname: 'n'.repeat(30), avatar: null, appUpdate: { channel: 'beta' } };
  expect(await get()).toEqual(stored);
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(stored, null, 2));
  // No temporary file or copy may be left beside the document.
  expect(readdirSync(join(folder, 'core'))).toEqual(['user.json']);
});

test('a damaged document reads as empty and is kept beside the next one', async () => {
  const { get, set } = openPrefs();
  mkdirSync(join(folder, 'core'));
  // The closing brace is missing, so this is not JSON.
  writeFileSync(file, '{"nickname": "Anna"');
  expect(await get()).toEqual({});
  expect(await set({ avatar: 'robot' })).toBe(true);
  expect(await get()).toEqual({ avatar: 'robot' });
  // The name of the copy is not fixed by the test; whatever is not the document itself has to be
  // it.
  const copy = readdirSync(join(folder, 'core')).find((name) => name !== 'user.json') ?? '';
  expect(readFileSync(join(folder, 'core', copy), 'utf8')).toBe('{"nickname": "Anna"');
});

test('a document that cannot be read is not replaced', async () => {
  // The variable names the folder itself, so reading it as a file fails, though something is
  // there. The path is relative and has spaces around it, so it must be trimmed and resolved to
  // lead there at all.
  const { get, set } = openPrefs({ TESSARIN_USER_PREFS_FILE: ` ${relative(process.cwd(), folder)} ` });
  expect(await get()).toEqual({});
  expect(await set({ avatar: 'robot' })).toBe(false);
  // The refused change has written nothing, not even at the usual place in `core`.
  expect(readdirSync(folder)).toEqual([]);
});
