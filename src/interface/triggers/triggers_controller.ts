import { computed } from 'nanostores';
import { recordOf } from '../../shared/api/json_record';
import type { Project } from '../../shared/api/project_records';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import type {
  CreateEventSourceInput,
  CreateTriggerInput,
  ScheduledTrigger,
  ToggleInput,
  TriggerEventSource,
  UpdateEventSourceInput,
  UpdateTriggerInput,
} from '../../shared/api/trigger_records';
import { formatErrorMessage } from '../design/notify';
import { createLiveRead } from '../stores/live_read';
import { createRecordList } from '../stores/record_list';
import type { FormatMessage } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';

export interface TriggersClient {
  listTriggers(): Promise<ScheduledTrigger[]>;
  createTrigger(input: CreateTriggerInput): Promise<{ id: string }>;
  updateTrigger(input: UpdateTriggerInput): Promise<{ id: string }>;
  toggleTrigger(id: string): Promise<unknown>;
  fireTrigger(id: string): Promise<unknown>;
  deleteTrigger(id: string): Promise<unknown>;
  listEventSources(): Promise<TriggerEventSource[]>;
  createEventSource(input: CreateEventSourceInput): Promise<{ id: string }>;
  updateEventSource(input: UpdateEventSourceInput): Promise<{ id: string }>;
  toggleEventSource(input: ToggleInput): Promise<unknown>;
  deleteEventSource(id: string): Promise<unknown>;
  listProjects(): Promise<Project[]>;
  listAssistantSessions(): Promise<AssistantSessionSummary[]>;
}

interface TriggersSurroundings {
  client: TriggersClient;
  notify: { success(message: string): unknown; error(message: string): unknown };
  formatMessage: FormatMessage;
}

/** How long the daemon is given to note a run that was due. */
const RUN_MS = 1500;
/** The longest wait for news of the schedules. */
const LONGEST_WAIT_MS = 60 * 60_000;

/** How long the times of the runs hold: until the next one. Nothing when none is planned. */
function untilNextRun(triggers: readonly ScheduledTrigger[]): number | null {
  const planned = triggers.flatMap(({ enabled, nextTriggerAtUnixMs }) =>
    enabled && nextTriggerAtUnixMs ? nextTriggerAtUnixMs - Date.now() : [],
  );
  if (planned.length === 0) return null;
  // A run that is long overdue isn't waited for in haste.
  const waits = planned.map((wait) => (wait > -RUN_MS ? wait + RUN_MS : 10 * RUN_MS));
  return Math.min(...waits, LONGEST_WAIT_MS);
}

/** The places to which prompts can go. */
export interface TriggerTargets {
  projects: readonly Project[];
  assistantSessions: readonly AssistantSessionSummary[];
  /** Until then, that there are none says nothing. */
  isRead: boolean;
}

/** A record is stored whole, so an edit is made to it as it is by then: another window may have changed the rest. */
interface Edit<Stored, Input> {
  isEdit: true;
  edited: Stored;
  applyTo(latest: Stored): Input;
}

export type TriggerSubmission =
  { isEdit: false; data: CreateTriggerInput } | Edit<ScheduledTrigger, UpdateTriggerInput>;
export type EventSourceSubmission =
  { isEdit: false; data: CreateEventSourceInput } | Edit<TriggerEventSource, UpdateEventSourceInput>;

/** A record that has been deleted meanwhile is sent as it was, for the daemon to refuse. */
async function applyEdit<Stored extends { id: string }, Input>(
  { edited, applyTo }: Edit<Stored, Input>,
  list: () => Promise<Stored[]>,
): Promise<Input> {
  return applyTo((await list()).find(({ id }) => id === edited.id) ?? edited);
}

