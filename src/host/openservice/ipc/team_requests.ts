import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import { recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';
import { requestJson } from './request_json';

/** The requests of all handlers for project groups and agents: the daemon keeps and judges everything. */
export class TeamRequests {
  constructor(
    readonly gate: IpcGate,
    private readonly rpc: Pick<DaemonRpc, 'requireHub'>,
  ) {}

  /** The daemon's answer, or only its member of the given name. */
  async get(binding: WindowBinding, path: string, member?: string): Promise<unknown> {
    const answer = await requestJson(binding, this.rpc, { scope: 'team', path });
    return member ? recordOf(answer)[member] : answer;
  }

  async post(binding: WindowBinding, path: string, body: unknown, member?: string): Promise<unknown> {
    const answer = await requestJson(binding, this.rpc, { scope: 'team', method: 'POST', path, body });
    return member ? recordOf(answer)[member] : answer;
  }

  /** Serves a bridge member whose argument goes to the daemon, as it is or as `prepare` makes it. */
  relay<Arguments extends unknown[], Payload, Answer>(
    entry: RequestEntry<Arguments, Payload, Answer, unknown>,
    path: string,
    member?: string,
    prepare: (input: unknown) => unknown = (input) => input,
  ): void {
    this.gate.handle(entry, (binding, input) => this.post(binding, path, prepare(input), member));
  }
}
