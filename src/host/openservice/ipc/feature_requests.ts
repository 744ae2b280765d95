import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import { Failure } from '../../../shared/api/failure';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon, type DaemonAnswer, type DaemonRequest } from '../../call/daemon_http/daemon_request';
import { readOutcome, refusalDetails } from '../dto/daemon_refusal.dto';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

type ExplainRefusal = (refusal: DaemonAnswer, failure: string) => string;

const withWholeAnswer: ExplainRefusal = ({ status, text }, failure) => `${failure} (${status}): ${text}`;

/** The requests of all handlers for extensions, triggers and the companion: the daemon decides everything. */
export class FeatureRequests {
  constructor(
    readonly gate: IpcGate,
    readonly rpc: DaemonRpc,
    private readonly explain: ExplainRefusal = withWholeAnswer,
  ) {}

  /** The answer's text; a refusal fails with what could not be done. */
  accept(answer: DaemonAnswer, action: string): string {
    if (!answer.isSuccess)
      throw new Failure(this.explain(answer, `Failed to ${action}`), refusalDetails(answer));
    return answer.text;
  }

  async ask(binding: WindowBinding, action: string, request: DaemonRequest): Promise<string> {
    await this.rpc.requireHub(binding);
    return this.accept(await askDaemon(binding.connection, request), action);
  }

  /** For a command whose answer says no more than whether it was done. */
  async command(binding: WindowBinding, action: string, path: string, body: object): Promise<true> {
    await this.rpc.requireHub(binding);
    const answer = await askDaemon(binding.connection, { method: 'POST', path, body });
    this.accept(readOutcome(answer), action);
    return true;
  }

  async askJson(binding: WindowBinding, action: string, request: DaemonRequest): Promise<unknown> {
    return JSON.parse(await this.ask(binding, action, request));
  }

  /** Serves a bridge member that only reads. */
  get<Arguments extends unknown[], Payload, Answer>(
    entry: RequestEntry<Arguments, Payload, Answer, unknown>,
    action: string,
    path: string,
  ): void {
    this.gate.handle(entry, (binding) => this.askJson(binding, action, { path }));
  }

  /** Serves a bridge member whose argument goes to the daemon as it is; `absent` goes in place of none. */
  post<Arguments extends unknown[], Payload, Answer>(
    entry: RequestEntry<Arguments, Payload, Answer, unknown>,
    action: string,
    path: string,
    absent?: object,
  ): void {
    this.gate.handle(entry, (binding, input) =>
      this.askJson(binding, action, { method: 'POST', path, body: input ?? absent }),
    );
  }
}
