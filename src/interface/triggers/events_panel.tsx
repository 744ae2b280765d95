/*
 * Lists the event sources as cards, with a bar above and an invitation to create one when there
 * are none. The items and the error come from the controller's store, so the panel draws itself
 * anew when that changes. Pausing and resuming go from a card straight to the controller, while
 * creating, editing and deleting are passed up to the parent, which decides what to open.
 */
import { useStore } from '@nanostores/react';
import { Bot, Folder, LoaderCircle, Pause, Pencil, Play, Plus, Radio, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TriggerEventSource } from '../../shared/api/trigger_records';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { mergeClasses } from '../design/merge_classes';
import { useSaving } from '../design/saving';
import { useMessages } from '../texts/message_formatter';
import { ListState, PanelBar } from './panel_parts';
import { useTriggerTexts } from './trigger_texts';
import { formatTriggerTime } from './trigger_times';
import type { TriggersController } from './triggers_controller';

/**
 * One label and value pair; it must stand inside a dl, as it renders a dt and a dd. Long values
 * wrap instead of widening the card.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex gap-item-gap">
      <dt className="shrink-0 text-muted-foreground">{label}:</dt>
      <dd className="min-w-none flex-1 break-words text-right tabular-nums">{children}</dd>
    </div>
  );
}

/**
 * Shared by the panel and its cards, so the panel can hand both callbacks on untouched.
 */
interface EventSourceActions {
  onEdit(source: TriggerEventSource): void;
  onDelete(source: TriggerEventSource): void;
}

interface EventSourceCardProps extends EventSourceActions {
  source: TriggerEventSource;
  controller: TriggersController;
}

function EventSourceCard({ source, controller, onEdit, onDelete }: EventSourceCardProps) {
  const t = useMessages();
  // Each card follows its own saving, so toggling one source doesn't block the others.
  const [isSaving, follow] = useSaving();
  const { id, name, url, enabled, targetType, sessionId } = source;
  const TargetIcon = targetType === 'project' ? Folder : Bot;
  // The icon shows the present state, as the button's text does: Play means enabled. Only the
  // tooltip names what a click would do.
  const StatusIcon = enabled ? Play : Pause;
  // While a toggle is being saved, further clicks are dropped in the handler instead of by
  // disabling the button, which would take the keyboard focus from it. The undefined leaves
  // aria-busy out altogether when nothing is saved. An empty last status shows as a dash, and a
  // time that can't be formatted as never received. The source's name is part of the buttons'
  // labels, since the same buttons recur on each card.
  return (
    <article
      data-testid={`event-source-card-${id}`}
      aria-label={name}
      className="flex min-w-none flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel shadow-sm"
    >
      <div className="flex items-center justify-between gap-item-gap">
        <Badge variant="info" size="2xs">
          {t(source.sourceType === 'websocket' ? 'triggers.sourceTypeWs' : 'triggers.sourceTypeRss')}
        </Badge>
        <button
          type="button"
          data-testid={`toggle-event-source-${id}`}
          title={t(enabled ? 'triggers.togglePause' : 'triggers.toggleEnable')}
          aria-label={`${t(enabled ? 'triggers.statusEnabled' : 'triggers.statusPaused')}: ${name}`}
          aria-busy={isSaving || undefined}
          onClick={() => isSaving || follow(controller.toggleEventSource(source))}
          className={mergeClasses(
            `flex items-center gap-control-tight rounded-full border px-card-pad-sm py-micro font-medium text-2xs
             outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring`,
            enabled
              ? 'border-success/veil bg-success/wash text-success-foreground-aa hover:border-success'
              : 'border-border-subtle bg-muted/subtle text-muted-foreground hover:border-border',
          )}
        >
          {isSaving ? (
            <LoaderCircle aria-hidden className="size-icon-2xs animate-spin" />
          ) : (
            <StatusIcon aria-hidden className="size-icon-2xs" />
          )}
          {t(enabled ? 'triggers.statusEnabled' : 'triggers.statusPaused')}
        </button>
      </div>
      <div className="flex min-w-none flex-col gap-micro">
        <h3 title={name} className="truncate font-semibold text-base">
          {name}
        </h3>
        <p title={url} className="truncate font-mono text-2xs text-muted-foreground">
          {url}
        </p>
      </div>
      <div className="flex min-w-none gap-control-tight">
        <Badge variant="outline" size="2xs" className="shrink-0">
          <TargetIcon aria-hidden className="size-icon-2xs" />
          {t(targetType === 'project' ? 'triggers.scopeProject' : 'triggers.scopeAssistant')}
        </Badge>
        <Badge variant="secondary" size="2xs" title={sessionId} className="min-w-none font-mono">
          <span className="truncate">{sessionId}</span>
        </Badge>
      </div>
      <dl className="flex flex-col gap-stack rounded-lg bg-muted/subtle px-card-compact py-card-pad-sm text-xs">
        <Fact label={t('triggers.lastStatus')}>{source.lastStatus || '—'}</Fact>
        <Fact label={t('triggers.lastEventAt')}>
          {formatTriggerTime(source.lastEventAtUnixMs) ?? t('triggers.neverEventReceived')}
        </Fact>
      </dl>
      <footer className="-mb-stack mt-auto flex justify-end gap-stack">
        <Button
          variant="ghost"
          size="xs"
          testid={`edit-event-source-${id}`}
          aria-label={`${t('triggers.editEventSource')}: ${name}`}
          onClick={() => onEdit(source)}
        >
          <Pencil aria-hidden />
          {t('triggers.editEventSource')}
        </Button>
        <Button
          variant="destructive-ghost"
          size="xs"
          testid={`delete-event-source-${id}`}
          aria-label={`${t('triggers.deleteTrigger')}: ${name}`}
          onClick={() => onDelete(source)}
        >
          <Trash2 aria-hidden />
          {t('triggers.deleteTrigger')}
        </Button>
      </footer>
    </article>
  );
}

