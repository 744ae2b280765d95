/*
 * Lets the user create or edit an event source within the shared dialog form. The values on
 * opening are kept beside the entered ones, and a third form, derived on each render, settles
 * which session counts. That derived form feeds the fields, the check for completeness and the
 * saving, so what is shown is also what is sent. A new source is handed over as finished data, an
 * edited one as a function to be applied to the latest record.
 */
import { Bot, Folder, Radio, Rss } from 'lucide-react';
import { useState } from 'react';
import type { TriggerEventSource } from '../../shared/api/trigger_records';
import { LongTextarea } from '../composer/draft/long_textarea';
import { withOwnChanges } from '../data/own_changes';
import { Checkbox } from '../design/checkbox';
import { ChoiceTiles } from '../design/choice_tiles';
import { FormField, RequiredStar } from '../design/form_field';
import { HelpTooltip } from '../design/help_tooltip';
import { Input } from '../design/input';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { useMessages } from '../texts/message_formatter';
import { DialogForm } from './dialog_form';
import {
  type EventSourceForm,
  isEventSourceFormComplete,
  LEAST_PAYLOAD_BYTES,
  openEventSourceForm,
  toEventSourceUpdate,
  toNewEventSource,
} from './event_source_form';
import { NumberField } from './number_field';
import { ProjectField } from './project_field';
import { useTriggerTexts } from './trigger_texts';
import type { EventSourceSubmission, TriggerTargets } from './triggers_controller';
import { type SessionOption, useProjectSessions } from './use_project_sessions';

/**
 * The project list and the read flag are picked from the controller's targets, so their types
 * follow it.
 */
interface TargetFieldsProps extends Pick<TriggerTargets, 'projects' | 'isRead'> {
  form: EventSourceForm;
  /** None as long as they aren't known. */
  sessions: readonly SessionOption[] | null;
  /**
   * Takes only the fields that change; the dialog merges them into the rest.
   */
  onChange(changes: Partial<EventSourceForm>): void;
}

