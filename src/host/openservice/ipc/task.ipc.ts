/*
 * Turns the two task reads of the bridge into daemon requests: each handler builds a path with a
 * query string from its input and hands it to `requestJson` under the scope 'task'.
 */
import { taskBridge } from '../../../shared/api/bridge/task.bridge';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { listQuery, requireExecId } from '../dto/task.dto';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { requestJson } from './request_json';

const ROUTE = '/api/v1/tasks';

/** The runs of tools that the daemon keeps. */
export function registerTaskIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  gate.handle(taskBridge.listTasks, (binding, input) => {
    const path = `${ROUTE}${queryOf(listQuery(input))}`;
    return requestJson(binding, rpc, { scope: 'task', path });
  });
  gate.handle(taskBridge.getTask, (binding, input) => {
    // The id is checked while the path is built, so a refusal comes before any request.
    const path = `${ROUTE}/get${queryOf({ execId: requireExecId(input) })}`;
    return requestJson(binding, rpc, { scope: 'task', path });
  });
}
