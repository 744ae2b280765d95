import { isRecord, type JsonRecord, parseJson } from '../../shared/api/json_record';

/** The models that a service lists: most wrap them, some don't, and some only give names. Null when it is no list. */
export function readModelList(text: string): JsonRecord[] | null {
  const answer = parseJson(text);
  const record = isRecord(answer) ? answer : {};
  const list = Array.isArray(answer) ? answer : (record.data ?? record.models);
  // One service says null as long as no model has been installed.
  if (list == null) return record.object === 'list' ? [] : null;
  if (!Array.isArray(list)) return null;
  return list.map((model) => (typeof model === 'string' ? { id: model } : model)).filter(isRecord);
}
