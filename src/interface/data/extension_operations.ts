/*
 * Passes requests about extensions, skills, MCP servers, asset flows and tool modules on to the
 * host. Operations whose argument needs no change are built directly by `requestOperation`; the
 * functions that also take a bare text wrap it in a record first and then look up the host's
 * member at each call. The groups differ in how they refuse when that member is missing. Listing
 * skills goes through shared flights, and running a tool turns a failed result into a thrown
 * error.
 */
import type {
  BundleInstallInput,
  ExtensionOutcome,
  SkillDetail,
  SkillList,
} from '../../shared/api/extension_records';
import type { JsonRecord } from '../../shared/api/json_record';
import { inLocale } from '../texts/bilingual_text';
import { isDesktopBridgeAvailable } from './bridge_access';
import {
  bridgeUnavailable,
  notAvailableFor,
  refusal,
  requestOperation,
  requireRequest,
} from './bridge_operation';
import { createFlights, withSingleFlightTimeout } from './shared_reads';

/**
 * Always throws, and the return type `never` lets it stand in for an operation of any answer type.
 * If the bridge is there, only this one method is missing; if not, the interface runs outside the
 * desktop application. The two cases get different texts.
 */
const extensionCenterUnavailable = (operation: string): never => {
  throw new Error(
    isDesktopBridgeAvailable()
      ? inLocale({
          zh: `扩展中心 IPC 桥接方法 [${operation}] 未实现或未就绪。`,
          en: `This version of the application can’t do this for extensions (${operation}).`,
        })
      : inLocale({
          zh: `桌面受控桥接不可用 (bridge 未就绪)，无法执行扩展中心 [${operation}]`,
          en: `Extensions can only be used in the tessarin desktop application (${operation}).`,
        }),
  );
};

export const listSkillChannels = requestOperation('listSkillChannels', extensionCenterUnavailable);
export const saveSkillChannel = requestOperation('saveSkillChannel', extensionCenterUnavailable);
export const applySkillUpdate = requestOperation('applySkillUpdate', extensionCenterUnavailable);
export const getMcpConfig = requestOperation('getMcpConfig', extensionCenterUnavailable);
/**
 * The same operation under a second name, not a copy that could drift apart.
 */
export { getMcpConfig as getMcpConfiguration };
export const listAssetFlows = requestOperation('listAssetFlows', extensionCenterUnavailable);
export const listExtensionBundles = requestOperation('listExtensionBundles', extensionCenterUnavailable);
export const previewExtensionBundle = requestOperation('previewExtensionBundle', extensionCenterUnavailable);
export const loadExtension = requestOperation('loadExtension', extensionCenterUnavailable);
export const unloadExtension = requestOperation('unloadExtension', extensionCenterUnavailable);
export const listInstalledExtensions = requestOperation(
  'listInstalledExtensions',
  extensionCenterUnavailable,
);

// The following also take the bare id or text in place of their record.

export async function deleteSkillChannel(channel: string | { channelId: string }): Promise<JsonRecord> {
  // A text 'a' becomes { channelId: 'a' }, while a record is passed on as it is.
  const input = typeof channel === 'string' ? { channelId: channel } : channel;
  // As the function is async, a refusal reaches the caller as a rejected promise and not as an
  // error thrown at once.
  return requireRequest('deleteSkillChannel', extensionCenterUnavailable)(input);
}

/**
 * Without an argument the host gets an empty record; an empty text is still sent, as { query: ''
 * }.
 */
export async function searchSkills(search: string | { query?: string } = {}): Promise<JsonRecord> {
  const input = typeof search === 'string' ? { query: search } : search;
  return requireRequest('searchSkills', extensionCenterUnavailable)(input);
}

export async function checkSkillUpdate(skill: string | { skillId: string }): Promise<JsonRecord> {
  const input = typeof skill === 'string' ? { skillId: skill } : skill;
  return requireRequest('checkSkillUpdate', extensionCenterUnavailable)(input);
}

/**
 * The bare text stands for the `serverId`, here as in `stopMcpServer`.
 */
export async function startMcpServer(server: string | { serverId: string }): Promise<JsonRecord> {
  const input = typeof server === 'string' ? { serverId: server } : server;
  return requireRequest('startMcpServer', extensionCenterUnavailable)(input);
}

export async function stopMcpServer(server: string | { serverId: string }): Promise<JsonRecord> {
  const input = typeof server === 'string' ? { serverId: server } : server;
  return requireRequest('stopMcpServer', extensionCenterUnavailable)(input);
}

export async function getAssetFlowDetail(flow: string | { flowId: string }): Promise<JsonRecord> {
  const input = typeof flow === 'string' ? { flowId: flow } : flow;
  return requireRequest('getAssetFlowDetail', extensionCenterUnavailable)(input);
}

/**
 * The bare text is the id of a preview, not of a bundle; `removeExtensionBundle` in contrast takes
 * the `bundleId`.
 */
export async function installExtensionBundle(
  preview: string | BundleInstallInput,
): Promise<ExtensionOutcome> {
  const input = typeof preview === 'string' ? { previewId: preview } : preview;
  return requireRequest('installExtensionBundle', extensionCenterUnavailable)(input);
}

export async function removeExtensionBundle(
  bundle: string | { bundleId: string },
): Promise<ExtensionOutcome> {
  const input = typeof bundle === 'string' ? { bundleId: bundle } : bundle;
  return requireRequest('removeExtensionBundle', extensionCenterUnavailable)(input);
}

/**
 * Kept for the whole module, because calls can only share a read if they use the same flights.
 */
const skillLists = createFlights<SkillList>();

export async function listSkills(): Promise<SkillList> {
  // The host's member is looked up inside the callback, so a missing one refuses only when a read
  // is really started.
  return withSingleFlightTimeout(skillLists, 'listSkills', () => requireRequest('listSkills')());
}

export async function getSkillDetail(skillId: string, spaceId?: string | null): Promise<SkillDetail> {
  // The skill goes out as `id`, unlike the `skillId` of `checkSkillUpdate`. Spreading a null,
  // undefined or empty space adds nothing, so the member `spaceId` is then absent and not blank.
  return requireRequest('getSkillDetail')({ id: skillId, ...(spaceId && { spaceId }) });
}

export const installSkill = requestOperation('installSkill', bridgeUnavailable);
export const removeSkill = requestOperation('removeSkill', bridgeUnavailable);
export const refreshSkills = requestOperation('refreshSkills', bridgeUnavailable);

export const listToolModules = requestOperation('listToolModules', notAvailableFor);
export const installToolModule = requestOperation('installToolModule', notAvailableFor);
export const removeToolModule = requestOperation('removeToolModule', notAvailableFor);
export const setToolModuleEnabled = requestOperation('setToolModuleEnabled', notAvailableFor);

const noDaemon = refusal({ zh: '没有连上守护进程。', en: 'The daemon isn’t connected.' });

/** Runs a tool of an extension, as its settings name it; answers what the tool gives. */
export async function runExtensionTool(
  tool: string,
  input: JsonRecord = {},
  failedText = inLocale({ zh: `${tool} 执行失败`, en: `${tool} failed` }),
): Promise<unknown> {
  const { success, errorMessage, output } = await requireRequest(
    'runTool',
    noDaemon,
  )({
    tool,
    arguments: input,
  });
  // Only an explicit false is a failure; a result without `success` still gives its output. An
  // empty error message falls back to `failedText`, which names the tool unless the caller gave
  // another text.
  if (success === false) throw new Error(errorMessage || failedText);
  return output;
}
