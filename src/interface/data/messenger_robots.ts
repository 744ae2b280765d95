/*
 * Recognises the messenger plugins by their current and earlier ids, and reads the robots that one
 * of them keeps. The reading takes two host calls: the installed extensions give the settings, and
 * these name both the tool to run and the place of the list in its output.
 */
import { isRecord, recordOf } from '../../shared/api/json_record';
import { inLocale } from '../texts/bilingual_text';
import { refusal, requireRequest } from './bridge_operation';

// Each messenger's plugin has an earlier id, under which installations and connectors may still know it.
export const ZULI_PLUGIN_ID = '@dravent.zuli';
export const LEGACY_ZULI_PLUGIN_ID = '@brq.zuli';
export const FEISHU_PLUGIN_ID = '@dravent.feishu';
export const LEGACY_FEISHU_PLUGIN_ID = '@tessarin.feishu';

export function isZuliPluginId(pluginId: string): boolean {
  return pluginId === ZULI_PLUGIN_ID || pluginId === LEGACY_ZULI_PLUGIN_ID;
}

export function isFeishuPluginId(pluginId: string): boolean {
  return pluginId === FEISHU_PLUGIN_ID || pluginId === LEGACY_FEISHU_PLUGIN_ID;
}

export interface MessengerRobot {
  id: string;
  name: string;
  appId: string;
  spaceId: string;
  enabled: boolean;
  hasUserAccessToken: boolean;
  hasRobotAccessToken: boolean;
}

const robotsUnavailable = refusal({
  zh: '插件配置仅可通过 tessarin 桌面端读取。',
  en: 'The settings of extensions can only be read in the tessarin desktop application.',
});
/**
 * Null and undefined become an empty text; a number such as 7 becomes '7'.
 */
const textOf = (value: unknown) => String(value ?? '');

/**
 * A robot is enabled unless false is stored. Tokens are reduced to whether they exist, so their
 * text goes no further.
 */
function readRobot(stored: unknown): MessengerRobot {
  const robot = recordOf(stored);
  return {
    id: textOf(robot.id),
    name: textOf(robot.name),
    appId: textOf(robot.appId),
    spaceId: textOf(robot.spaceId),
    enabled: robot.enabled !== false,
    hasUserAccessToken: Boolean(robot.hasUserAccessToken),
    hasRobotAccessToken: Boolean(robot.hasRobotAccessToken),
  };
}

/** The robots that the messenger's plugin keeps, read through the plugin's own tool. */
export async function listZuliRobots(): Promise<MessengerRobot[]> {
  // Both members are looked up before the first await, so a missing one refuses before the host is
  // asked anything.
  const listExtensions = requireRequest('listInstalledExtensions', robotsUnavailable);
  const runTool = requireRequest('runTool', robotsUnavailable);

  // The plugin is found by its settings and not by its id, so either id will do; the first match
  // wins.
  const settings = (await listExtensions())
    .map((extension) => extension.settings)
    .find((candidate) => candidate?.loadTool && candidate.inboundEvent === 'zuli.inbound');
  if (!settings) return [];

  const tool = textOf(settings.loadTool);
  const result = await runTool({ tool, arguments: {} });
  // Stricter than `runExtensionTool`: a result without `success` fails too.
  if (result.success !== true)
    throw new Error(result.errorMessage || inLocale({ zh: `${tool} 执行失败`, en: `${tool} failed` }));

  // '/robots/x' loses its leading slash and gives 'robots'; an empty path or a lone '/' gives
  // 'items'.
  const stateKey = textOf(settings.statePath).replace(/^\//, '').split('/')[0] || 'items';
  const robots = isRecord(result.output) ? result.output[stateKey] : undefined;
  // A missing list or a value of another kind counts as no robots.
  return Array.isArray(robots) ? robots.map(readRobot) : [];
}
