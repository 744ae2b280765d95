/*
 * Reads the stored event that ends an execution and turns it into a system message for the chat.
 * `parseTaskResultMessage` takes the metadata out of a history message and passes it to
 * `readTaskResult`, whose record `buildTaskResultMessage` then writes out as a status line and one
 * attachment per artifact. The id helpers at the end let `hasNotice` recognize an execution that
 * the messages already tell of, even when the two sides name it differently.
 */
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { inLocale } from '../../texts/bilingual_text';
import { type HistoryMessage, metadataTextOf, parseMetadata } from '../history/history_message';
import { type ChatMessage, makeChatMessage, makeMessagePart } from '../records/chat_message';
import {
  type ExecutionTaskRecord,
  readArtifacts,
  readCallId,
  readError,
  readExecId,
  readText,
} from './execution_records';

/** The end of an execution, as history keeps it in a message of its own. */
interface TaskResultRecord {
  /**
   * The event's own id, else that of the message which held it; empty when both are missing.
   */
  eventId: string;
  taskId?: string;
  toolId: string;
  callId: string;
  execId: string;
  status: string;
  artifacts: readonly string[];
  error: string | null;
  errorDetails?: JsonRecord;
}

const idOf = ({ id }: HistoryMessage) => (typeof id === 'string' ? id : '');

export function parseTaskResultMessage(message: HistoryMessage): TaskResultRecord | null {
  const text = metadataTextOf(message);
  // Every stored message comes this way, so look before parsing.
  const metadata = /task\.result|execution\.completed/.test(text) ? parseMetadata(text) : undefined;
  // The search only picks candidates, as the words may also stand in some other field;
  // `readTaskResult` still checks the fields themselves.
  return metadata ? readTaskResult(metadata, idOf(message)) : null;
}

/** Reads the metadata of such a message; other metadata answers null. */
export function readTaskResult(metadata: JsonRecord, messageId: string): TaskResultRecord | null {
  if (!isTaskResult(metadata)) return null;
  const taskId = readText(metadata, 'taskId');
  const { error, errorDetails } = readError(metadata);
  // `taskId` is left out rather than kept empty, because the notice falls back with `??`, which an
  // empty text would not trigger.
  return {
    eventId: readText(metadata, 'eventId') || messageId,
    ...(taskId && { taskId }),
    toolId: readText(metadata, 'toolId'),
    callId: readCallId(metadata) ?? '',
    execId: readExecId(metadata) ?? '',
    status: readText(metadata, 'taskStatus', 'status'),
    artifacts: readArtifacts(metadata.artifacts),
    error,
    ...(isRecord(errorDetails) && { errorDetails }),
  };
}

/**
 * All four fields must fit, but the task and execution words may be mixed: source `task` with
 * event type `execution.completed` passes.
 */
function isTaskResult({ kind, source, eventType, systemKind }: JsonRecord): boolean {
  return (
    kind === 'event' &&
    (source === 'task' || source === 'execution') &&
    (eventType === 'task.result' || eventType === 'execution.completed') &&
    (systemKind === 'task' || systemKind === 'execution')
  );
}

/** The notice of an execution whose tool call is not in sight. */
export function buildTaskResultMessage(
  turnKey: string,
  ordinal: number,
  message: HistoryMessage,
  record: TaskResultRecord,
): ChatMessage {
  const { taskId, toolId, status, error, artifacts } = record;
  // The last resort is built from the turn and the ordinal, so the same arguments give the same id
  // again. The ids of the parts extend it, so the caller must not repeat an ordinal within a turn.
  const id = record.eventId || idOf(message) || `task_result_${turnKey}_${ordinal}`;
  // In English, tool `shell.run`, task `t1`, status `failed` and error `dark` give `shell.run t1
  // failed: dark`.
  const line = `${toolId || inLocale({ zh: '执行', en: 'Execution' })} ${taskId ?? id} ${status || 'updated'}${error ? inLocale({ zh: `：${error}`, en: `: ${error}` }) : ''}`;
  return makeChatMessage({
    id,
    role: 'system',
    parts: [
      makeMessagePart({ id: `${id}_status`, type: 'status', state: 'done', text: line }),
      ...artifacts.map((address, index) =>
        makeMessagePart({
          id: `${id}_artifact_${index}`,
          type: 'attachment',
          state: 'done',
          name: address,
          text: address,
        }),
      ),
    ],
    createdAt: '',
    status: 'complete',
    systemKind: 'task',
    systemTooltip: taskId ?? null,
    source: 'system',
    turnId: typeof message.turnId === 'string' ? message.turnId : null,
  });
}

/**
 * Empty ids are dropped, since two tasks that both lack a task id would otherwise count as the
 * same.
 */
const idsOf = ({ execId, taskId = '' }: Pick<ExecutionTaskRecord, 'execId' | 'taskId'>) =>
  [execId, taskId].map(normalizeExecId).filter(Boolean);

/** Both a task and its execution may tell of the end. */
export function hasNotice(messages: readonly ChatMessage[], task: ExecutionTaskRecord): boolean {
  // One shared id is enough: execution `exec_task-4` on one side matches task `task-4` on the
  // other, as both normalize to `task-4`.
  const ids = idsOf(task);
  return messages.some(({ task: told }) => told !== undefined && idsOf(told).some((id) => ids.includes(id)));
}

export function normalizeExecId(execId: string | null): string {
  // Trimming comes first because the pattern is tied to the start. The prefix goes only in front
  // of `task-`, so `exec_other` stays whole, and null becomes an empty text.
  return (execId ?? '').trim().replace(/^exec_(?=task-)/, '');
}
