/*
 * Tests the vault handlers against a recorded daemon and a temporary data folder. The first group
 * looks at what reaches the daemon: cookies, token and envelope. The second looks at the files on
 * disk and at who writes the providers, which depends on whether the window's connection has a
 * daemon address. Daemon, folder and cookies are new for each test, so a test may change the
 * connection freely.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { vaultBridge } from '../../../shared/api/bridge/vault.bridge';
import { PRIVATE_FILE_MODE } from '../../common/testing/private_file_mode';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerVaultIpc } from './vault.ipc';

const SYNC = '/api/v1/vault/sync';
const envelope = { ciphertextBase64: 'c', nonceBase64: 'n', updatedAtUnixMs: 5, version: 1 };

let daemon: RecordedDaemon;
let dataDir: string;
let cookies: { name: string; value: string }[];

beforeEach(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'vault-'));
  cookies = [];
  daemon = new RecordedDaemon();
  // The function reads the variable on each call, so a test can still assign other cookies after
  // this registration.
  registerVaultIpc({ gate: daemon.gate, dataDir, session: { getCookies: async () => cookies } });
  await daemon.start();
});
afterEach(() => {
  daemon.stop();
  rmSync(dataDir, { recursive: true, force: true });
});

describe('the vault at the daemon', () => {
  // The token is added behind the cookies already held, unless one of them is an auth_token: 'own'
  // then stays and 'secret' is not sent as a second one. The Authorization header carries the
  // token in each case.
  it.each([
    [[], 'auth_token=secret'],
    [[{ name: 'user', value: 'anna' }], 'user=anna; auth_token=secret'],
    [[{ name: 'auth_token', value: 'own' }], 'auth_token=own'],
  ])('is read with the cookies %j and the token', async (held, sent) => {
    cookies = held;
    // The daemon sends back the headers it got as the vault, which makes them visible in the
    // result.
    daemon.answer = (_line, { req }) => ({
      body: { vault: [req.headers.cookie, req.headers.authorization] },
    });
    expect(await daemon.call(vaultBridge.vaultGetRemote)).toEqual({
      success: true,
      vault: [sent, 'Bearer secret'],
    });
  });

  it('takes only a sealed envelope, whole', async () => {
    // The nonce is missing, so this push is refused before any request.
    await expect(daemon.call(vaultBridge.vaultPushRemote, { ciphertextBase64: 'c' })).rejects.toThrow(
      'Invalid vault envelope payload: ciphertextBase64 and nonceBase64 are required',
    );
    expect(await daemon.call(vaultBridge.vaultPushRemote, envelope)).toEqual({
      success: true,
      updatedAtUnixMs: 5,
    });
    // Only the second push is here, with all four members of the envelope, also those that are not
    // checked.
    expect(daemon.requests).toEqual([[`POST ${SYNC}`, envelope]]);
    daemon.answer = { status: 409, body: 'newer there' };
    await expect(daemon.call(vaultBridge.vaultPushRemote, envelope)).rejects.toThrow(
      'Failed to push remote vault [409]: newer there',
    );
  });

  it('says why a window without a daemon has none', async () => {
    // Without an address the last error of the connection becomes the message.
    Object.assign(daemon.binding.connection, { daemonUrl: '', lastError: 'no disk' });
    await expect(daemon.call(vaultBridge.vaultGetRemote)).rejects.toThrow('no disk');
  });
});

describe('the vault on this disk', () => {
  const config = () => join(dataDir, 'plugin/datas/@tessarin.core/config.json');
  const save = (input: object) => daemon.call(vaultBridge.vaultSaveLocal, input);
  const load = () => daemon.call(vaultBridge.vaultGetLocal);

  it('keeps its metadata for the owner alone', async () => {
    // No file yet is a success without metadata, unlike the damaged file below, which is no
    // success.
    expect(await load()).toEqual({ success: true, metadata: null });
    await save({ metadata: { salt: 's' } });
    expect(await load()).toEqual({ success: true, metadata: { salt: 's' } });
    // The metadata stays on this disk: one file and no request, although a daemon is running.
    expect([readdirSync(dataDir), daemon.requests]).toEqual([['vault_metadata.json'], []]);
    const file = join(dataDir, 'vault_metadata.json');
    // The mask leaves only the permission bits, without the file type.
    expect(statSync(file).mode & 0o777).toBe(PRIVATE_FILE_MODE);
    writeFileSync(file, '{');
    expect(await load()).toEqual({ success: false, metadata: null });
  });

  it('leaves the providers to a running daemon, and believes its refusal', async () => {
    await save({ providers: [{ name: 'p' }] });
    expect(daemon.requests).toEqual([
      [
        'POST /api/v1/tools/invoke',
        { tool: '@tessarin.core:provider.replace', arguments: { providers: [{ name: 'p' }] } },
      ],
    ]);
    // With a daemon running, the config is not written from here as well.
    expect(existsSync(config())).toBe(false);
    // The HTTP status is a success here; only the body tells of the refusal.
    daemon.answer = { body: { success: false, errorMessage: 'locked' } };
    await expect(save({ providers: [] })).rejects.toThrow('locked');
  });

  it('writes the providers itself without a daemon, and nothing over what it cannot read', async () => {
    Object.assign(daemon.binding.connection, { daemonUrl: '' });
    mkdirSync(dirname(config()), { recursive: true });
    writeFileSync(config(), '{"providers":[1],"theme":"dark"}');
    await save({ providers: [{ name: 'p' }] });
    // The list is replaced as a whole, so the 1 is gone, while the theme beside it stays.
    expect(JSON.parse(readFileSync(config(), 'utf8'))).toEqual({ providers: [{ name: 'p' }], theme: 'dark' });
    // Broken JSON and a list in place of a record are both refused, and the file keeps its exact
    // text, so nothing the user had in it is lost.
    for (const [content, refusal] of [
      ['{"providers":', 'could not be read'],
      ['[]', 'must contain a providers field'],
    ] as const) {
      writeFileSync(config(), content);
      await expect(save({ providers: [] })).rejects.toThrow(refusal);
      expect(readFileSync(config(), 'utf8')).toBe(content);
    }
  });
});
