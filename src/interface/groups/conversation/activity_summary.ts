/*
 * Condenses a message that is still being written into one line about what the agent is doing.
 * summarizeAgentActivity looks for the last open part: an open tool call is read by readCall and
 * told as a call to an expert or as a tool step, and anything else falls back to the pending tool
 * or to the last thought. Nothing is stored between calls, so the line follows from the message,
 * the names and the locale.
 */
import { parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { beginningOf } from '../../../shared/limited_text';
import { describeInternalIdentifier, isInternalIdentifier } from '../../messages/names/internal_identifiers';
import { bareToolName, toolDisplayName, unwrapToolInvoke } from '../../messages/names/tool_names';
import type { ChatMessage, MessagePart, ToolPart } from '../../messages/records/chat_message';
import { isOpen } from '../../messages/records/message_parts';
import { isThought, isToolCall, isToolPart } from '../../messages/records/message_reading';
import { redactSecrets } from '../../stores/secret_redaction';
import { inLocale } from '../../texts/bilingual_text';

/**
 * Compared with the bare tool name. These calls are told by whom they address and don't count as
 * steps.
 */
const EXPERT_CALL_TOOLS: ReadonlySet<string> = new Set([
  'chat.send',
  'session.spawn_topic',
  'plan.propose',
  'plan.assign',
]);
/** Whom a call is for. */
const TOOL_TARGET_KEYS = ['recipient', 'agentId', 'to', 'assignedTo', 'target'];
/** Arguments that name a call's subject, the most telling first. */
const TOOL_SUBJECT_KEYS = [
  'description',
  'query',
  'q',
  'pattern',
  'keyword',
  'path',
  'file_path',
  'url',
  'command',
  'cmd',
  'skill',
  'id',
  'title',
  'topicTitle',
  'summary',
  'message',
  'content',
  'planId',
];
/** They ask the user, which is no step of the work. */
const ASK_TOOL_PATTERN = /(?:^|[:/])ask(?:_user(?:_input)?)?$/i;
/**
 * Matches the whole name or its end after ':' or '/', in either case: 'x:plan.update' fits,
 * 'myplan.update' doesn't.
 */
const PLAN_UPDATE_TOOL = /(?:^|[:/])plan\.update$/i;

export interface ActivityNames {
  /** Whose work it is. */
  actorName: string;
  /**
   * May answer a blank string for an unknown id; the id is then used instead.
   */
  resolveAgentName(id: string): string;
}

/** At most 36 characters. */
function shorten(text: string): string {
  // Spreading splits by code points, so the cut can't fall inside a surrogate pair. A text of 36
  // stays whole, while one of 37 becomes 34 and the ellipsis.
  const characters = [...text];
  return characters.length <= 36 ? text : `${characters.slice(0, 34).join('')}…`;
}

interface CalledTool {
  toolName: string;
  target: string;
  subject: string;
}

function readCall(part: ToolPart): CalledTool {
  const told = isToolCall(part) ? parseRecord(part.argumentsJson ?? '') : undefined;
  // A call wrapped in an invoking tool is read as the inner one, so name and arguments both come
  // from the unwrapped result.
  const { type, input: called } = unwrapToolInvoke(part.name, told);
  const input = recordOf(called);
  // Secrets go before the text is shortened, since one cut in half might no longer be recognised.
  // The last step turns './src/a.ts' into 'src/a.ts'.
  const subject = redactSecrets(beginningOf(textOf(input, ...TOOL_SUBJECT_KEYS)))
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^\.?\//, '');
  return {
    toolName: type.trim(),
    target: textOf(input, ...TOOL_TARGET_KEYS).trim(),
    subject: shorten(subject),
  };
}

function toolStepLabel(name: string): string {
  if (name === '') return inLocale({ zh: '工具', en: 'a tool' });
  if (PLAN_UPDATE_TOOL.test(name)) return inLocale({ zh: '更新计划', en: 'Update plan' });
  const label = toolDisplayName(name);
  if (!isInternalIdentifier(label) && !label.includes('@')) return label;
  const described = describeInternalIdentifier(name);
  // An unchanged name means that there was no description for it, so a general phrase hides the
  // raw identifier.
  return described === name ? inLocale({ zh: '调用扩展能力', en: 'Use an extension' }) : described;
}

function expertDisplayName(id: string, resolveName: (id: string) => string): string {
  const name = resolveName(id).trim() || id;
  return isInternalIdentifier(name) ? describeInternalIdentifier(name) : name;
}

/** The last thing that the agent has thought, without its marks. */
function lastThoughtLine(parts: readonly MessagePart[]): string {
  // Goes from the newest part back; a thought of nothing but blanks and marks is passed over for
  // an earlier one.
  for (const part of parts.toReversed()) {
    if (!isThought(part)) continue;
    const lines = part.text.split('\n').map((line) => line.replace(/^[#*>\-\s]+/, '').trim());
    const last = lines.findLast(Boolean);
    if (last) return shorten(last);
  }
  return '';
}

const withDetail = (...texts: string[]): string => texts.filter(Boolean).join(' · ');

/** A line about the agent's present work while it writes the message. */
export function summarizeAgentActivity(message: ChatMessage, names: ActivityNames): string {
  const { parts, pendingPhase, pendingToolName } = message;
  const { actorName } = names;
  const thinking = () =>
    withDetail(
      inLocale({ zh: `${actorName} 在思考`, en: `${actorName} is thinking` }),
      lastThoughtLine(parts),
    );
  const usingTool = (label: string) =>
    inLocale({ zh: `${actorName} 在使用工具（${label}）`, en: `${actorName} is using a tool (${label})` });

  const active = parts.findLast(isOpen);
  // An open part that is no tool, such as a thought, leads to the thinking line even if a tool is
  // pending.
  if (active && isToolPart(active)) {
    const { toolName, target, subject } = readCall(active);
    if (EXPERT_CALL_TOOLS.has(bareToolName(toolName)) && target) {
      const expert = expertDisplayName(target, names.resolveAgentName);
      return withDetail(
        inLocale({ zh: `${actorName} 唤起了专家 ${expert}`, en: `${actorName} called in ${expert}` }),
        subject,
      );
    }
    // Counts finished calls as well as the open one. Three file reads and one question to the user
    // give step 3; a lone step gets no number.
    const steps = parts.filter(isToolPart).filter((part) => {
      const { toolName: name } = readCall(part);
      return !EXPERT_CALL_TOOLS.has(bareToolName(name)) && !ASK_TOOL_PATTERN.test(name);
    }).length;
    const step = steps > 1 ? inLocale({ zh: `第 ${steps} 步`, en: `Step ${steps}` }) : '';
    return withDetail(usingTool(toolStepLabel(toolName)), step, subject);
  }
  const isUsingTool = !active && pendingPhase === 'tool' && pendingToolName;
  return isUsingTool ? usingTool(toolStepLabel(pendingToolName.trim())) : thinking();
}
