import { describe, expect, it } from 'vitest';
import { removeBridge, scriptBridge } from './testing/scripted_bridge';

const operations: Record<string, unknown> = Object.assign(
  {},
  ...Object.values(import.meta.glob<object>('./*_operations.ts', { eager: true })),
);

async function call(name: string, values: readonly unknown[]): Promise<unknown> {
  const operation = operations[name];
  if (typeof operation !== 'function') throw new Error(`${name} is no operation`);
  return Reflect.apply(operation, undefined, values);
}

/**
 * Operations that hand their argument to the member of their name, by their refusal without the bridge;
 * `{member}` stands for the name.
 */
const REFUSALS: Record<string, string[]> = {
  'Desktop bridge is not available': [
    'startChat',
    'stopChat',
    'steerChat',
    'steerAssistantChat',
    'createSession',
    'listSessions',
    'clearSessionContext',
    'queueState',
    'queueEnqueue',
    'queueCancel',
    'queueEdit',
    'queueReserve',
    'queueRelease',
    'queueSetConsumptionMode',
    'queueReorder',
    'queueResume',
    'assistantQueueState',
    'assistantQueueEnqueue',
    'assistantQueueCancel',
    'assistantQueueEdit',
    'assistantQueueReserve',
    'assistantQueueRelease',
    'assistantQueueSetConsumptionMode',
    'assistantQueueReorder',
    'assistantQueueResume',
  ],
  'Desktop bridge is unavailable.': [
    'compactSession',
    'getSessionCompactions',
    'runSessionStorageGc',
    'previewContextStats',
    'registerProject',
    'removeProject',
    'isDirectory',
    'associateDirectory',
    'disassociateDirectory',
    'setPrimaryDirectory',
    'openPath',
    'chooseAndUploadAttachments',
    'chooseAttachments',
    'uploadAttachments',
    'uploadClipboardImages',
    'uploadAttachmentBytes',
    'deleteAttachment',
    'getActiveModelCapabilities',
    'getModelCapabilities',
    'saveSpaceSettings',
    'installSkill',
    'removeSkill',
    'setAppUpdatePrefs',
    'applyAppUpdate',
    'startGoogleIdentityLogin',
  ],
  'Desktop bridge {member} is unavailable.': [
    'startAssistantChat',
    'getAssistantHistory',
    'getCategoryModelCatalog',
    'getCategorySettings',
    'saveCategorySettings',
    'createTrigger',
    'updateTrigger',
    'deleteTrigger',
    'toggleTrigger',
    'fireTrigger',
    'getEventSource',
    'createEventSource',
    'updateEventSource',
    'toggleEventSource',
    'deleteEventSource',
    'getTriggerChannel',
    'createTriggerChannel',
    'updateTriggerChannel',
    'deleteTriggerChannel',
    'listTasks',
    'getTask',
    'sendVoiceChunk',
  ],
  'Desktop bridge is not available for {member}': [
    'getProviderQuota',
    'getSpaceCapabilities',
    'installToolModule',
    'removeToolModule',
    'setToolModuleEnabled',
  ],
  '桌面受控桥接不可用 (bridge 未就绪)，无法执行扩展中心 [{member}]': [
    'saveSkillChannel',
    'applySkillUpdate',
    'listExtensionBundles',
    'previewExtensionBundle',
    'loadExtension',
    'unloadExtension',
    'searchSkills',
  ],
  '项目组服务仅可通过 tessarin 桌面端访问。': [
    'createTeam',
    'updateTeam',
    'copyTeam',
    'deleteTeam',
    'addTeamMember',
    'removeTeamMember',
    'setTeamLead',
    'createTeamConversation',
    'triggerTeamReflection',
    'listTeamSchedules',
    'upsertTeamSchedule',
    'listTeamConnectors',
    'upsertTeamConnector',
    'listTeamWorkspaceFiles',
    'createTeamWorkspaceFolder',
    'uploadTeamWorkspaceFiles',
    'renameTeamWorkspaceEntry',
    'deleteTeamWorkspaceEntry',
    'listTeamKnowledge',
    'getTeamKnowledgeDoc',
    'createTeamKnowledgeDoc',
    'updateTeamKnowledgeDoc',
    'rollbackTeamKnowledgeDoc',
    'setTeamKnowledgeDocStatus',
    'deleteTeamKnowledgeDoc',
    'distillTeamKnowledge',
  ],
  '智能体服务仅可通过 tessarin 桌面端访问。': ['createAgentSession', 'saveAgentMemory'],
  '剪辑工程服务仅可通过 tessarin 桌面端访问。': [
    'getCutloomProject',
    'getCutloomStatus',
    'getCutloomManifest',
  ],
  '本机空间服务仅可通过 tessarin 桌面端访问。': ['ensureSpace'],
  'Feedback resolution is unavailable on this daemon.': ['resolveFeedback'],
  'resolveApproval bridge unavailable': ['resolveApproval'],
  '桌面桥接不可用，无法保存代理预设': ['saveBrowserProxyPreset'],
  '桌面桥接不可用，无法删除代理预设': ['deleteBrowserProxyPreset'],
  '桌面桥接不可用，无法更新默认代理': ['setDefaultBrowserProxy'],
  'Desktop bridge is unavailable for cloud bind code.': ['createCloudBindCode'],
  'Desktop bridge is unavailable for cloud DaemonHost list.': ['listCloudDaemonHosts'],
  'Desktop bridge is unavailable for cloud device revoke.': ['revokeCloudDevice'],
  'Desktop bridge is unavailable for project pin.': ['pinCloudProject'],
  'Desktop bridge is unavailable for daemon enrollment.': ['enrollCloudDaemon'],
};

