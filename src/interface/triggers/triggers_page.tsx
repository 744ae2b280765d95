/*
 * Shows three tabs, for schedules, event channels and message channels, and owns the dialogs that
 * the first two open. The panels get the controller and report wishes through callbacks; the page
 * answers by setting `dialog` or `confirmation`, and the dialogs then call the controller. Records
 * live in the controller's stores, while the page's own state covers just the chosen tab, what is
 * open and whether a save is running.
 */
import { useStore } from '@nanostores/react';
import { Clock, Layers, type LucideIcon, Plus, Radio } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import type { ScheduledTrigger, TriggerEventSource } from '../../shared/api/trigger_records';
import { listAssistantSessions } from '../data/session_operations';
import {
  createEventSource,
  createTrigger,
  deleteEventSource,
  deleteTrigger,
  fireTrigger,
  listEventSources,
  listTriggers,
  toggleEventSource,
  toggleTrigger,
  updateEventSource,
  updateTrigger,
} from '../data/trigger_operations';
import { Button } from '../design/button';
import { ConfirmDialog } from '../design/confirm_dialog';
import { FormDialog } from '../design/form_dialog';
import { notify } from '../design/notify';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../design/tabs';
import { keepToastsBelow } from '../design/toasts_place';
import { daemonStatus } from '../stores/daemon_status_store';
import { formatMessage, useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import { ChannelSettingsButton, ChannelsPanel } from './channels_panel';
import { EventSourceDialog } from './event_source_dialog';
import { EventsPanel } from './events_panel';
import { listGroupProjects } from './group_projects';
import { ScheduledPanel } from './scheduled_panel';
import { ScheduledTriggerDialog } from './scheduled_trigger_dialog';
import { readLocalTimezone } from './trigger_times';
import { createTriggersController, type TriggersClient } from './triggers_controller';

/**
 * The order here is the order on screen. `as const` keeps the ids as literals, from which `TabId`
 * is derived, while `satisfies` still checks each title against the known message keys.
 */
const TABS = [
  { id: 'scheduled', testid: 'tab-scheduled-tasks', icon: Clock, titleKey: 'triggers.tabScheduled' },
  { id: 'events', testid: 'tab-event-channels', icon: Radio, titleKey: 'triggers.tabEvents' },
  { id: 'channels', testid: 'tab-message-channels', icon: Layers, titleKey: 'triggers.tabChannels' },
] as const satisfies readonly { id: string; testid: string; icon: LucideIcon; titleKey: MessageKey }[];

/**
 * Built once, outside the component, since it holds no state. `listProjects` is filled by
 * `listGroupProjects`, so the targets on offer are what that function lists.
 */
const client: TriggersClient = {
  listTriggers,
  createTrigger,
  updateTrigger,
  toggleTrigger,
  fireTrigger,
  deleteTrigger,
  listEventSources,
  createEventSource,
  updateEventSource,
  toggleEventSource,
  deleteEventSource,
  listProjects: listGroupProjects,
  listAssistantSessions,
};

type TabId = (typeof TABS)[number]['id'];

/** The dialog on show; without a record it makes a new one. */
type OpenDialog =
  | { kind: 'trigger'; record: ScheduledTrigger | null }
  | { kind: 'event-source'; record: TriggerEventSource | null };

/** An action that waits for the user's agreement. */
interface Confirmation {
  /**
   * Used twice in the dialog: as its title and as the label of the confirming button.
   */
  action: string;
  question: string;
  /**
   * The result isn't awaited. The controller's `act` catches a failed action and notifies the user
   * itself, so an action passed here must deal with its own failure.
   */
  confirm(): void;
}

/**
 * The ids built here must match the `id` and `aria-controls` of the tab triggers below; otherwise
 * assistive technology loses the link between a tab and its panel.
 */
function Panel({ id, children }: { id: TabId; children: ReactNode }) {
  return (
    <TabsContent
      value={id}
      id={`triggers-panel-${id}`}
      aria-labelledby={`triggers-tab-${id}`}
      className="flex flex-col gap-card-gap"
    >
      {children}
    </TabsContent>
  );
}

/** The schedules and event sources by which work begins without the user. */
export function TriggersPage() {
  const t = useMessages();
  const status = useStore(daemonStatus);
  // A status that isn't known yet counts as connected, so the buttons don't start out disabled
  // while the first status is on its way.
  const isConnected = !status || status.state === 'connected';
  // The initializer runs once for a mounted page. Calling `createTriggersController` directly in
  // the render would make new, empty lists each time.
  const [controller] = useState(() => createTriggersController({ client, notify, formatMessage }));
  const localTimezone = readLocalTimezone();
  const [tab, setTab] = useState<TabId>('scheduled');
  // Holds the record as it was when the user clicked, so later reads don't alter a form that is
  // being filled in. On saving, the controller applies the edit to the latest stored record.
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // One flag serves both forms, as at most one of them is open.
  const [isSaving, setSaving] = useState(false);
  const [confirmation, setConfirmation] = useState<Confirmation | null>(null);
  // Subscribed here and not in the dialogs, so both reads behind the targets stay in use while the
  // page is mounted, whichever tab is shown.
  const targets = useStore(controller.targets);
  // `start` returns its own stop function, which React runs as the cleanup. Without it the timer
  // would go on reading after the page is gone.
  useEffect(() => controller.start(), [controller]);

  // With null the form is taken out of the tree, so its fields don't carry over to the next
  // opening.
  const closeDialog = () => setDialog(null);
  // Wraps a save so that `isSaving` is true for as long as it runs, and hands the answer on to the
  // form: null for success, otherwise the text to show. It has no `catch` because the controller's
  // saves turn a refused request into such a text; a function that rejects instead would leave the
  // flag set. The comma in `<Form,>` keeps the type parameter from being parsed as a JSX tag.
  const holdDialog =
    <Form,>(save: (form: Form) => Promise<string | null>) =>
    async (form: Form) => {
      setSaving(true);
      const failure = await save(form);
      setSaving(false);
      return failure;
    };
  const askForTrigger = () => {
    setDialog({ kind: 'trigger', record: null });
  };
  // The read isn't awaited: the form opens at once with the targets known so far, and newer ones
  // reach it through the `targets` store.
  const askForEventSource = () => {
    controller.readTargets();
    setDialog({ kind: 'event-source', record: null });
  };

  // Radix-style tabs report the chosen value as a plain string, so it is looked up in `TABS` to
  // get a `TabId`; an unknown value leads to the schedules. Each tab has its own button beside the
  // list, and the two for creating are disabled without a connection.
  return (
    <div className="mx-auto flex w-full max-w-wide flex-1 flex-col gap-panel">
      <h1 className="sr-only">{t('triggers.title')}</h1>
      <Tabs
        value={tab}
        onValueChange={(value) => setTab(TABS.find(({ id }) => id === value)?.id ?? 'scheduled')}
        className="flex-1 gap-panel"
      >
        <div ref={keepToastsBelow} className="flex flex-wrap items-center justify-between gap-item-gap">
          <TabsList aria-label={t('triggers.title')}>
            {TABS.map(({ id, testid, icon: Icon, titleKey }) => (
              <TabsTrigger
                key={id}
                value={id}
                id={`triggers-tab-${id}`}
                aria-controls={`triggers-panel-${id}`}
                aria-current={id === tab ? 'page' : undefined}
                testid={testid}
              >
                <Icon aria-hidden />
                {t(titleKey)}
              </TabsTrigger>
            ))}
          </TabsList>
          {tab === 'scheduled' && (
            <Button size="sm" testid="create-trigger-button" disabled={!isConnected} onClick={askForTrigger}>
              <Plus aria-hidden />
              {t('triggers.createTrigger')}
            </Button>
          )}
          {tab === 'events' && (
            <Button
              size="sm"
              testid="create-event-source-button"
              disabled={!isConnected}
              onClick={askForEventSource}
            >
              <Plus aria-hidden />
              {t('triggers.createEventSource')}
            </Button>
          )}
          {tab === 'channels' && <ChannelSettingsButton />}
        </div>
        <Panel id="scheduled">
          <ScheduledPanel
            controller={controller}
            localTimezone={localTimezone}
            isConnected={isConnected}
            onCreate={askForTrigger}
            onEdit={(record) => setDialog({ kind: 'trigger', record })}
            onDelete={({ id }) =>
              setConfirmation({
                action: t('triggers.deleteTrigger'),
                question: t('triggers.deleteConfirm'),
                // Keeps just the id, since the controller needs nothing else to delete the entry
                // and remove it from the list.
                confirm: () => controller.deleteTrigger(id),
              })
            }
          />
        </Panel>
        <Panel id="events">
          <EventsPanel
            controller={controller}
            isConnected={isConnected}
            onCreate={askForEventSource}
            onEdit={(record) => setDialog({ kind: 'event-source', record })}
            onDelete={({ id }) =>
              setConfirmation({
                action: t('triggers.deleteEventSource'),
                question: t('triggers.deleteEventSourceConfirm'),
                // Works as for a schedule, but on the list of event sources.
                confirm: () => controller.deleteEventSource(id),
              })
            }
          />
        </Panel>
        <Panel id="channels">
          <ChannelsPanel />
        </Panel>
      </Tabs>
      <FormDialog open={dialog !== null} isSaving={isSaving} onClose={closeDialog}>
        {dialog?.kind === 'trigger' && (
          <ScheduledTriggerDialog
            trigger={dialog.record}
            projects={targets.projects}
            isRead={targets.isRead}
            localTimezone={localTimezone}
            onSave={holdDialog(controller.saveTrigger)}
            onClose={closeDialog}
          />
        )}
        {dialog?.kind === 'event-source' && (
          <EventSourceDialog
            source={dialog.record}
            {...targets}
            onSave={holdDialog(controller.saveEventSource)}
            onClose={closeDialog}
          />
        )}
      </FormDialog>
      {confirmation && (
        <ConfirmDialog
          title={confirmation.action}
          question={confirmation.question}
          action={confirmation.action}
          testids={{ dialog: 'confirm-dialog', confirm: 'confirm-button' }}
          onConfirm={() => {
            // The action is started and the question closes at once. The entry stays in the list
            // until the daemon has answered, and success or failure appears as a notice.
            confirmation.confirm();
            setConfirmation(null);
          }}
          onClose={() => setConfirmation(null)}
        />
      )}
    </div>
  );
}

/**
 * The same component as the named export, which the browser test imports.
 */
export default TriggersPage;
