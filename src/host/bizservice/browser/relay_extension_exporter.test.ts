/*
 * Runs the exporter against real files in a fresh temporary folder, with a cipher whose keychain a
 * test can close. Each call of create gives a new exporter on the same folder, which stands for a
 * restart of the application: what the file holds carries over, what the earlier instance kept in
 * memory doesn't. The tests of the export also lay out a small extension where the exporter looks
 * for one.
 */
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createKeychainCipher } from '../../call/storage/keychain_cipher';
import { maskRelayPairToken, RelayExtensionExporter } from './relay_extension_exporter';
import { fakeSealer } from './testing/test_browser';

let folder: string;
let source: string;
let file: string;
/**
 * The closure in create reads this variable itself, so set it before the exporter needs the
 * cipher. It is open again before each test.
 */
let isKeychainOpen: boolean;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'relay-'));
  source = join(folder, 'resources', 'extensions', 'tessarin-browser-relay');
  file = join(folder, 'data', 'core', 'browser_relay.json');
  isKeychainOpen = true;
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Being packaged and having an empty environment leaves the resources folder as the sole place to
 * find the extension, so neither the working directory nor the machine's variables can sway a
 * test.
 */
const create = (cipher = createKeychainCipher({ ...fakeSealer, isAvailable: () => isKeychainOpen })) =>
  new RelayExtensionExporter({
    dataDir: join(folder, 'data'),
    cipher,
    resourcesPath: join(folder, 'resources'),
    isPackaged: true,
    environment: {},
  });
const readConfig = () => JSON.parse(readFileSync(file, 'utf8'));
const write = (path: string, text = '') => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
};
/**
 * Computed apart from the exporter, so that a change to its digest is noticed here.
 */
const hash = (text: string) => createHash('sha256').update(text).digest('hex');

describe('the pair token', () => {
  it('is made once, sealed, and lies in no file', () => {
    const exporter = create();
    const { pairToken, pairingText } = exporter.getPairingInfo();
    expect(JSON.parse(pairingText)).toEqual({
      host: '127.0.0.1',
      port: 19820,
      wsUrl: 'ws://127.0.0.1:19820/relay/ws',
      pairToken,
    });
    // 24 random bytes make 32 base64url characters, with no padding.
    expect(pairToken).toMatch(/^kyt_relay_[\w-]{32}$/);
    expect(readFileSync(file, 'utf8')).not.toContain(pairToken);
    // A second exporter has nothing in memory, so it must have unsealed the token from the file.
    expect(create().getPairingInfo().pairToken).toBe(pairToken);
    expect(exporter.rotateToken()).toMatchObject({ encrypted: true, tokenConfigured: true });
    expect(exporter.getPairingInfo().pairToken).not.toBe(pairToken);
  });

  it('lasts as long as the process without a keychain', () => {
    isKeychainOpen = false;
    const exporter = create();
    const { pairToken } = exporter.getPairingInfo();
    // The file holds just the digest here. The same instance finds its token in memory and accepts
    // it because the digests match.
    expect([exporter.getPairingInfo().pairToken, exporter.getConfig().encrypted]).toEqual([pairToken, false]);
    // A new instance has no token to match the digest, so it makes another one and overwrites the
    // digest.
    expect(create().getPairingInfo().pairToken).not.toBe(pairToken);
    expect(readFileSync(file, 'utf8')).not.toContain(pairToken);
  });

  it('is known by its digest without the keychain', () => {
    // Bare mocks, so that any use of the cipher while asking for the digest would show.
    const cipher = { isAvailable: vi.fn(), encrypt: vi.fn(), decrypt: vi.fn() };
    expect(create().getTokenSha256()).toBe(undefined);
    const { pairToken } = create().getPairingInfo();
    expect(create(cipher).getTokenSha256()).toBe(hash(pairToken));
    // A token in the clear outranks the stored digest: 'x' is ignored and the trimmed 'old' is
    // hashed.
    write(file, JSON.stringify({ plainToken: ' old ', tokenSha256: 'x' }));
    expect(create(cipher).getTokenSha256()).toBe(hash('old'));
    expect(cipher.isAvailable).not.toHaveBeenCalled();
  });

  it('can be replaced when the sealed one can’t be read, and not before', () => {
    // Writes the file with a sealed token while the keychain is still open.
    create().getConfig();
    isKeychainOpen = false;
    const exporter = create();
    expect(() => exporter.getConfig()).toThrow('[RELAY_CRYPTO_UNAVAILABLE]');
    // The failed read must leave the sealed token in place, because it becomes readable again once
    // the keychain opens.
    expect(readConfig()).toHaveProperty('encryptedToken');
    expect(exporter.getPort()).toBe(19820);
    // Stores a digest without a sealed token, as the keychain is closed. The next getConfig then
    // finds the new token in this exporter's memory.
    exporter.rotateToken();
    expect(exporter.getConfig().tokenConfigured).toBe(true);
  });

  // The known prefix stays whole. Otherwise 16 characters show the first six and last four, while
  // 12, being within the limit of 14, show just the first four.
  it.each([
    ['kyt_relay_0123456789abcdef', 'kyt_relay_••••cdef'],
    ['0123456789abcdef', '012345••••cdef'],
    ['0123456789ab', '0123••••'],
    [' ', '未配置'],
  ])('%s shows as %s', (token, masked) => {
    expect(maskRelayPairToken(token)).toBe(masked);
  });
});

