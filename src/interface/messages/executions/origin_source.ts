/*
 * Finds the schedule or connector behind a value, which may be a record or its JSON text. Each
 * level is asked through `readOrigin` first, and only when it has no answer does the search go
 * down into the metadata fields. The outermost answer therefore wins.
 */
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { parseMetadata } from '../history/history_message';
import type { OriginSourceType } from '../records/chat_message';
import { readText } from './execution_records';

/** The schedule or connector that started a turn. */
interface OriginSource {
  type: OriginSourceType;
  id: string;
}

/**
 * Counted below the first record, so at most four records lie on one path. The limit also ends the
 * search in a record that contains itself.
 */
const MAX_NESTED_LEVELS = 3;
const namesOrigin = /originSourceType|originSourceId|scheduleId|connectorId/;

/** Looks in a record, or the JSON text of one, and in the metadata nested in it. */
export function extractOriginSource(value: unknown, levels = MAX_NESTED_LEVELS): OriginSource | null {
  // The names are sought without quotes, so they are also found in JSON text that is nested as an
  // escaped string. A text without them is not parsed and is refused by the next check.
  const record = typeof value === 'string' && namesOrigin.test(value) ? parseMetadata(value) : value;
  if (!isRecord(record)) return null;
  const found = readOrigin(record);
  if (found || levels === 0) return found;
  for (const name of ['metadata', 'metadataJson', 'metadata_json']) {
    const nested = record[name] ? extractOriginSource(record[name], levels - 1) : null;
    if (nested) return nested;
  }
  return null;
}

function readOrigin(record: JsonRecord): OriginSource | null {
  const type = readText(record, 'originSourceType');
  const scheduleId = readText(record, 'scheduleId');
  const connectorId = readText(record, 'connectorId');
  if (type === 'schedule' || type === 'connector') {
    // The fallback id must fit the type: a `connector` with nothing but a `scheduleId` gives null.
    const id = readText(record, 'originSourceId') || (type === 'schedule' ? scheduleId : connectorId);
    return id ? { type, id } : null;
  }
  // Without a type exactly one of the two ids must be there; both or neither give null.
  if (type !== '' || (scheduleId !== '') === (connectorId !== '')) return null;
  return scheduleId ? { type: 'schedule', id: scheduleId } : { type: 'connector', id: connectorId };
}
