import { join } from 'node:path';
import { messageOf } from '../../shared/api/failure';
import type { JsonRecord } from '../../shared/api/json_record';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import type { CreateTriggerInput, ScheduledTrigger } from '../../shared/api/trigger_records';
import type { ChatService } from '../chat/chat_service';
import { startTurn, type TurnParts } from '../chat/start_turn';
import { Refusal } from '../common/refusal';
import type { ProjectStore } from '../projects/project_store';
import type { QueueService } from '../queue/queue_service';
import { nextDueTime } from '../schedules/schedule_expression';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';

interface Parts extends TurnParts {
  chats: ChatService;
  projects: ProjectStore;
  queues: QueueService;
  sessions: SessionStore;
  teams: { find(id: string): object | undefined };
  /** The conversation with the lead of a project group, and the lead's model; null where the id names no group. */
  findLeadConversation(id: string): TriggerTarget | null;
  awaitArrival(session: SessionRecord, text: unknown): Promise<unknown> | undefined;
}

interface TriggerTarget {
  session: SessionRecord;
  model?: JsonRecord;
}

/** Prompts beyond these are dropped while the agent is still busy with earlier ones. */
const MOST_WAITING = 3;

type StoredTrigger = ScheduledTrigger & CreateTriggerInput & { nextTriggerAtUnixMs: number };

/** Prompts that go to a project's session or to the assistant when they are due. */
export class TriggerService {
  private readonly triggers: JsonList<StoredTrigger>;

  constructor(
    folder: string,
    private readonly daemon: Parts,
  ) {
    this.triggers = new JsonList(join(folder, 'triggers.json'), {
      noun: { zh: '触发器', en: 'Trigger' },
      idOf: ({ id }) => id,
    });
    // Triggers that came due while no daemon ran still run, once.
    this.reschedule((trigger) => !isDue(trigger, Date.now()));
    // Earlier forms offered projects whose conversations no screen shows. Nobody has read what came of it.
    for (const { id, targetScope, targetProjectId } of this.triggers.items) {
      if (targetScope === 'project' && daemon.projects.has(targetProjectId ?? ''))
        followUp(() => this.pause(id));
    }
  }

  reschedule(isWanted: (trigger: StoredTrigger) => boolean = () => true): void {
    for (const trigger of this.triggers.items.filter(isWanted)) {
      const planned = trigger.nextTriggerAtUnixMs || undefined;
      followUp(() => this.triggers.put(withNextTime(trigger, planned)));
    }
  }

  list(): readonly StoredTrigger[] {
    return this.triggers.items;
  }

  save(input: CreateTriggerInput, id: string | null): StoredTrigger {
    const { teams, projects } = this.daemon;
    const projectId = input.targetProjectId ?? '';
    if (input.targetScope === 'project' && !teams.find(projectId)) projects.require(projectId);
    const stored = id === null ? { id: newId('trg') } : this.triggers.require(id);
    return this.triggers.put(withNextTime({ ...stored, ...input }));
  }

  toggle(id: string): StoredTrigger {
    const trigger = this.triggers.require(id);
    return this.triggers.put(withNextTime({ ...trigger, enabled: !trigger.enabled }));
  }

  remove(id: string): void {
    const trigger = this.triggers.require(id);
    this.triggers.removeWhere((other) => other === trigger);
  }

  runDue(now: number): void {
    for (const trigger of this.triggers.items) {
      if (!isDue(trigger, now)) continue;
      followUp(() => void this.run(this.triggers.put(withNextTime(trigger)).id, true).catch(console.error));
    }
  }

  /** The reason that keeps a trigger from starting stands in its record, too: mostly nobody is there to be told. */
  async run(id: string, isTimed = false): Promise<StoredTrigger> {
    let trigger = this.triggers.require(id);
    try {
      await this.daemon.awaitArrival(this.findTarget(trigger).session, trigger.prompt);
      trigger = this.triggers.require(id);
      this.send(trigger, isTimed);
    } catch (error) {
      const failure = { lastErrorMessage: messageOf(error), lastErrorAtUnixMs: Date.now() };
      followUp(() => this.triggers.put({ ...this.triggers.require(id), ...failure }));
      throw error;
    }
    const { lastErrorMessage: _message, lastErrorAtUnixMs: _at, ...started } = trigger;
    return this.triggers.put({ ...started, lastTriggerAtUnixMs: Date.now() });
  }

  private send(trigger: StoredTrigger, isTimed: boolean): void {
    const { chats, queues } = this.daemon;
    const { session, model } = this.findTarget(trigger);
    if (isTimed && this.isUnanswered(trigger, session))
      throw new Refusal('aborted', {
        zh: '上一次的提示还没有处理完。',
        en: 'Its last prompt is still being worked on.',
      });
    const message = { text: trigger.prompt, attachmentIds: [], isUnattended: isTimed, isJob: true };
    if (!chats.isBusy(session)) startTurn(this.daemon, session, message, model);
    else if (queues.state(session).items.length < MOST_WAITING) queues.enqueue(session, message);
    else
      throw new Refusal('resource_exhausted', {
        zh: `已有 ${MOST_WAITING} 条消息在排队。`,
        en: `${MOST_WAITING} messages are waiting already.`,
      });
  }

  /** Another one of the same would only do the work twice. */
  private isUnanswered({ prompt }: StoredTrigger, session: SessionRecord): boolean {
    const { chats, queues, sessions } = this.daemon;
    // Messages that a stopped turn has left don't go out by themselves, and would hold this one back for ever.
    const waits = queues.state(session).items.some(({ content }) => content === prompt);
    if (waits && queues.goesOn(session)) return true;
    const latest = sessions.history(session).messages.findLast(({ role }) => role === 'user');
    return chats.isBusy(session) && latest?.content === prompt;
  }

  /** The group is gone: its triggers wait for another target. */
  forget({ id }: { id: string }): void {
    for (const trigger of this.triggers.items) if (trigger.targetProjectId === id) this.pause(trigger.id);
  }

  private pause(id: string): void {
    if (this.triggers.require(id).enabled) this.toggle(id);
  }

  private findTarget({ name, targetScope, targetProjectId }: StoredTrigger): TriggerTarget {
    const { projects, sessions } = this.daemon;
    const wantedId = targetScope === 'project' ? (targetProjectId ?? '') : null;
    const lead = wantedId === null ? null : this.daemon.findLeadConversation(wantedId);
    if (lead) return lead;
    const projectId = wantedId === null ? ASSISTANT_PROJECT_ID : projects.require(wantedId).id;
    return { session: sessions.list(projectId).at(-1) ?? sessions.create(projectId, name) };
  }
}

function expressionOf({
  scheduleType,
  intervalMinutes,
  dailyTime,
  cronExpression,
}: CreateTriggerInput): string {
  if (scheduleType === 'interval') return `schedule:interval:${intervalMinutes}m`;
  return scheduleType === 'daily' ? `schedule:daily:${dailyTime}` : `schedule:cron:${cronExpression}`;
}

const isDue = ({ nextTriggerAtUnixMs: next }: StoredTrigger, now: number): boolean => next > 0 && next <= now;

/** 0 stands for never. */
function withNextTime(trigger: ScheduledTrigger & CreateTriggerInput, planned?: number): StoredTrigger {
  const next = nextDueTime(expressionOf(trigger), trigger.timeZoneId, { planned });
  return { ...trigger, nextTriggerAtUnixMs: (trigger.enabled && next) || 0 };
}
