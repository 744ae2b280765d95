import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { requiredId } from './request_checks';

export function documentReference(input: unknown): { teamId: string; docId: string } {
  return { teamId: requiredId(input, 'teamId'), docId: requiredId(input, 'docId') };
}

/** The member when the record has it, even as null. */
function present(input: unknown, name: string): JsonRecord {
  const value = recordOf(input)[name];
  return value === undefined ? {} : { [name]: value };
}

export function rollbackBody(input: unknown): JsonRecord {
  const reference = documentReference(input);
  const { targetVersion } = recordOf(input);
  if (!Number.isInteger(targetVersion) || Number(targetVersion) < 1) {
    throw new Error('targetVersion must be a positive integer');
  }
  return { ...reference, targetVersion, ...present(input, 'reason') };
}

export function statusBody(input: unknown): JsonRecord {
  const reference = documentReference(input);
  const { status } = recordOf(input);
  if (status !== 'active' && status !== 'archived') throw new Error('Invalid knowledge doc status');
  return { ...reference, status };
}

export function distillBody(input: unknown): JsonRecord {
  return {
    teamId: requiredId(input, 'teamId'),
    goalId: requiredId(input, 'goalId'),
    ...present(input, 'force'),
  };
}
