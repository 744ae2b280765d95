/*
 * Expands a compact table of tools into a map from tool id to a complete entry, built once while
 * the module loads. For each row, the facts of its name's family are overlaid with the row's own,
 * and defaults fill the gaps that remain. Every id of the row, in each scope that its marker asks
 * for, then leads to that same entry. Lookups need no further merging, and a target is by then a
 * function that can be applied to a call.
 */
import type { BilingualText } from '../../texts/bilingual_text';
import type { ToolIconName } from '../names/tool_icons';
import { argument, type ReadTarget } from './call_arguments';
import { changedItem, namedComponents, proposedPlan, tellingArgument } from './call_targets';
import { mediaGenerationSubtitle } from './media_subtitle';
import { familyOf, type ToolFacts } from './tool_families';

/**
 * What a row may state beyond its names. Everything is optional, because a row needs to give only
 * what differs from its family and from the defaults in completeTool. A usage of true is copied
 * into the catalog as it is, so whoever reads it there has to put in the tool's own name.
 */
interface KnownToolFacts extends ToolFacts {
  /** The message that names the tool, if its id doesn't tell; not every one of them has a text. */
  readonly key?: string;
  /** Its name in the usage statistics, `true` for the same one. They show other tools by their ids. */
  readonly usage?: string | true;
}

/**
 * Ids, names, facts. `+id` stands bare and behind the core scope, `core:id` only behind it.
 * The statistics have other names only in Chinese.
 */
