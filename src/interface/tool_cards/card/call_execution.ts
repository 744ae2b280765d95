import { type JsonRecord, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import {
  type ExecutionResultEnvelope,
  parseExecutionResultEnvelope,
} from '../../messages/executions/execution_records';
import { normalizeExecId } from '../../messages/executions/task_result_notice';
import type { ExecutionMode, ExecutionValidation } from '../../messages/records/chat_message';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';

/** The execution that a call started, as the part and its output tell it. */
export interface CallExecution {
  envelope: ExecutionResultEnvelope | null;
  mode: ExecutionMode | null;
  /** May be empty; of a call that ended, only what is still true. */
  status: string;
  isInteractive: boolean;
  /** Empty when all is done: the last report may have come on the way there. */
  progress: string;
  preview: string;
  /** Missing as long as nothing can have been checked. */
  validation: ExecutionValidation | null;
  artifacts: readonly string[];
  /** Empty when there is nothing to open. */
  taskId: string;
}

const startingStatuses: ReadonlySet<string> = new Set(['queued', 'starting', 'running']);

export const isEndedCall = ({ state }: ToolUiPart): boolean =>
  state === 'canceled' || state === 'output-error';
export const isBusyCall = ({ state }: ToolUiPart): boolean =>
  state === 'input-streaming' || state === 'input-available';

/** Takes the output as a record too, since parsing it is the expensive part. */
export function readCallExecution(part: ToolUiPart, output: JsonRecord): CallExecution {
  const envelope = parseExecutionResultEnvelope(output);
  const mode = part.executionMode ?? envelope?.mode ?? null;
  const toldStatus = part.executionStatus || envelope?.status || '';
  const isOutdated =
    isEndedCall(part) && (startingStatuses.has(toldStatus) || toldStatus === 'awaiting_input');
  const status = isOutdated ? '' : toldStatus;
  const artifacts = part.executionArtifacts?.length ? part.executionArtifacts : envelope?.artifacts;
  return {
    envelope,
    mode,
    status,
    isInteractive: !isEndedCall(part) && (mode === 'interactive' || status === 'awaiting_input'),
    progress: (status !== 'completed' && part.executionProgressText) || '',
    preview: part.executionPreview || envelope?.preview || '',
    validation: startingStatuses.has(toldStatus)
      ? null
      : (part.executionValidation ?? envelope?.validation ?? null),
    artifacts: artifacts ?? [],
    taskId: executionTaskId(part, output, mode, envelope),
  };
}

function executionTaskId(
  part: ToolUiPart,
  output: JsonRecord,
  mode: ExecutionMode | null,
  envelope: ExecutionResultEnvelope | null,
): string {
  const runsOn = mode === 'async' || mode === 'interactive';
  const reference = readReference(recordOf(part.input)) || readReference(output);
  const told = [part.executionTaskId, part.execId, runsOn ? envelope?.execId : ''];
  const id = normalizeExecId(reference || told.find((candidate) => candidate?.trim()) || '');
  return runsOn || id.startsWith('task-') ? id : '';
}

function readReference({ taskRef, executionRef }: JsonRecord): string {
  const reference = recordOf(taskRef ?? executionRef);
  const isExecution = ['', 'execution-task', 'execution'].includes(textOf(reference, 'kind'));
  return isExecution ? textOf(reference, 'execId', 'id') : '';
}

export const outputRecordOf = (output: unknown): JsonRecord =>
  typeof output === 'string' && /^\s*\{/.test(output) ? (parseRecord(output) ?? {}) : recordOf(output);
