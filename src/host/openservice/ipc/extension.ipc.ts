import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import { Failure, failureDetails } from '../../../shared/api/failure';
import { parseRecord, recordOf, recordsOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, queryOf } from '../../call/daemon_http/daemon_request';
import { readDaemonErrorMessage, refusalDetails } from '../dto/daemon_refusal.dto';
import { normalizeBundle } from '../dto/normalized_answers.dto';
import { trimmedText } from '../dto/request_checks';
import { daemonCall } from './daemon_call';
import { FeatureRequests } from './feature_requests';
import { registerFeedbackIpc } from './feedback.ipc';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { InstalledExtensions } from './installed_extensions';
import { registerPluginRendererIpc } from './plugin_renderer.ipc';

const ROUTE = '/api/v1/extensions';

const emptyRecord = () => ({});

/** Skills and tool modules are calls of the host service. */
function registerSkills({ gate, rpc }: FeatureRequests): void {
  const callDaemon = daemonCall(rpc);
  const call = <Arguments extends unknown[], Payload, Answer>(
    entry: RequestEntry<Arguments, Payload, Answer, unknown>,
    method: string,
    bodyOf: (input: unknown) => object = recordOf,
  ) => gate.handle(entry, (binding, input) => callDaemon(binding, method, bodyOf(input)));
  call(extensionBridge.listSkills, 'ListSkillsAsync', emptyRecord);
  call(extensionBridge.getSkillDetail, 'GetSkillDetailAsync');
  call(extensionBridge.installSkill, 'InstallSkillAsync');
  call(extensionBridge.removeSkill, 'RemoveSkillAsync', (id) => ({ id }));
  call(extensionBridge.refreshSkills, 'RefreshSkillsAsync', emptyRecord);
  call(extensionBridge.listToolModules, 'ListToolModulesAsync', emptyRecord);
  call(extensionBridge.installToolModule, 'InstallToolModuleAsync');
  call(extensionBridge.removeToolModule, 'RemoveToolModuleAsync');
  call(extensionBridge.setToolModuleEnabled, 'SetToolModuleEnabledAsync');
}

function registerCatalogues(extensions: FeatureRequests): void {
  const skills = `${ROUTE}/skills`;
  extensions.get(extensionBridge.listSkillChannels, 'list skill channels', `${skills}/channels`);
  extensions.post(extensionBridge.saveSkillChannel, 'save skill channel', `${skills}/channels/save`);
  extensions.post(extensionBridge.deleteSkillChannel, 'delete skill channel', `${skills}/channels/delete`);
  extensions.post(extensionBridge.searchSkills, 'search skills', `${skills}/search`, {});
  extensions.post(extensionBridge.checkSkillUpdate, 'check skill update', `${skills}/check-update`);
  extensions.post(extensionBridge.applySkillUpdate, 'apply skill update', `${skills}/apply-update`);
  extensions.get(extensionBridge.getMcpConfig, 'get MCP config', `${ROUTE}/mcp/config`);
  extensions.post(extensionBridge.startMcpServer, 'start MCP server', `${ROUTE}/mcp/start`);
  extensions.post(extensionBridge.stopMcpServer, 'stop MCP server', `${ROUTE}/mcp/stop`);
  extensions.get(extensionBridge.listAssetFlows, 'list asset flows', `${ROUTE}/assetflow/list`);
  extensions.post(extensionBridge.getAssetFlowDetail, 'get asset flow detail', `${ROUTE}/assetflow/detail`);
}

function registerBundles(bundles: FeatureRequests): void {
  const route = `${ROUTE}/bundles`;
  bundles.gate.handle(extensionBridge.listExtensionBundles, async (binding, input) => {
    const path = `${route}/list${queryOf({ spaceId: trimmedText(input, 'spaceId') })}`;
    const list = await bundles.askJson(binding, 'list extension bundles', { path });
    return recordsOf(list).map(normalizeBundle);
  });
  const { previewExtensionBundle, installExtensionBundle, removeExtensionBundle } = extensionBridge;
  bundles.post(previewExtensionBundle, 'preview extension bundle', `${route}/preview`, {});
  bundles.post(installExtensionBundle, 'install extension bundle', `${route}/install`, {});
  bundles.post(removeExtensionBundle, 'remove extension bundle', `${route}/remove`, {});
}

/** True unless the daemon says otherwise. */
function hasWorked(text: string): boolean {
  if (text.trim() === 'false') return false;
  return Boolean(parseRecord(text)?.success ?? true);
}

function registerSwitches({ gate, rpc }: FeatureRequests): void {
  const switchExtension = async (
    binding: WindowBinding,
    input: unknown,
    verb: 'load' | 'unload',
    method: string,
  ) => {
    const hub = await rpc.requireHub(binding);
    const id = typeof input === 'string' ? input.trim() : trimmedText(input, 'id');
    if (id === '') throw new Error(`Extension ID is required for desktop:extension-${verb}`);
    try {
      const path = `/api/extensions/${verb}`;
      const answer = await askDaemon(binding.connection, { method: 'POST', path, body: { id } });
      const { isSuccess, status, text } = answer;
      if (isSuccess) return hasWorked(text);
      throw new Failure(`Failed to ${verb} extension (${status}): ${text}`, refusalDetails(answer));
    } catch (failure) {
      return hub.invoke(method, { id }).catch((error: unknown) => {
        // A 404 only tells that the daemon has no such address, so the call's own failure says more.
        throw failureDetails(failure).status === 404 ? error : failure;
      });
    }
  };
  gate.handle(extensionBridge.loadExtension, (binding, input) =>
    switchExtension(binding, input, 'load', 'LoadExtensionAsync'),
  );
  gate.handle(extensionBridge.unloadExtension, (binding, input) =>
    switchExtension(binding, input, 'unload', 'UnloadExtensionAsync'),
  );
}

/** Everything that extends the agents. */
export function registerExtensionIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const extensions = new FeatureRequests(gate, rpc);
  registerSkills(extensions);
  registerCatalogues(extensions);
  registerBundles(new FeatureRequests(gate, rpc, readDaemonErrorMessage));
  registerFeedbackIpc(extensions);
  registerSwitches(extensions);
  const installed = new InstalledExtensions(rpc);
  gate.handle(extensionBridge.listInstalledExtensions, (binding) => installed.list(binding));
  registerPluginRendererIpc(gate);
}
