import { composerDraftStore } from '../stores/composer_draft_store';
import { isLasting } from '../stores/stored_values';

/** Deletes caches and drafts, and what earlier versions have stored. */
export function clearStorage(storage: Storage): void {
  composerDraftStore.forgetAll();
  for (const key of Object.keys(storage)) if (!isLasting(key)) storage.removeItem(key);
}
