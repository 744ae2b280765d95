import { request } from './table_entry';

export const vaultBridge = {
  vaultGetRemote: request<void, unknown>('desktop:vault-get-remote'),
  vaultPushRemote: request<unknown, unknown>('desktop:vault-push-remote'),
  vaultSaveLocal: request<unknown, unknown>('desktop:vault-save-local'),
  vaultGetLocal: request<void, unknown>('desktop:vault-get-local'),
};
