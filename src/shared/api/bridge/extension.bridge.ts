/*
 * Declares the calls for whatever extends the application: skills and the channels they come from,
 * tool modules, MCP servers, asset flows, bundles, feedback on tools, and plugins that draw in the
 * interface. Nearly all go through `relayedRequest`; the last three, for installed extensions and
 * plugin renderers, use a plain `request`. Looking things up, which includes previewing a bundle
 * and checking a skill for an update, is marked as reading, while installing, removing, starting
 * and stopping are marked `unannounced`. Many answers are bare `JsonRecord`s, so their fields have
 * to be checked where they are used.
 */
import type {
  BundleInstallInput,
  BundlePreview,
  ExtensionBundle,
  ExtensionOutcome,
  InstalledExtensionDto,
  SkillDetail,
  SkillList,
} from '../extension_records';
import type { JsonRecord } from '../json_record';
import type {
  PluginRendererAsset,
  PluginRendererAssetInput,
  PluginRendererToolInput,
  PluginRendererToolResult,
} from '../plugin_renderer_records';
import type { ToolFeedback } from '../task_records';
import { byDaemon, relayedRequest, request } from './table_entry';

/**
 * Neighbours differ in ways that copying an entry would miss. `removeSkill` and `saveSkillChannel`
 * are wrapped in `byDaemon`, but `installSkill` and `deleteSkillChannel` are not. A skill is named
 * by a bare string for removal, by `id` for its detail and by `skillId` for an update check.
 * `listToolModules` answers an object whose `modules` may be absent, whereas channels and asset
 * flows come as plain arrays. Loading and unloading an extension take either a string or `{ id }`,
 * so the receiver has to handle both forms, and their answer is `unknown` and must be narrowed
 * before use.
 */
export const extensionBridge = {
  listSkills: byDaemon(relayedRequest<void, SkillList>('desktop:skill-list', 'reads')),
  getSkillDetail: byDaemon(
    relayedRequest<{ id: string; spaceId?: string }, SkillDetail>('desktop:skill-detail', 'reads'),
  ),
  installSkill: relayedRequest<JsonRecord, JsonRecord>('desktop:skill-install', 'unannounced'),
  removeSkill: byDaemon(relayedRequest<string, JsonRecord>('desktop:skill-remove', 'unannounced')),
  refreshSkills: byDaemon(relayedRequest<void, JsonRecord>('desktop:skill-refresh', 'unannounced')),
  listToolModules: byDaemon(
    relayedRequest<void, { modules?: JsonRecord[] }>('desktop:tool-module-list', 'reads'),
  ),
  installToolModule: relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-install', 'unannounced'),
  removeToolModule: byDaemon(
    relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-remove', 'unannounced'),
  ),
  setToolModuleEnabled: byDaemon(
    relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-set-enabled', 'unannounced'),
  ),
  listSkillChannels: byDaemon(
    relayedRequest<void, JsonRecord[]>('desktop:extension-skills-channels-list', 'reads'),
  ),
  saveSkillChannel: byDaemon(
    relayedRequest<JsonRecord, JsonRecord>('desktop:extension-skills-channels-save', 'unannounced'),
  ),
  deleteSkillChannel: relayedRequest<{ channelId: string }, JsonRecord>(
    'desktop:extension-skills-channels-delete',
    'unannounced',
  ),
  searchSkills: relayedRequest<{ query?: string }, JsonRecord>('desktop:extension-skills-search', 'reads'),
  checkSkillUpdate: relayedRequest<{ skillId: string }, JsonRecord>(
    'desktop:extension-skills-check-update',
    'reads',
  ),
  applySkillUpdate: relayedRequest<JsonRecord, JsonRecord>(
    'desktop:extension-skills-apply-update',
    'unannounced',
  ),
  getMcpConfig: byDaemon(relayedRequest<void, JsonRecord>('desktop:extension-mcp-config', 'reads')),
  startMcpServer: relayedRequest<{ serverId: string }, JsonRecord>(
    'desktop:extension-mcp-start',
    'unannounced',
  ),
  stopMcpServer: relayedRequest<{ serverId: string }, JsonRecord>(
    'desktop:extension-mcp-stop',
    'unannounced',
  ),
  listAssetFlows: byDaemon(relayedRequest<void, JsonRecord[]>('desktop:extension-assetflow-list', 'reads')),
  getAssetFlowDetail: relayedRequest<{ flowId: string }, JsonRecord>(
    'desktop:extension-assetflow-detail',
    'reads',
  ),
  listExtensionBundles: relayedRequest<{ spaceId?: string } | undefined, ExtensionBundle[]>(
    'desktop:extension-bundles-list',
    'reads',
  ),
  previewExtensionBundle: relayedRequest<{ source: string }, BundlePreview>(
    'desktop:extension-bundles-preview',
    'reads',
  ),
  installExtensionBundle: relayedRequest<BundleInstallInput, ExtensionOutcome>(
    'desktop:extension-bundles-install',
    'unannounced',
  ),
  removeExtensionBundle: relayedRequest<{ bundleId: string }, ExtensionOutcome>(
    'desktop:extension-bundles-remove',
    'unannounced',
  ),
  listFeedback: byDaemon(
    relayedRequest<{ limit?: number } | undefined, ToolFeedback[]>('desktop:feedback-list', 'reads'),
  ),
  resolveFeedback: relayedRequest<{ feedbackId: string; resolution: string }, JsonRecord>(
    'desktop:feedback-resolve',
    'unannounced',
  ),
  loadExtension: byDaemon(
    relayedRequest<string | { id: string }, unknown>('desktop:extension-load', 'unannounced'),
  ),
  unloadExtension: byDaemon(
    relayedRequest<string | { id: string }, unknown>('desktop:extension-unload', 'unannounced'),
  ),
  listInstalledExtensions: request<void, InstalledExtensionDto[]>(
    'desktop:extension-installed-list',
    'reads',
  ),
  loadPluginRendererAsset: request<PluginRendererAssetInput, PluginRendererAsset>(
    'desktop:load-plugin-renderer-asset',
    'reads',
  ),
  invokePluginRendererTool: request<PluginRendererToolInput, PluginRendererToolResult>(
    'desktop:invoke-plugin-renderer-tool',
    'own',
  ),
};
