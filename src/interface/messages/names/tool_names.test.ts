/*
 * Checks how tool names and internal ids turn into texts for the user, from the catalog through
 * extension labels to the general verb phrases, and how calls through the generic tool are
 * unwrapped.
 */
import { afterEach, expect, test } from 'vitest';
import { spaceCatalogCache } from '../../stores/space_catalog_cache';
import { activeLocale } from '../../texts/active_locale';
import { formatMessage } from '../../texts/message_formatter';
import { TOOL_NAME_CATALOG } from '../known_tools/tool_name_catalog';
import { describeInternalIdentifier, isInternalIdentifier } from './internal_identifiers';
import { toolBilingualName, toolDisplayName, unwrapToolInvoke } from './tool_names';

// Locale and capabilities are shared by all tests here; left changed, they would alter the names
// that later cases expect.
afterEach(() => {
  activeLocale.set('zh-CN');
  spaceCatalogCache.setCachedCapabilities('space_default', {});
});

test('the catalog knows tools bare and behind their scopes', () => {
  // A `+` id adds two names, any other id one. Equal names would merge, so a repeated id shows as
  // a smaller number than expected.
  expect(TOOL_NAME_CATALOG.size).toBe(175);
  expect(TOOL_NAME_CATALOG.get('@tessarin.core:provider.proxy_update')).toMatchObject({
    zh: '更新供应商代理',
    en: 'Update Provider Proxy',
    key: 'chat.toolName_update_provider_proxy',
  });
});

test.each([
  ['@tessarin.core:file.read', undefined, '读取文件', 'Read File'],
  ['@acme.tools/pkg:file.read', undefined, '读取文件', 'Read File'],
  ['@tessarin.core:agent.list', undefined, '列出智能体', 'List Agents'],
  ['agent.list', undefined, '查询列表', 'List items'],
  ['grep', undefined, '检索文件内容', 'Search File Content'],
  ['browser.open', undefined, '打开浏览器页面', 'Open Browser Page'],
  ['skill.read', {}, '查找技能', 'Find skill'],
  ['skill.read', { param: { id: 'pdf' } }, '读取技能', 'Read skill'],
  ['skill.read', undefined, '读取技能', 'Read skill'],
  ['tool.invoke', { toolName: 'file.read' }, '读取文件', 'Read File'],
  ['@tessarin.core:tool.invoke', undefined, '调用扩展工具', 'Invoke Tool'],
  ['weather.forecast_get2', undefined, '读取数据', 'Read data'],
  ['sendMessage', undefined, '调用扩展能力', 'Use an extension'],
])('%s %o is called %s', (name, input, zh, en) => {
  // The Chinese name comes first because the locale is still the one that the reset leaves.
  expect(toolDisplayName(name, formatMessage, input)).toBe(zh);
  activeLocale.set('en-US');
  // Capitals may differ between the messages and the catalog; only the wording counts.
  expect(toolDisplayName(name, formatMessage, input).toLowerCase()).toBe(en.toLowerCase());
});

test('an extension names its tools, unless it repeats their ids', () => {
  spaceCatalogCache.setCachedCapabilities('space_default', {
    tools: [
      { name: '@acme:crm.read', displayName: 'crm.read', label: 'Read CRM file' },
      { name: 'crm.write', displayName: 'crm_write' },
    ],
  });
  // Scopes are ignored in the match. The `displayName` repeats the id, so `label` is next.
  expect(toolDisplayName('@other:crm.read')).toBe('Read CRM file');
  // `crm_write` has an underscore and isn't taken for a label, which leaves the phrase for
  // `write`.
  expect(toolDisplayName('crm.write')).toBe('更新数据');
});

test('a call through the generic tool shows the call inside', () => {
  const inner = (fields: object) => unwrapToolInvoke('Tool.Invoke', { toolName: ' file.read ', ...fields });
  expect(inner({ arguments: '{"path":"a"}' })).toEqual({ type: 'file.read', input: { path: 'a' } });
  // Valid JSON that isn't a record is kept as text under `raw`.
  expect(inner({ arguments: '[1]' })).toEqual({ type: 'file.read', input: { raw: '[1]' } });
  expect(inner({})).toEqual({ type: 'file.read', input: {} });
  // Another package's tool of the same name isn't the generic one.
  expect(unwrapToolInvoke('@acme:tool.invoke', { toolName: 'x' }).type).toBe('@acme:tool.invoke');
  expect(toolBilingualName('tool.invoke', { tool: 'find' })).toEqual({ zh: '检索代码', en: 'Find Code' });
});

test.each([
  ['sess_42', '会话', true],
  ['task-event-9', '系统事件', true],
  ['task-9', '任务', true],
  ['0A1B2C3D-0000-4000-8000-0123456789AB', '内部标识', true],
  ['@tessarin.core:file.read', '读取文件', true],
  ['agt_', '智能体', false],
  ['agt_a went home', '智能体', false],
  [' plain text ', 'plain text', false],
  [7, '', false],
])('the id %s reads as %s', (value, label, isIdentifier) => {
  // Label and verdict are independent: `agt_` gets a label without counting as an id.
  expect([describeInternalIdentifier(value), isInternalIdentifier(value)]).toEqual([label, isIdentifier]);
});