const tools: readonly (readonly [ids: string, zh: string, en: string, facts?: KnownToolFacts])[] = [
  // Shell, web search, decision model
  [
    'shell.run',
    '终端命令执行',
    'Run Shell Command',
    { category: 'shell', icon: 'terminal', target: 'command cmd script', usage: '终端命令' },
  ],
  [
    'http.search',
    '网页联网检索',
    'Web Search',
    { category: 'http', icon: 'search', target: 'query url search', usage: '网页搜索' },
  ],
  [
    '+zarv.decide',
    '决策模型调用',
    'Decision Model Call',
    {
      category: 'context',
      icon: 'check-square',
      target: 'question prompt decision goal task title summary',
    },
  ],
  // Files
  ['file.read', '读取文件', 'Read File', { icon: 'file-text' }],
  ['file.write', '写入文件', 'Write File', { icon: 'file-plus', usage: true }],
  ['file.batch_write', '批量写入文件', 'Batch Write Files', { icon: 'file-plus' }],
  ['file.patch', '局部修补文件', 'Patch File', { icon: 'file-edit' }],
  ['file.delete', '删除文件', 'Delete File', { icon: 'trash', usage: true }],
  ['file.list', '列出目录文件', 'List Directory', { icon: 'file-search', usage: '列出目录' }],
  ['file.grep', '检索文件内容', 'Search File Content', { icon: 'search', usage: '搜索文件内容' }],
  ['grep', '检索代码', 'Search Code', { key: 'chat.toolName_file_grep', category: 'legacy_grep' }],
  ['search', '检索代码', 'Search Code', { key: 'chat.toolName_file_grep', category: 'http' }],
  ['find', '检索代码', 'Find Code', { key: 'chat.toolName_file_grep' }],
  ['file.propose_capability', '提交能力提案', 'Propose Capability'],
  ['+file.hash_read', '哈希读取文件', 'Hash Read File', { usage: true }],
  ['+file.hash_patch', '哈希修补文件', 'Hash Patch File', { usage: true }],
  // Agents
  ['agent.profile.read', '读取智能体档案', 'Read Agent Profile', { usage: true }],
  ['agent.profile.update', '更新智能体档案', 'Update Agent Profile', { usage: true }],
  ['agent.memory.list', '读取智能体记忆', 'List Agent Memories'],
  ['agent.memory.save', '保存智能体记忆', 'Save Agent Memory'],
  ['+agent.memory.read', '读取智能体记忆', 'Read Agent Memory', { usage: '读取记忆' }],
  ['+agent.memory.write', '写入智能体记忆', 'Write Agent Memory', { usage: '写入记忆' }],
  ['+agent.memory.recall', '检索智能体记忆', 'Recall Agent Memory', { usage: '召回长期记忆' }],
  ['core:agent.list', '列出智能体', 'List Agents', { key: 'chat.toolName_list_agents' }],
  ['core:agent.recruit', '招募入职智能体', 'Recruit Agent', { key: 'chat.toolName_recruit_agent' }],
  ['+agent.send_message', '发起智能体私聊', 'Send Agent Message', { usage: '发送智能体消息' }],
  ['+agent.send_mail', '发送智能体邮件', 'Send Agent Mail', { usage: true }],
  // Project groups and rooms
  ['+team.member.list', '查看项目组成员', 'List Project Group Members', { usage: true }],
  ['+team.member.add', '添加项目组成员', 'Add Project Group Member', { icon: 'sparkles', usage: true }],
  ['+team.member.remove', '移出项目组成员', 'Remove Project Group Member', { icon: 'trash', usage: true }],
  ['+chat.send', '发送房间消息', 'Send Chat Message', { usage: true }],
  [
    '+session.spawn_topic',
    '唤起专家话题会话',
    'Spawn Topic Session',
    { category: 'agent', usage: '创建话题子会话' },
  ],
  ['knowledge.read', '读取知识文档', 'Read Knowledge Document', { usage: true }],
  // Goals, work, plans and project tasks
  [
    '+goal.read',
    '读取项目目标与任务',
    'Read Goal',
    { icon: 'file-text', target: 'title goalId taskId', usage: '读取目标与任务' },
  ],
  [
    '+goal.update',
    '更新目标与任务',
    'Update Goal',
    { icon: 'check-square', target: changedItem, usage: true },
  ],
  ['+work.read', '读取工作目标与清单', 'Read Work'],
  ['+work.mutate', '更新工作目标与清单', 'Update Work'],
  ['+plan.get', '读取项目计划', 'Read Plan', { icon: 'file-text', target: 'title goalId taskId' }],
  ['+plan.propose', '提案更新计划', 'Propose Plan', { icon: 'sparkles', target: proposedPlan }],
  ['+plan.claim', '认领计划项', 'Claim Plan Item', { icon: 'check-square', target: changedItem }],
  [
    '+plan.ready',
    '查询就绪计划项',
    'Check Ready Plan Items',
    { icon: 'file-text', target: 'title goalId taskId' },
  ],
  ['+plan.complete', '提交计划项结单', 'Complete Plan Item', { icon: 'check-square', target: changedItem }],
  ['+plan.read', '读取计划', 'Read Plan'],
  ['+plan.update', '更新计划', 'Update Plan'],
  ['read_task', '读取项目任务', 'Read Project Task', { icon: 'file-text', target: 'title comment' }],
  ['write_task', '更新项目任务与评论', 'Write Project Task', { icon: 'file-edit', target: 'title comment' }],
  // Model providers
  ['list_providers core:provider.list', '列出模型供应商', 'List Model Providers'],
  ['upsert_provider core:provider.upsert', '保存模型供应商', 'Save Model Provider'],
  ['delete_provider core:provider.delete', '删除模型供应商', 'Delete Model Provider'],
  ['toggle_provider core:provider.toggle', '切换模型供应商状态', 'Toggle Model Provider'],
  ['update_provider_proxy core:provider.proxy_update', '更新供应商代理', 'Update Provider Proxy'],
  // Skills
  ['+skill.search', '查找技能', 'Find skill', { key: 'chat.toolVerbSkillFind' }],
  ['+skill.load', '加载技能', 'Load skill', { key: 'chat.toolVerbSkillLoad' }],
  ['+skill.reload', '重载技能目录', 'Reload skills', { key: 'chat.toolVerbSkillReload' }],
  ['+skill.read', '读取技能', 'Read skill', { key: 'chat.toolVerbSkillRead' }],
  // Tools, interface components, proposals and feedback
  [
    '+tool.search',
    '检索可用工具',
    'Search Tools',
    { icon: 'search', target: 'query keyword keywords', usage: '检索工具' },
  ],
  ['core:tool.invoke', '调用扩展工具', 'Invoke Tool', { usage: true }],
  ['+result.read', '读取执行结果片段', 'Read Tool Result'],
  ['+openui.list', '列出界面组件', 'List OpenUI Components', { target: 'packageId category tag' }],
  ['+openui.schema', '读取界面组件规范', 'Load OpenUI Schema', { icon: 'sparkles', target: namedComponents }],
  ['+openui.read', '读取界面组件', 'Read OpenUI Components', { usage: '读取组件模板' }],
  [
    'capability.propose',
    '提交能力提案',
    'Propose Capability',
    { icon: 'sparkles', target: 'title toolName problem', usage: true },
  ],
  [
    'feedback',
    '向 tessarin 官方反馈问题',
    'Feedback to tessarin',
    { icon: 'sparkles', target: 'title toolName problem', usage: '提交工具反馈' },
  ],
  // Media
  [
    '+image.generate',
    '生成图片',
    'Generate Image',
    { icon: 'image', target: mediaGenerationSubtitle, usage: true },
  ],
  [
    '+video.generate',
    '生成视频',
    'Generate Video',
    { icon: 'video', target: mediaGenerationSubtitle, usage: true },
  ],
  [
    '+audio.generate',
    '生成语音',
    'Generate Audio',
    { icon: 'volume', target: mediaGenerationSubtitle, usage: '生成音频' },
  ],
  [
    '+music.generate',
    '生成音乐',
    'Generate Music',
    { category: 'audio', icon: 'volume', target: mediaGenerationSubtitle },
  ],
  [
    '+video.model_list',
    '查看可用视频模型',
    'List Video Models',
    { category: 'video', usage: '视频模型列表' },
  ],
  [
    '+cutloom',
    '视频剪辑合成',
    'Cutloom Video Edit',
    { icon: 'video', target: 'action command project title output' },
  ],
  // Executions, tasks and events
  [
    '+exec.list',
    '列出执行记录',
    'List Executions',
    { category: 'shell', target: 'status mode sessionId', usage: '执行记录列表' },
  ],
  [
    '+exec.read',
    '读取执行输出',
    'Read Execution Output',
    { category: 'shell', icon: 'terminal', target: 'execId taskId', usage: '读取执行产物' },
  ],
  ['+exec.wait', '等待执行完成', 'Wait Execution', { category: 'shell', usage: true }],
  ['+task.submit', '提交执行', 'Submit Execution', { target: 'command title task', usage: '提交异步任务' }],
  ['task.list', '查看执行任务', 'List Execution Tasks', { target: 'status mode sessionId', usage: true }],
  [
    'task.read',
    '读取任务输出',
    'Read Task Output',
    { icon: 'file-text', target: 'taskId task_id', usage: true },
  ],
  ['task.wait', '等待任务完成', 'Wait for Task Completion', { target: 'taskId task_id', usage: true }],
  ['+event.emit', '发送系统事件', 'Emit Event', { icon: 'sparkles', target: 'eventType name title' }],
  // Connectors and schedules
  ['+connector.read', '读取连接器', 'Read Connectors', { usage: true }],
  ['+connector.attach_stream', '接入消息流', 'Attach Message Stream', { usage: '挂载连接器推流' }],
  ['connector.events', '读取连接器事件', 'Read Connector Events', { usage: true }],
  ['connector.reply', '回复连接器事件', 'Reply to Connector Event', { usage: true }],
  ['schedule.list', '查看定时任务', 'List Schedules', { usage: true }],
  ['schedule.upsert', '保存定时任务', 'Save Schedule', { usage: true }],
  ['schedule.remove', '移除定时任务', 'Remove Schedule', { usage: true }],
  ['schedule.trigger', '触发定时任务', 'Trigger Schedule', { usage: true }],
  ['schedule.runs', '查看定时任务运行记录', 'List Schedule Runs', { usage: true }],
  // In-app browser
  ['+browser.read', '读取浏览器页面', 'Read Browser Page', { usage: '读取网页内容' }],
  ['+browser.open', '打开浏览器页面', 'Open Browser Page', { usage: '打开内置浏览器' }],
  [
    '+browser.goto',
    '导航浏览器页面',
    'Navigate Browser Page',
    { key: 'chat.toolName_browser_navigate', usage: '浏览器跳转' },
  ],
  ['+browser.navigate', '导航浏览器页面', 'Navigate Browser Page'],
  ['+browser.act', '操作浏览器页面', 'Act on Browser Page'],
  ['+browser.click', '点击浏览器页面', 'Click Browser Page', { usage: '浏览器点击' }],
  ['+browser.type', '输入浏览器页面', 'Type in Browser Page', { usage: '浏览器输入' }],
  ['+browser.press', '按键操作网页', 'Press Key in Browser', { usage: '网页按键' }],
  ['+browser.upload', '上传浏览器文件', 'Upload Browser File', { usage: true }],
  ['+browser.scroll', '滚动浏览器页面', 'Scroll Browser Page', { usage: '滚动网页' }],
  ['+browser.screenshot', '截取浏览器页面', 'Capture Browser Screenshot', { usage: '浏览器截图' }],
  ['+browser.tabs', '查看浏览器标签页', 'List Browser Tabs'],
  ['+browser.close', '关闭浏览器页面', 'Close Browser Page', { usage: '关闭浏览器' }],
  // Fernhollow extension
  [
    'fetch_trends',
    '采集蕨谷赛道趋势',
    'Fetch Fernhollow Trends',
    { key: 'chat.toolName_brq_fetch_trends', icon: 'search' },
  ],
  [
    'stage_draft',
    '投递蕨谷待确认草稿',
    'Stage Fernhollow Draft',
    { key: 'chat.toolName_brq_stage_draft', icon: 'file-plus' },
  ],
  ['describe', '读取蕨谷扩展配置', 'Read Fernhollow Config', { key: 'chat.toolName_brq_describe' }],
  // Messenger connector
  [
    'chat.list @dravent.zuli:chat.list @brq.zuli:chat.list',
    '查询消息会话',
    'List Zuli Chats',
    { key: 'chat.toolName_zuli_chat_list', category: 'agent' },
  ],
  [
    'chat.history @dravent.zuli:chat.history @brq.zuli:chat.history',
    '读取消息历史',
    'Read Zuli Chat History',
    { key: 'chat.toolName_zuli_chat_history', category: 'agent' },
  ],
  [
    'message.send @dravent.zuli:message.send @brq.zuli:message.send',
    '发送消息',
    'Send Zuli Message',
    { key: 'chat.toolName_zuli_message_send', category: 'agent' },
  ],
];

