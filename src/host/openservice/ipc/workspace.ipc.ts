import { stat } from 'node:fs/promises';
import { workspaceBridge } from '../../../shared/api/bridge/workspace.bridge';
import { isRecord } from '../../../shared/api/json_record';
import { GW_RECENT_EVENTS_CAPACITY } from '../../../shared/api/resource_records';
import { nativeTexts } from '../../common/constants/native_texts';
import { resolveRevealTarget } from '../dto/reveal_target.dto';
import type { ResourceScope } from './daemon_resources';
import type { IpcGate } from './gate';
import type { DaemonRpc, IpcHostCapabilities } from './handler_ports';
import { ProjectResources, revealEntry, type Shell } from './project_resources';

export interface WorkspaceIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  host: Pick<IpcHostCapabilities, 'showOpenDialog'>;
  shell: Shell;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function resourceScope(input: unknown): ResourceScope {
  const { projectId, path, sessionId, turnId, spaceId } = isRecord(input) ? input : {};
  return { projectId: textOf(projectId), path: textOf(path), sessionId, turnId, spaceId };
}

function eventsBody(input: unknown) {
  const { projectId, limit } = isRecord(input) ? input : {};
  const wanted = typeof limit === 'number' && Number.isFinite(limit) ? Math.floor(limit) : 0;
  return {
    projectId: textOf(projectId) || null,
    limit: wanted > 0 ? Math.min(wanted, GW_RECENT_EVENTS_CAPACITY) : GW_RECENT_EVENTS_CAPACITY,
  };
}

async function reveal(target: unknown, shell: Shell): Promise<boolean> {
  const path = resolveRevealTarget(target);
  if (path === null) return false;
  try {
    await revealEntry(path, shell);
    return true;
  } catch {
    return false;
  }
}

export function registerWorkspaceIpc({ gate, rpc, host, shell }: WorkspaceIpcOptions): void {
  const resources = new ProjectResources(rpc, shell);

  gate.handle(workspaceBridge.readProjectResource, (binding, input) =>
    resources.read(binding, resourceScope(input)),
  );
  gate.handle(workspaceBridge.listProjectResourceSiblings, (binding, input) =>
    resources.listSiblings(binding, resourceScope(input)),
  );
  gate.handle(workspaceBridge.revealProjectResourceInFinder, (binding, input) =>
    resources.reveal(binding, resourceScope(input)),
  );
  gate.handle(workspaceBridge.chooseProjectDirectory, async (binding) => {
    const choice = await host.showOpenDialog(binding.window, {
      title: nativeTexts(binding.locale).selectProjectDir,
      properties: ['openDirectory'],
    });
    return (!choice.canceled && choice.filePaths[0]) || null;
  });
  gate.handle(workspaceBridge.isDirectory, async (_binding, path) => {
    if (textOf(path) === '' || typeof path !== 'string') return false;
    return stat(path).then(
      (entry) => entry.isDirectory(),
      () => false,
    );
  });
  gate.handle(workspaceBridge.openPath, async (_binding, path) => {
    if (textOf(path) !== '') await shell.openPath(textOf(path)).catch(() => undefined);
  });
  gate.handle(workspaceBridge.revealInFinder, (_binding, target) => reveal(target, shell));
  gate.handle(workspaceBridge.listProjectTodos, () => []);
  gate.handle(workspaceBridge.listProjectEvents, (binding, input) => {
    const body = eventsBody(input);
    const method = body.projectId === null ? 'GetRecentProjectEventsAsync' : 'GetGlobalWorkspaceEventsAsync';
    return rpc.readWithReconnect(binding, method, body);
  });
}
