import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';

/** An id as it stands: blanks are the daemon's to judge. */
export function requireFilledId(id: unknown, noun: string): string {
  if (typeof id !== 'string' || id === '') throw new Error(`Invalid ${noun} id`);
  return id;
}

/** A whole record under its id, which may be empty. */
export function requireIdentified(input: unknown, type: string): JsonRecord {
  if (!isRecord(input) || typeof input.id !== 'string') throw new Error(`Invalid ${type}`);
  return input;
}

export function requireToggle(input: unknown): JsonRecord {
  const toggle = requireIdentified(input, 'ToggleEventSourceInput');
  if (typeof toggle.enabled !== 'boolean') throw new Error('Invalid ToggleEventSourceInput');
  return toggle;
}

/** The list of triggers, wherever the answer has it. */
export function triggerList(answer: unknown): unknown[] {
  const { jobs, triggers, items } = recordOf(answer);
  return [answer, jobs, triggers, items].find(Array.isArray) ?? [];
}

/** The one trigger that an answer is about: one of its members, or itself. */
export function triggerIn(answer: unknown, ...members: string[]): unknown {
  return members.map((member) => recordOf(answer)[member]).find(Boolean) ?? answer;
}
