import { join } from 'node:path';
import type { ScheduleRun } from '../../shared/api/team_records';
import type { OnDamaged } from '../state/json_file';
import { JsonList } from '../state/json_list';

/**
 * Earlier versions list the runs that name their job `scheduleId`, and delete the conversations of all but the latest 50 of
 * them. So ours name it `jobId`, and of so many there is a copy for an earlier version, which leads to no conversation.
 */
const COPIED_RUNS = 10;

/** A run without a job only names a conversation, as earlier versions delete those that no run names. */
export interface StoredRun extends ScheduleRun {
  scheduleId?: string;
  jobId?: string;
  startedAtMs: number;
  isCopy?: true;
}

export const jobOf = ({ scheduleId, jobId = '' }: StoredRun): string => scheduleId ?? jobId;

/** As earlier versions know it. */
const copyOf = ({ jobId: scheduleId, traceSessionId, traceAgentId, ...run }: StoredRun): StoredRun => ({
  ...run,
  id: `${run.id}_copy`,
  scheduleId,
  isCopy: true,
});

/** The records of what the jobs have done, in a form with which earlier versions can go on. */
export class ScheduleRuns {
  private readonly runs: JsonList<StoredRun>;

  constructor(folder: string, onDamaged: OnDamaged) {
    this.runs = new JsonList<StoredRun>(join(folder, 'team_schedule_runs.json'), {
      noun: { zh: '运行记录', en: 'Run' },
      idOf: ({ id }) => id,
      onDamaged,
    });
  }

  /** With the copies. */
  get all(): readonly StoredRun[] {
    return this.runs.items;
  }

  /** The newest first. */
  list(jobId: string): StoredRun[] {
    return this.all.filter((run) => jobOf(run) === jobId && !run.isCopy).reverse();
  }

  putAll(runs: readonly StoredRun[]): void {
    this.runs.putAll(runs);
  }

  removeWhere(isGone: (run: StoredRun) => boolean): void {
    this.runs.removeWhere(isGone);
  }

  /** Keeps runs of a job with their copies. */
  keep(jobId: string, ...runs: readonly StoredRun[]): void {
    this.runs.putAll(runs.flatMap((run) => [run, copyOf(run)]));
    const latest = this.list(jobId).slice(0, COPIED_RUNS);
    const copies = new Set(latest.map((run) => copyOf(run).id));
    this.runs.removeWhere(
      ({ id, isCopy, scheduleId }) => isCopy === true && scheduleId === jobId && !copies.has(id),
    );
  }

  /** Puts what an earlier version has written of a job into our form. */
  takeOver(jobId: string): void {
    const found = this.list(jobId).filter(({ scheduleId }) => scheduleId);
    this.keep(jobId, ...found.reverse().map(({ scheduleId, ...run }) => ({ ...run, jobId })));
  }

  /** Names the conversations of runs that no record names any more. */
  nameConversations(sessionIds: readonly string[]): void {
    const named = new Set(this.all.map(({ traceSessionId }) => traceSessionId));
    const left = sessionIds.filter((sessionId) => !named.has(sessionId));
    this.runs.putAll(left.map((id) => ({ id, traceSessionId: id, startedAtMs: 0 })));
  }
}
