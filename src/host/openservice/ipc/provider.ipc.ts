import { providerBridge } from '../../../shared/api/bridge/provider.bridge';
import { Failure, messageOf } from '../../../shared/api/failure';
import { isRecord, type JsonRecord, listOf, recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, type DaemonRequest, hostServiceCall } from '../../call/daemon_http/daemon_request';
import { requestTexts } from '../../common/texts/request_texts';
import { normalizeCodexImportResult } from '../dto/codex_import.dto';
import { readOutcome, refusalDetails, refusalText } from '../dto/daemon_refusal.dto';
import { normalizeDriver, normalizeTestedModels } from '../dto/normalized_answers.dto';
import { mergeProviderDetails } from '../dto/provider_details.dto';
import { proxyBody } from '../dto/provider_proxy.dto';
import { describeProviderTest } from '../dto/provider_test.dto';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { registerProviderPanelIpc } from './provider_panel.ipc';

const REASONS = ['message', 'errorMessage'];

/** The answer as JSON; a refusal fails with its reason. */
async function ask(binding: WindowBinding, request: DaemonRequest): Promise<unknown> {
  const answer = await askDaemon(binding.connection, request);
  if (!answer.isSuccess)
    throw new Failure(refusalText(answer, REASONS, { showsBody: true }), refusalDetails(answer));
  return JSON.parse(answer.text);
}

/** For calls that answer nothing of interest. */
async function tell(binding: WindowBinding, request: DaemonRequest): Promise<true> {
  const answer = readOutcome(await askDaemon(binding.connection, request));
  if (!answer.isSuccess)
    throw new Failure(refusalText(answer, REASONS, { showsBody: false }), refusalDetails(answer));
  return true;
}

async function listDrivers(binding: WindowBinding): Promise<unknown[]> {
  const { isSuccess, text } = await askDaemon(binding.connection, { path: '/api/v1/providers/drivers' });
  const drivers: unknown = isSuccess ? JSON.parse(text) : [];
  return listOf(drivers).map(normalizeDriver);
}

async function listProviders(binding: WindowBinding): Promise<unknown[]> {
  try {
    const answer = await ask(binding, hostServiceCall('ListProviders', {}));
    const { providers, items } = recordOf(answer);
    const list = [answer, providers, items].find(Array.isArray);
    if (list) return list;
  } catch {
    // Whatever the reason, the user can only try again.
  }
  throw new Error(`[PROVIDER_LIST_FAILED] ${requestTexts().providersUnread}`);
}

async function testConnection(binding: WindowBinding, input: unknown): Promise<unknown> {
  const failure = (reason: string) => ({
    success: false,
    latencyMs: 0,
    models: [],
    errorMessage: `[PROVIDER_DISCOVERY_FAILED] ${reason}`,
  });
  try {
    const answer = await askDaemon(binding.connection, hostServiceCall('TestProvider', input));
    return answer.isSuccess
      ? describeProviderTest(normalizeTestedModels(JSON.parse(answer.text)))
      : failure(`HTTP ${answer.status}`);
  } catch {
    return failure(requestTexts().noDaemon);
  }
}

/** The providers of models: the daemon owns them, and no key of theirs reaches the page or the log. */
export function registerProviderIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  /** For requests whose failure is an answer too. */
  const askOrExplain = (binding: WindowBinding, request: DaemonRequest, failure: JsonRecord = {}) =>
    ask(binding, request).catch((error: unknown) => ({
      ...failure,
      success: false,
      errorMessage: messageOf(error),
    }));

  gate.handle(providerBridge.listProviderDrivers, listDrivers);
  gate.handle(providerBridge.getProviderDetails, async (binding) => {
    const providers = await listProviders(binding);
    return mergeProviderDetails(providers, await listDrivers(binding).catch(() => []));
  });
  gate.handle(providerBridge.updateProviderProxy, (binding, input) =>
    tell(binding, hostServiceCall('ProxyProvider', proxyBody(input))),
  );
  gate.handle(providerBridge.toggleProviderEnabled, (binding, input) => {
    const { providerName: name, enabled } = recordOf(input);
    if (typeof name !== 'string' || name === '') throw new Error('providerName is required');
    return tell(binding, hostServiceCall('ToggleProvider', { name, enabled }));
  });
  gate.handle(providerBridge.getProviderQuota, async (binding, body) => {
    await rpc.requireHub(binding);
    const request: DaemonRequest = { method: 'POST', path: '/api/rpc/provider/quota/get', body };
    const answer = await askDaemon(binding.connection, request);
    const { isSuccess, status, text } = answer;
    if (isSuccess) return JSON.parse(text);
    throw new Failure(`Failed to query provider quota (${status}): ${text}`, refusalDetails(answer));
  });
  gate.handle(providerBridge.importLocalCodexAuth, async (binding) => {
    await rpc.requireHub(binding);
    const path = '/api/rpc/provider/codex/import-local';
    return normalizeCodexImportResult(
      recordOf(await askOrExplain(binding, { method: 'POST', path, body: {} })),
    );
  });
  gate.handle(providerBridge.testProviderConnection, testConnection);
  for (const [entry, rpcName] of [
    [providerBridge.upsertCustomProvider, 'UpsertProvider'],
    [providerBridge.deleteCustomProvider, 'DeleteProvider'],
  ] as const) {
    gate.handle(entry, (binding, input) => {
      const failure = { name: isRecord(input) ? input.name : undefined, requiresRestart: false };
      return askOrExplain(binding, hostServiceCall(rpcName, input), failure);
    });
  }
  gate.handle(providerBridge.migrateLegacySettings, (binding) =>
    askOrExplain(binding, { method: 'POST', path: '/api/rpc/models/settings/migrate-legacy', body: {} }),
  );
  registerProviderPanelIpc(gate);
}
