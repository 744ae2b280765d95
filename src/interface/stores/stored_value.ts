import { parseJson } from '../../shared/api/json_record';
import type { PageStorage } from './page_storage';
import type { StoredKey } from './stored_values';

/**
 * A value that all windows keep under one key. It is read anew whenever another window has written it; what couldn't be
 * stored counts here until then.
 */
export function createStoredValue<Value>(
  storage: PageStorage,
  key: StoredKey,
  read: (stored: unknown) => Value,
) {
  let text = storage.read(key);
  let value = read(parseJson(text ?? ''));

  return {
    get(): Value {
      const latest = storage.read(key);
      if (latest !== text) {
        text = latest;
        value = read(parseJson(latest ?? ''));
      }
      return value;
    },

    /** Null as what is stored removes the key. */
    set(next: Value, stored: unknown = next): void {
      if (stored === null) storage.remove(key);
      else storage.write(key, JSON.stringify(stored));
      text = storage.read(key);
      value = next;
    },
  };
}
