import type { BilingualText } from '../../texts/bilingual_text';

export const CORE_SCOPE = '@tessarin.core:';
const FEISHU_SCOPES = ['@dravent.feishu:', '@tessarin.feishu:'];

const split = (names: string): string[] => names.trim().split(/\s+/);
const expandCore = (id: string): string => id.replace(/^core:/, CORE_SCOPE);

/** Known by their bare names, too. */
const coreTools = split(`
  file.hash_read file.hash_patch file.write goal.read goal.update agent.memory.read
  agent.memory.write agent.memory.recall skill.read skill.recall openui.read exec.read
  agent.send_message file.list file.grep file.delete exec.list exec.wait tool.invoke tool.search ask
  video.model_list video.generate image.generate audio.generate browser.read browser.open
  browser.goto browser.click browser.type browser.scroll browser.press browser.upload browser.dom
  browser.close connector.read connector.events connector.reply schedule.list schedule.upsert
  schedule.remove schedule.trigger schedule.runs agent.session_read agent.profile.read skill.reload
  feedback team.member.list team.member.add team.member.remove task.submit task.list task.read
  task.wait connector.attach_stream session.spawn_topic capability.propose provider.list
  chat.history agent.send_mail
`);

/** These keep their own names, so that they aren't taken for the core's tools of the same bare name. */
const feishuTools = ['chat.list', 'chat.history', 'message.send', 'resource.download'].flatMap((name) =>
  FEISHU_SCOPES.map((scope) => scope + name),
);

/** What a tool is called now, and earlier or other names of it. */
const otherNames: readonly (readonly [id: string, names: string])[] = [
  ['core:file.hash_read', 'file.read file_read'],
  ['core:file.hash_patch', 'file.patch file_patch'],
  ['core:file.write', 'file.batch_write file_write'],
  ['core:goal.read', 'plan.get plan.ready plan.read read_task task_graph.get'],
  ['core:goal.update', 'plan.propose plan.claim plan.complete plan.update write_task'],
  ['core:agent.memory.read', 'agent.memory.list agent.memory.get'],
  ['core:agent.memory.write', 'agent.memory.save agent.memory.update agent.memory.delete'],
  ['core:skill.read', 'skill.search skill.load'],
  ['core:openui.read', 'openui.list openui.schema'],
  ['core:exec.read', 'result.read result_read'],
  ['@dravent.feishu:resource.download', 'resource.download'],
  ['core:task.list', 'task_list'],
  ['core:task.read', 'task_read'],
  ['core:task.submit', 'task_submit'],
  ['core:task.wait', 'task_wait'],
  ['core:agent.send_mail', 'agent.request agent.notice'],
];

/** The id of a tool by any of its names. */
export const TOOL_ID_ALIASES: ReadonlyMap<string, string> = new Map([
  ...coreTools.map((name): [string, string] => [name, CORE_SCOPE + name]),
  ...feishuTools.map((id): [string, string] => [id, id]),
  ...otherNames.flatMap(([id, names]) =>
    split(names).map((name): [string, string] => [name, expandCore(id)]),
  ),
]);

/** Names that earlier versions of the core gave its own tools. */
export const LEGACY_CORE_NAMES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    'goal.read': 'read_task task_graph.get plan.get plan.ready plan.read',
    'goal.update': 'write_task plan.propose plan.claim plan.complete plan.update',
    'file.read': 'file_read',
    'file.write': 'file_write',
    'exec.read': 'result.read result_read',
    'task.list': 'task_list',
    'task.read': 'task_read',
    'task.submit': 'task_submit',
    'task.wait': 'task_wait',
  }).flatMap(([name, legacyNames]) => split(legacyNames).map((legacy): [string, string] => [legacy, name])),
);

/** A tool that was called by such a name keeps the label that belongs to it. */
export const LEGACY_TOOL_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  ['file_read', { zh: '读取文件', en: 'Read File' }],
  ['write_task', { zh: '更新任务', en: 'Update Task' }],
  ['read_task', { zh: '读取任务', en: 'Read Task' }],
  ['team.member.list', { zh: '查看项目组成员', en: 'List Project Group Members' }],
  ['team.member.add', { zh: '添加项目组成员', en: 'Add Project Group Member' }],
  ['team.member.remove', { zh: '移出项目组成员', en: 'Remove Project Group Member' }],
  ['resource.download', { zh: '下载飞书消息资源', en: 'Download Feishu Attachment' }],
]);

