import { CORE_SCOPE, TOOL_NAME_CATALOG } from '../../messages/known_tools/tool_name_catalog';
import type { BilingualText } from '../../texts/bilingual_text';
import { enUs } from '../../texts/en_us/catalog';
import { zhCn } from '../../texts/zh_cn/catalog';

/** Other packages have such tools of their own, which aren't the core's. */
export const OWN_FAMILY = /^(?:connector|schedule|task)[._]/;

/** Tools of the core that have no card of their own, or another English name on it. */
const otherCoreTools: readonly (readonly [name: string, zh: string, en: string])[] = [
  ['ask', '向用户提问', 'Ask the User'],
  ['browser.dom', '读取网页结构', 'Read Page Structure'],
  ['skill.read', '读取技能', 'Read Skill'],
  ['skill.recall', '召回技能规程', 'Recall Skill'],
  ['skill.reload', '重载技能目录', 'Reload Skills'],
  ['provider.list', '查询供应商列表', 'List Model Providers'],
  ['chat.history', '读取会话历史', 'Read Chat History'],
  ['agent.session_read', '读取智能体会话', 'Read Agent Session'],
];

const coreToolNames: ReadonlyMap<string, BilingualText> = new Map([
  ...otherCoreTools.map(([name, zh, en]) => [name, { zh, en }] as const),
  ...[...TOOL_NAME_CATALOG].flatMap(([id, { usage, zh, en }]) =>
    usage ? [[id.replace(CORE_SCOPE, ''), { zh: usage === true ? zh : usage, en }] as const] : [],
  ),
]);

/** Counted apart when they are called without their scope. */
const countedApart: ReadonlySet<string> = new Set(['shell.run', 'http.search', 'browser.screenshot']);

/** These keep their own names, so that they aren't taken for the core's tools of the same bare name. */
const feishuTools = (
  [
    ['chat.list', { zh: '查询飞书会话列表', en: 'List Feishu Chats' }],
    ['chat.history', { zh: '读取飞书会话历史', en: 'Read Feishu Chat History' }],
    ['message.send', { zh: '发送飞书消息', en: 'Send Feishu Message' }],
    ['resource.download', { zh: '下载飞书消息资源', en: 'Download Feishu Attachment' }],
  ] as const
).flatMap(([name, label]) =>
  ['@dravent.feishu:', '@tessarin.feishu:'].map((scope): [string, BilingualText] => [scope + name, label]),
);

const split = (names: string): string[] => names.split(' ').filter(Boolean);

/** The present name of each of the core's tools, its earlier names, and the names of tools that it replaced. */
const otherNames: readonly (readonly [name: string, earlier: string, replaced: string])[] = [
  ['file.hash_read', '', 'file.read file_read'],
  ['file.hash_patch', '', 'file.patch file_patch'],
  ['file.write', 'file_write', 'file.batch_write'],
  ['goal.read', 'plan.get plan.ready plan.read read_task task_graph.get', ''],
  ['goal.update', 'plan.propose plan.claim plan.complete plan.update write_task', ''],
  ['agent.memory.read', '', 'agent.memory.list agent.memory.get'],
  ['agent.memory.write', '', 'agent.memory.save agent.memory.update agent.memory.delete'],
  ['skill.read', '', 'skill.search skill.load'],
  ['openui.read', '', 'openui.list openui.schema'],
  ['exec.read', 'result.read result_read', ''],
  ['task.list', 'task_list', ''],
  ['task.read', 'task_read', ''],
  ['task.submit', 'task_submit', ''],
  ['task.wait', 'task_wait', ''],
  ['agent.send_mail', '', 'agent.request agent.notice'],
];

/** The id of a tool by any of its names. */
export const TOOL_ID_ALIASES: ReadonlyMap<string, string> = new Map([
  ...[...coreToolNames.keys()]
    .filter((name) => !countedApart.has(name))
    .map((name): [string, string] => [name, CORE_SCOPE + name]),
  ...feishuTools.map(([id]): [string, string] => [id, id]),
  ['resource.download', '@dravent.feishu:resource.download'],
  ...otherNames.flatMap(([name, earlier, replaced]) =>
    split(`${earlier} ${replaced}`).map((other): [string, string] => [other, CORE_SCOPE + name]),
  ),
]);

/** Names that earlier versions of the core gave its own tools. */
export const LEGACY_CORE_NAMES: ReadonlyMap<string, string> = new Map([
  ['file_read', 'file.read'],
  ...otherNames.flatMap(([name, earlier]) => split(earlier).map((other): [string, string] => [other, name])),
]);

/** A tool that was called by such a name keeps the label that belongs to it. */
export const LEGACY_TOOL_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  ['file_read', { zh: zhCn.chat.toolName_file_read, en: enUs.chat.toolName_file_read }],
  ['write_task', { zh: '更新任务', en: 'Update Task' }],
  ['read_task', { zh: '读取任务', en: 'Read Task' }],
  ['team.member.list', { zh: zhCn.chat.toolName_team_member_list, en: enUs.chat.toolName_team_member_list }],
  ['team.member.add', { zh: zhCn.chat.toolName_team_member_add, en: enUs.chat.toolName_team_member_add }],
  [
    'team.member.remove',
    { zh: zhCn.chat.toolName_team_member_remove, en: enUs.chat.toolName_team_member_remove },
  ],
  ['resource.download', { zh: '下载飞书消息资源', en: 'Download Feishu Attachment' }],
]);

export const TOOL_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  ...[...coreToolNames].flatMap(([name, label]) => {
    const ids = OWN_FAMILY.test(name) && !TOOL_NAME_CATALOG.has(CORE_SCOPE + name) ? [] : [name];
    return [...ids, CORE_SCOPE + name].map((id): [string, BilingualText] => [id, label]);
  }),
  ...feishuTools,
]);
