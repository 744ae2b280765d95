/*
 * Checks how the robots are found: which extension's settings are chosen, under which key of the
 * tool's output the list is looked for, and what a failed run gives. The bridge is scripted with a
 * fixed list of extensions and one tool result per case.
 */
import { expect, it } from 'vitest';
import type { InstalledExtensionDto } from '../../shared/api/extension_records';
import type { JsonRecord } from '../../shared/api/json_record';
import type { ToolRunResult } from '../../shared/api/task_records';
import { listZuliRobots } from './messenger_robots';
import { scriptBridge } from './testing/scripted_bridge';

/**
 * Only the settings vary, since the search looks at nothing else.
 */
const extension = (settings: JsonRecord | null): InstalledExtensionDto => ({
  id: '@dravent.zuli',
  name: '',
  version: '1.0.0',
  isActive: true,
  is_active: true,
  toolsCount: 0,
  tools_count: 0,
  description: null,
  author: null,
  path: null,
  loadedTools: [],
  loaded_tools: [],
  loadedSkills: [],
  loaded_skills: [],
  settings,
});

const settings = { loadTool: 'zuli:load', inboundEvent: 'zuli.inbound' };
/**
 * The number and the token text show the conversion: 7 is read as '7', and 'x' as true.
 */
const robot = { id: 7, name: 'R', hasUserAccessToken: 'x' };
const read = {
  id: '7',
  name: 'R',
  appId: '',
  spaceId: '',
  enabled: true,
  hasUserAccessToken: true,
  hasRobotAccessToken: false,
};

// The path '/robots/x' leads to the key "robots". In the last case the failed result does no harm,
// because without a matching plugin the tool isn't run.
it.each<[string, JsonRecord, ToolRunResult, unknown]>([
  [
    'under the first part of the state path',
    { ...settings, statePath: '/robots/x' },
    { success: true, output: { robots: [robot] } },
    [read],
  ],
  ['under "items" without a path', settings, { success: true, output: { items: [robot] } }, [read]],
  ['nowhere when the state holds no list', settings, { success: true, output: { items: {} } }, []],
  ['nowhere without the plugin', { loadTool: 'other' }, { success: false }, []],
])('finds the robots %s', async (_name, pluginSettings, result, robots) => {
  scriptBridge({
    // The extension without settings comes first, so the search has to step over null.
    listInstalledExtensions: async () => [extension(null), extension(pluginSettings)],
    runTool: async () => result,
  });
  expect(await listZuliRobots()).toEqual(robots);
});

it('passes on why the plugin failed', async () => {
  scriptBridge({
    listInstalledExtensions: async () => [extension(settings)],
    // An empty message counts as none, so the text that names the tool is expected.
    runTool: async () => ({ success: false, errorMessage: '' }),
  });
  await expect(listZuliRobots()).rejects.toThrow('zuli:load 执行失败');
});
