import { parseRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import {
  isActionToolCall,
  isBrowserScreenshotCall,
  toolCategory,
} from '../../messages/names/tool_categories';
import { bareToolName } from '../../messages/names/tool_names';
import type { ChatMessage, MessagePart, ThoughtPart, ToolPart } from '../../messages/records/chat_message';
import { isOpen } from '../../messages/records/message_parts';
import { isText, isThought, isToolCall, isToolPart } from '../../messages/records/message_reading';
import { isAskToolName } from '../../messages/tools/inline_ask';

/** An entry of the timeline: a part, or several folded under one line. */
export type PartGroupItem =
  | { kind: 'single'; part: MessagePart }
  | { kind: 'tool-group'; key: string; parts: readonly ToolPart[] }
  | { kind: 'reasoning-group'; key: string; parts: readonly ThoughtPart[]; isStreaming: boolean };

/** The agent's own bookkeeping, worth a line each. */
const GROUP_EXEMPT_TOOL_NAMES: ReadonlySet<string> = new Set([
  'create_task',
  'assign_task',
  'emit_event',
  'track_status',
  'update_self_profile',
  'appoint_position',
  'tag_peer_agent',
  'request_recruitment',
  'distill_session_messages',
  'consolidate_episodic_memory',
  'consolidate_semantic_memory',
  'consolidate_procedural_memory',
  'skill',
]);

/** Calls that change something the user decides about, and work that others do. */
const DECISIVE_TOOL_NAMES: ReadonlySet<string> = new Set([
  'chat.send',
  'shell.run',
  'work.mutate',
  'goal.update',
  'plan.update',
  'plan.propose',
  'plan.claim',
  'plan.complete',
]);

/** The kind of the run that a tool part may join; null when it stands alone. A part's answer never changes. */
const groupKinds = new WeakMap<ToolPart, string | null>();

function groupKindOf(part: ToolPart): string | null {
  let kind = groupKinds.get(part);
  if (kind === undefined) {
    kind = standsAlone(part) ? null : toolGroupKind(part.name);
    groupKinds.set(part, kind);
  }
  return kind;
}

function standsAlone(part: ToolPart): boolean {
  const name = part.name.trim() || part.type;
  if (isOpen(part)) return true;
  if (GROUP_EXEMPT_TOOL_NAMES.has(name.toLowerCase()) || isAskToolName(name)) return true;
  if (DECISIVE_TOOL_NAMES.has(bareToolName(name))) return true;
  const input = isToolCall(part) ? parseRecord(part.argumentsJson ?? '') : undefined;
  const category = toolCategory(name, input);
  return category === 'browser' || isActionToolCall(name, input, category) || isBrowserScreenshotCall(part);
}

function toolGroupKind(name: string): string {
  const category = toolCategory(name);
  if (category === 'legacy_read' || category === 'legacy_write') return 'file';
  if (category === 'legacy_grep' || category === 'legacy_glob') return 'search_files';
  return category;
}

/** Folds runs of routine tool calls of one kind; with `flat` every part stays by itself. */
export function groupToolParts(parts: readonly MessagePart[], flat = false): PartGroupItem[] {
  const items: PartGroupItem[] = [];
  let run: ToolPart[] = [];
  let runKind: string | null = null;

  const closeRun = () => {
    const [first] = run;
    if (!first) return;
    const key = `${runKind}:${first.id}:${items.length}`;
    items.push(run.length === 1 ? { kind: 'single', part: first } : { kind: 'tool-group', key, parts: run });
    run = [];
  };
  for (const part of parts) {
    const kind = !flat && isToolPart(part) ? groupKindOf(part) : null;
    if (kind === null || kind !== runKind) closeRun();
    runKind = kind;
    if (kind !== null && isToolPart(part)) run.push(part);
    else items.push({ kind: 'single', part });
  }
  closeRun();
  return items;
}

/** Folds runs of reasoning, and leaves out reasoning without text. */
export function groupReasoningParts(items: readonly PartGroupItem[], streaming = false): PartGroupItem[] {
  const grouped: PartGroupItem[] = [];
  let run: ThoughtPart[] = [];

  const closeRun = (isLast: boolean) => {
    const [first] = run;
    if (!first) return;
    grouped.push(
      run.length === 1
        ? { kind: 'single', part: first }
        : {
            kind: 'reasoning-group',
            key: `reasoning:${first.id}:${grouped.length}`,
            parts: run,
            isStreaming: isLast && (streaming || run.some(isOpen)),
          },
    );
    run = [];
  };
  for (const item of items) {
    if (item.kind === 'single' && isThought(item.part)) {
      if (isNonBlankText(item.part.text)) run.push(item.part);
    } else {
      closeRun(false);
      grouped.push(item);
    }
  }
  closeRun(true);
  return grouped;
}

/** Whether an assistant's message holds tool calls and nothing else to read. */
export function isToolOnlyAssistantMessage(message?: ChatMessage | null): boolean {
  if (message?.role !== 'assistant') return false;
  const parts = message.parts.filter((part) => !isText(part) || isNonBlankText(part.text));
  return parts.length > 0 && parts.every(isToolPart);
}