const PROVIDER_FAILURE = { success: false, errorMessage: 'Desktop bridge unavailable' };

const NO_EXTENSIONS = { ok: false, extensions: [], error: '桌面桥接不可用，无法管理浏览器插件' };

/** The same for those that answer by themselves. */
const NEUTRAL_ANSWERS: [string, unknown][] = [
  ['listProjectResourceSiblings', []],
  ['newInAppBrowserTab', null],
  ['navigateInAppBrowserTab', null],
  ['closeInAppBrowserTab', undefined],
  ['setInAppBrowserTabsBounds', undefined],
  ['installInAppBrowserExtensionLocal', NO_EXTENSIONS],
  ['removeInAppBrowserExtension', NO_EXTENSIONS],
  ['cancelVoiceTranscription', undefined],
  ['setUserPreferences', false],
  [
    'getCutloomMedia',
    { ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: '剪辑工程服务仅可通过 tessarin 桌面端访问。' },
  ],
  ['revealProjectResourceInFinder', false],
  ['revealInFinder', false],
  ['getTeamActivity', null],
  ['updateProviderProxy', false],
  ['toggleProviderEnabled', false],
  ['upsertCustomProvider', { ...PROVIDER_FAILURE, requiresRestart: false }],
  ['deleteCustomProvider', { ...PROVIDER_FAILURE, requiresRestart: false }],
  ['testProviderConnection', { ...PROVIDER_FAILURE, latencyMs: 0 }],
  [
    'readProjectResource',
    { ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: 'Desktop bridge is unavailable.' },
  ],
  [
    'readAttachment',
    { ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: 'Desktop bridge readAttachment is unavailable.' },
  ],
];

const request = { projectId: 'p', sessionId: 's', parts: [{ type: 'text', text: 't' }] };
const ids = { projectId: 'p', sessionId: 's' };

