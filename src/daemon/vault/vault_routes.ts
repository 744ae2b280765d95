import type { RouteTable } from '../server/method_table';
import { optionalNumber, requiredText } from '../server/request_fields';

export const vaultRoutes: RouteTable = {
  'GET /api/v1/vault/sync': (daemon) => ({ vault: daemon.vault.envelope }),

  async 'POST /api/v1/vault/sync'(daemon, call) {
    const envelope = await call.json();
    requiredText(envelope, 'ciphertextBase64');
    requiredText(envelope, 'nonceBase64');
    const updatedAtUnixMs = optionalNumber(envelope, 'updatedAtUnixMs') ?? Date.now();
    daemon.vault.replace({ ...envelope, updatedAtUnixMs });
    return { success: true, updatedAtUnixMs };
  },
};
