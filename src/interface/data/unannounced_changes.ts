import type { bridgeTable } from '../../shared/api/bridge/bridge_table';

/** What these change, other windows may show, and the daemon tells nobody of it. */
const unannouncedChanges = [
  'upsertTeamSchedule',
  'removeTeamSchedule',
  'triggerTeamSchedule',
  'upsertTeamConnector',
  'removeTeamConnector',
  'createTeamWorkspaceFolder',
  'uploadTeamWorkspaceFiles',
  'renameTeamWorkspaceEntry',
  'deleteTeamWorkspaceEntry',
  'saveAgent',
  'saveAgentMemory',
  'installSkill',
  'removeSkill',
  'applySkillUpdate',
  'saveSkillChannel',
  'deleteSkillChannel',
  'installToolModule',
  'removeToolModule',
  'setToolModuleEnabled',
  'startMcpServer',
  'stopMcpServer',
  'installExtensionBundle',
  'removeExtensionBundle',
  'unloadExtension',
  'upsertCustomProvider',
  'deleteCustomProvider',
  'toggleProviderEnabled',
  'updateProviderProxy',
  'importLocalCodexAuth',
  'createTrigger',
  'updateTrigger',
  'deleteTrigger',
  'toggleTrigger',
  'fireTrigger',
  'createTriggerChannel',
  'updateTriggerChannel',
  'deleteTriggerChannel',
  'toggleTriggerChannel',
  'createEventSource',
  'updateEventSource',
  'deleteEventSource',
  'toggleEventSource',
  'saveBrowserProxyPreset',
  'deleteBrowserProxyPreset',
  'setDefaultBrowserProxy',
  'setAppUpdatePrefs',
] as const satisfies readonly (keyof typeof bridgeTable)[];

const methods: ReadonlySet<string> = new Set(unannouncedChanges);
const listeners = new Set<() => void>();

/** The listener hears of each such change that this page has made. */
export function onUnannouncedChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The member of the bridge, whose changes are told once the daemon has made them. */
export function tellingChanges(
  method: string,
  member: (...values: unknown[]) => unknown,
): (...values: unknown[]) => unknown {
  if (!methods.has(method)) return member;
  return (...values) => {
    const answer = member(...values);
    if (!(answer instanceof Promise)) return answer;
    return answer.then((value) => {
      for (const listener of listeners) listener();
      return value;
    });
  };
}
