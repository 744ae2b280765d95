/*
 * Serves the vault in two places: the sealed envelope is exchanged with the daemon, while the
 * metadata is kept in files under `dataDir`. Both remote requests go through `syncVault`, which
 * adds the cookies and turns an unsuccessful status into a Failure. The providers go to whichever
 * side can write them: the daemon when the window has its address, otherwise the local files.
 */
import type { SessionPort } from '../../../platform/session_port';
import { vaultBridge } from '../../../shared/api/bridge/vault.bridge';
import { Failure } from '../../../shared/api/failure';
import { isRecord, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, type DaemonAnswer } from '../../call/daemon_http/daemon_request';
import { VaultFiles } from '../../call/storage/vault_files';
import { refusalDetails } from '../dto/daemon_refusal.dto';
import type { IpcGate } from './gate';

const SYNC_PATH = '/api/v1/vault/sync';

/**
 * For example, status 409 with the text 'newer there' gives "Failed to push remote vault [409]:
 * newer there". An answer without text falls back to the status text.
 */
const refusal = (failure: string, answer: DaemonAnswer) =>
  new Failure(`${failure} [${answer.status}]: ${answer.text || answer.statusText}`, refusalDetails(answer));

interface VaultIpcOptions {
  gate: IpcGate;
  dataDir: string;
  /** The default browsing session: a daemon that the user signed in to may know it by its cookies. */
  session: Pick<SessionPort, 'getCookies'>;
}

export function registerVaultIpc({ gate, dataDir, session }: VaultIpcOptions): void {
  const files = new VaultFiles(dataDir);

  async function cookieText(daemonUrl: string, token: string): Promise<string> {
    // Cookies are optional: if they cannot be read, the request goes out with the token alone.
    const cookies = await session.getCookies(daemonUrl).catch(() => []);
    const text = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
    // A cookie of that name already held by the session wins, so the daemon does not get two of
    // them.
    if (!token || text.includes('auth_token=')) return text;
    // Without other cookies the empty text is dropped, or the header would begin with a separator.
    return [text, `auth_token=${token}`].filter(Boolean).join('; ');
  }

  /** Uses the address that the link holds now, whatever its state. */
  async function syncVault({ connection }: WindowBinding, verb: 'get' | 'push', envelope?: unknown) {
    const { daemonUrl, token } = connection;
    if (!daemonUrl) throw new Error(connection.lastError || 'Daemon not connected');
    const cookie = await cookieText(daemonUrl, token);
    const answer = await askDaemon(connection, {
      method: envelope === undefined ? 'GET' : 'POST',
      path: SYNC_PATH,
      headers: cookie ? { Cookie: cookie } : undefined,
      body: envelope,
    });
    if (!answer.isSuccess) throw refusal(`Failed to ${verb} remote vault`, answer);
    return recordOf(JSON.parse(answer.text));
  }

  async function replaceCoreProviders({ connection }: WindowBinding, providers: unknown[]): Promise<void> {
    // The file is written from here only when there is no daemon address. A daemon that fails or
    // refuses is reported and not bypassed, so the two do not both write the config.
    if (!connection.daemonUrl) {
      await files.writeCoreProviderConfig(providers);
      return;
    }
    const answer = await askDaemon(connection, {
      method: 'POST',
      path: '/api/v1/tools/invoke',
      body: { tool: '@tessarin.core:provider.replace', arguments: { providers } },
    });
    if (!answer.isSuccess) throw refusal('provider.replace failed', answer);
    // Only an explicit false in `ok` or `success` is a refusal; a body that is no record counts as
    // done.
    const result = parseRecord(answer.text) ?? {};
    if (result.ok === false || result.success === false)
      throw new Error(textOf(result, 'error', 'errorMessage') || 'provider.replace failed');
  }

  gate.handle(vaultBridge.vaultGetRemote, async (binding) => {
    const { vault } = await syncVault(binding, 'get');
    // A daemon that holds no vault yet gives null, not a missing member.
    return { success: true, vault: vault ?? null };
  });
  gate.handle(vaultBridge.vaultPushRemote, async (binding, envelope) => {
    // Only the two sealed parts are required; the rest of the envelope is sent along as it came.
    if (!isRecord(envelope) || !envelope.ciphertextBase64 || !envelope.nonceBase64)
      throw new Error('Invalid vault envelope payload: ciphertextBase64 and nonceBase64 are required');
    const { updatedAtUnixMs } = await syncVault(binding, 'push', envelope);
    // The daemon's time comes first, then the envelope's, then this computer's clock. Only numbers
    // count: with no time from the daemon and 5 in the envelope, the answer is 5.
    const time = [updatedAtUnixMs, envelope.updatedAtUnixMs].find((value) => typeof value === 'number');
    return { success: true, updatedAtUnixMs: time ?? Date.now() };
  });
  gate.handle(vaultBridge.vaultSaveLocal, async (binding, input) => {
    const { metadata, providers } = recordOf(input);
    // The metadata is written first, so it is already stored if replacing the providers then
    // fails.
    if (metadata) await files.writeMetadata(metadata);
    // An empty list is still a list and clears the providers; a missing one leaves them alone.
    if (Array.isArray(providers)) await replaceCoreProviders(binding, providers);
    return { success: true };
  });
  gate.handle(vaultBridge.vaultGetLocal, () => files.readMetadata());
}
