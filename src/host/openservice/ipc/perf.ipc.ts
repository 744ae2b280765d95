import { perfBridge } from '../../../shared/api/bridge/perf.bridge';
import { recordOf } from '../../../shared/api/json_record';
import type { ProcessSampler } from '../../bizservice/perf/process_sampler';
import type { PerfHistoryStore } from '../../call/perf_history/perf_history_store';
import type { IpcGate } from './gate';

interface PerfIpcOptions {
  gate: IpcGate;
  processSampler: Pick<ProcessSampler, 'readLatestProcessSnapshot'>;
  perfHistoryStore: Pick<PerfHistoryStore, 'appendBatch' | 'read'>;
}

const finiteOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export function registerPerfIpc({ gate, processSampler, perfHistoryStore }: PerfIpcOptions): void {
  gate.handle(perfBridge.getProcessMetrics, () => processSampler.readLatestProcessSnapshot());
  gate.handle(perfBridge.appendPerfHistoryBatch, async (_binding, payload) => {
    await perfHistoryStore.appendBatch(recordOf(payload).buckets);
  });
  gate.handle(perfBridge.readPerfHistory, (_binding, payload) => {
    const { fromUnixMs, toUnixMs } = recordOf(payload);
    return perfHistoryStore.read({ fromUnixMs: finiteOf(fromUnixMs), toUnixMs: finiteOf(toUnixMs) });
  });
}