export const CORE_SCOPE = '@tessarin.core:';

function expandId(id: string): string[] {
  if (id.startsWith('core:')) return [CORE_SCOPE + id.slice('core:'.length)];
  return id.startsWith('+') ? [id.slice(1), CORE_SCOPE + id.slice(1)] : [id];
}

/**
 * An entry as the rest of the application gets it. Key, icon and target reader are present for
 * each tool, while category and usage can still be missing: "find", for instance, has no family
 * and states no category. The raw target is left out, because readTarget takes its place.
 */
export interface KnownTool extends BilingualText, Omit<KnownToolFacts, 'target'> {
  /**
   * Being set doesn't mean that a message exists under it, so a reader of the catalog needs zh and
   * en to fall back on.
   */
  readonly key: string;
  readonly icon: ToolIconName;
  /**
   * Takes the call and reads its object; argument names given as a string have already been
   * wrapped by argument().
   */
  readonly readTarget: ReadTarget;
}

/**
 * Settles each fact by precedence: the row first, then the family, then the default. "file.read"
 * takes category "file" and the path reader from its family, but its own icon "file-text" replaces
 * the family's "sparkles", and its key is derived as "chat.toolName_file_read".
 */
function completeTool([ids, zh, en, facts]: (typeof tools)[number]): KnownTool {
  // Keeps the first id of the row without its marker; the g flag lets one call remove both the
  // marker in front and all that follows the first space. "list_providers core:provider.list"
  // gives "list_providers", and "core:agent.list" gives "agent.list". This name alone selects the
  // family and the derived key, so changing the order of ids in a row can change both.
  const name = ids.replace(/^(?:\+|core:)| .*$/g, '');
  // Spreading undefined adds nothing, so a tool without a family or without facts of its own
  // passes through here as well. Later spreads win, even with a property explicitly set to
  // undefined, which would hide the family's value. Target is taken out so that it doesn't get
  // into the entry through the rest; if neither side names one, tellingArgument reads the call.
  const { target = tellingArgument, ...others } = { ...familyOf(name), ...facts };
  // The order of properties matters: key and icon stand before the spread so that stated facts
  // replace them. "browser.goto" thus keeps its stated key "chat.toolName_browser_navigate", the
  // same one that "browser.navigate" gets by derivation. Below the spread they would overwrite
  // each stated key and icon.
  return {
    zh,
    en,
    key: `chat.toolName_${name.replaceAll('.', '_')}`,
    icon: 'layers',
    ...others,
    readTarget: typeof target === 'string' ? argument(target) : target,
  };
}

/** The known tools by id, in lower case. */
export const TOOL_NAME_CATALOG: ReadonlyMap<string, KnownTool> = new Map(
  tools.flatMap((row) => {
    // Made once per row, outside the inner loop, so all ids of a row share one object and can't
    // drift apart.
    const tool = completeTool(row);
    return row[0].split(' ').flatMap((id) => expandId(id).map((name) => [name, tool] as const));
  }),
);