/** The triggers screen: its lists and what the user does with their entries. */
export function createTriggersController({ client, notify, formatMessage }: TriggersSurroundings) {
  const triggers = createRecordList({ zh: '定时任务', en: 'the schedules' }, client.listTriggers);
  const eventSources = createRecordList(
    { zh: '事件通道', en: 'the event channels' },
    client.listEventSources,
  );
  const projects = createLiveRead({ zh: '项目', en: 'the projects' }, client.listProjects);
  const assistantSessions = createLiveRead(
    { zh: '助手会话', en: 'the assistant’s conversations' },
    client.listAssistantSessions,
  );

  /** Tells how an action ended; answers whether it went well. */
  async function act(
    work: () => Promise<void>,
    success: MessageKey | null,
    failure: MessageKey,
  ): Promise<boolean> {
    try {
      await work();
    } catch (error) {
      notify.error(formatErrorMessage(error, formatMessage(failure)));
      // The daemon may have done it all the same.
      void triggers.read();
      void eventSources.read();
      return false;
    }
    if (success) notify.success(formatMessage(success));
    return true;
  }

  /** For a form, which tells itself why it wasn't saved: answers that, and null when all went well. */
  async function save(
    work: () => Promise<unknown>,
    list: typeof triggers | typeof eventSources,
    success: MessageKey,
  ) {
    try {
      await work();
    } catch (error) {
      void list.read();
      return formatErrorMessage(error, formatMessage('triggers.saveFailed'));
    }
    notify.success(formatMessage(success));
    await list.read();
    return null;
  }

  return {
    triggers: triggers.live,
    eventSources: eventSources.live,
    targets: computed(
      [projects.live, assistantSessions.live],
      (known, sessions): TriggerTargets => ({
        projects: known.value ?? [],
        assistantSessions: sessions.value ?? [],
        isRead: known.value !== null && sessions.value !== null,
      }),
    ),

    /** Reads the schedules after each run. */
    start(): () => void {
      let timer: ReturnType<typeof setTimeout> | undefined;
      let isStopped = false;
      function plan(): void {
        clearTimeout(timer);
        const wait = isStopped ? null : untilNextRun(triggers.known.get().value ?? []);
        // An answer with nothing new in it tells no subscriber, so the next read is planned here, too.
        if (wait !== null) timer = setTimeout(() => void triggers.read().then(plan), wait);
      }
      const stopFollowing = triggers.live.subscribe(plan);
      return () => {
        isStopped = true;
        stopFollowing();
        clearTimeout(timer);
      };
    },

    retry(): void {
      void triggers.retry();
      void eventSources.retry();
    },

    /** For a form that lets the user choose one: conversations begin while the screen is open. */
    readTargets(): void {
      void projects.read();
      void assistantSessions.read();
    },

    saveTrigger: (submission: TriggerSubmission): Promise<string | null> =>
      save(
        async () =>
          submission.isEdit
            ? client.updateTrigger(await applyEdit(submission, client.listTriggers))
            : client.createTrigger(submission.data),
        triggers,
        'triggers.saveSuccess',
      ),

    toggleTrigger: ({ id, enabled }: ScheduledTrigger) =>
      act(
        async () => {
          // The daemon only turns it over, which would undo the same choice of another window.
          const latest = (await client.listTriggers()).find((trigger) => trigger.id === id);
          if (latest && latest.enabled !== enabled) triggers.put(latest);
          else triggers.patch(id, { enabled: !enabled, ...recordOf(await client.toggleTrigger(id)) });
        },
        null,
        'triggers.toggleFailed',
      ),

    async fireTrigger(id: string): Promise<void> {
      const isFired = await act(
        async () => void (await client.fireTrigger(id)),
        'triggers.firedSuccess',
        'triggers.fireFailed',
      );
      if (isFired) await triggers.read();
    },

    deleteTrigger: (id: string) =>
      act(
        async () => {
          await client.deleteTrigger(id);
          triggers.remove(id);
        },
        'triggers.deleteSuccess',
        'triggers.deleteFailed',
      ),

    saveEventSource: (submission: EventSourceSubmission): Promise<string | null> =>
      save(
        async () =>
          submission.isEdit
            ? client.updateEventSource(await applyEdit(submission, client.listEventSources))
            : client.createEventSource(submission.data),
        eventSources,
        'triggers.eventSourceSaved',
      ),

    toggleEventSource({ id, enabled: wasEnabled }: TriggerEventSource): Promise<boolean> {
      const enabled = !wasEnabled;
      return act(
        async () =>
          eventSources.patch(id, { enabled, ...recordOf(await client.toggleEventSource({ id, enabled })) }),
        'triggers.eventSourceToggleSuccess',
        'triggers.toggleFailed',
      );
    },

    deleteEventSource: (id: string) =>
      act(
        async () => {
          await client.deleteEventSource(id);
          eventSources.remove(id);
        },
        'triggers.eventSourceDeleted',
        'triggers.deleteFailed',
      ),
  };
}

export type TriggersController = ReturnType<typeof createTriggersController>;
