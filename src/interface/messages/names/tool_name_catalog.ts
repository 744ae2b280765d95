/*
 * Turns a compact table of tool ids into one flat map from each name a tool can be called by to
 * its message key and its Chinese and English texts. The work is done once, when the module loads:
 * the ids of a row are split at spaces, `expandId` makes one or two full names of each, and every
 * name gets an entry of its own with the row's key and texts. Nothing lowers the case or checks
 * for repeats on the way, so rows must be written in lower case, and of two equal names the later
 * row would win.
 */
import type { BilingualText } from '../../texts/bilingual_text';

/**
 * The texts inherited here step in where the message key has none, so both languages must be
 * filled in for every row. The key doesn't identify a tool: `file.grep`, `grep` and `find` share
 * `chat.toolName_file_grep`, while their own texts differ. A display name that goes through the
 * key is therefore the same for all three, whereas one read from the entry is not: `find` then
 * gives `Find Code` and `file.grep` gives `Search File Content`. Changing a message text thus
 * changes several tools at once, and changing a row's texts may not show wherever the key has a
 * message.
 */
export interface ToolCatalogEntry extends BilingualText {
  /** The message that names the tool; not every one of them has a text. */
  readonly key: string;
}

const CORE_SCOPE = '@tessarin.core:';

/** Ids, message key, names. `+id` stands bare and behind the core scope, `core:id` only behind it. */
const tools: readonly (readonly [ids: string, key: string, zh: string, en: string])[] = [
  // Shell, web search, decision model
  ['shell.run', 'chat.toolName_shell_run', '终端命令执行', 'Run Shell Command'],
  ['http.search', 'chat.toolName_http_search', '网页联网检索', 'Web Search'],
  ['+zarv.decide', 'chat.toolName_zarv_decide', '决策模型调用', 'Decision Model Call'],
  // Files
  ['file.read', 'chat.toolName_file_read', '读取文件', 'Read File'],
  ['file.write', 'chat.toolName_file_write', '写入文件', 'Write File'],
  ['file.batch_write', 'chat.toolName_file_batch_write', '批量写入文件', 'Batch Write Files'],
  ['file.patch', 'chat.toolName_file_patch', '局部修补文件', 'Patch File'],
  ['file.delete', 'chat.toolName_file_delete', '删除文件', 'Delete File'],
  ['file.list', 'chat.toolName_file_list', '列出目录文件', 'List Directory'],
  ['file.grep', 'chat.toolName_file_grep', '检索文件内容', 'Search File Content'],
  ['grep search', 'chat.toolName_file_grep', '检索代码', 'Search Code'],
  ['find', 'chat.toolName_file_grep', '检索代码', 'Find Code'],
  ['file.propose_capability', 'chat.toolName_file_propose_capability', '提交能力提案', 'Propose Capability'],
  ['+file.hash_read', 'chat.toolName_file_hash_read', '哈希读取文件', 'Hash Read File'],
  ['+file.hash_patch', 'chat.toolName_file_hash_patch', '哈希修补文件', 'Hash Patch File'],
  // Agents
  ['agent.profile.read', 'chat.toolName_agent_profile_read', '读取智能体档案', 'Read Agent Profile'],
  ['agent.profile.update', 'chat.toolName_agent_profile_update', '更新智能体档案', 'Update Agent Profile'],
  ['agent.memory.list', 'chat.toolName_agent_memory_list', '读取智能体记忆', 'List Agent Memories'],
  ['agent.memory.save', 'chat.toolName_agent_memory_save', '保存智能体记忆', 'Save Agent Memory'],
  ['+agent.memory.read', 'chat.toolName_agent_memory_read', '读取智能体记忆', 'Read Agent Memory'],
  ['+agent.memory.write', 'chat.toolName_agent_memory_write', '写入智能体记忆', 'Write Agent Memory'],
  ['+agent.memory.recall', 'chat.toolName_agent_memory_recall', '检索智能体记忆', 'Recall Agent Memory'],
  ['core:agent.list', 'chat.toolName_list_agents', '列出智能体', 'List Agents'],
  ['core:agent.recruit', 'chat.toolName_recruit_agent', '招募入职智能体', 'Recruit Agent'],
  ['+agent.send_message', 'chat.toolName_agent_send_message', '发起智能体私聊', 'Send Agent Message'],
  ['+agent.send_mail', 'chat.toolName_agent_send_mail', '发送智能体邮件', 'Send Agent Mail'],
  // Project groups and rooms
  ['+team.member.list', 'chat.toolName_team_member_list', '查看项目组成员', 'List Project Group Members'],
  ['+team.member.add', 'chat.toolName_team_member_add', '添加项目组成员', 'Add Project Group Member'],
  [
    '+team.member.remove',
    'chat.toolName_team_member_remove',
    '移出项目组成员',
    'Remove Project Group Member',
  ],
  ['+chat.send', 'chat.toolName_chat_send', '发送房间消息', 'Send Chat Message'],
  ['+session.spawn_topic', 'chat.toolName_session_spawn_topic', '唤起专家话题会话', 'Spawn Topic Session'],
  ['knowledge.read', 'chat.toolName_knowledge_read', '读取知识文档', 'Read Knowledge Document'],
  // Goals, work, plans and project tasks
  ['+goal.read', 'chat.toolName_goal_read', '读取项目目标与任务', 'Read Goal'],
  ['+goal.update', 'chat.toolName_goal_update', '更新目标与任务', 'Update Goal'],
  ['+work.read', 'chat.toolName_work_read', '读取工作目标与清单', 'Read Work'],
  ['+work.mutate', 'chat.toolName_work_mutate', '更新工作目标与清单', 'Update Work'],
  ['+plan.get', 'chat.toolName_plan_get', '读取项目计划', 'Read Plan'],
  ['+plan.propose', 'chat.toolName_plan_propose', '提案更新计划', 'Propose Plan'],
  ['+plan.claim', 'chat.toolName_plan_claim', '认领计划项', 'Claim Plan Item'],
  ['+plan.ready', 'chat.toolName_plan_ready', '查询就绪计划项', 'Check Ready Plan Items'],
  ['+plan.complete', 'chat.toolName_plan_complete', '提交计划项结单', 'Complete Plan Item'],
  ['+plan.read', 'chat.toolName_plan_read', '读取计划', 'Read Plan'],
  ['+plan.update', 'chat.toolName_plan_update', '更新计划', 'Update Plan'],
  ['read_task', 'chat.toolName_read_task', '读取项目任务', 'Read Project Task'],
  ['write_task', 'chat.toolName_write_task', '更新项目任务与评论', 'Write Project Task'],
  // Model providers
  [
    'core:provider.list list_providers',
    'chat.toolName_list_providers',
    '列出模型供应商',
    'List Model Providers',
  ],
  [
    'core:provider.upsert upsert_provider',
    'chat.toolName_upsert_provider',
    '保存模型供应商',
    'Save Model Provider',
  ],
  [
    'core:provider.delete delete_provider',
    'chat.toolName_delete_provider',
    '删除模型供应商',
    'Delete Model Provider',
  ],
  [
    'core:provider.toggle toggle_provider',
    'chat.toolName_toggle_provider',
    '切换模型供应商状态',
    'Toggle Model Provider',
  ],
  [
    'core:provider.proxy_update update_provider_proxy',
    'chat.toolName_update_provider_proxy',
    '更新供应商代理',
    'Update Provider Proxy',
  ],
  // Skills
  ['+skill.search', 'chat.toolVerbSkillFind', '查找技能', 'Find skill'],
  ['+skill.load', 'chat.toolVerbSkillLoad', '加载技能', 'Load skill'],
  ['+skill.reload', 'chat.toolVerbSkillReload', '重载技能目录', 'Reload skills'],
  ['+skill.read', 'chat.toolVerbSkillRead', '读取技能', 'Read skill'],
  // Tools, interface components, proposals and feedback
  ['+tool.search', 'chat.toolName_tool_search', '检索可用工具', 'Search Tools'],
  ['core:tool.invoke', 'chat.toolName_tool_invoke', '调用扩展工具', 'Invoke Tool'],
  ['+result.read', 'chat.toolName_result_read', '读取执行结果片段', 'Read Tool Result'],
  ['+openui.list', 'chat.toolName_openui_list', '列出界面组件', 'List OpenUI Components'],
  ['+openui.schema', 'chat.toolName_openui_schema', '读取界面组件规范', 'Load OpenUI Schema'],
  ['+openui.read', 'chat.toolName_openui_read', '读取界面组件', 'Read OpenUI Components'],
  ['capability.propose', 'chat.toolName_capability_propose', '提交能力提案', 'Propose Capability'],
  ['feedback', 'chat.toolName_feedback', '向 tessarin 官方反馈问题', 'Feedback to tessarin'],
  // Media
  ['+image.generate', 'chat.toolName_image_generate', '生成图片', 'Generate Image'],
  ['+video.generate', 'chat.toolName_video_generate', '生成视频', 'Generate Video'],
  ['+audio.generate', 'chat.toolName_audio_generate', '生成语音', 'Generate Audio'],
  ['+music.generate', 'chat.toolName_music_generate', '生成音乐', 'Generate Music'],
  ['+video.model_list', 'chat.toolName_video_model_list', '查看可用视频模型', 'List Video Models'],
  ['+cutloom', 'chat.toolName_cutloom', '视频剪辑合成', 'Cutloom Video Edit'],
  // Executions, tasks and events
  ['+exec.list', 'chat.toolName_exec_list', '列出执行记录', 'List Executions'],
  ['+exec.read', 'chat.toolName_exec_read', '读取执行输出', 'Read Execution Output'],
  ['+exec.wait', 'chat.toolName_exec_wait', '等待执行完成', 'Wait Execution'],
  ['+task.submit', 'chat.toolName_task_submit', '提交执行', 'Submit Execution'],
  ['task.list', 'chat.toolName_task_list', '查看执行任务', 'List Execution Tasks'],
  ['task.read', 'chat.toolName_task_read', '读取任务输出', 'Read Task Output'],
  ['task.wait', 'chat.toolName_task_wait', '等待任务完成', 'Wait for Task Completion'],
  ['+event.emit', 'chat.toolName_event_emit', '发送系统事件', 'Emit Event'],
  // Connectors and schedules
  ['+connector.read', 'chat.toolName_connector_read', '读取连接器', 'Read Connectors'],
  [
    '+connector.attach_stream',
    'chat.toolName_connector_attach_stream',
    '接入消息流',
    'Attach Message Stream',
  ],
  ['connector.events', 'chat.toolName_connector_events', '读取连接器事件', 'Read Connector Events'],
  ['connector.reply', 'chat.toolName_connector_reply', '回复连接器事件', 'Reply to Connector Event'],
  ['schedule.list', 'chat.toolName_schedule_list', '查看定时任务', 'List Schedules'],
  ['schedule.upsert', 'chat.toolName_schedule_upsert', '保存定时任务', 'Save Schedule'],
  ['schedule.remove', 'chat.toolName_schedule_remove', '移除定时任务', 'Remove Schedule'],
  ['schedule.trigger', 'chat.toolName_schedule_trigger', '触发定时任务', 'Trigger Schedule'],
  ['schedule.runs', 'chat.toolName_schedule_runs', '查看定时任务运行记录', 'List Schedule Runs'],
  // In-app browser
  ['+browser.read', 'chat.toolName_browser_read', '读取浏览器页面', 'Read Browser Page'],
  ['+browser.open', 'chat.toolName_browser_open', '打开浏览器页面', 'Open Browser Page'],
  [
    '+browser.goto +browser.navigate',
    'chat.toolName_browser_navigate',
    '导航浏览器页面',
    'Navigate Browser Page',
  ],
  ['+browser.act', 'chat.toolName_browser_act', '操作浏览器页面', 'Act on Browser Page'],
  ['+browser.click', 'chat.toolName_browser_click', '点击浏览器页面', 'Click Browser Page'],
  ['+browser.type', 'chat.toolName_browser_type', '输入浏览器页面', 'Type in Browser Page'],
  ['+browser.press', 'chat.toolName_browser_press', '按键操作网页', 'Press Key in Browser'],
  ['+browser.upload', 'chat.toolName_browser_upload', '上传浏览器文件', 'Upload Browser File'],
  ['+browser.scroll', 'chat.toolName_browser_scroll', '滚动浏览器页面', 'Scroll Browser Page'],
  ['+browser.screenshot', 'chat.toolName_browser_screenshot', '截取浏览器页面', 'Capture Browser Screenshot'],
  ['+browser.tabs', 'chat.toolName_browser_tabs', '查看浏览器标签页', 'List Browser Tabs'],
  ['+browser.close', 'chat.toolName_browser_close', '关闭浏览器页面', 'Close Browser Page'],
  // Fernhollow extension
  ['fetch_trends', 'chat.toolName_brq_fetch_trends', '采集蕨谷赛道趋势', 'Fetch Fernhollow Trends'],
  ['stage_draft', 'chat.toolName_brq_stage_draft', '投递蕨谷待确认草稿', 'Stage Fernhollow Draft'],
  ['describe', 'chat.toolName_brq_describe', '读取蕨谷扩展配置', 'Read Fernhollow Config'],
  // Messenger connector
  [
    'chat.list @dravent.zuli:chat.list @brq.zuli:chat.list',
    'chat.toolName_zuli_chat_list',
    '查询消息会话',
    'List Zuli Chats',
  ],
  [
    'chat.history @dravent.zuli:chat.history @brq.zuli:chat.history',
    'chat.toolName_zuli_chat_history',
    '读取消息历史',
    'Read Zuli Chat History',
  ],
  [
    'message.send @dravent.zuli:message.send @brq.zuli:message.send',
    'chat.toolName_zuli_message_send',
    '发送消息',
    'Send Zuli Message',
  ],
];

function* expandId(id: string): Generator<string> {
  if (id.startsWith('core:')) yield CORE_SCOPE + id.slice('core:'.length);
  else if (id.startsWith('+')) yield* [id.slice(1), CORE_SCOPE + id.slice(1)];
  else yield id;
}

/** The known tools by id, in lower case. */
export const TOOL_NAME_CATALOG: ReadonlyMap<string, ToolCatalogEntry> = new Map(
  tools.flatMap(([ids, key, zh, en]) =>
    ids.split(' ').flatMap((id) => Array.from(expandId(id), (name) => [name, { zh, en, key }] as const)),
  ),
);
