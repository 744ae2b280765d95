/*
 * Describes the requests that read and write the vault's remote and local copies, with answers
 * typed by the host.
 */
import type {
  VaultEnvelope,
  VaultLocalAnswer,
  VaultLocalInput,
  VaultPushAnswer,
  VaultRemoteAnswer,
  VaultSaveAnswer,
} from '../vault_records';
import { byDaemon, request } from './table_entry';

/**
 * The remote pair is marked as served by the daemon, the local pair is not. Both writes are `own`,
 * so no other window is made to read again after them.
 */
export const vaultBridge = {
  vaultGetRemote: byDaemon(request<void, VaultRemoteAnswer>('desktop:vault-get-remote', 'reads')),
  vaultPushRemote: byDaemon(request<VaultEnvelope, VaultPushAnswer>('desktop:vault-push-remote', 'own')),
  vaultSaveLocal: request<VaultLocalInput, VaultSaveAnswer>('desktop:vault-save-local', 'own'),
  vaultGetLocal: request<void, VaultLocalAnswer>('desktop:vault-get-local', 'reads'),
};
