import { join } from 'node:path';
import { messageOf } from '../../shared/api/failure';
import type { ScheduleRun, TeamSchedule, TeamScheduleInput } from '../../shared/api/team_records';
import { pastTime } from '../../shared/past_time';
import { modelTargetOf } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import type { ChatService } from '../chat/chat_service';
import { startTurnInAnyCase, type TurnParts } from '../chat/start_turn';
import type { Turn } from '../chat/turn';
import { inSystemLanguage } from '../common/language';
import { nextDueTime } from '../schedules/schedule_expression';
import { followUp } from '../state/follow_up';
import type { OnDamaged } from '../state/json_file';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import type { Unwritten } from '../state/unwritten';
import { type RunConversationParts, removeRunConversations } from './remove_conversations';
import { jobOf, ScheduleRuns, type StoredRun } from './schedule_runs';
import type { TeamSessions } from './team_sessions';
import { refuseWhileDisabled, requireLead, type StoredTeam, type TeamStore } from './team_store';

interface Parts extends TurnParts, RunConversationParts {
  agents: AgentStore;
  chats: ChatService;
  teams: TeamStore;
  teamSessions: TeamSessions;
  unwritten: Unwritten;
  awaitNamedFolders(projectId: string, text: unknown): Promise<void> | undefined;
}

/** A run's results stand in its conversation alone, and somebody may have been away for a month. */
const KEPT_RUNS = 5000;

type StoredSchedule = TeamSchedule &
  TeamScheduleInput & {
    id: string;
    nextRunAtMs: number | null;
    /** The user has deleted it; the record stays until its conversations are gone. */
    isDeleted?: boolean;
  };

const statusByEnd = { completed: 'succeeded', failed: 'failed', canceled: 'skipped' } as const;

/** The jobs of the project groups: each hands its instruction to the lead when it is due. */
export class ScheduleService {
  private readonly schedules: JsonList<StoredSchedule>;
  private readonly runs: ScheduleRuns;

  constructor(
    folder: string,
    private readonly daemon: Parts,
    onDamaged: OnDamaged,
  ) {
    this.schedules = new JsonList<StoredSchedule>(join(folder, 'team_schedules.json'), {
      noun: { zh: '定时任务', en: 'Schedule' },
      idOf: ({ id }) => id,
    });
    this.runs = new ScheduleRuns(folder, onDamaged);
    // Jobs that came due while no daemon ran still run, once; a run that was under way has ended with the daemon.
    this.reschedule((schedule) => !isDue(schedule, Date.now()));
    const errorMessage = inSystemLanguage({ zh: '守护进程已结束。', en: 'The daemon ended.' });
    const cutOff = this.runs.all.filter(({ status }) => status === 'running');
    const ended = cutOff.map((run) => ({ ...run, status: 'failed', errorMessage }));
    followUp(() => daemon.unwritten.write('runs', () => this.runs.putAll(ended)));
    for (const schedule of this.schedules.items) {
      if (schedule.lastRunStatus === 'running')
        followUp(() => this.schedules.put({ ...schedule, lastRunStatus: 'failed' }));
    }
  }

  list(teamId: string): StoredSchedule[] {
    return this.schedules.items.filter((schedule) => schedule.teamId === teamId && !schedule.isDeleted);
  }

  require(teamId: string, scheduleId: string): StoredSchedule {
    return this.schedules.require(
      scheduleId,
      (schedule) => schedule.teamId === teamId && !schedule.isDeleted,
    );
  }

  /** A job that is switched off ends what it is doing. */
  async save(input: TeamScheduleInput): Promise<StoredSchedule> {
    const known = input.id === undefined ? null : this.require(input.teamId, input.id);
    const id = known?.id ?? newId('sch');
    const schedule = this.schedules.put(withNextRun({ ...known, ...input, id }));
    if (known?.enabled && !schedule.enabled)
      await this.daemon.teamSessions.stopWork({ id: schedule.teamId }, { originSourceId: id });
    return this.schedules.find(id) ?? schedule;
  }

  /** With what it is doing, and with the reports of its runs. */
  async remove(schedule: StoredSchedule): Promise<void> {
    this.schedules.put({ ...schedule, enabled: false, nextRunAtMs: null, isDeleted: true });
    // From here on it is deleted, whatever fails: the next start does what is left.
    await this.finishRemoval(schedule).catch(console.error);
  }

  /** The group's conversations go with it. */
  forget(team: StoredTeam): void {
    this.drop(({ teamId }) => teamId === team.id);
  }

  /** The newest first. */
  listRuns(schedule: StoredSchedule, most: number): ScheduleRun[] {
    return this.runs.list(schedule.id).slice(0, most).map(describeRun);
  }

  reschedule(isWanted: (schedule: StoredSchedule) => boolean = () => true): void {
    for (const schedule of this.schedules.items.filter(isWanted)) {
      followUp(() => this.schedules.put(withNextRun(schedule, schedule.nextRunAtMs ?? undefined)));
    }
  }

  runDue(now: number): void {
    for (const schedule of this.schedules.items) {
      if (isDue(schedule, now)) followUp(() => this.begin(this.schedules.put(withNextRun(schedule))));
    }
  }

  private begin(schedule: StoredSchedule): void {
    // A group that is switched off needs no record of all that it doesn't do.
    if (this.daemon.teams.find(schedule.teamId)?.enabled === false) return;
    const unfinished = this.runs.list(schedule.id).find((run) => this.isUnderWay(run));
    if (unfinished) this.noteSkipped(unfinished);
    else void this.run(schedule, 'timer');
  }

  /** The record alone doesn't tell: its end may not have been written down, as on a full disk. */
  private isUnderWay({ status, traceSessionId }: StoredRun): boolean {
    const session = this.daemon.sessions.find(traceSessionId ?? '');
    return status === 'running' && session !== undefined && this.daemon.chats.isBusy(session);
  }

