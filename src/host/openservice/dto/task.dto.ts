import { Failure } from '../../../shared/api/failure';
import { recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { TASK_STATUSES } from '../../../shared/api/task_records';

const MOST_TASKS = 200;

const refusal = (explanation: string) =>
  new Failure(`HTTP 400 invalid_argument ${explanation}`, {
    status: 400,
    code: 'invalid_argument',
    explanation,
  });

/** Absent when it is missing or empty; anything but a text is refused. */
function optionalText(input: unknown, name: string): string | undefined {
  const value = recordOf(input)[name];
  if (value === undefined || value === null || value === '') return undefined;
  if (!isNonBlankText(value)) throw refusal(`${name} must be a non-empty string`);
  return value.trim();
}

export function listQuery(input: unknown): { spaceId?: string; limit?: unknown; status?: string } {
  const spaceId = optionalText(input, 'spaceId');
  const limit = recordOf(input).limit ?? undefined;
  if (limit !== undefined && (!Number.isInteger(limit) || Number(limit) < 1 || Number(limit) > MOST_TASKS)) {
    throw refusal(`limit must be an integer from 1 to ${MOST_TASKS}`);
  }
  const status = optionalText(input, 'status');
  if (status !== undefined && !TASK_STATUSES.some((known) => known === status)) {
    throw refusal(`status ${status} is not a task status`);
  }
  return { spaceId, limit, status };
}

/** The task's id, under either of its names. */
export function requireExecId(input: unknown): string {
  const execId = optionalText(input, 'execId') ?? optionalText(input, 'taskId');
  if (execId === undefined) throw refusal('execId is required');
  return execId;
}