/** A name alone stands for the tool with and without the core's scope, `core:` only for the one with it. */
const labels: readonly (readonly [id: string, zh: string, en: string])[] = [
  ['file.hash_read', '哈希读取文件', 'Hash Read File'],
  ['file.hash_patch', '哈希修补文件', 'Hash Patch File'],
  ['file.write', '写入文件', 'Write File'],
  ['agent.memory.read', '读取记忆', 'Read Agent Memory'],
  ['agent.memory.write', '写入记忆', 'Write Agent Memory'],
  ['skill.read', '读取技能', 'Read Skill'],
  ['openui.read', '读取组件模板', 'Read OpenUI Components'],
  ['exec.read', '读取执行产物', 'Read Execution Output'],
  ['agent.send_mail', '发送智能体邮件', 'Send Agent Mail'],
  ['shell.run', '终端命令', 'Run Shell Command'],
  ['http.search', '网页搜索', 'Web Search'],
  ['tool.search', '检索工具', 'Search Tools'],
  ['browser.screenshot', '浏览器截图', 'Capture Browser Screenshot'],
  ['goal.read', '读取目标与任务', 'Read Goal'],
  ['goal.update', '更新目标与任务', 'Update Goal'],
  ['file.list', '列出目录', 'List Directory'],
  ['file.grep', '搜索文件内容', 'Search File Content'],
  ['file.delete', '删除文件', 'Delete File'],
  ['exec.list', '执行记录列表', 'List Executions'],
  ['exec.wait', '等待执行完成', 'Wait Execution'],
  ['tool.invoke', '调用扩展工具', 'Invoke Tool'],
  ['ask', '向用户提问', 'Ask the User'],
  ['video.model_list', '视频模型列表', 'List Video Models'],
  ['video.generate', '生成视频', 'Generate Video'],
  ['image.generate', '生成图片', 'Generate Image'],
  ['audio.generate', '生成音频', 'Generate Audio'],
  ['browser.read', '读取网页内容', 'Read Browser Page'],
  ['browser.open', '打开内置浏览器', 'Open Browser Page'],
  ['browser.goto', '浏览器跳转', 'Navigate Browser Page'],
  ['browser.click', '浏览器点击', 'Click Browser Page'],
  ['browser.type', '浏览器输入', 'Type in Browser Page'],
  ['browser.scroll', '滚动网页', 'Scroll Browser Page'],
  ['browser.press', '网页按键', 'Press Key in Browser'],
  ['browser.upload', '上传浏览器文件', 'Upload Browser File'],
  ['browser.dom', '读取网页结构', 'Read Page Structure'],
  ['browser.close', '关闭浏览器', 'Close Browser Page'],
  ['connector.read', '读取连接器', 'Read Connectors'],
  ['connector.attach_stream', '挂载连接器推流', 'Attach Message Stream'],
  ['core:connector.events', '读取连接器事件', 'Read Connector Events'],
  ['core:connector.reply', '回复连接器事件', 'Reply to Connector Event'],
  ['core:schedule.list', '查看定时任务', 'List Schedules'],
  ['core:schedule.upsert', '保存定时任务', 'Save Schedule'],
  ['core:schedule.remove', '移除定时任务', 'Remove Schedule'],
  ['core:schedule.trigger', '触发定时任务', 'Trigger Schedule'],
  ['core:schedule.runs', '查看定时任务运行记录', 'List Schedule Runs'],
  ['session.spawn_topic', '创建话题子会话', 'Spawn Topic Session'],
  ['capability.propose', '提交能力提案', 'Propose Capability'],
  ['agent.memory.recall', '召回长期记忆', 'Recall Agent Memory'],
  ['skill.recall', '召回技能规程', 'Recall Skill'],
  ['provider.list', '查询供应商列表', 'List Model Providers'],
  ['chat.history', '读取会话历史', 'Read Chat History'],
  ['agent.send_message', '发送智能体消息', 'Send Agent Message'],
  ['agent.session_read', '读取智能体会话', 'Read Agent Session'],
  ['agent.profile.read', '读取智能体档案', 'Read Agent Profile'],
  ['skill.reload', '重载技能目录', 'Reload Skills'],
  ['feedback', '提交工具反馈', 'Feedback to tessarin'],
  ['team.member.list', '查看项目组成员', 'List Project Group Members'],
  ['team.member.add', '添加项目组成员', 'Add Project Group Member'],
  ['team.member.remove', '移出项目组成员', 'Remove Project Group Member'],
  ['task.submit', '提交异步任务', 'Submit Execution'],
  ['core:task.list', '查看执行任务', 'List Execution Tasks'],
  ['core:task.read', '读取任务输出', 'Read Task Output'],
  ['core:task.wait', '等待任务完成', 'Wait for Task Completion'],
];

const feishuLabels: readonly (readonly [name: string, zh: string, en: string])[] = [
  ['chat.list', '查询飞书会话列表', 'List Feishu Chats'],
  ['chat.history', '读取飞书会话历史', 'Read Feishu Chat History'],
  ['message.send', '发送飞书消息', 'Send Feishu Message'],
  ['resource.download', '下载飞书消息资源', 'Download Feishu Attachment'],
];

export const TOOL_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  ...labels.flatMap(([id, zh, en]) =>
    (id.startsWith('core:') ? [expandCore(id)] : [id, CORE_SCOPE + id]).map(
      (name): [string, BilingualText] => [name, { zh, en }],
    ),
  ),
  ...feishuLabels.flatMap(([name, zh, en]) =>
    FEISHU_SCOPES.map((scope): [string, BilingualText] => [scope + name, { zh, en }]),
  ),
]);
