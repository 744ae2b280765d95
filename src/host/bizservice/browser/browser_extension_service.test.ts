/*
 * Tests installing, listing and removing browser extensions with real temporary folders and fake
 * view sessions. Each test gets a fresh folder and a service that knows only the direct session
 * until the test hands it the proxied one. Downloads go through a variable that a test sets before
 * it installs from the store. The helpers build unpacked folders, packed archives and signed
 * packages, and the key pair for signing is made once for all tests.
 */
import { createSign, generateKeyPairSync } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FakeViewSession } from '../../../platform/testing/fake_views';
import { chromeExtensionIdFromKey } from '../../call/browser/signed_package';
import { BrowserExtensionService } from './browser_extension_service';

/**
 * Has the form of an id, 32 letters from a to p, but doesn't belong to the key made below, so a
 * package signed with that key must be refused for it.
 */
const STORE_ID = 'abcdefghijklmnopabcdefghijklmnop';
const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });
const publicKey = keys.publicKey.export({ format: 'der', type: 'spki' });
const signedId = chromeExtensionIdFromKey(publicKey);

let folder: string;
let root: string;
let direct: FakeViewSession;
let proxied: FakeViewSession;
let service: BrowserExtensionService;
let download: (url: string) => Promise<Uint8Array>;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'extensions-'));
  root = join(folder, 'data', 'browser', 'extensions');
  direct = new FakeViewSession('persist:inapp-browser');
  proxied = new FakeViewSession('persist:proxy_1');
  service = new BrowserExtensionService({
    dataDir: join(folder, 'data'),
    directSession: direct.extensions,
    // The arrow looks the variable up at each call. Handing over the variable itself would fix
    // whatever it held before the test set its own.
    download: (url) => download(url),
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * With an inner folder the manifest lies one level down, yet the outer path is returned, so the
 * service has to find it.
 */
function writeExtension(name: string, manifest: object, inner = ''): string {
  const path = join(folder, name);
  mkdirSync(join(path, inner), { recursive: true });
  writeFileSync(join(path, inner, 'manifest.json'), JSON.stringify(manifest));
  return path;
}

/** A packed extension: a head of its own, then a ZIP archive. */
function pack(name: string, files: Record<string, string>): string {
  const contents = Object.entries(files).map(([path, text]) => [path, strToU8(text)]);
  // The ending in capitals also checks that the service ignores its case.
  const packed = join(folder, `${name}.CRX`);
  const archive = zipSync(Object.fromEntries(contents));
  writeFileSync(packed, Buffer.concat([Buffer.from('Cr24\x03\0\0\0head'), archive]));
  return packed;
}

const archiveOf = (manifest: object) => zipSync({ 'manifest.json': strToU8(JSON.stringify(manifest)) });

/** As the store packs it, with room for anything that nobody has signed. */
function sign(archive: Uint8Array, unsigned: Uint8Array): Buffer {
  // Writes a varint, seven bits to a byte with the lowest first, and the top bit set on every byte
  // but the last: 300 becomes 172 and 2, as 300 % 128 is 44 and 44 + 128 is 172.
  const number = (value: number): number[] =>
    value < 128 ? [value] : [(value % 128) + 128, ...number(Math.floor(value / 128))];
  // A length-delimited field of Protocol Buffers, which has wire type 2: field 3 begins with the
  // byte 26, field 10000 with 130, 241 and 4.
  const field = (id: number, content: Uint8Array) =>
    Buffer.concat([Buffer.from([...number(id * 8 + 2), ...number(content.length)]), content]);
  const length = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  const signedHeader = field(1, Buffer.alloc(16));
  // The signature covers the signed header and the archive, but not the outer header. That is why
  // field 9 below can carry anything without breaking it.
  const signature = createSign('sha256')
    .update(
      Buffer.concat([Buffer.from('CRX3 SignedData\0'), length(signedHeader.length), signedHeader, archive]),
    )
    .sign(keys.privateKey);
  const proof = Buffer.concat([field(1, publicKey), field(2, signature)]);
  const header = Buffer.concat([field(9, unsigned), field(3, proof), field(10_000, signedHeader)]);
  return Buffer.concat([Buffer.from('Cr24'), length(3), length(header.length), header, archive]);
}

it('takes from the store only what the extension’s own key has signed', async () => {
  const archive = archiveOf({ name: 'Signed', version: '1' });
  const other = archiveOf({ name: 'Other', version: '2' });
  const signed = sign(archive, other);
  const changed = Buffer.from(signed);
  // Flips one bit in the last byte, which belongs to the archive, so that the signature no longer
  // fits.
  changed.writeUInt8(changed.readUInt8(changed.length - 1) ^ 1, changed.length - 1);
  // In turn: a package for another id, one with a changed byte, one cut short, and a bare archive
  // without a signature.
  const attempts: [string, Uint8Array][] = [
    [STORE_ID, signed],
    [signedId, changed],
    [signedId, signed.subarray(0, 100)],
    [signedId, archive],
  ];
  for (const [id, bytes] of attempts) {
    download = async () => bytes;
    await expect(service.installFromWebStore(id)).rejects.toThrow(`插件包没有扩展 ${id} 的有效签名`);
  }
  // The signature is checked before anything is stored, so a refusal doesn't even create the root
  // folder.
  expect(existsSync(root)).toBe(false);
  download = async () => signed;
  expect(await service.installFromWebStore(signedId)).toMatchObject({ storageId: signedId, version: '1' });
});

it('clears away what an application that ended had only half installed', async () => {
  const unfinished = join(root, `.staging-${STORE_ID}`);
  mkdirSync(unfinished, { recursive: true });
  new BrowserExtensionService({ dataDir: join(folder, 'data'), directSession: direct.extensions });
  // The constructor starts the clearing without waiting for it, hence the polling.
  await expect.poll(() => existsSync(unfinished)).toBe(false);
});

it('installs a folder into every session, replaces it and removes it', async () => {
  // Makes the second session known before the first install, which then has to load into both.
  await service.syncSession(proxied.extensions);
  const source = writeExtension('source', { name: 'Notes', version: '1', key: 'AQID' }, 'inner');
  const installed = await service.installFromLocal(source);
  expect(installed).toEqual({
    id: installed.storageId,
    storageId: expect.stringMatching(/^[a-p]{32}$/),
    name: `loaded ${installed.storageId}`,
    version: '1',
    path: join(root, installed.storageId),
    loaded: true,
  });
  // Installing the same folder again must replace it; without unloading first, each session would
  // hold two.
  await service.installFromLocal(source);
  expect([direct, proxied].map(({ loadedExtensions }) => loadedExtensions.length)).toEqual([1, 1]);
  expect(await service.list()).toEqual([installed]);

  await service.remove(installed.id);
  expect([await service.list(), direct.loadedExtensions, proxied.loadedExtensions]).toEqual([[], [], []]);
  // Joined to the root, this id leads up exactly to the test's own folder, which the next line
  // expects to be still there.
  await expect(service.remove('../../..')).rejects.toThrow('未找到已安装的浏览器插件：../../..');
  expect(existsSync(folder)).toBe(true);
});

it('installs packed extensions, from the disk or the store', async () => {
  const manifest = JSON.stringify({ name: 'Packed', version: '2' });
  // The empty manifest is no valid JSON, so the install succeeds only if the service picks the one
  // in the other folder.
  const packed = pack('packed', { '__MACOSX/manifest.json': '', 'notes/manifest.json': manifest });
  expect((await service.installFromLocal(packed)).storageId).toMatch(/^local-[0-9a-f]{16}$/);
  const asked = vi.fn(async () => sign(archiveOf({ name: 'Stored' }), Buffer.alloc(0)));
  download = asked;
  // The id stands in capitals within an address, while the request must carry it in lower case.
  await service.installFromWebStore(`https://store.example/detail/${signedId.toUpperCase()}?hl=en`);
  expect(asked).toHaveBeenCalledWith(
    expect.stringContaining(`x=id%3D${signedId}%26installsource%3Dondemand%26uc`),
  );
  expect(readdirSync(root)).toContain(signedId);
  // A new session gets what the others have.
  await service.syncSession(proxied.extensions);
  expect(proxied.loadedExtensions).toHaveLength(2);
});

it('says what is wrong with an extension and installs nothing', async () => {
  const noManifest = join(folder, 'empty');
  mkdirSync(noManifest);
  writeFileSync(join(folder, 'text.txt'), '');
  writeFileSync(join(folder, 'cut.crx'), 'Cr24 and no more');
  // An array is valid JSON, but no object at the top level.
  const list = writeExtension('list', []);
  const attempts: [Promise<unknown>, string][] = [
    [service.installFromLocal(join(folder, 'gone')), '本地插件路径不存在：'],
    [service.installFromLocal(join(folder, 'text.txt')), '仅支持已解压插件文件夹'],
    [service.installFromLocal(join(folder, 'cut.crx')), 'CRX 包头已识别但缺少 ZIP 负载'],
    [service.installFromLocal(pack('out', { '../../out.txt': '' })), '插件包解压失败（../../out.txt）'],
    [service.installFromLocal(noManifest), '未找到 manifest.json'],
    [service.installFromLocal(list), 'manifest.json 顶层必须是对象'],
    [service.installFromWebStore('abc'), '未识别到 Chrome 插件 ID'],
  ];
  for (const [attempt, message] of attempts) await expect(attempt).rejects.toThrow(message);
  // Such bytes arrive when a server answers with a web page instead of a package.
  download = async () => Buffer.from('<html>');
  await expect(service.installFromWebStore(STORE_ID)).rejects.toThrow('下载内容不是合法的 CRX/ZIP 插件包');
  download = async () => Promise.reject(new Error('HTTP 404'));
  await expect(service.installFromWebStore(STORE_ID)).rejects.toThrow(
    `插件下载失败（扩展 ${STORE_ID}）：HTTP 404`,
  );
  // No attempt got as far as creating the root or loading anything.
  expect([existsSync(root), direct.loadedExtensions]).toEqual([false, []]);
});
