/*
 * Serves the model, usage and session storage requests of a page. Payloads arrive unchecked, so
 * small builders turn many of them into a body with known fields. From there a request takes one
 * of two ways: daemonJson for the plain HTTP addresses under /api/v1/sessions, or the RPC service
 * by method name. Some answers are normalized on the way back, while others pass through as the
 * daemon gave them.
 */
import { migrateModelSettingsRequest, modelBridge } from '../../../shared/api/bridge/model.bridge';
import { Failure, messageOf } from '../../../shared/api/failure';
import { recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon } from '../../call/daemon_http/daemon_request';
import { normalizeFileReferences } from '../dto/chat.dto';
import { refusalDetails } from '../dto/daemon_refusal.dto';
import { activeModelTarget, categorySettingsBody } from '../dto/model_target.dto';
import {
  normalizeCatalog,
  normalizeUsageBreakdown,
  normalizeUsageOverview,
} from '../dto/normalized_answers.dto';
import { requireText } from '../dto/request_checks';
import { daemonCall } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

/** One JSON request to the daemon beside its RPC service, at the address that the window's link holds now. */
async function daemonJson(
  { connection }: Pick<WindowBinding, 'connection'>,
  path: string,
  method: 'GET' | 'POST',
  body?: unknown,
): Promise<unknown> {
  const answer = await askDaemon(connection, { method, path, body });
  const { isSuccess, status, text } = answer;
  if (isSuccess) return JSON.parse(text);
  // At most 200 characters of the answer enter the message, and an empty answer adds nothing, not
  // even the space. A 500 with the text busy ends in 'HTTP 500 busy'.
  const message = `${path} failed: HTTP ${status}${text && ` ${text.slice(0, 200)}`}`;
  throw new Failure(message, refusalDetails(answer));
}

/**
 * Builds the preview request from the active model target and the state of the draft. Malformed
 * parts do not fail the preview: a prompt that is no text and attachments that are no array become
 * null, and blank or non-text attachment ids are left out. A draftRevision of '3' becomes 3, and
 * one that is no number becomes 0.
 */
function contextPreviewBody(payload: unknown) {
  const { input, head, identity, resetModelToDefault } = activeModelTarget(payload);
  const { projectId, sessionId, mode } = head;
  return {
    projectId,
    sessionId,
    mode,
    userPrompt: typeof input.userPrompt === 'string' ? input.userPrompt : null,
    ...identity,
    resetModelToDefault,
    fileReferences: normalizeFileReferences(input.fileReferences),
    attachmentIds: Array.isArray(input.attachmentIds)
      ? input.attachmentIds.filter((id) => typeof id === 'string' && id.trim() !== '')
      : null,
    draftRevision: Number(input.draftRevision) || 0,
  };
}

function modelCapabilitiesBody(payload: unknown) {
  const input = recordOf(payload);
  // Provider and instance id stand in for each other: with only providerInstanceId 'x' given, both
  // fields of the body are 'x'. The request fails only if both are missing or there is no model.
  const provider = optionalTrimmed(input.provider) ?? optionalTrimmed(input.providerInstanceId);
  const model = optionalTrimmed(input.model);
  if (provider === null || model === null) throw new Error('provider and model are required');
  return {
    provider,
    providerInstanceId: optionalTrimmed(input.providerInstanceId) ?? provider,
    model,
    category: optionalTrimmed(input.category),
    wireProtocol: optionalTrimmed(input.wireProtocol),
  };
}

export function registerModelIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const call = daemonCall(rpc);

  gate.handle(modelBridge.compactSession, (binding, payload) => {
    const sessionId = requireText(payload, 'sessionId');
    const { agentId, strategy, focus } = recordOf(payload);
    return daemonJson(binding, '/api/v1/sessions/compact', 'POST', {
      sessionId,
      agentId: optionalTrimmed(agentId),
      strategy: optionalTrimmed(strategy),
      focus: optionalTrimmed(focus),
    });
  });
  gate.handle(modelBridge.getSessionCompactions, (binding, payload) => {
    const query = new URLSearchParams({ sessionId: requireText(payload, 'sessionId') });
    const agentId = optionalTrimmed(recordOf(payload).agentId);
    // Set only when present, since URLSearchParams would turn null into the text 'null'.
    if (agentId !== null) query.set('agentId', agentId);
    return daemonJson(binding, `/api/v1/sessions/compactions?${query}`, 'GET');
  });
  // Both flags fall to the careful side. Anything but an explicit false leaves dryRun on, and only
  // an explicit true sets force, so an empty payload asks for a dry run without force.
  gate.handle(modelBridge.runSessionStorageGc, (binding, payload) => {
    const { agentId, dryRun, force } = recordOf(payload);
    return daemonJson(binding, '/api/v1/sessions/gc', 'POST', {
      agentId: optionalTrimmed(agentId),
      dryRun: dryRun !== false,
      force: force === true,
    });
  });
  // Sends the same target fields as the context preview, without the parts that describe the
  // draft.
  gate.handle(modelBridge.getActiveModelCapabilities, async (binding, payload) => {
    const { head, identity, resetModelToDefault } = activeModelTarget(payload);
    const { projectId, mode, sessionId } = head;
    const body = { projectId, mode, sessionId, ...identity, resetModelToDefault };
    return call(binding, 'GetActiveModelCapabilitiesAsync', body);
  });
  gate.handle(modelBridge.getModelCapabilities, async (binding, payload) =>
    call(binding, 'GetModelCapabilitiesAsync', modelCapabilitiesBody(payload)),
  );
  gate.handle(modelBridge.previewContextStats, async (binding, payload) =>
    call(binding, 'PreviewContextStatsAsync', contextPreviewBody(payload)),
  );
  gate.handle(modelBridge.getUsageOverview, async (binding, query) =>
    normalizeUsageOverview(await call(binding, 'GetUsageOverviewAsync', query)),
  );
  gate.handle(modelBridge.getUsageTimeseries, (binding, query) =>
    call(binding, 'GetUsageTimeseriesAsync', query),
  );
  gate.handle(modelBridge.getUsageBreakdown, async (binding, query) =>
    normalizeUsageBreakdown(await call(binding, 'GetUsageBreakdownAsync', query)),
  );
  gate.handle(modelBridge.getCategoryModelCatalog, async (binding, query) =>
    normalizeCatalog(await call(binding, 'GetCategoryModelCatalogAsync', query)),
  );
  // A plain read, so it may be repeated when the connection closes under it. Saving below must not
  // go this way, because a repeated write could be applied twice.
  gate.handle(modelBridge.getCategorySettings, (binding, query) =>
    rpc.readWithReconnect(binding, 'GetCategorySettingsAsync', query),
  );
  gate.handle(modelBridge.saveCategorySettings, async (binding, payload) => {
    try {
      // The await is needed: a promise returned without it would reject outside this try and skip
      // the log line. The body is built inside the try as well, so a payload that
      // categorySettingsBody rejects is logged too.
      return await call(binding, 'SaveCategorySettingsAsync', categorySettingsBody(payload));
    } catch (error) {
      console.error(
        '[IPC desktop:category-settings-save] Failed to save category settings:',
        messageOf(error),
      );
      // Thrown again so that the page still learns of the failure.
      throw error;
    }
  });
  // The entry is imported on its own beside modelBridge, and its payload goes to the daemon as it
  // came, so any check of it has to happen there.
  gate.handle(migrateModelSettingsRequest, (binding, payload) =>
    call(binding, 'MigrateLegacySettingsAsync', payload),
  );
}
