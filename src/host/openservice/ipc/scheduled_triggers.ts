import { failureDetails, isTimeOut } from '../../../shared/api/failure';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import {
  askDaemon,
  type DaemonAnswer,
  type DaemonRequest,
  hostServiceCall,
  readAnswer,
  sendDaemonRequest,
} from '../../call/daemon_http/daemon_request';
import { readOutcome } from '../dto/daemon_refusal.dto';
import { triggerIn, triggerList } from '../dto/trigger.dto';
import type { FeatureRequests } from './feature_requests';

function parseAnswer({ text }: DaemonAnswer): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

/** The prompts that the daemon sends at set times. */
export class ScheduledTriggers {
  constructor(
    private readonly requests: FeatureRequests,
    private readonly timeLimitMs: number,
  ) {}

  async list(binding: WindowBinding): Promise<unknown> {
    const action = 'list triggers';
    await this.requests.rpc.requireHub(binding);
    let lost: unknown;
    const answer = await this.exchange(binding, hostServiceCall('ListTriggers', {})).catch(
      (error: unknown) => {
        if (isTimeOut(error)) throw error;
        lost = error;
      },
    );
    if (answer && answer.status !== 404) {
      this.requests.accept(answer, action);
      const json = parseAnswer(answer);
      if (json) return triggerList(json.value);
    }
    const listed = await this.exchange(binding, { path: '/api/v1/triggers' });
    // A daemon without this address has triggers all the same.
    if (lost && listed.status >= 400) throw lost;
    return listed.status === 404 ? [] : triggerList(JSON.parse(this.requests.accept(listed, action)));
  }

  /** The daemon creates and changes triggers by one call, which tells them apart by their id. */
  async save(binding: WindowBinding, action: string, trigger: unknown): Promise<unknown> {
    const answer = await this.ask(binding, hostServiceCall('CreateTrigger', trigger));
    return triggerIn(JSON.parse(this.requests.accept(answer, action)), 'job', 'trigger');
  }

  async delete(binding: WindowBinding, id: string): Promise<void> {
    const answer = await this.ask(binding, hostServiceCall('DeleteTrigger', { id }));
    this.requests.accept(readOutcome(answer), 'delete trigger');
  }

  async fire(binding: WindowBinding, id: string): Promise<unknown> {
    const answer = await this.ask(binding, hostServiceCall('RunTrigger', { id }));
    return triggerIn(JSON.parse(this.requests.accept(answer, 'fire trigger')), 'trigger');
  }

  async toggle(binding: WindowBinding, id: string): Promise<unknown> {
    await this.requests.rpc.requireHub(binding);
    const { connection } = binding;
    const answer = await this.inTime(async (signal) => {
      const call = hostServiceCall('CreateTrigger', { id, toggle: true });
      const response = await sendDaemonRequest(connection, { ...call, signal }).catch((error: unknown) => {
        // A daemon that has got the call may do it without an answer, and a second toggle would undo the first.
        if (failureDetails(error).code !== 'ECONNREFUSED') throw error;
        const path = '/api/v1/triggers/toggle';
        return sendDaemonRequest(connection, { method: 'POST', path, body: { id }, signal });
      });
      return readAnswer(response);
    });
    return triggerIn(JSON.parse(this.requests.accept(answer, 'toggle trigger')), 'trigger');
  }

  private async ask(binding: WindowBinding, request: DaemonRequest): Promise<DaemonAnswer> {
    await this.requests.rpc.requireHub(binding);
    return this.exchange(binding, request);
  }

  private exchange({ connection }: WindowBinding, request: DaemonRequest): Promise<DaemonAnswer> {
    return this.inTime((signal) => askDaemon(connection, { ...request, signal }));
  }

  /** Ends the exchange, the reading of the answer included, when it takes too long. */
  private async inTime<Value>(exchange: (signal: AbortSignal) => Promise<Value>): Promise<Value> {
    const signal = AbortSignal.timeout(this.timeLimitMs);
    try {
      return await exchange(signal);
    } catch (error) {
      signal.throwIfAborted();
      throw error;
    }
  }
}
