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

export const extensionBridge = {
  listSkills: byDaemon(relayedRequest<void, SkillList>('desktop:skill-list')),
  getSkillDetail: byDaemon(
    relayedRequest<{ id: string; spaceId?: string }, SkillDetail>('desktop:skill-detail'),
  ),
  installSkill: relayedRequest<JsonRecord, JsonRecord>('desktop:skill-install'),
  removeSkill: byDaemon(relayedRequest<string, JsonRecord>('desktop:skill-remove')),
  refreshSkills: byDaemon(relayedRequest<void, JsonRecord>('desktop:skill-refresh')),
  listToolModules: byDaemon(relayedRequest<void, { modules?: JsonRecord[] }>('desktop:tool-module-list')),
  installToolModule: relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-install'),
  removeToolModule: byDaemon(relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-remove')),
  setToolModuleEnabled: byDaemon(relayedRequest<JsonRecord, JsonRecord>('desktop:tool-module-set-enabled')),
  listSkillChannels: byDaemon(relayedRequest<void, JsonRecord[]>('desktop:extension-skills-channels-list')),
  saveSkillChannel: byDaemon(
    relayedRequest<JsonRecord, JsonRecord>('desktop:extension-skills-channels-save'),
  ),
  deleteSkillChannel: relayedRequest<{ channelId: string }, JsonRecord>(
    'desktop:extension-skills-channels-delete',
  ),
  searchSkills: relayedRequest<{ query?: string }, JsonRecord>('desktop:extension-skills-search'),
  checkSkillUpdate: relayedRequest<{ skillId: string }, JsonRecord>('desktop:extension-skills-check-update'),
  applySkillUpdate: relayedRequest<JsonRecord, JsonRecord>('desktop:extension-skills-apply-update'),
  getMcpConfig: byDaemon(relayedRequest<void, JsonRecord>('desktop:extension-mcp-config')),
  startMcpServer: relayedRequest<{ serverId: string }, JsonRecord>('desktop:extension-mcp-start'),
  stopMcpServer: relayedRequest<{ serverId: string }, JsonRecord>('desktop:extension-mcp-stop'),
  listAssetFlows: byDaemon(relayedRequest<void, JsonRecord[]>('desktop:extension-assetflow-list')),
  getAssetFlowDetail: relayedRequest<{ flowId: string }, JsonRecord>('desktop:extension-assetflow-detail'),
  listExtensionBundles: relayedRequest<{ spaceId?: string } | undefined, ExtensionBundle[]>(
    'desktop:extension-bundles-list',
  ),
  previewExtensionBundle: relayedRequest<{ source: string }, BundlePreview>(
    'desktop:extension-bundles-preview',
  ),
  installExtensionBundle: relayedRequest<BundleInstallInput, ExtensionOutcome>(
    'desktop:extension-bundles-install',
  ),
  removeExtensionBundle: relayedRequest<{ bundleId: string }, ExtensionOutcome>(
    'desktop:extension-bundles-remove',
  ),
  listFeedback: byDaemon(
    relayedRequest<{ limit?: number } | undefined, ToolFeedback[]>('desktop:feedback-list'),
  ),
  resolveFeedback: relayedRequest<{ feedbackId: string; resolution: string }, JsonRecord>(
    'desktop:feedback-resolve',
  ),
  loadExtension: byDaemon(relayedRequest<string | { id: string }, unknown>('desktop:extension-load')),
  unloadExtension: byDaemon(relayedRequest<string | { id: string }, unknown>('desktop:extension-unload')),
  listInstalledExtensions: request<void, InstalledExtensionDto[]>('desktop:extension-installed-list'),
  loadPluginRendererAsset: request<PluginRendererAssetInput, PluginRendererAsset>(
    'desktop:load-plugin-renderer-asset',
  ),
  invokePluginRendererTool: request<PluginRendererToolInput, PluginRendererToolResult>(
    'desktop:invoke-plugin-renderer-tool',
  ),
};