  /** One record for all times at which the job was due during a run: more of them would push out real runs. */
  private noteSkipped(unfinished: StoredRun): void {
    const skipped = {
      id: `${unfinished.id}_skipped`,
      jobId: jobOf(unfinished),
      status: 'skipped',
      triggerSource: 'timer',
      startedAtMs: Date.now(),
      summary: inSystemLanguage({
        zh: '上一次运行尚未结束，本次已跳过。',
        en: 'Skipped: the run before it was still under way.',
      }),
    };
    this.runs.putAll([skipped]);
  }

  async run(schedule: StoredSchedule, triggerSource: 'manual' | 'timer'): Promise<ScheduleRun> {
    await this.daemon.awaitNamedFolders(schedule.teamId, schedule.promptTemplate);
    const run: StoredRun = {
      id: newId('run'),
      jobId: schedule.id,
      status: 'running',
      triggerSource,
      startedAtMs: Date.now(),
    };
    const startedAt = performance.now();
    try {
      const turn = this.instructLead(schedule, triggerSource === 'timer');
      const trace = { traceSessionId: turn.session.sessionId, traceAgentId: turn.session.projectId };
      void turn.done.then((end) => {
        const durationMs = Math.round(performance.now() - startedAt);
        const { failure: errorMessage } = turn;
        this.note({ ...run, ...trace, status: statusByEnd[end], durationMs, errorMessage });
      });
      return describeRun(this.note({ ...run, ...trace }));
    } catch (error) {
      const errorMessage = messageOf(error);
      return describeRun(this.note({ ...run, status: 'failed', durationMs: 0, errorMessage }));
    }
  }

  /** Ends what was cut off, and names the conversations of runs that no record names any more. */
  async settle(): Promise<void> {
    for (const schedule of this.schedules.items.filter(({ isDeleted }) => isDeleted)) {
      await this.finishRemoval(schedule).catch(console.error);
    }
    for (const { id } of this.schedules.items) this.runs.takeOver(id);
    const { sessions, teamSessions } = this.daemon;
    this.runs.removeWhere(
      (run) => !this.schedules.find(jobOf(run)) && !sessions.find(run.traceSessionId ?? ''),
    );
    this.runs.nameConversations(teamSessions.listOfSchedules());
  }

  private async finishRemoval({ id, teamId }: StoredSchedule): Promise<void> {
    const { teamSessions } = this.daemon;
    const own = [{ id: teamId }, { originSourceId: id }] as const;
    await teamSessions.endWork(...own);
    await removeRunConversations(this.daemon, teamSessions.sessionsOf(...own));
    this.drop((schedule) => schedule.id === id);
  }

  /** Jobs with the records of their runs. */
  private drop(isGone: (schedule: StoredSchedule) => boolean): void {
    const jobIds = new Set(this.schedules.items.filter(isGone).map(({ id }) => id));
    this.runs.removeWhere((run) => jobIds.has(jobOf(run)));
    this.schedules.removeWhere(isGone);
  }

  /** With their conversations. */
  private removeRuns(runs: readonly StoredRun[]): void {
    const gone = new Set(runs);
    this.runs.removeWhere((run) => gone.has(run));
    const { sessions } = this.daemon;
    const conversations = runs.flatMap(({ traceSessionId = '' }) => sessions.find(traceSessionId) ?? []);
    removeRunConversations(this.daemon, conversations).catch(console.error);
  }

  private instructLead(schedule: StoredSchedule, isUnattended: boolean): Turn {
    const team = this.daemon.teams.require(schedule.teamId);
    refuseWhileDisabled(team);
    const lead = requireLead(team);
    const origin = { originSourceType: 'schedule', originSourceId: schedule.id } as const;
    const session = this.daemon.teamSessions.open(team, lead, schedule.name, { role: 'topic', ...origin });
    const message = { text: schedule.promptTemplate, attachmentIds: [], origin, isUnattended, isJob: true };
    try {
      const target = modelTargetOf(this.daemon.providers, this.daemon.agents.require(lead.agentId));
      return startTurnInAnyCase(this.daemon, session, message, target);
    } catch (error) {
      // Nothing was said there.
      followUp(() => this.daemon.removeSessions([session]));
      throw error;
    }
  }

  /** Keeps a run, and its outcome with the job, if that is still there. */
  private note(run: StoredRun): StoredRun {
    const keep = () => {
      const schedule = this.schedules.find(jobOf(run));
      if (!schedule) return;
      this.runs.keep(schedule.id, run);
      const earlier = this.runs.list(schedule.id).slice(KEPT_RUNS);
      this.removeRuns(earlier.filter(({ status }) => status !== 'running'));
      // A run that was begun by hand meanwhile is the last one, whichever ends first.
      if (run.startedAtMs < pastTime(schedule.lastRunAtMs)) return;
      this.schedules.put({ ...schedule, lastRunAtMs: run.startedAtMs, lastRunStatus: run.status ?? null });
    };
    followUp(() => this.daemon.unwritten.write(run.id, keep));
    return run;
  }
}

/** As clients know it. */
const describeRun = ({ jobId, ...run }: StoredRun): ScheduleRun => ({ scheduleId: jobId, ...run });

const isDue = ({ nextRunAtMs }: StoredSchedule, now: number): boolean =>
  nextRunAtMs !== null && nextRunAtMs <= now;

function withNextRun(schedule: Omit<StoredSchedule, 'nextRunAtMs'>, planned?: number): StoredSchedule {
  const { enabled, scheduleExpr, timezone } = schedule;
  const next = nextDueTime(scheduleExpr, timezone, { planned });
  return { ...schedule, nextRunAtMs: enabled ? next : null };
}
