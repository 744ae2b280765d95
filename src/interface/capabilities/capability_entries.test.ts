/*
 * Checks which tab an entry falls under, mostly where several rules could claim it, and that
 * extension settings and snapshot records merge into one list that can be searched by tab and
 * text.
 */
import { expect, it } from 'vitest';
import { classifyCapabilityItem } from './capability_categories';
import { filterItems, mergeCapabilityItems } from './capability_entries';
import { readSettingsForm } from './settings_forms/settings_form_spec';

it.each([
  [{ category: 'workflows', id: 'mdl-1' }, null],
  [{ category: 'squads' }, null],
  [{ id: 'app-model-1', key: 'skills.a' }, 'providers'],
  [{ key: 'models.a.b' }, 'models'],
  [{ title: 'My MCP' }, 'mcp'],
  [{ key: 'events.cron_scheduler', id: 'evt-1' }, 'connections'],
  [{ key: 'events.mail.1', category: 'events' }, 'connections'],
  [{ id: 'evt-1' }, 'events'],
  [{ category: 'apps', key: 'data.app.1' }, 'tools'],
])('puts %j under %s', (item, category) => {
  // The blank defaults meet no rule by themselves, so the fields of the row alone decide.
  expect(classifyCapabilityItem({ id: 'x', category: '', key: '', title: '', ...item })).toBe(category);
});

it('lists the settings of extensions before what the space has, and finds entries by their texts', () => {
  const form = readSettingsForm({ loadTool: '@a.b:load', saveTool: '@a.b:save' });
  const items = mergeCapabilityItems(
    {
      eventSubscriptions: [{ id: 'e', topicOrRule: 'A webhook', subscriptionType: 'webhook', active: true }],
      tools: [{ name: 'weigh', description: 'Weighs things', parametersSchema: { type: 'object' } }],
      workflows: [{ id: 'w', name: 'Flow' }],
    },
    form ? [form] : [],
  );
  // The form comes first although the snapshot is the first argument, and its id is built from the
  // save tool.
  expect(filterItems(items, 'connections', '').map(({ id }) => id)).toEqual([
    'plugin-settings:@a.b:save',
    'e',
  ]);
  expect(filterItems(items, 'tools', 'weighs')).toMatchObject([
    { id: 'tool-weigh', isReady: true, parametersSchema: '{\n  "type": "object"\n}' },
  ]);
  // The workflow's name contains the search text, yet it isn't sorted under the tools.
  expect(filterItems(items, 'tools', 'flow')).toEqual([]);
});