it('puts an earlier or wrong file right, and starts afresh beside a damaged one', () => {
  // Port 80 lies below the allowed range and falls back to the default. The clear token is trimmed
  // and sealed, and the export time is kept as the text it is.
  write(file, JSON.stringify({ port: 80, plainToken: ' old ', lastExportedAt: 'x' }));
  expect(create().getPairingInfo()).toMatchObject({ port: 19820, pairToken: 'old' });
  expect(readConfig()).toMatchObject({ port: 19820, tokenSha256: hash('old'), lastExportedAt: 'x' });
  expect(readConfig()).not.toHaveProperty('plainToken');
  // Cut-off JSON can't be parsed, so new settings with a new token are written and the old content
  // stays in a copy beside them.
  write(file, '{"port": 20');
  expect(create().getConfig()).toMatchObject({ port: 19820, tokenConfigured: true });
  expect(readConfig()).toMatchObject({ port: 19820 });
  const [copy = ''] = readdirSync(dirname(file)).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(dirname(file), copy), 'utf8')).toBe('{"port": 20');
});

it('takes only ports that the broker can have', () => {
  const exporter = create();
  expect([1024, 65_535].map((port) => exporter.updatePort(port).port)).toEqual([1024, 65_535]);
  // The string '2000' is refused although its number would fit, because the type is checked first.
  for (const port of [1023, 65_536, 2000.5, '2000'])
    expect(() => exporter.updatePort(port)).toThrow(
      '[RELAY_INVALID_PORT] Port must be an integer between 1024',
    );
});

describe('the extension', () => {
  // Runs after the outer beforeEach, which sets the source path it writes to.
  beforeEach(() => {
    const manifest = {
      manifest_version: 3,
      name: 'tessarin',
      version: '1.2',
      background: { service_worker: 'background.js' },
    };
    write(join(source, 'manifest.json'), JSON.stringify(manifest));
    // The source map and the tests folder are there to be left out of the copy.
    for (const name of ['background.js', 'lib/b.js', 'lib/a.js', 'lib/a.js.map', 'icons/i.png', 'tests/t.js'])
      write(join(source, name));
  });

  it('is copied without what only its authors need, in place of an earlier copy', () => {
    const exporter = create();
    const target = join(folder, 'data', 'browser', 'relay-extension');
    write(join(target, 'left.txt'));
    // This is the earlier default folder, which the exporter redirects to the present one. Hence
    // the result names target, not the folder asked for.
    const result = exporter.exportExtension({ targetDir: join(folder, 'data', 'browser-relay-extension') });
    const copiedFiles = ['background.js', 'icons/i.png', 'lib/a.js', 'lib/b.js', 'manifest.json'];
    expect(result).toMatchObject({ targetDir: target, extensionVersion: '1.2', copiedFiles });
    expect(readdirSync(target)).not.toContain('left.txt');
    // No working folder may remain beside the finished copy.
    expect(readdirSync(dirname(target))).toEqual(['relay-extension']);
    expect(exporter.getConfig()).toMatchObject({ lastExportDir: target, extensionVersion: '1.2' });
  });

  it('replaces nothing else', () => {
    const foreign = join(folder, 'foreign');
    write(join(foreign, 'letter.txt'), 'dear');
    // Each target comes with a part of the message that must refuse it, so a refusal for another
    // reason fails the test.
    const attempts = [
      [foreign, 'non-empty and not an existing'],
      [homedir(), 'home directory'],
      ['/', 'filesystem root'],
      [join(source, 'lib'), 'inside the built-in extension'],
      [folder, 'ancestor directory'],
      [join(foreign, 'letter.txt'), 'must be a regular directory'],
    ] as const;
    for (const [targetDir, reason] of attempts)
      expect(() => create().exportExtension({ targetDir })).toThrow(reason);
    expect(readFileSync(join(foreign, 'letter.txt'), 'utf8')).toBe('dear');
    const target = join(folder, 'target');
    create().exportExtension({ targetDir: target });
    // The first export may create the folder, but with overwrite=false even an earlier export of
    // the same extension is not replaced.
    expect(() => create().exportExtension({ targetDir: target, overwrite: false })).toThrow(
      'overwrite=false',
    );
  });

  it('is not copied when it is incomplete or leads elsewhere', () => {
    const targetDir = join(folder, 'target');
    symlinkSync('/etc/hostname', join(source, 'lib', 'link.js'));
    expect(() => create().exportExtension({ targetDir })).toThrow('[RELAY_EXPORT_SYMLINK_REJECTED]');
    // The link is still in place, so this also shows that missing entries are reported ahead of
    // links.
    rmSync(join(source, 'icons', 'i.png'));
    expect(() => create().exportExtension({ targetDir })).toThrow(
      'Missing required extension entries: icons/ (empty)',
    );
    // No data folder either: the settings are written after a successful copy, so a failed export
    // records nothing.
    expect([existsSync(targetDir), readdirSync(folder).sort()]).toEqual([false, ['resources']]);
  });
});
