/** The look and the language of the window outlive its caches. */
const KEPT_KEYS = ['kyt.theme', 'tessarin-locale'];

export function clearStorage(storage: Storage): void {
  const kept = KEPT_KEYS.map((key) => [key, storage.getItem(key)] as const);
  storage.clear();
  for (const [key, value] of kept) if (value) storage.setItem(key, value);
}
