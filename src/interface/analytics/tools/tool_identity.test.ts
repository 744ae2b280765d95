/*
 * Pins how a tool name is normalized and how it is described on the screen, with names that are
 * bare, scoped, outdated or from other packages.
 */
import { expect, test } from 'vitest';
import { canonicalizeToolId, describeTool } from './tool_identity';

// Old names are replaced only under the core's scope, so the bare read_task stays as it is.
test.each([
  ['@tessarin/core/read_task', '@tessarin.core:goal.read'],
  ['@tessarin.core:file_read', '@tessarin.core:file.read'],
  ['read_task', 'read_task'],
])('%s is written %s', (name, id) => {
  expect(canonicalizeToolId(name)).toBe(id);
});

// The labels expected are the Chinese ones. Both file_read and file.read lead to the same id, yet
// only file_read keeps its older label.
test.each([
  ['', '—', '', '—'],
  ['file_read', '@tessarin.core:file.hash_read', 'core', '读取文件'],
  ['@tessarin.core:file.read', '@tessarin.core:file.hash_read', 'core', '哈希读取文件'],
  ['@tessarin/core:plan.get', '@tessarin.core:goal.read', 'core', '读取目标与任务'],
  ['shell.run', 'shell.run', '', '终端命令'],
  ['resource.download', '@dravent.feishu:resource.download', 'feishu', '下载飞书消息资源'],
  ['@dravent.feishu:chat.history', '@dravent.feishu:chat.history', 'feishu', '读取飞书会话历史'],
  ['@dravent.zuli:chat.history', '@tessarin.core:chat.history', 'core', '读取会话历史'],
  ['@dravent.feishu:task.list', '@dravent.feishu:task.list', 'feishu', 'task.list'],
  ['@brq.zuli:message.send', '@brq.zuli:message.send', 'zuli', 'message.send'],
])('%s is %s of %s: %s', (name, canonical, namespace, label) => {
  expect(describeTool(name)).toMatchObject({ canonical, namespace, label });
});
