/*
 * Reads and writes the vault, each call trying the bridge first. Without the bridge member, the
 * remote calls go over HTTP and the local ones use the page's localStorage. On these two ways
 * failures come back as an answer; a rejection from the bridge itself passes on to the caller.
 */
import { messageOf } from '../../shared/api/failure';
import type {
  VaultEnvelope,
  VaultLocalAnswer,
  VaultLocalInput,
  VaultPushAnswer,
  VaultRemoteAnswer,
  VaultSaveAnswer,
} from '../../shared/api/vault_records';
import { findRequest } from './bridge_operation';
import { getPage } from './page';

// A page that no desktop has opened keeps its vault with the server that it came from.
const VAULT_ADDRESS = '/api/v1/vault/sync';
const METADATA_KEY = 'tessarin_vault_metadata';
const PROVIDERS_KEY = 'tessarin_providers';

/**
 * fetch resolves for a 404 or 500 too, so the status is checked here and turned into an error that
 * the callers catch.
 */
async function syncVault<Answer>(options: RequestInit): Promise<Answer> {
  const page = getPage();
  if (!page) throw new Error('There is no page to ask from.');
  const response = await page.fetch(VAULT_ADDRESS, { credentials: 'same-origin', ...options });
  if (!response.ok) throw new Error(`HTTP error ${response.status}`);
  return response.json();
}

export async function vaultGetRemote(): Promise<VaultRemoteAnswer> {
  const read = findRequest('vaultGetRemote');
  if (read) return read();
  try {
    // The await keeps a rejection inside this try; a bare return would let it slip past the catch.
    return await syncVault({});
  } catch (error) {
    return { success: false, vault: null, error: messageOf(error) };
  }
}

export async function vaultPushRemote(envelope: VaultEnvelope): Promise<VaultPushAnswer> {
  const push = findRequest('vaultPushRemote');
  if (push) return push(envelope);
  try {
    return await syncVault({
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(envelope),
    });
  } catch (error) {
    return { success: false, updatedAtUnixMs: Date.now(), error: messageOf(error) };
  }
}

/** The page's storage is open to read, so the providers' keys stay out of it. */
const withoutKeys = (name: string, value: unknown) => (name === 'key' ? undefined : value);

export async function vaultSaveLocal(input: VaultLocalInput): Promise<VaultSaveAnswer> {
  const save = findRequest('vaultSaveLocal');
  if (save) return save(input);
  try {
    const storage = getPage()?.localStorage;
    // A part that the input leaves out is not written, so its stored value stays.
    if (input.metadata) storage?.setItem(METADATA_KEY, JSON.stringify(input.metadata));
    if (input.providers) storage?.setItem(PROVIDERS_KEY, JSON.stringify(input.providers, withoutKeys));
    return { success: storage !== undefined };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

export async function vaultGetLocal(): Promise<VaultLocalAnswer> {
  const read = findRequest('vaultGetLocal');
  if (read) return read();
  try {
    // A missing page or entry turns into the text 'null', which parses to null.
    return { success: true, metadata: JSON.parse(getPage()?.localStorage.getItem(METADATA_KEY) ?? 'null') };
  } catch {
    // Unreadable JSON counts as no metadata, not as a failure.
    return { success: true, metadata: null };
  }
}
