import { trimmed } from '../../../shared/api/json_value';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import { isUuid } from '../tool_text';
import { isKnownTool, TOOL_SCOPE, toolDisplayName } from './tool_names';

const session = { zh: '会话', en: 'Conversation' };
const labels: Readonly<Record<string, BilingualText>> = {
  agt: { zh: '智能体', en: 'Agent' },
  ch: { zh: '渠道', en: 'Channel' },
  mail: { zh: '邮件', en: 'Mail' },
  exec: { zh: '执行', en: 'Execution' },
  call: { zh: '调用', en: 'Call' },
  task: { zh: '任务', en: 'Task' },
  node: { zh: '节点', en: 'Node' },
  flow: { zh: '流程', en: 'Flow' },
  cmt: { zh: '评论', en: 'Comment' },
  plan: { zh: '计划', en: 'Plan' },
  team: { zh: '团队', en: 'Team' },
  run: { zh: '运行', en: 'Run' },
  ses: session,
  sess: session,
  session,
  'task-event': { zh: '系统事件', en: 'System event' },
};
const unnamed = { zh: '内部标识', en: 'Internal ID' };

const prefixes = Object.keys(labels)
  .filter((prefix) => prefix !== 'task-event')
  .join('|');
const PREFIX = new RegExp(`^(?:(${prefixes})_|(task-event|task)-)`, 'i');
const PREFIXED_ID = new RegExp(`^(?:(?:${prefixes})_|task-(?:event-)?)[\\w-]+$`, 'i');

/** Whether a text is one of the ids that agents write but people shouldn't have to read. */
export function isInternalIdentifier(value: unknown): boolean {
  if (typeof value !== 'string') return false;
  const text = value.trim();
  return isUuid(text) || PREFIXED_ID.test(text) || TOOL_SCOPE.test(text);
}

/** Ids of the daemon's own end in a long random part; `mail_server` is somebody's word. */
const GENERATED_ID = /[_-](?:(?=[a-z]*\d)[a-z\d]{16,}|[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12})$/i;

/**
 * Whether a word in a running text is surely such an id. Packages are named like tools, so a tool must be one that the
 * application knows.
 */
export function isKnownIdentifier(text: string): boolean {
  return TOOL_SCOPE.test(text) ? isKnownTool(text) : PREFIXED_ID.test(text) && GENERATED_ID.test(text);
}

/** Words for the user in place of an internal id; any other text stays. */
export function describeInternalIdentifier(value: unknown): string {
  const text = trimmed(value);
  if (isUuid(text)) return inLocale(unnamed);
  if (TOOL_SCOPE.test(text)) return toolDisplayName(text);
  const [, prefix, taskPrefix = prefix] = PREFIX.exec(text) ?? [];
  const label = labels[taskPrefix?.toLowerCase() ?? ''];
  return label ? inLocale(label) : text;
}
