import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import type { UserPrefsStorage } from '../../call/storage/user_prefs_storage';

export class UserPrefsBizService {
  constructor(private readonly storage: UserPrefsStorage) {}

  getUserPreferences(): JsonRecord {
    return this.storage.read();
  }

  /** Lays the change's members over the stored ones; a stored member never disappears. */
  setUserPreferences(change: unknown): Promise<boolean> {
    return this.storage.update((document) => ({ ...document, ...recordOf(change) }));
  }
}
