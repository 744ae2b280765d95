import { type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { expandTaskRoutingParts } from '../messages/history/task_routing';
import type { ChatMessage, MessagePart } from '../messages/records/chat_message';
import { changeEach } from '../messages/records/message_parts';
import { isOfUser, isText, isToolCall, type Messages } from '../messages/records/message_reading';
import { activeLocale } from '../texts/active_locale';
import { inLocale } from '../texts/bilingual_text';
import type { GroupState } from './group_state';

/** How the text of a turn begins that an event has started. */
const EVENT_PREFIX = /^【事件触发：([^】]+)】\r?\n/;

const TASK_TOOLS: ReadonlySet<string> = new Set([
  '@tessarin.core:task.write',
  '@tessarin/core/task.write',
  '@tessarin/core/write_task',
  '@tessarin/core/read_task',
]);

/** The title of a task, which may stand in the record of an event. */
function parseTaskTitle(text: string): string {
  const unnamed = inLocale({ zh: '项目任务', en: 'Project task' });
  const start = text.indexOf('{');
  if (start < 0) return text.trim() || unnamed;
  const title = parseRecord(text.slice(start))?.text;
  return typeof title === 'string' ? title.trim() : unnamed;
}

const isRawTitle = (value: unknown): value is string =>
  typeof value === 'string' && (value.includes('Event ') || value.includes('{'));

/** Puts names in the place of what only the daemon reads, for the selected group's messages. */
export function createMessageEnrichment(state: GroupState) {
  /** By the id of the agent, or of its post in the group. */
  const agentName = (id: string) => state.profileOf(state.findMember(id)?.agentId ?? id)?.name;

  function enrichArguments(name: string, input: JsonRecord): JsonRecord {
    const titles = (['taskTitle', 'title'] as const).flatMap((field) => {
      const title = input[field];
      return isRawTitle(title) ? [[field, parseTaskTitle(title)]] : [];
    });
    const people = Object.entries(input).flatMap(([field, id]) => {
      const person = typeof id === 'string' && agentName(id);
      return person ? [[field === 'expertId' ? 'expertName' : field, person]] : [];
    });
    const taskId = TASK_TOOLS.has(name) && isNonBlankText(input.taskId) ? input.taskId : null;
    return {
      ...input,
      ...Object.fromEntries([...titles, ...people]),
      ...(taskId && { taskTitle: state.tasks.get().find(({ id }) => id === taskId)?.title ?? taskId }),
    };
  }

  function enrichCall(part: MessagePart): MessagePart {
    if (!isToolCall(part)) return part;
    const input = parseRecord(part.argumentsJson ?? '');
    if (!input) return part;
    const enriched = JSON.stringify(enrichArguments(part.name, input));
    return enriched === JSON.stringify(input) ? part : { ...part, argumentsJson: enriched };
  }

  /** Who gives a member its work, or gave it, since the lead may be another one by now. */
  function nameSender(message: ChatMessage, isLeads: boolean): ChatMessage {
    const { source = '' } = message;
    if (source === 'user') {
      return isLeads ? message : { ...message, senderLabel: inLocale({ zh: '用户', en: 'You' }) };
    }
    const name = agentName(source);
    if (!name) return message;
    const senderLabel = inLocale({ zh: `${name} · 主理人`, en: `${name} · Lead` });
    if (!isLeads) return { ...message, senderLabel };
    // In the lead's own conversation it would look like a message of the user, who could send it once more.
    return { ...message, senderLabel, senderKind: 'event', failedReason: message.failedReason || undefined };
  }

  function enrichMessage(message: ChatMessage, isLeads: boolean): ChatMessage {
    const { id, role, status } = message;
    if (isOfUser(message)) {
      const text = message.parts.find(isText)?.text ?? '';
      const event = EVENT_PREFIX.exec(text)?.[1]?.trim();
      if (!event) return nameSender(message, isLeads);
      return {
        ...message,
        senderLabel: `${inLocale({ zh: '事件', en: 'Event' })} · ${event}`,
        senderKind: 'event',
        parts: changeEach(message.parts, (part) =>
          isText(part) ? { ...part, text: part.text.replace(EVENT_PREFIX, '') } : part,
        ),
      };
    }
    const context = { messageId: id, role, streaming: status === 'streaming', expertNameResolver: agentName };
    const routed = isLeads ? expandTaskRoutingParts(message.parts, context) : message.parts;
    const parts = changeEach(routed, enrichCall);
    return parts === message.parts ? message : { ...message, parts };
  }

  /** The values that went into the cached messages: others make these outdated. */
  let basis: readonly unknown[] = [];
  let known = {
    lead: new WeakMap<ChatMessage, ChatMessage>(),
    member: new WeakMap<ChatMessage, ChatMessage>(),
  };

  /** Unchanged messages are looked at once, however often their list is published. */
  return function enrichTaskAssignments(messages: Messages, isLeads: boolean): Messages {
    const current = [state.tasks.get(), state.profiles.get(), activeLocale.get()];
    if (current.some((value, index) => value !== basis[index])) {
      basis = current;
      known = { lead: new WeakMap(), member: new WeakMap() };
    }
    const cache = isLeads ? known.lead : known.member;
    return changeEach(messages, (message) => {
      const enriched = cache.get(message) ?? enrichMessage(message, isLeads);
      cache.set(message, enriched);
      return enriched;
    });
  };
}

export type MessageEnrichment = ReturnType<typeof createMessageEnrichment>;
