/*
 * Shows one scheduled job: its timing, its prompt and a log of its runs, with controls to switch
 * it on or off, run it now, edit it or remove it. The runs live in an activity store made once per
 * mount, and the panel draws from that store's state. They are loaded on mount and again when the
 * schedule reports another last run, and the store is told how to recognise runs that are
 * unfinished or just due. The schedule itself stays with the parent, so changes go out through
 * callbacks and return as a new prop.
 */
import { useStore } from '@nanostores/react';
import { Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ScheduleRun, TeamSchedule } from '../../../shared/api/team_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { AsWritten } from '../../rich_content/as_written';
import { describeFailure } from '../../texts/failure_text';
import { useFormats } from '../../texts/formats';
import { SessionMarks } from '../rail/session_rows';
import { describeSchedule } from '../schedules/schedule_expression';
import { ActivityLog, ActivityPanel, Fact, LogEntry, PanelSwitch, TraceLink } from './activity_parts';
import { createActivityStore } from './activity_store';
import { useActivityTexts } from './activity_texts';

/**
 * The keys double as the list of known states, from which `RunState` and `isRunState` are derived.
 * A state added here also needs its text in `runStates`.
 */
const RUN_VARIANTS = {
  running: 'info',
  succeeded: 'success',
  failed: 'destructive',
  skipped: 'secondary',
} as const;
type RunState = keyof typeof RUN_VARIANTS;
/**
 * Guards the lookups by state below. A status that is missing or unknown fails the check, and the
 * panel then shows it as it came, in the secondary colour.
 */
const isRunState = (status?: string | null): status is RunState =>
  Boolean(status && Object.hasOwn(RUN_VARIANTS, status));

/** The daemon notes a run when it begins. One that it hasn't by then isn't waited for. */
const LONGEST_DELAY_MS = 60_000;
/**
 * True from the due time until just before the longest delay has passed. A run due at 100,000 ms
 * counts from 100,000 up to 159,999 and no longer at 160,000. A time in the future or no time at
 * all gives false.
 */
const isJustDue = (runAtMs?: number | null): boolean =>
  Boolean(runAtMs && runAtMs <= Date.now() && Date.now() < runAtMs + LONGEST_DELAY_MS);

interface ScheduleActivityPanelProps {
  schedule: TeamSchedule;
  onLoadRuns(): Promise<ScheduleRun[]>;
  /**
   * Resolves to the new run, unlike the other actions, and is therefore handed to the store's
   * `start` and not to `toggle`.
   */
  onTrigger(): Promise<ScheduleRun>;
  /** The changed job comes back as a new `schedule`. */
  onSetEnabled(isEnabled: boolean): Promise<void>;
  onEdit(): void;
  onRequestRemove(): void;
  /**
   * Offered only for runs that have a `traceSessionId`.
   */
  onOpenTrace(run: ScheduleRun): void;
}