interface EventsPanelProps extends EventSourceActions {
  controller: TriggersController;
  isConnected: boolean;
  /**
   * Called here only by the button of the empty list, which is disabled without a connection.
   */
  onCreate(): void;
}

/**
 * The rest props are exactly onEdit and onDelete; a prop added to the panel without being named
 * here would reach each card as well.
 */
export function EventsPanel({ controller, isConnected, onCreate, ...actions }: EventsPanelProps) {
  const t = useMessages();
  const texts = useTriggerTexts();
  // The items are missing until they are read. An error doesn't exclude items: if both are there,
  // the cards stay below the error.
  const { value: items, error } = useStore(controller.eventSources);
  // An empty list next to an error isn't taken as proof that there are no sources, so the
  // invitation stays away. Missing items aren't empty either, as undefined === 0 is false.
  const isEmpty = items?.length === 0 && !error;
  // The count appears as soon as there is a list, even for 0 items, since an empty array is
  // truthy. In the grid a column is at least 18rem wide, but min(100%, 18rem) lets it shrink with
  // a narrower panel: at 15rem the one column takes 15rem instead of overflowing. The auto-fill
  // keeps empty columns, so a lone card in a wide panel doesn't stretch across it.
  return (
    <>
      <PanelBar
        title={t('triggers.eventsTitle')}
        help={t('triggers.eventsNotice')}
        badge={
          <Badge variant="outline" size="2xs" testid="events-status-badge">
            {t('triggers.eventsBadge')}
          </Badge>
        }
        note={items && texts.channelCount(items.length)}
      />
      <ListState items={items} error={error} isConnected={isConnected} onRetry={controller.retry} />
      {isEmpty && (
        <EmptyState
          testid="event-sources-empty"
          icon={Radio}
          heading={t('triggers.emptyEventsTitle')}
          hint={t('triggers.emptyEventsBody')}
        >
          <Button
            size="sm"
            testid="empty-create-event-source-button"
            disabled={!isConnected}
            onClick={onCreate}
          >
            <Plus aria-hidden />
            {t('triggers.createEventSource')}
          </Button>
        </EmptyState>
      )}
      {items && items.length > 0 && (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-panel">
          {items.map((source) => (
            <EventSourceCard key={source.id} source={source} controller={controller} {...actions} />
          ))}
        </div>
      )}
    </>
  );
}
