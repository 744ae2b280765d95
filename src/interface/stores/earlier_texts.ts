import { parseRecord, textOf } from '../../shared/api/json_record';
import type { ListedStorage } from './page_storage';

const DRAFTS = 'tessarin:composer_drafts:v1';

/** Brings what earlier versions have written down to where it is looked for now. */
export function moveEarlierTexts(storage: ListedStorage): void {
  // At first, one record has held all drafts. Those versions would take its absence for the user's wish.
  const all = Object.entries(parseRecord(storage.read(DRAFTS) ?? '') ?? {});
  for (const [conversation, draft] of all) storage.write(`${DRAFTS}:${conversation}`, JSON.stringify(draft));
  if (all.length > 0) storage.write(DRAFTS, '{}');
  // Messages on their way have stood among the drafts before they had a store of their own.
  for (const place of storage.list(`${DRAFTS}:`)) {
    const record = parseRecord(storage.read(`${DRAFTS}:${place}`) ?? '') ?? {};
    const conversation = textOf(record, 'conversation');
    if (!conversation) continue;
    const { text, updatedAt } = record;
    const message = { text, conversation, sessionId: textOf(record, 'sessionId'), sentAtUnixMs: updatedAt };
    storage.write(`tessarin.sent.${place}`, JSON.stringify(message));
    storage.remove(`${DRAFTS}:${place}`);
  }
}
