import { projectBridge } from '../../../shared/api/bridge/project.bridge';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { SPACE_SETTINGS_MEMBERS } from '../../../shared/api/space_settings';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { expandHome } from '../../common/data_dir';
import { pickPresent, requireText } from '../dto/request_checks';
import { daemonCall } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

function associateBody(input: unknown): JsonRecord {
  const body: JsonRecord = {
    projectId: requireText(input, 'projectId'),
    path: expandHome(requireText(input, 'path')),
  };
  if (!isRecord(input)) return body;
  if (typeof input.name === 'string' && input.name.trim() !== '') body.name = input.name.trim();
  if (typeof input.isPrimary === 'boolean') body.isPrimary = input.isPrimary;
  if (typeof input.readOnly === 'boolean') body.readOnly = input.readOnly;
  return body;
}

function directoryBody(input: unknown): JsonRecord {
  return { projectId: requireText(input, 'projectId'), directoryId: requireText(input, 'directoryId') };
}

export function registerProjectIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const call = daemonCall(rpc);
  const changeDirectories = async (binding: WindowBinding, method: string, body: JsonRecord) => {
    const answer = await call(binding, method, body);
    return (isRecord(answer) && answer.project) || answer;
  };

  gate.handle(projectBridge.listProjects, (binding) => rpc.readWithReconnect(binding, 'ListProjectsAsync'));
  gate.handle(projectBridge.registerProject, (binding, input) =>
    call(binding, 'RegisterProjectAsync', input),
  );
  gate.handle(projectBridge.renameProject, (binding, input) => call(binding, 'RenameProjectAsync', input));
  gate.handle(projectBridge.removeProject, (binding, input) => call(binding, 'RemoveProjectAsync', input));
  gate.handle(projectBridge.associateDirectory, (binding, input) =>
    changeDirectories(binding, 'AssociateDirectoryAsync', associateBody(input)),
  );
  gate.handle(projectBridge.disassociateDirectory, (binding, input) =>
    changeDirectories(binding, 'DisassociateDirectoryAsync', directoryBody(input)),
  );
  gate.handle(projectBridge.setPrimaryDirectory, (binding, input) =>
    changeDirectories(binding, 'SetPrimaryDirectoryAsync', directoryBody(input)),
  );
  gate.handle(projectBridge.getTeamActivity, (binding, input) =>
    call(binding, 'GetTeamActivityAsync', {
      sessionId: requireText(input, 'sessionId'),
      projectId: requireText(input, 'projectId'),
    }),
  );
  gate.handle(projectBridge.getSpaceSettings, (binding) =>
    rpc.readWithReconnect(binding, 'GetSpaceSettingsAsync'),
  );
  gate.handle(projectBridge.saveSpaceSettings, (binding, input) =>
    call(binding, 'UpdateSpaceSettingsAsync', pickPresent(input, SPACE_SETTINGS_MEMBERS)),
  );
}