/** Which session gets the prompts. */
function TargetFields({ form, projects, isRead, sessions: known, onChange }: TargetFieldsProps) {
  const t = useMessages();
  const texts = useTriggerTexts();
  // Unknown sessions count as none here, which disables the select; the hint below looks at the
  // original value, so it doesn't claim that there are none while they are still unknown.
  const sessions = known ?? [];
  // Without a project there can't be a session either, so the hint about missing sessions is held
  // back in that case.
  const hasNoGroup = form.target === 'project' && projects.length === 0;
  const noSessions =
    form.target === 'project' ? t('triggers.noSessionsAvailable') : texts.noAssistantSessions;
  // Another project brings other sessions, so choosing one empties the session in the same change.
  // A session without a title is listed by its id.
  return (
    <>
      {form.target === 'project' && (
        <ProjectField
          testid="event-source-project-select"
          projects={projects}
          isRead={isRead}
          projectId={form.projectId}
          onChange={(projectId) => onChange({ projectId, sessionId: '' })}
        />
      )}
      <FormField label={t('triggers.selectSession')} hint={known?.length === 0 && !hasNoGroup && noSessions}>
        <Select
          value={form.sessionId}
          disabled={sessions.length === 0}
          onValueChange={(sessionId) => onChange({ sessionId })}
        >
          <SelectTrigger testid="event-source-session-select" placeholder={t('triggers.selectSession')} />
          <SelectContent>
            {sessions.map(({ sessionId, title }) => (
              <SelectItem key={sessionId} value={sessionId}>
                {title || sessionId}{' '}
                <span className="font-mono text-2xs text-muted-foreground">({sessionId})</span>
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      </FormField>
    </>
  );
}

interface EventSourceDialogProps extends TriggerTargets {
  /** None makes a new one. */
  source: TriggerEventSource | null;
  /**
   * Resolves to the reason of a failure, or to null, on which the dialog form calls onClose.
   */
  onSave(submission: EventSourceSubmission): Promise<string | null>;
  onClose(): void;
}

/** The form of an event source: where events come from, and which prompt they become. */
export function EventSourceDialog({
  source,
  projects,
  assistantSessions,
  isRead,
  onSave,
  onClose,
}: EventSourceDialogProps) {
  const t = useMessages();
  const texts = useTriggerTexts();
  // Taken once per mount and never set again: it is the baseline that later tells which fields the
  // user changed. A new source prop doesn't refill the form, so the dialog has to be mounted anew
  // for another source.
  const [opened] = useState(() => openEventSourceForm(source, projects));
  const [entered, setEntered] = useState(opened);
  // Builds on the current state rather than on the rendered one, so two changes made before the
  // next render both hold.
  const change = (changes: Partial<EventSourceForm>) => setEntered((current) => ({ ...current, ...changes }));
  const isProject = entered.target === 'project';
  // The hook has to run on every render, so the cases without a project to look up pass null: the
  // assistant target, and editing, where the session is fixed.
  const projectSessions = useProjectSessions(isProject && !source ? entered.projectId : null);
  // Null means not known yet, which differs from an empty list. The assistant's sessions count
  // only once isRead is true.
  const sessions = isProject ? projectSessions : isRead ? assistantSessions : null;
  // Undefined while the sessions are unknown, so a new source then has an empty session id and
  // can't be saved. Say the user picked s2 and the list now holds s1 and s3: the form takes s1,
  // while the entered value stays s2 and counts again if s2 comes back. When editing, the session
  // is left as it was, whether listed or not.
  const isKnown = sessions?.some(({ sessionId }) => sessionId === entered.sessionId);
  // A session of another target is none of this one; the first stands in until the user chooses.
  const form = source || isKnown ? entered : { ...entered, sessionId: sessions?.[0]?.sessionId ?? '' };

  // Saves the derived form and not the entered one; otherwise a session that merely stands in
  // would be shown but sent as an empty id.
  const save = () =>
    onSave(
      source
        ? {
            isEdit: true,
            edited: source,
            // Runs when the caller has the latest record, which may differ from the one the dialog
            // opened with. Both go through the same opening function, so defaults match: a missing
            // poll interval is 5 in each and doesn't look like a change. The snapshot, the entered
            // form and the latest values together allow the user's edits to be told from changes
            // made elsewhere.
            applyTo: (latest) =>
              toEventSourceUpdate(
                withOwnChanges(openEventSourceForm(latest, projects), opened, form),
                source.id,
              ),
          }
        : { isEdit: false, data: toNewEventSource(form) },
    );

  // Type and target can be chosen only for a new source; an edited one shows its session as plain
  // text instead of the select. Switching the target empties the session, as switching the project
  // does. The poll interval and the backfill appear for rss alone, but their values stay in the
  // form when the type is switched to websocket and back.
  return (
    <DialogForm
      testid="event-source-modal"
      name="event-source"
      icon={Radio}
      title={t(source ? 'triggers.editEventSource' : 'triggers.createEventSource')}
      isComplete={isEventSourceFormComplete(form)}
      onSave={save}
      onClose={onClose}
    >
      <ChoiceTiles
        label={t('triggers.sourceTypeLabel')}
        disabled={source !== null}
        value={form.sourceType}
        onChange={(sourceType) => change({ sourceType })}
        choices={[
          {
            id: 'websocket',
            label: t('triggers.sourceTypeWs'),
            icon: Radio,
            testid: 'event-source-type-websocket',
          },
          { id: 'rss', label: t('triggers.sourceTypeRss'), icon: Rss, testid: 'event-source-type-rss' },
        ]}
      />
      <FormField label={t('triggers.eventSourceNameLabel')} isRequired>
        <Input
          required
          maxLength={64}
          testid="event-source-name-input"
          placeholder={t('triggers.eventSourceNamePlaceholder')}
          value={form.name}
          onValueChange={(name) => change({ name })}
        />
      </FormField>
      <FormField label={t('triggers.endpointUrlLabel')} isRequired>
        <Input
          required
          spellCheck={false}
          className="font-mono"
          testid="event-source-url-input"
          placeholder={t(
            form.sourceType === 'rss'
              ? 'triggers.endpointUrlRssPlaceholder'
              : 'triggers.endpointUrlWsPlaceholder',
          )}
          value={form.url}
          onValueChange={(url) => change({ url })}
        />
      </FormField>
      <ChoiceTiles
        label={t('triggers.targetScopeLabel')}
        disabled={source !== null}
        value={form.target}
        onChange={(target) => change({ target, sessionId: '' })}
        choices={[
          {
            id: 'project',
            label: t('triggers.scopeProject'),
            icon: Folder,
            testid: 'event-source-target-project',
          },
          {
            id: 'assistant',
            label: t('triggers.scopeAssistant'),
            icon: Bot,
            testid: 'event-source-target-assistant',
          },
        ]}
      />
      {source ? (
        <p className="text-muted-foreground text-xs">
          <span className="select-text break-all font-mono">{source.sessionId}</span> · {texts.targetFixed}
        </p>
      ) : (
        <TargetFields form={form} projects={projects} isRead={isRead} sessions={sessions} onChange={change} />
      )}
      <div className="flex flex-col gap-item-gap">
        <span className="flex items-center gap-control-tight">
          <label htmlFor="event-source-prompt" className="font-medium text-sm leading-tight">
            {t('triggers.promptTemplateLabel')}
            <RequiredStar />
          </label>
          <HelpTooltip content={t('triggers.promptTemplateHelp')} />
        </span>
        <LongTextarea
          aria-label={t('triggers.promptTemplateLabel')}
          required
          id="event-source-prompt"
          rows={3}
          testid="event-source-prompt-template"
          placeholder={t('triggers.promptTemplatePlaceholder')}
          value={form.promptTemplate}
          onValueChange={(promptTemplate) => change({ promptTemplate })}
        />
      </div>
      <fieldset className="grid grid-cols-2 items-end gap-panel rounded-lg border border-border-subtle p-panel">
        <legend className="px-stack font-medium text-muted-foreground text-xs">
          {t('triggers.advancedSettings')}
        </legend>
        {form.sourceType === 'rss' && (
          <>
            <NumberField
              label={t('triggers.pollIntervalLabel')}
              testid="event-source-poll-input"
              min={1}
              value={form.pollIntervalMinutes}
              onValueChange={(pollIntervalMinutes) => change({ pollIntervalMinutes })}
            />
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one. */}
            <label className="flex h-control-md items-center gap-item-gap text-sm">
              <Checkbox
                checked={form.backfillOnConnect}
                onCheckedChange={(backfillOnConnect) => change({ backfillOnConnect })}
              />
              {t('triggers.backfillLabel')}
            </label>
          </>
        )}
        <NumberField
          label={t('triggers.maxPayloadLabel')}
          testid="event-source-payload-input"
          min={LEAST_PAYLOAD_BYTES}
          value={form.maxPayloadBytes}
          onValueChange={(maxPayloadBytes) => change({ maxPayloadBytes })}
        />
        <NumberField
          label={t('triggers.rateLimitLabel')}
          testid="event-source-rate-input"
          min={1}
          value={form.rateLimitPerMinute}
          onValueChange={(rateLimitPerMinute) => change({ rateLimitPerMinute })}
        />
      </fieldset>
    </DialogForm>
  );
}
