/*
 * Shows the scheduled triggers as a list of cards with their actions, or what stands in for the
 * list while it is missing or empty. `ScheduledPanel` subscribes to the controller's triggers and
 * gives each one to a `TriggerCard`, which subscribes to the controller's targets to name its
 * project. Pausing and firing go straight to the controller, while creating, editing and deleting
 * are handed to the parent through callbacks. No copy of a trigger is kept here, so a card changes
 * only when the store brings a new value.
 */
import { useStore } from '@nanostores/react';
import {
  CalendarDays,
  Clock,
  Folder,
  LoaderCircle,
  type LucideIcon,
  Pause,
  Pencil,
  Play,
  Plus,
  Trash2,
  Zap,
} from 'lucide-react';
import type { ScheduledTrigger } from '../../shared/api/trigger_records';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { IconButton } from '../design/icon_button';
import { useSaving } from '../design/saving';
import { describeFailure } from '../texts/failure_text';
import { useMessages } from '../texts/message_formatter';
import { ListState, PanelBar } from './panel_parts';
import { useTriggerTexts } from './trigger_texts';
import { describeSchedule, formatTriggerTime } from './trigger_times';
import type { TriggersController } from './triggers_controller';

interface ActionProps {
  testid: string;
  icon: LucideIcon;
  /**
   * Serves as the tooltip by itself; the accessible name adds the subject, so that equal buttons
   * on several cards can be told apart: "Pause: Backup".
   */
  label: string;
  /** The trigger's name. */
  subject?: string;
  /** Shows that it is under way where it answers a promise. */
  onClick(): unknown;
}

/**
 * Whatever `onClick` returns goes to `follow`, which drives the spinner. While `isSaving` holds,
 * the short circuit drops further clicks, so a double click can't start the same action twice once
 * the busy state is drawn. Each button has its own `useSaving`, so a running one leaves its
 * neighbours on the card usable.
 */
function Action({ testid, icon: Icon, label, subject, onClick }: ActionProps) {
  const [isSaving, follow] = useSaving();
  return (
    <IconButton
      variant="ghost"
      radius="lg"
      size="icon-sm"
      testid={testid}
      label={subject ? `${label}: ${subject}` : label}
      tip={label}
      aria-busy={isSaving || undefined}
      onClick={() => isSaving || follow(onClick())}
    >
      {isSaving ? <LoaderCircle aria-hidden className="animate-spin" /> : <Icon aria-hidden />}
    </IconButton>
  );
}

/**
 * Both get the whole trigger as the card shows it, not just its id. The panel passes them on to
 * the cards unchanged.
 */
interface TriggerActions {
  onEdit(trigger: ScheduledTrigger): void;
  onDelete(trigger: ScheduledTrigger): void;
}

interface TriggerCardProps extends TriggerActions {
  trigger: ScheduledTrigger;
  controller: TriggersController;
  localTimezone: string;
}

