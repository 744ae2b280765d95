/*
 * Hands out the stored vault envelope and replaces it whole. The encrypted text and its nonce are
 * required by name; other fields are stored as they came.
 */
import { optionalNumber, requiredText } from '../common/request_fields';
import type { RouteTable } from '../wire/method_table';
import type { VaultStore } from './vault_store';

interface Parts {
  vault: VaultStore;
}

export const vaultRoutes: RouteTable<Parts> = {
  'GET /api/v1/vault/sync': (daemon) => ({ vault: daemon.vault.envelope }),

  async 'POST /api/v1/vault/sync'(daemon, call) {
    const envelope = await call.json();
    requiredText(envelope, 'ciphertextBase64');
    requiredText(envelope, 'nonceBase64');
    // The sender's time wins over the daemon's clock, and the answer repeats the one stored.
    const updatedAtUnixMs = optionalNumber(envelope, 'updatedAtUnixMs') ?? Date.now();
    daemon.vault.replace({ ...envelope, updatedAtUnixMs });
    return { success: true, updatedAtUnixMs };
  },
};