/** A scheduled job: when it runs, what it says, and how its runs went. */
export function ScheduleActivityPanel({
  schedule,
  onLoadRuns,
  onTrigger,
  onSetEnabled,
  onEdit,
  onRequestRemove,
  onOpenTrace,
}: ScheduleActivityPanelProps) {
  const texts = useActivityTexts();
  const { formatCount, formatMoment } = useFormats();
  // The store keeps the `onLoadRuns` of the first render. Later renders reuse the store and ignore
  // a new function.
  const [activity] = useState(() => createActivityStore({ zh: '运行记录', en: 'the runs' }, onLoadRuns));
  // Both times drive the effects below: a new `lastRunAtMs` reloads the log, and a new
  // `nextRunAtMs` restarts the following of runs.
  const { nextRunAtMs, lastRunAtMs, lastRunStatus } = schedule;
  // biome-ignore lint/correctness/useExhaustiveDependencies: there is another run since.
  useEffect(() => void activity.reload(), [activity, lastRunAtMs]);
  // The first function tells which entries are still open, the second whether a run should be
  // turning up about now. The second one closes over `nextRunAtMs`, so the effect has to run again
  // when that changes, or it would go on judging by the old time. What `followUnfinished` returns
  // is passed on to React as the cleanup.
  useEffect(
    () =>
      activity.followUnfinished(
        ({ status }) => status === 'running',
        () => isJustDue(nextRunAtMs),
      ),
    [activity, nextRunAtMs],
  );
  // `pendingSwitch` decides what the switch shows while it has a value; otherwise the schedule
  // does, and one without an `enabled` field counts as on.
  const { entries, isLoading, loadError, busyAction, actionError, pendingSwitch } = useStore(activity.state);
  // One running action disables the switch and the run, edit and remove buttons at once.
  const isBusy = busyAction !== null;
  // An unknown status is kept as raw text. A missing one is filtered out when the last run's time
  // and state are joined, so no stray space is left behind.
  const lastState = isRunState(lastRunStatus) ? texts.runStates[lastRunStatus] : lastRunStatus;
  // In the log, any trigger source other than `manual` is labelled as started by the timer. The
  // duration is compared with undefined and not tested for truth, so a run of 0 ms still shows its
  // duration.
  return (
    <ActivityPanel
      testid="team-schedule-panel"
      label={texts.history}
      title={schedule.name ?? ''}
      subtitle={`${describeSchedule(schedule.scheduleExpr)} · ${schedule.timezone ?? ''}`}
      error={actionError}
      actions={
        <>
          <PanelSwitch
            text={texts.enable}
            label={texts.enableLabel}
            testid="schedule-enabled-switch"
            isOn={pendingSwitch ?? schedule.enabled !== false}
            disabled={isBusy}
            onToggle={(isOn) => activity.toggle(isOn, onSetEnabled)}
          />
          <Button
            variant="outline"
            size="sm"
            testid="trigger-schedule-now-btn"
            disabled={isBusy}
            onClick={() => activity.start(onTrigger)}
          >
            <Play aria-hidden />
            {busyAction === 'trigger' ? texts.starting : texts.runNow}
          </Button>
          <Button variant="ghost" size="sm" disabled={isBusy} onClick={onEdit}>
            {texts.edit}
          </Button>
          <Button variant="destructive-ghost" size="sm" disabled={isBusy} onClick={onRequestRemove}>
            {texts.removeSchedule}
          </Button>
        </>
      }
    >
      <dl className="flex flex-col gap-card-gap">
        <Fact label={texts.nextRun}>{nextRunAtMs ? formatMoment(nextRunAtMs) : texts.noNextRun}</Fact>
        {(lastRunAtMs || lastRunStatus) && (
          <Fact label={texts.lastRun}>
            {[lastRunAtMs && formatMoment(lastRunAtMs), lastState].filter(Boolean).join(' ')}
          </Fact>
        )}
        <Fact label={texts.prompt}>
          <span className="whitespace-pre-wrap leading-relaxed">
            <AsWritten text={schedule.promptTemplate ?? ''} />
          </span>
        </Fact>
      </dl>
      <ActivityLog
        heading={texts.history}
        refreshText={texts.refresh}
        loadingText={texts.loading}
        emptyText={texts.noRuns}
        testid="team-schedule-runs"
        isLoading={isLoading}
        error={loadError}
        onRefresh={() => activity.reload()}
      >
        {entries.map((run) => (
          <LogEntry key={run.id}>
            <div className="flex w-full items-center gap-item-gap">
              <Badge variant={isRunState(run.status) ? RUN_VARIANTS[run.status] : 'secondary'} size="2xs">
                {isRunState(run.status) ? texts.runStates[run.status] : run.status}
              </Badge>
              <span className="text-muted-foreground text-xs">
                {run.triggerSource === 'manual' ? texts.byHand : texts.byTimer}
              </span>
              <SessionMarks sessionIds={[run.traceSessionId ?? '']} />
              {run.startedAtMs && (
                <time className="ml-auto text-muted-foreground text-xs tabular-nums">
                  {formatMoment(run.startedAtMs)}
                </time>
              )}
            </div>
            {run.summary && (
              <p className="select-text whitespace-pre-wrap break-words leading-relaxed">
                <AsWritten text={run.summary} />
              </p>
            )}
            {run.errorMessage && (
              <p className="select-text whitespace-pre-wrap break-words text-destructive-text text-xs leading-relaxed">
                {describeFailure(run.errorMessage)}
              </p>
            )}
            {(run.durationMs !== undefined || run.traceSessionId) && (
              <div className="flex items-center gap-card-gap text-muted-foreground text-xs">
                {run.durationMs !== undefined && <span>{texts.duration(formatCount(run.durationMs))}</span>}
                {run.traceSessionId && (
                  <TraceLink onClick={() => onOpenTrace(run)}>{texts.openTrace}</TraceLink>
                )}
              </div>
            )}
          </LogEntry>
        ))}
      </ActivityLog>
    </ActivityPanel>
  );
}
