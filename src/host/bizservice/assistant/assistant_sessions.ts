/*
 * Turns loosely shaped session records into summaries for the assistant, dropping those that are
 * archived, have no id or belong to another project; the list version runs each entry through the
 * single one and filters out its undefined results.
 */
import { isRecord, textOf } from '../../../shared/api/json_record';
import { numberOrNull, textOrNull } from '../../../shared/api/json_value';
import { ASSISTANT_PROJECT_ID, type AssistantSessionSummary } from '../../../shared/api/sessions/types';

/** Nothing for whatever is no open session of the assistant. */
export function mapSessionSummary(session: unknown): AssistantSessionSummary | undefined {
  if (!isRecord(session) || session.archived === true || session.archived === 1) return undefined;
  const sessionId = textOf(session, 'sessionId', 'id');
  if (sessionId === '' || textOf(session, 'projectId', 'project_id') !== ASSISTANT_PROJECT_ID)
    return undefined;
  // A time that yields null becomes 0, so the field is a number in every summary.
  return {
    sessionId,
    title: textOrNull(session.title),
    updatedAtUnixMs: numberOrNull(session.updatedAtUnixMs ?? session.updated_at_unix_ms) ?? 0,
  };
}

export function mapSessionSummaries(sessions: unknown): AssistantSessionSummary[] {
  if (!Array.isArray(sessions)) return [];
  return sessions.map(mapSessionSummary).filter((summary) => summary !== undefined);
}
