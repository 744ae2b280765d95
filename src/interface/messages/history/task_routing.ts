/*
 * Turns a lead's routing decision, written as JSON in an assistant's text part, into finished
 * tool-call parts that are shown in its place. `expandTaskRoutingParts` walks the parts and hands
 * each text that begins with a brace to `taskRoutingJsonToToolParts`, which builds calls only if
 * the strict parser accepts the whole text. While the answer still streams, a text that merely
 * starts like a decision is held back, so raw JSON doesn't flash up. Other parts pass through
 * unchanged and in place, and no state is kept between calls.
 */
import { isRecord, parseRecord } from '../../../shared/api/json_record';
import { isText } from '../../../shared/api/json_value';
import { inLocale } from '../../texts/bilingual_text';
import { type MessagePart, type MessageRole, makeMessagePart, type TextPart } from '../records/chat_message';

/** A lead's decision about a message: open a task, join one, or drop it. */
interface TaskRoutingDecision {
  action: 'open' | 'join' | 'drop';
  title?: string;
  taskId?: string;
  expertIds?: string[];
}

type ResolveExpertName = (expertId: string) => string | undefined;

const isAbsentOrText = (value: unknown): value is string | undefined => value === undefined || isText(value);

/**
 * One wrong field rejects the whole decision, and the text then stays ordinary text. Only
 * `task.action` is required: `{"task":{"action":"drop"}}` passes, while an `expertIds` list with a
 * number in it fails.
 */
function parseTaskRoutingJson(text: string): TaskRoutingDecision | undefined {
  const trimmed = text.trim();
  // Asked anew for every piece of an answer that streams in, so don't parse what cannot be whole.
  const isWhole = trimmed.startsWith('{') && trimmed.endsWith('}');
  const task = isWhole ? parseRecord(trimmed)?.task : undefined;
  if (!isRecord(task)) return undefined;
  const { action, title, taskId, expertIds } = task;
  if (action !== 'open' && action !== 'join' && action !== 'drop') return undefined;
  if (!isAbsentOrText(title) || !isAbsentOrText(taskId)) return undefined;
  if (expertIds !== undefined && !(Array.isArray(expertIds) && expertIds.every(isText))) return undefined;
  return {
    action,
    ...(title !== undefined && { title }),
    ...(taskId !== undefined && { taskId }),
    ...(expertIds !== undefined && { expertIds }),
  };
}

/** A routing decision as the tool calls that it stands for; nothing when the text is none. */
export function taskRoutingJsonToToolParts(
  text: string,
  callIdBase: string,
  partIdBase: string,
  resolveExpertName?: ResolveExpertName,
): MessagePart[] | undefined {
  const decision = parseTaskRoutingJson(text);
  if (!decision) return undefined;
  const makeCall = (suffix: string, name: string, input: object, result: object) =>
    makeMessagePart({
      id: `${partIdBase}_${suffix}`,
      type: 'tool-call',
      callId: `${callIdBase}_${suffix}`,
      name,
      argumentsJson: JSON.stringify(input),
      resultText: JSON.stringify(result),
      state: 'success',
      isError: false,
    });
  const { action, title, taskId, expertIds = [] } = decision;
  if (action === 'drop') {
    return [
      makeCall(
        'drop',
        'track_status',
        {
          status: inLocale({ zh: '忽略消息', en: 'Message ignored' }),
          phase: inLocale({ zh: '无需立项或回复', en: 'No task or answer needed' }),
        },
        { action },
      ),
    ];
  }
  // An empty title falls back to the task id. With both absent, the arguments get a general title,
  // and `JSON.stringify` leaves the undefined `title` out of the result.
  const name = title || taskId;
  return [
    makeCall(
      'create_task',
      'create_task',
      { title: name || inLocale({ zh: '项目任务', en: 'Project task' }), action },
      { status: action, title: name },
    ),
    ...expertIds.map((expertId, index) =>
      makeCall(
        `assign_${index}`,
        'assign_task',
        {
          expertId,
          expertName:
            resolveExpertName?.(expertId) || inLocale({ zh: '项目组成员', en: 'Project group member' }),
        },
        { expertId },
      ),
    ),
  ];
}

const ROUTING_START = '{"task":';

/** Whether a text that is still being written may become a routing decision. */
function isPartialTaskJson(text: string): boolean {
  // Takes at most eight non-blank characters, the length of `ROUTING_START`, so blanks between
  // them don't matter: `{ "ta` becomes `{"ta` and matches, `{"type"` doesn't.
  const [start = ''] = /^\s*(?:\S\s*){1,8}/.exec(text) ?? [];
  const isStart = start !== '' && ROUTING_START.startsWith(start.replace(/\s/g, ''));
  return isStart && !parseTaskRoutingJson(text);
}

interface TaskRoutingContext {
  messageId: string;
  role: MessageRole;
  streaming: boolean;
  expertNameResolver?: ResolveExpertName;
}

/** The parts of an assistant message as they are shown, with routing decisions in words. */
export function expandTaskRoutingParts(
  parts: readonly MessagePart[],
  context: TaskRoutingContext,
): readonly MessagePart[] {
  const { messageId, role, streaming, expertNameResolver } = context;
  const mayRoute = (part: MessagePart): part is TextPart =>
    part.type === 'text' && part.text.trimStart().startsWith('{');
  // When nothing can be a decision, the same array goes back without a copy.
  if (role !== 'assistant' || !parts.some(mayRoute)) return parts;
  return parts.flatMap((part) => {
    if (!mayRoute(part)) return part;
    const calls = taskRoutingJsonToToolParts(part.text, messageId, part.id, expertNameResolver);
    // Once streaming has ended, a text that is no valid decision appears as it was written, even
    // if it starts like one.
    return calls ?? (streaming && isPartialTaskJson(part.text) ? [] : part);
  });
}
