/*
 * Offers the form for a new schedule or for changing an existing one, and turns what was entered
 * into a submission for `onSave`. The fields live in one `TriggerForm` state, beside an untouched
 * copy of how the form opened. The chosen scope and schedule type decide which fields are drawn,
 * and `toTriggerInput` sets those that don't apply to null. A new trigger is sent as finished
 * data, but an edit is sent as a function, so that it can be applied to a newer state of the
 * trigger than the one the form opened with.
 */
import { Bot, CalendarDays, Clock, Folder, SquareTerminal } from 'lucide-react';
import { useState } from 'react';
import type { Project } from '../../shared/api/project_records';
import type { ScheduledTrigger } from '../../shared/api/trigger_records';
import { LongTextarea } from '../composer/draft/long_textarea';
import { ChoiceTiles } from '../design/choice_tiles';
import { FormField } from '../design/form_field';
import { Input } from '../design/input';
import { useMessages } from '../texts/message_formatter';
import { DialogForm } from './dialog_form';
import { NumberField } from './number_field';
import { ProjectField } from './project_field';
import {
  isTriggerFormComplete,
  openTriggerForm,
  type TriggerForm,
  toTriggerInput,
  withEntered,
} from './trigger_form';
import type { TriggerSubmission } from './triggers_controller';

interface ScheduledTriggerDialogProps {
  /** None makes a new one. */
  trigger: ScheduledTrigger | null;
  /**
   * Gives a new form its first project, decides whether the chosen one still counts as complete,
   * and is used again when an edit is applied.
   */
  projects: readonly Project[];
  isRead: boolean;
  localTimezone: string;
  onSave(submission: TriggerSubmission): Promise<string | null>;
  onClose(): void;
}

/** The form of a schedule: what is sent when, and to whom. */
export function ScheduledTriggerDialog({
  trigger,
  projects,
  isRead,
  localTimezone,
  onSave,
  onClose,
}: ScheduledTriggerDialogProps) {
  const t = useMessages();
  // The initializer's result is kept from the first render on, even if `trigger` or `projects`
  // change later. `withEntered` needs this fixed starting point to tell what the user entered from
  // what was there already. Projects that arrive after opening therefore don't fill in an empty
  // choice.
  const [opened] = useState(() => openTriggerForm(trigger, projects));
  const [form, setForm] = useState(opened);
  // Merges into the current state, so two changes in one event both count. Fields that are hidden
  // keep their values: going from daily to cron and back brings the entered time back.
  const change = (changes: Partial<TriggerForm>) => setForm((current) => ({ ...current, ...changes }));

  function save() {
    // A new trigger starts enabled, and there is no other state to merge with.
    if (!trigger) return onSave({ isEdit: false, data: toTriggerInput(form, localTimezone, true) });
    // Reopens the form from `latest` and lays only the user's own changes over it. If the form
    // opened with name and prompt "Old", the prompt has since become "New" and the user typed the
    // name "Mine", the result has "Mine" and "New". Sending `form` directly would put the old
    // prompt back.
    const applyTo = (latest: ScheduledTrigger) => {
      const changed = withEntered(openTriggerForm(latest, projects), opened, form);
      // `enabled` comes from `latest`, as the form has no field for it: a trigger paused while the
      // dialog was open stays paused, and a missing value counts as enabled. The time zone becomes
      // the local one, whichever zone was stored.
      return { id: trigger.id, ...toTriggerInput(changed, localTimezone, latest.enabled ?? true) };
    };
    // Nothing is merged yet at this point; `applyTo` does its work when it is called with the
    // latest trigger.
    return onSave({ isEdit: true, edited: trigger, applyTo });
  }
  // Shown with the daily time and the cron expression, which are read in this zone; an interval
  // names no time of day.
  const zoneHint = t('triggers.localTimezoneLabel', { tz: localTimezone });

  return (
    <DialogForm
      testid="trigger-modal"
      name="trigger"
      icon={Clock}
      title={t(trigger ? 'triggers.editTrigger' : 'triggers.createTrigger')}
      isComplete={isTriggerFormComplete(form, projects)}
      onSave={save}
      onClose={onClose}
    >
      <FormField label={t('triggers.nameLabel')} isRequired>
        <Input
          required
          testid="trigger-name-input"
          placeholder={t('triggers.namePlaceholder')}
          value={form.name}
          onValueChange={(name) => change({ name })}
        />
      </FormField>
      <ChoiceTiles
        label={t('triggers.targetScopeLabel')}
        value={form.scope}
        onChange={(scope) => change({ scope })}
        choices={[
          {
            id: 'project',
            label: t('triggers.scopeProject'),
            icon: Folder,
            testid: 'trigger-scope-project-btn',
          },
          {
            id: 'assistant',
            label: t('triggers.scopeAssistant'),
            icon: Bot,
            testid: 'trigger-scope-assistant-btn',
          },
        ]}
      />
      {form.scope === 'project' && (
        <ProjectField
          testid="trigger-project-select"
          projects={projects}
          isRead={isRead}
          projectId={form.projectId}
          onChange={(projectId) => change({ projectId })}
        />
      )}
      <FormField label={t('triggers.promptLabel')} isRequired>
        <LongTextarea
          aria-label={t('triggers.promptLabel')}
          required
          rows={3}
          testid="trigger-prompt-input"
          placeholder={t('triggers.promptPlaceholder')}
          value={form.prompt}
          onValueChange={(prompt) => change({ prompt })}
        />
      </FormField>
      <ChoiceTiles
        label={t('triggers.scheduleTypeLabel')}
        className="auto-cols-auto"
        value={form.scheduleType}
        onChange={(scheduleType) => change({ scheduleType })}
        choices={[
          {
            id: 'interval',
            label: t('triggers.scheduleInterval'),
            icon: Clock,
            testid: 'trigger-schedule-interval-btn',
          },
          {
            id: 'daily',
            label: t('triggers.scheduleDaily'),
            icon: CalendarDays,
            testid: 'trigger-schedule-daily-btn',
          },
          {
            id: 'cron',
            label: t('triggers.scheduleCron'),
            icon: SquareTerminal,
            testid: 'trigger-schedule-cron-btn',
          },
        ]}
      />
      {form.scheduleType === 'interval' && (
        <NumberField
          label={t('triggers.intervalMinutesLabel')}
          testid="trigger-interval-input"
          min={1}
          value={form.intervalMinutes}
          onValueChange={(intervalMinutes) => change({ intervalMinutes })}
        />
      )}
      {form.scheduleType === 'daily' && (
        <FormField label={t('triggers.dailyTimeLabel')} hint={zoneHint} isRequired>
          <Input
            required
            type="time"
            testid="trigger-daily-time-input"
            value={form.dailyTime}
            onValueChange={(dailyTime) => change({ dailyTime })}
          />
        </FormField>
      )}
      {form.scheduleType === 'cron' && (
        <FormField label={t('triggers.cronLabel')} hint={zoneHint} isRequired>
          <Input
            required
            spellCheck={false}
            className="font-mono"
            testid="trigger-cron-input"
            placeholder={t('triggers.cronPlaceholder')}
            value={form.cronExpression}
            onValueChange={(cronExpression) => change({ cronExpression })}
          />
        </FormField>
      )}
    </DialogForm>
  );
}
