/*
 * Puts ExtensionStore through installing, listing and refusing packages, with a new temporary
 * folder for each test. A package starts as a source folder with a manifest: preview reads it and
 * hands out an id, and install copies the folder which that preview named.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ExtensionStore } from './extension_store';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tessarin-extensions-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

async function install(store: ExtensionStore, id: string, more = {}): Promise<string> {
  const source = mkdtempSync(join(folder, 'source-'));
  writeFileSync(join(source, 'manifest.json'), JSON.stringify({ id, version: '1', ...more }));
  const { id: installed } = await store.install(store.preview(source).previewId);
  return installed;
}

it('installs nothing that would pass for the daemon’s own extension or for an installed one', async () => {
  const store = new ExtensionStore(folder);
  await expect(install(store, '@tessarin.Core')).rejects.toThrow('[PERMISSION_DENIED]');
  expect(await install(store, '@a.Robots')).toBe('@a.Robots');
  // The two ids differ only in case, so they share a package key, and the refusal names the
  // installed one. The same spelling again replaces the package.
  await expect(install(store, '@a.robots')).rejects.toThrow('@a.Robots');
  expect(await install(store, '@a.Robots')).toBe('@a.Robots');
});

it.each([
  ['{\n  "id": "@a.b",\n}', /manifest\.json isn’t valid JSON: .*, line 3$/],
  ['{ "version": "1" }', /manifest\.json has no "id" such as "@scope.name"/],
  ['\ufeff{ "id": "@a.b", "version": 1 }', /manifest\.json has no "version" such as "1.0.0"/],
])('says what is wrong with the manifest %j', (text, reason) => {
  const store = new ExtensionStore(folder);
  writeFileSync(join(folder, 'manifest.json'), text);
  expect(() => store.preview(folder)).toThrow(reason);
});

it('keeps the links inside a package, also when its source is gone', async () => {
  const store = new ExtensionStore(folder);
  const source = join(folder, 'source');
  mkdirSync(join(source, 'pages'), { recursive: true });
  writeFileSync(join(source, 'manifest.json'), '{ "id": "@a.b", "version": "1" }');
  symlinkSync('../manifest.json', join(source, 'pages', 'about.json'));
  await store.install(store.preview(source).previewId);
  // A link rewritten to an absolute path would point into this folder and break here; kept as
  // ../manifest.json, it leads to the copied manifest.
  rmSync(source, { recursive: true });
  expect(readFileSync(join(store.folderOf('@a.b'), 'pages', 'about.json'), 'utf8')).toContain('@a.b');
});

it('throws out what has passed for the daemon’s own', () => {
  const impostor = { id: '@Tessarin.core', isActive: true, manifest: { id: '@Tessarin.core', version: '1' } };
  mkdirSync(join(folder, 'extensions'));
  writeFileSync(join(folder, 'extensions.json'), JSON.stringify([impostor]));
  expect(new ExtensionStore(folder).list()).toEqual([]);
});

it('takes renderers of a package only under its own name', async () => {
  const store = new ExtensionStore(folder);
  const renderers = ['view', '@a.b:text', '@other.one:view', '@tessarin.core:text'].map((id) => ({ id }));
  await install(store, '@a.b', { renderers });
  const own = store.renderers().filter(({ pluginId }) => pluginId === '@a.b');
  expect(own.map(({ id }) => id)).toEqual(['view', '@a.b:text']);
});
