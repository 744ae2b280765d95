/*
 * Answers a page's requests about project folders, resources and events. Some go to the daemon,
 * others to this machine's file system, folder dialog or shell. Input comes as unknown and is
 * first shaped into a scope, a request body or a path. Testing for a folder and revealing a path
 * answer false on failure instead of rejecting.
 */
import { stat } from 'node:fs/promises';
import { workspaceBridge } from '../../../shared/api/bridge/workspace.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { isNonBlankText, optionalTrimmed } from '../../../shared/api/json_value';
import { GW_RECENT_EVENTS_CAPACITY } from '../../../shared/api/resource_records';
import { expandHome } from '../../common/data_dir';
import { nativeTexts } from '../../common/texts/native_texts';
import type { OwnFolders } from '../../domainservice/workspace/project_paths';
import { trimmedText } from '../dto/request_checks';
import { resolveRevealTarget } from '../dto/reveal_target.dto';
import type { ResourceScope } from './daemon_resources';
import type { IpcGate } from './gate';
import type { DaemonRpc, IpcHostCapabilities } from './handler_ports';
import { ProjectResources, revealEntry, type Shell } from './project_resources';

interface WorkspaceIpcOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  host: Pick<IpcHostCapabilities, 'showOpenDialog'>;
  shell: Shell;
  ownFolders: OwnFolders;
}

/**
 * Project and path go through the text check; the other three ids are handed on as they came, so
 * whoever uses the scope can't take them for texts.
 */
function resourceScope(input: unknown): ResourceScope {
  const { sessionId, turnId, spaceId } = recordOf(input);
  return {
    projectId: trimmedText(input, 'projectId'),
    path: trimmedText(input, 'path'),
    sessionId,
    turnId,
    spaceId,
  };
}

/**
 * Keeps the limit between 1 and the capacity: 2.7 is floored to 2 and a number above the capacity
 * is cut to it. 0.5, a negative number, NaN or a text count as no wish and give the full capacity.
 */
function eventsBody(input: unknown) {
  const { projectId, limit } = recordOf(input);
  const wanted = typeof limit === 'number' && Number.isFinite(limit) ? Math.floor(limit) : 0;
  return {
    projectId: optionalTrimmed(projectId),
    limit: wanted > 0 ? Math.min(wanted, GW_RECENT_EVENTS_CAPACITY) : GW_RECENT_EVENTS_CAPACITY,
  };
}

async function reveal(target: unknown, shell: Shell): Promise<boolean> {
  const path = resolveRevealTarget(target);
  if (path === null) return false;
  try {
    // The await must stay inside the try: returning the promise itself would let a rejection past
    // the catch.
    await revealEntry(path, shell);
    return true;
  } catch {
    return false;
  }
}

export function registerWorkspaceIpc({ gate, rpc, host, shell, ownFolders }: WorkspaceIpcOptions): void {
  const resources = new ProjectResources(rpc, shell, ownFolders);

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
    // A cancelled dialog gives false and an empty choice gives undefined; both end as null.
    return (!choice.canceled && choice.filePaths[0]) || null;
  });
  gate.handle(workspaceBridge.isDirectory, async (_binding, path) => {
    if (!isNonBlankText(path)) return false;
    // stat follows symbolic links, so a link to a folder counts as one. A path that is missing or
    // can't be read takes the second callback.
    return stat(expandHome(path)).then(
      (entry) => entry.isDirectory(),
      () => false,
    );
  });
  gate.handle(workspaceBridge.openPath, async (_binding, input) => {
    const path = optionalTrimmed(input);
    if (path !== null) await shell.openPath(path).catch(() => undefined);
  });
  gate.handle(workspaceBridge.revealInFinder, (_binding, target) => reveal(target, shell));
  gate.handle(workspaceBridge.listProjectTodos, () => []);
  gate.handle(workspaceBridge.listProjectEvents, (binding, input) => {
    const body = eventsBody(input);
    const method = body.projectId === null ? 'GetRecentProjectEventsAsync' : 'GetGlobalWorkspaceEventsAsync';
    return rpc.readWithReconnect(binding, method, body);
  });
}
