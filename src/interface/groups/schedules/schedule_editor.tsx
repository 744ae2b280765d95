/*
 * Edits one scheduled job, or a new one when no schedule is given, in a dialog whose fields are
 * held as local state until saved. The timing texts are turned into an expression on each render,
 * and a null result shows the fault at the field, disables the button and stops the save. Saving
 * lays the trimmed fields over the given schedule, passes them through scheduleInput and awaits
 * onSave. A rejection ends up as the error in the footer, with the entries untouched.
 */
import { useState } from 'react';
import type { TeamSchedule, TeamScheduleInput } from '../../../shared/api/team_records';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField, FormStack } from '../../design/form_field';
import { Input } from '../../design/input';
import { formatErrorMessage } from '../../design/notify';
import { Switch } from '../../design/switch';
import { scheduleInput } from '../job_inputs';
import { InstructionField } from './instruction_field';
import { readScheduleTiming, SCHEDULE_MODES, scheduleExprFromForm } from './schedule_expression';
import { useScheduleTexts } from './schedule_texts';

/**
 * A time input yields 24-hour text such as "09:00" or an empty string, whatever the locale
 * displays, which is the form the daily expression needs.
 */
const FIELD_TYPES = { daily: 'time', interval: 'number', cron: 'text' } as const;

/**
 * Falls back to UTC where the runtime names no time zone, so that a new job starts with a filled
 * field.
 */
const localTimezone = () => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

interface ScheduleEditorProps {
  teamId: string;
  spaceId: string | null;
  /** Left out for a new job. */
  schedule?: TeamSchedule;
  /** Rejects with what the dialog then shows. */
  onSave(input: TeamScheduleInput): Promise<void>;
  /**
   * A successful save does not call this here, so taking the dialog away afterwards is up to the
   * owner of onSave.
   */
  onClose(): void;
}

/** When a job runs and what the lead is told then. */
export function ScheduleEditor({ teamId, spaceId, schedule, onSave, onClose }: ScheduleEditorProps) {
  const texts = useScheduleTexts();
  // The schedule only seeds these states at mount; a changed prop does not overwrite what the user
  // has entered.
  const [name, setName] = useState(schedule?.name ?? '');
  const [timezone, setTimezone] = useState(schedule?.timezone ?? localTimezone());
  // Each mode keeps its own text. "schedule:interval:15m" opens as interval with "15", while daily
  // holds the usual "09:00", ready if the user switches over.
  const [timing, setTiming] = useState(() => readScheduleTiming(schedule?.scheduleExpr));
  const [prompt, setPrompt] = useState(schedule?.promptTemplate ?? '');
  // Only an absent value becomes true; a job stored as disabled opens with the switch off.
  const [isEnabled, setEnabled] = useState(schedule?.enabled ?? true);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');

  const { mode } = timing;
  // Null as soon as the chosen mode's text is invalid, for example "0" minutes. Faulty texts in
  // the other two modes do not matter.
  const scheduleExpr = scheduleExprFromForm(timing);
  // Text of nothing but spaces counts as empty, since save trims it.
  const isComplete = [name, timezone, prompt].every((text) => text.trim() !== '');

  async function save() {
    // Repeats the conditions of the button, and also narrows scheduleExpr to a string for the code
    // below.
    if (isSaving || !isComplete || scheduleExpr === null) return;
    setSaving(true);
    setError('');
    try {
      // The timing arrives already normalised by scheduleExprFromForm, so only the free texts are
      // trimmed here.
      const changes = {
        name: name.trim(),
        scheduleExpr,
        timezone: timezone.trim(),
        promptTemplate: prompt.trim(),
        enabled: isEnabled,
      };
      // The order of the spread matters: the form's values win, and what the form does not show is
      // carried over from the schedule. For a new job, spreading undefined adds nothing. The await
      // keeps a rejection inside this try.
      await onSave(scheduleInput(teamId, { ...schedule, ...changes }));
    } catch (failure) {
      setError(formatErrorMessage(failure, String(failure)));
    } finally {
      // Runs after success and failure alike, so a failed save can be tried again.
      setSaving(false);
    }
  }
  return (
    <FormDialog isSaving={isSaving} onClose={onClose}>
      <DialogContent testid="team-schedule-form">
        <DialogHeader>
          <DialogTitle>{schedule ? texts.editTitle : texts.addTitle}</DialogTitle>
          <DialogDescription>{texts.hint}</DialogDescription>
        </DialogHeader>
        <FormStack className="gap-panel">
          <div className="grid grid-cols-[3fr_2fr] gap-card-gap">
            <FormField isRequired label={texts.name}>
              <Input
                required
                testid="schedule-name-input"
                autoComplete="off"
                value={name}
                onValueChange={setName}
              />
            </FormField>
            <FormField isRequired label={texts.timezone}>
              <Input
                required
                testid="schedule-timezone-input"
                autoComplete="off"
                placeholder="Asia/Shanghai"
                value={timezone}
                onValueChange={setTimezone}
              />
            </FormField>
          </div>
          <div className="flex flex-col gap-item-gap">
            <span className="font-medium text-sm">{texts.timing}</span>
            <ChoiceButtons
              label={texts.timing}
              choices={SCHEDULE_MODES.map((key) => ({
                key,
                text: texts.modes[key],
                testId: `schedule-mode-${key}`,
              }))}
              chosen={mode}
              onChoose={(chosen) => setTiming({ ...timing, mode: chosen })}
            />
            <FormField
              label={texts.fields[mode]}
              error={scheduleExpr === null ? texts.faults[mode] : undefined}
            >
              <Input
                key={mode}
                type={FIELD_TYPES[mode]}
                min={mode === 'interval' ? 1 : undefined}
                placeholder={texts.placeholders[mode]}
                className={mode === 'cron' ? 'font-mono' : 'max-w-preset'}
                value={timing[mode]}
                onValueChange={(text) => setTiming({ ...timing, [mode]: text })}
              />
            </FormField>
          </div>
          <InstructionField teamId={teamId} spaceId={spaceId} value={prompt} onValueChange={setPrompt} />
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control */}
          <label className="flex items-center justify-between gap-panel font-medium text-sm">
            {texts.enable}
            <Switch aria-label={texts.enable} checked={isEnabled} onCheckedChange={setEnabled} />
          </label>
        </FormStack>
        <DialogFooter error={error}>
          <Button variant="outline" disabled={isSaving} onClick={onClose}>
            {texts.cancel}
          </Button>
          <Button
            testid="save-team-schedule-btn"
            disabled={isSaving || !isComplete || scheduleExpr === null}
            onClick={save}
          >
            {isSaving ? texts.saving : texts.save}
          </Button>
        </DialogFooter>
      </DialogContent>
    </FormDialog>
  );
}
