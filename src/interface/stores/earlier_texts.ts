import { parseRecord, textOf } from '../../shared/api/json_record';
import type { ListedStorage } from './page_storage';

const DRAFTS = 'tessarin:composer_drafts:v1:';

/** Messages on their way have stood among the drafts before they had a store of their own. */
export function moveEarlierTexts(storage: ListedStorage): void {
  for (const place of storage.list(DRAFTS)) {
    const record = parseRecord(storage.read(`${DRAFTS}${place}`) ?? '') ?? {};
    const conversation = textOf(record, 'conversation');
    if (!conversation) continue;
    const { text, updatedAt } = record;
    const message = { text, conversation, sessionId: textOf(record, 'sessionId'), sentAtUnixMs: updatedAt };
    storage.write(`tessarin.sent.${place}`, JSON.stringify(message));
    storage.remove(`${DRAFTS}${place}`);
  }
}