function TriggerCard({ trigger, controller, localTimezone, onEdit, onDelete }: TriggerCardProps) {
  const t = useMessages();
  const texts = useTriggerTexts();
  // Read from the store in the card itself, so project names that arrive after the triggers still
  // appear.
  const { projects } = useStore(controller.targets);
  const { id, name, enabled, targetScope, targetProjectId, prompt } = trigger;
  const isProject = targetScope === 'project';
  // `false` for another scope and `undefined` for a project that isn't in the list; either way the
  // project badge is left out. A trigger for "p9" with only "p1" listed keeps its scope badge but
  // names no project.
  const project = isProject && projects.find((candidate) => candidate.id === targetProjectId);
  // Used for the time of the last error as well as for both times in the footer, so a time that
  // can't be formatted gets the same wording in each place.
  const timeOf = (unixMs?: number) => formatTriggerTime(unixMs) ?? t('triggers.neverTriggered');

  return (
    <article
      data-testid={`trigger-card-${id}`}
      aria-label={name}
      className="flex flex-col gap-card-pad-sm rounded-xl border border-border-subtle bg-card px-panel py-card-compact shadow-sm"
    >
      <div className="flex items-start gap-card-gap">
        <div className="flex min-w-none flex-1 flex-col gap-stack">
          <div className="flex flex-wrap items-center gap-control-tight">
            <h3 className="mr-stack min-w-none max-w-full break-words font-semibold text-base">{name}</h3>
            <Badge variant={enabled ? 'success' : 'secondary'} size="2xs" testid="trigger-status-badge">
              {t(enabled ? 'triggers.statusEnabled' : 'triggers.statusPaused')}
            </Badge>
            <Badge variant="outline" size="2xs">
              {t(isProject ? 'triggers.scopeProject' : 'triggers.scopeAssistant')}
            </Badge>
            {project && (
              <Badge variant="outline" size="2xs" testid="trigger-project-badge">
                <Folder aria-hidden className="size-icon-2xs" />
                {project.name || project.id}
              </Badge>
            )}
          </div>
          <p className="flex items-center gap-control-tight text-sm">
            <CalendarDays aria-hidden className="size-icon-xs shrink-0 text-muted-foreground" />
            {describeSchedule(trigger, localTimezone, texts)}
          </p>
          <p title={prompt} className="truncate text-muted-foreground text-xs">
            {prompt}
          </p>
        </div>
        <div className="-mr-card-pad-sm flex shrink-0">
          <Action
            testid={`trigger-toggle-button-${id}`}
            icon={enabled ? Pause : Play}
            label={t(enabled ? 'triggers.togglePause' : 'triggers.toggleEnable')}
            subject={name}
            onClick={() => controller.toggleTrigger(trigger)}
          />
          <Action
            testid={`trigger-fire-button-${id}`}
            icon={Zap}
            label={t('triggers.fireNow')}
            subject={name}
            onClick={() => controller.fireTrigger(id)}
          />
          <Action
            testid={`trigger-edit-button-${id}`}
            icon={Pencil}
            label={t('triggers.editTrigger')}
            subject={name}
            onClick={() => onEdit(trigger)}
          />
          <Action
            testid={`trigger-delete-button-${id}`}
            icon={Trash2}
            label={t('triggers.deleteTrigger')}
            subject={name}
            onClick={() => onDelete(trigger)}
          />
        </div>
      </div>
      {trigger.lastErrorMessage && (
        <p className="select-text break-words text-destructive-text text-xs leading-relaxed">
          {texts.notStarted(timeOf(trigger.lastErrorAtUnixMs), describeFailure(trigger.lastErrorMessage))}
        </p>
      )}
      <footer className="flex flex-wrap gap-x-section-gap gap-y-stack border-border-subtle border-t pt-card-pad-sm text-muted-foreground text-xs tabular-nums">
        <span>
          {t('triggers.lastTriggerAt')}: {timeOf(trigger.lastTriggerAtUnixMs)}
        </span>
        <span>
          {t('triggers.nextTriggerAt')}: {timeOf(trigger.nextTriggerAtUnixMs)}
        </span>
      </footer>
    </article>
  );
}

interface ScheduledPanelProps extends TriggerActions {
  controller: TriggersController;
  localTimezone: string;
  /**
   * Without a connection an unread list shows the daemon's absence instead of loading, and the
   * create button of the empty state is disabled. Cards that have been read stay in sight.
   */
  isConnected: boolean;
  onCreate(): void;
}

/**
 * The rest props gather `onEdit` and `onDelete` and are spread onto each card, so a callback added
 * to `TriggerActions` reaches the cards without a change here.
 */
export function ScheduledPanel({
  controller,
  localTimezone,
  isConnected,
  onCreate,
  ...actions
}: ScheduledPanelProps) {
  const t = useMessages();
  // Entries and an error can be there together: the retry line then stands above the cards read
  // earlier.
  const { value: items, error } = useStore(controller.triggers);
  // Needs a list that was read and has no entries. Before the first answer `items?.length` is
  // undefined, which isn't 0, so loading never looks like emptiness; with an error only the retry
  // line shows.
  const isEmpty = items?.length === 0 && !error;
  return (
    <>
      <PanelBar
        title={t('triggers.tabScheduled')}
        help={t('triggers.queueLimitNotice')}
        note={t('triggers.queueLimitBrief')}
      />
      <ListState items={items} error={error} isConnected={isConnected} onRetry={controller.retry} />
      {isEmpty && (
        <EmptyState
          testid="triggers-empty"
          icon={Clock}
          heading={t('triggers.emptyTitle')}
          hint={t('triggers.subtitle')}
        >
          <Button size="sm" testid="empty-create-trigger-button" disabled={!isConnected} onClick={onCreate}>
            <Plus aria-hidden />
            {t('triggers.createTrigger')}
          </Button>
        </EmptyState>
      )}
      {items?.map((trigger) => (
        <TriggerCard
          key={trigger.id}
          trigger={trigger}
          controller={controller}
          localTimezone={localTimezone}
          {...actions}
        />
      ))}
    </>
  );
}
