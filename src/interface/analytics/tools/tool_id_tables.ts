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
  ['file_read', { zh: '读取文件', en: 'Read file' }],
  ['write_task', { zh: '更新任务', en: 'Update task' }],
  ['read_task', { zh: '读取任务', en: 'Read task' }],
  ['team.member.list', { zh: '查看项目组成员', en: 'List project group members' }],
  ['team.member.add', { zh: '添加项目组成员', en: 'Add project group member' }],
  ['team.member.remove', { zh: '移出项目组成员', en: 'Remove project group member' }],
  ['resource.download', { zh: '下载飞书消息资源', en: 'Download Feishu attachment' }],
]);

/** A name alone stands for the tool with and without the core's scope, `core:` only for the one with it. */
const labels: readonly (readonly [id: string, zh: string, en: string])[] = [
  ['file.hash_read', '哈希读取文件', 'Hash read file'],
  ['file.hash_patch', '哈希修补文件', 'Hash patch file'],
  ['file.write', '写入文件', 'Write file'],
  ['agent.memory.read', '读取记忆', 'Read agent memory'],
  ['agent.memory.write', '写入记忆', 'Write agent memory'],
  ['skill.read', '读取技能', 'Read skill'],
  ['openui.read', '读取组件模板', 'Read OpenUI components'],
  ['exec.read', '读取执行产物', 'Read execution output'],
  ['agent.send_mail', '发送智能体邮件', 'Send agent mail'],
  ['shell.run', '终端命令', 'Run shell command'],
  ['http.search', '网页搜索', 'Web search'],
  ['tool.search', '检索工具', 'Search tools'],
  ['browser.screenshot', '浏览器截图', 'Capture browser screenshot'],
  ['goal.read', '读取目标与任务', 'Read goal'],
  ['goal.update', '更新目标与任务', 'Update goal'],
  ['file.list', '列出目录', 'List folder'],
  ['file.grep', '搜索文件内容', 'Search file content'],
  ['file.delete', '删除文件', 'Delete file'],
  ['exec.list', '执行记录列表', 'List executions'],
  ['exec.wait', '等待执行完成', 'Wait execution'],
  ['tool.invoke', '调用扩展工具', 'Invoke tool'],
  ['ask', '向用户提问', 'Ask the user'],
  ['video.model_list', '视频模型列表', 'List video models'],
  ['video.generate', '生成视频', 'Generate video'],
  ['image.generate', '生成图片', 'Generate image'],
  ['audio.generate', '生成音频', 'Generate audio'],
  ['browser.read', '读取网页内容', 'Read browser page'],
  ['browser.open', '打开内置浏览器', 'Open browser page'],
  ['browser.goto', '浏览器跳转', 'Navigate browser page'],
  ['browser.click', '浏览器点击', 'Click browser page'],
  ['browser.type', '浏览器输入', 'Type in browser page'],
  ['browser.scroll', '滚动网页', 'Scroll browser page'],
  ['browser.press', '网页按键', 'Press key in browser'],
  ['browser.upload', '上传浏览器文件', 'Upload browser file'],
  ['browser.dom', '读取网页结构', 'Read page structure'],
  ['browser.close', '关闭浏览器', 'Close browser page'],
  ['connector.read', '读取连接器', 'Read connectors'],
  ['connector.attach_stream', '挂载连接器推流', 'Attach message stream'],
  ['core:connector.events', '读取连接器事件', 'Read connector events'],
  ['core:connector.reply', '回复连接器事件', 'Reply to connector event'],
  ['core:schedule.list', '查看定时任务', 'List schedules'],
  ['core:schedule.upsert', '保存定时任务', 'Save schedule'],
  ['core:schedule.remove', '移除定时任务', 'Remove schedule'],
  ['core:schedule.trigger', '触发定时任务', 'Trigger schedule'],
  ['core:schedule.runs', '查看定时任务运行记录', 'List schedule runs'],
  ['session.spawn_topic', '创建话题子会话', 'Spawn topic session'],
  ['capability.propose', '提交能力提案', 'Propose capability'],
  ['agent.memory.recall', '召回长期记忆', 'Recall agent memory'],
  ['skill.recall', '召回技能规程', 'Recall skill'],
  ['provider.list', '查询供应商列表', 'List model providers'],
  ['chat.history', '读取会话历史', 'Read chat history'],
  ['agent.send_message', '发送智能体消息', 'Send agent message'],
  ['agent.session_read', '读取智能体会话', 'Read agent session'],
  ['agent.profile.read', '读取智能体档案', 'Read agent profile'],
  ['skill.reload', '重载技能目录', 'Reload skills'],
  ['feedback', '提交工具反馈', 'Feedback to tessarin'],
  ['team.member.list', '查看项目组成员', 'List project group members'],
  ['team.member.add', '添加项目组成员', 'Add project group member'],
  ['team.member.remove', '移出项目组成员', 'Remove project group member'],
  ['task.submit', '提交异步任务', 'Submit execution'],
  ['core:task.list', '查看执行任务', 'List execution tasks'],
  ['core:task.read', '读取任务输出', 'Read task output'],
  ['core:task.wait', '等待任务完成', 'Wait for task completion'],
];

const feishuLabels: readonly (readonly [name: string, zh: string, en: string])[] = [
  ['chat.list', '查询飞书会话列表', 'List Feishu chats'],
  ['chat.history', '读取飞书会话历史', 'Read Feishu chat history'],
  ['message.send', '发送飞书消息', 'Send Feishu message'],
  ['resource.download', '下载飞书消息资源', 'Download Feishu attachment'],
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
