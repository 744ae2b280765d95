import { parseRecord, textOf } from '../../shared/api/json_record';
import type { ListedStorage } from './page_storage';

const DRAFTS = 'tessarin:composer_drafts:v1';
/** A conversation, and what is kept of it: a message on its way, or what a closed window has left. */
const EARLIER_NAME = /^(.+):(left|sent):([\w-]{36})$/;

/** Brings what earlier versions have written down to where it is looked for now. */
export function moveEarlierTexts(storage: ListedStorage): void {
  // At first, one record has held all; those versions would take its absence for the user's wish.
  const all = Object.entries(parseRecord(storage.read(DRAFTS) ?? '') ?? {});
  for (const [name, draft] of all) storage.write(`${DRAFTS}:${name}`, JSON.stringify(draft));
  if (all.length > 0) storage.write(DRAFTS, '{}');
  // Then messages on their way have stood among the drafts.
  for (const place of storage.list(`${DRAFTS}:`)) {
    const [name = '', owner = ''] = place.split('@');
    const record = parseRecord(storage.read(`${DRAFTS}:${place}`) ?? '') ?? {};
    const [, conversation = textOf(record, 'conversation'), state = record.state, id = name] =
      EARLIER_NAME.exec(name) ?? [];
    if (!conversation) continue;
    const { text, updatedAt } = record;
    if (state === 'left')
      storage.write(`${DRAFTS}:${conversation}@${id}`, JSON.stringify({ text, updatedAt }));
    else {
      const message = { text, conversation, sessionId: textOf(record, 'sessionId'), sentAtUnixMs: updatedAt };
      storage.write(`tessarin.sent.${id}@${owner}`, JSON.stringify(message));
    }
    storage.remove(`${DRAFTS}:${place}`);
  }
}