describe('an operation', () => {
  it('gives the host its request and the caller the answer', async () => {
    for (const name of [...Object.values(REFUSALS).flat(), ...NEUTRAL_ANSWERS.map(([name]) => name)]) {
      const answer: unknown[] = [];
      const bridge = scriptBridge({ [name]: async () => answer });
      expect([await call(name, [request]), bridge.calls]).toEqual([answer, [[name, request]]]);
    }
  });

  it('refuses without the bridge in its own words', async () => {
    removeBridge();
    for (const [text, names] of Object.entries(REFUSALS)) {
      for (const name of names) {
        const refusal = call(name, [{ ...request, projectId: 'q' }]);
        await expect(refusal, name).rejects.toMatchObject({ message: text.replace('{member}', name) });
      }
    }
  });

  it('answers by itself without the member where nothing can go wrong', async () => {
    scriptBridge();
    for (const [name, answer] of NEUTRAL_ANSWERS)
      expect([name, await call(name, [request])]).toEqual([name, answer]);
  });

  it.each<[string, unknown[], unknown[]]>([
    ['getSessionHistory', [ids], ['getSessionHistory', { ...ids, limit: 40 }]],
    ['getSessionHistory', [{ ...ids, limit: 10 }], ['getSessionHistory', { ...ids, limit: 10 }]],
    ['getPendingApprovals', [''], ['getPendingApprovals']],
    ['getPendingApprovals', ['s'], ['getPendingApprovals', { sessionId: 's' }]],
    ['runSessionStorageGc', [], ['runSessionStorageGc']],
    ['stopAssistantChat', [' r '], ['stopAssistantChat', { sessionId: '', requestId: 'r' }]],
    ['stopAssistantChat', [{ sessionId: ' s ' }], ['stopAssistantChat', { sessionId: 's', requestId: '' }]],
    ['deleteSkillChannel', ['c'], ['deleteSkillChannel', { channelId: 'c' }]],
    [
      'deleteSkillChannel',
      [{ channelId: 'c', force: true }],
      ['deleteSkillChannel', { channelId: 'c', force: true }],
    ],
    ['searchSkills', ['draw'], ['searchSkills', { query: 'draw' }]],
    ['searchSkills', [], ['searchSkills', {}]],
    ['checkSkillUpdate', ['s'], ['checkSkillUpdate', { skillId: 's' }]],
    ['startMcpServer', ['m'], ['startMcpServer', { serverId: 'm' }]],
    ['stopMcpServer', ['m'], ['stopMcpServer', { serverId: 'm' }]],
    ['getAssetFlowDetail', ['f'], ['getAssetFlowDetail', { flowId: 'f' }]],
    ['installExtensionBundle', ['p'], ['installExtensionBundle', { previewId: 'p' }]],
    ['removeExtensionBundle', ['b'], ['removeExtensionBundle', { bundleId: 'b' }]],
    ['getSkillDetail', ['s', ''], ['getSkillDetail', { id: 's' }]],
    ['getSkillDetail', ['s', 'a'], ['getSkillDetail', { id: 's', spaceId: 'a' }]],
    ['toggleTriggerChannel', ['c', false], ['toggleTriggerChannel', { id: 'c', enabled: false }]],
    ['getTeam', ['s', 't'], ['getTeam', { spaceId: 's', teamId: 't' }]],
    ['removeTeamSchedule', ['t', 'j'], ['removeTeamSchedule', { teamId: 't', scheduleId: 'j' }]],
    ['triggerTeamSchedule', ['t', 'j'], ['triggerTeamSchedule', { teamId: 't', scheduleId: 'j' }]],
    ['listScheduleRuns', ['t', 'j'], ['listScheduleRuns', { teamId: 't', scheduleId: 'j' }]],
    ['listScheduleRuns', ['t', 'j', 0], ['listScheduleRuns', { teamId: 't', scheduleId: 'j', limit: 0 }]],
    ['removeTeamConnector', ['t', 'c'], ['removeTeamConnector', { teamId: 't', connectorId: 'c' }]],
    ['ensureTeamConnectorSession', ['t', 'c'], ['ensureTeamConnectorSession', 't', 'c']],
    [
      'listConnectorEvents',
      ['t', 'c', 5],
      ['listConnectorEvents', { teamId: 't', connectorId: 'c', limit: 5 }],
    ],
    ['listTeamAgentSessions', ['t', 'a'], ['listTeamAgentSessions', { teamId: 't', agentId: 'a' }]],
    ['getAgent', ['a'], ['getAgent', { agentId: 'a' }]],
    ['saveAgent', [{ id: 'a' }, 's'], ['saveAgent', { agent: { id: 'a' }, spaceId: 's' }]],
    ['listAgentMemories', ['a', 's'], ['listAgentMemories', { agentId: 'a', spaceId: 's' }]],
    ['listFeedback', [0], ['listFeedback']],
    ['listFeedback', [5], ['listFeedback', { limit: 5 }]],
    ['listRecentProjectEvents', [{ projectId: ' ' }], ['listProjectEvents', { projectId: null }]],
    ['setInAppBrowserTabTooltip', [{ visible: false }], ['inAppBrowserSetTabTooltip', { visible: false }]],
    ['openFilePreviewWindow', [{ path: 'a' }], ['openFilePreview', { path: 'a' }]],
    ['openPluginRendererWindow', [{ title: 'a' }], ['openPluginRendererWindow', { title: 'a', target: {} }]],
    [
      'invokePluginRendererTool',
      [{ pluginId: 'p', rendererId: 'r', toolName: 't', context: { spaceId: '', teamId: 'g' } }],
      [
        'invokePluginRendererTool',
        { pluginId: 'p', rendererId: 'r', toolName: 't', arguments: {}, context: { teamId: 'g' } },
      ],
    ],
  ])('%s with %j calls %j', async (name, values, expected) => {
    const bridge = scriptBridge({ [String(expected[0])]: async () => [] });
    await call(name, values);
    expect(bridge.calls).toEqual([expected]);
  });

  it.each(['', {}, undefined])('stops no chat of the assistant for %j', async (target) => {
    const bridge = scriptBridge({ stopAssistantChat: () => new Promise(() => {}) });
    await expect(call('stopAssistantChat', [target])).rejects.toThrow('Invalid StopAssistantChatInput');
    expect(bridge.calls).toEqual([]);
  });
});
