import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { BrowserProxyStorage } from '../../call/storage/browser_proxy_storage';
import { createKeychainCipher } from '../../call/storage/keychain_cipher';
import { PRIVATE_FILE_MODE } from '../../common/testing/private_file_mode';
import { BrowserProxyService, type ProxyPresetRequest } from './browser_proxy_service';
import { fakeSealer } from './testing/test_browser';

let folder: string;
let file: string;
let isKeychainOpen: boolean;
let now: number;
let service: BrowserProxyService;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'proxies-'));
  file = join(folder, 'core', 'browser_proxies.json');
  isKeychainOpen = true;
  now = 0;
  service = new BrowserProxyService({
    storage: new BrowserProxyStorage(folder, {}),
    cipher: createKeychainCipher({ ...fakeSealer, isAvailable: () => isKeychainOpen }),
    now: () => now,
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

const office: ProxyPresetRequest = { id: 'o', name: 'Office', scheme: 'HTTP', host: '[::1]', port: 80 };

describe('a way to the network', () => {
  it.each([
    ['socks5h://u:p%40@Host.org:1080', 'socks5://host.org:1080', 'socks5h://u:***@host.org:1080'],
    ['https://[::1]:443', 'https://[::1]:443', 'https://[::1]:443'],
    ['office', 'http://[::1]:80', 'Office (http://[::1]:80)'],
  ])('%s leads through a proxy', (spec, server, label) => {
    service.upsertPreset(office);
    const { rules, info } = service.resolveProxy(spec);
    expect([rules, info.label]).toEqual([{ server, bypass: '<-loopback>' }, label]);
    expect(info.partition).toBe(`persist:${info.proxyKey}`);
  });

  it('is one partition whatever the password, and another for every other user', () => {
    const [first, second, third] = ['http://a:1@h:80', 'http://a:2@H:80', 'http://b:1@h:80'].map(
      (spec) => service.resolveProxy(spec).info.proxyKey,
    );
    expect([second === first, third === first]).toEqual([true, false]);
  });

  it('is the default one where nothing is said, and never a proxy where none is wanted', () => {
    expect(service.resolveProxy().info.mode).toBe('direct');
    service.upsertPreset(office);
    service.setDefaultPreset('o');
    expect([' ', 'DIRECT'].map((spec) => service.resolveProxy(spec).info.mode)).toEqual(['preset', 'direct']);
    expect(service.deletePreset('o')).toEqual({ presets: [], defaultPresetId: null });
  });

  it.each([
    ['ftp://a:1@h:1', "[PROXY_INVALID] 不支持的代理协议 'ftp'，仅支持 http/https/socks5/socks5h"],
    ['http://a:secret@h', '[PROXY_INVALID] 代理地址必须显式指定端口 (1-65535): http://a:***@h'],
    ['http://h:0', '[PROXY_INVALID] 代理端口越界: 0'],
    ['http://a:secret@h:1/x', '[PROXY_INVALID] 代理地址不应包含路径或查询参数: http://a:***@h:1/x'],
    ['http://a:se/c@ret@h:1', '[PROXY_INVALID] 无法解析代理地址: http://a:***@h:1'],
    ['a:secret@h:1', '[PROXY_NOT_FOUND] 未找到代理预设且非合法代理 URL: a:***@h:1'],
    ['h:1:a:secret', '[PROXY_NOT_FOUND] 未找到代理预设且非合法代理 URL: h:1:***'],
    ['http://h:1@a:secret', '[PROXY_INVALID] 无法解析代理地址: http://h:***@a:***'],
    ['home', '[PROXY_NOT_FOUND] 未找到代理预设且非合法代理 URL: home'],
  ])('can’t be %s', (spec, message) => {
    expect(() => service.resolveProxy(spec)).toThrow(message);
  });
});

describe('the presets', () => {
  it('keep their passwords sealed, in a file for the user alone', () => {
    const { presets } = service.upsertPreset({ ...office, username: ' ann ', password: 'secret' });
    expect(presets).toEqual([
      { id: 'o', name: 'Office', scheme: 'http', host: '::1', port: 80, hasPassword: true, username: 'ann' },
    ]);
    expect([statSync(file).mode & 0o777, readFileSync(file, 'utf8').includes('secret')]).toEqual([
      PRIVATE_FILE_MODE,
      false,
    ]);
    // Absent keeps the password, empty removes it.
    expect(service.upsertPreset(office).presets[0]?.hasPassword).toBe(true);
    expect(service.upsertPreset({ ...office, password: '' }).presets[0]?.hasPassword).toBe(false);
  });

  it('take no password and give none without the keychain', () => {
    service.upsertPreset({ ...office, password: 'secret' });
    const before = readFileSync(file, 'utf8');
    isKeychainOpen = false;
    expect(() => service.upsertPreset({ ...office, password: 'new' })).toThrow(
      '[PROXY_CRYPTO_UNAVAILABLE] 加密',
    );
    expect(() => service.resolveProxy('o')).toThrow('[PROXY_CRYPTO_UNAVAILABLE] 解密');
    expect(readFileSync(file, 'utf8')).toBe(before);
  });

  it('ask for a password again that another computer’s keychain has sealed', () => {
    service.upsertPreset({ ...office, password: 'secret' });
    const unseal = () => {
      throw new Error('Unsupported state or unable to authenticate data');
    };
    const elsewhere = new BrowserProxyService({
      storage: new BrowserProxyStorage(folder, {}),
      cipher: createKeychainCipher({ ...fakeSealer, unseal }),
    });
    expect(() => elsewhere.resolveProxy('o')).toThrow('[PROXY_CRYPTO_INVALID] 代理密码需要重新输入');
  });

  it.each([
    [{ name: ' ' }, '代理预设名称不能为空'],
    [{ scheme: 'ftp' }, "不支持的代理协议 'ftp'"],
    [{ host: 'a b' }, '代理主机名无效: a b'],
    [{ host: 'ann:secret@h' }, '代理主机名无效: ann:***@h'],
    [{ host: 'h:1:ann:secret' }, '代理主机名无效: h:1:***'],
    [{ port: '80' }, '代理端口必须在 1..65535 之间，收到: 80'],
    [{ id: 'other', name: 'oFFice' }, '代理预设名称已存在: oFFice'],
  ])('refuse %o', (change, message) => {
    service.upsertPreset(office);
    expect(() => service.upsertPreset({ ...office, ...change })).toThrow(message);
  });

  it('survive a bad entry, and leave a copy of a damaged file', () => {
    service.upsertPreset(office);
    const document = JSON.parse(readFileSync(file, 'utf8'));
    document.presets.push({ id: 'x', name: 'no port', scheme: 'http', host: 'h' });
    writeFileSync(file, JSON.stringify({ ...document, defaultPresetId: 'x' }));
    expect(service.listSettings()).toMatchObject({ presets: [{ id: 'o' }], defaultPresetId: null });
    writeFileSync(file, '{"presets": [');
    service.upsertPreset(office);
    expect(readdirSync(join(folder, 'core')).some((name) => name.includes('damaged'))).toBe(true);
  });
});

it('logs in to a proxy at once, but not again with what that has just refused', () => {
  const { partition } = service.resolveProxy('http://ann:secret@h:80').info;
  const ask = (challenge = {}) =>
    service.handleProxyLogin({ partition, isProxy: true, host: 'h', port: 80, ...challenge })?.password;
  expect([ask({ isProxy: false }), ask({ partition: 'persist:inapp-browser' })]).toEqual([
    undefined,
    undefined,
  ]);
  expect([ask(), ask()]).toEqual(['secret', undefined]);
  now = 3000;
  expect(ask()).toBe('secret');
  service.clearPartitionAuthState(partition);
  expect(ask()).toBe('secret');
  service.resolveProxy('http://ann:new@h:80');
  expect(ask()).toBe('new');
});
