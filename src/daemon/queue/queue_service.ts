import type { QueueConsumptionMode } from '../../shared/api/sessions/queue_records';
import { chooseSessionModel } from '../agents/agent_model';
import type { AgentStore } from '../agents/agent_store';
import type { AttachmentStore } from '../attachments/attachment_store';
import { type ChatMessage, joinMessages, readMessage, replaceText } from '../chat/chat_message';
import type { ChatService, EndedTurn } from '../chat/chat_service';
import { notFound, Refusal } from '../common/refusal';
import type { ModelTarget } from '../models/choose_model';
import type { ProviderStore } from '../providers/provider_store';
import type { SessionRecord } from '../sessions/session_records';
import type { SpaceSettings } from '../settings/space_settings';
import { followUp } from '../state/follow_up';
import { newId } from '../state/new_id';
import type { EventHub } from '../wire/event_hub';
import type { Queue, QueueItem, QueueStore } from './queue_store';

/** Long enough for the user to see that the next message is on its way. */
const DELIVERY_PAUSE_MS = 400;

type NewItem = ChatMessage & Partial<Pick<QueueItem, 'degradedFromSteer' | 'sourceSteerId' | 'target'>>;

interface Services {
  agents: AgentStore;
  chats: ChatService;
  attachments: AttachmentStore;
  providers: ProviderStore;
  settings: SpaceSettings;
  events: EventHub;
  /** Refuses what would begin new work where the user has switched that off. */
  refuseNewWork(session: SessionRecord): void;
}

/** Keeps the messages that wait for the agent and gives them to it when its turn has ended. */
export class QueueService {
  constructor(
    private readonly services: Services,
    private readonly store: QueueStore,
  ) {}

  state(session: SessionRecord): Queue {
    return this.store.of(session);
  }

  /** Fails as long as it can't be written down. */
  save(): void {
    this.store.save();
  }

  /** Those that wait until somebody lets them go on. */
  held(): readonly Queue[] {
    return this.store.held();
  }

  hasWaiting(session: SessionRecord): boolean {
    return this.state(session).items.length > 0;
  }

  /** Something waits and goes out by itself. What a stopped turn has left doesn't: whoever speaks now is answered first. */
  goesOn(session: SessionRecord): boolean {
    return this.hasWaiting(session) && !this.state(session).frozen;
  }

  enqueue(session: SessionRecord, item: NewItem): QueueItem {
    this.services.refuseNewWork(session);
    const added = this.createItem(session, item);
    const { items } = this.change(session, (queue) => ({ items: [...queue.items, added] }));
    this.deliverSoon(session);
    return items.at(-1) ?? added;
  }

  private createItem(session: SessionRecord, item: NewItem): QueueItem {
    return {
      queueItemId: newId('que'),
      status: 'pending',
      position: 0,
      content: item.text,
      attachmentIds: item.attachmentIds,
      ...(item.contentParts && { contentParts: item.contentParts }),
      holdReason: null,
      degradedFromSteer: item.degradedFromSteer ?? false,
      sourceSteerId: item.sourceSteerId ?? null,
      target: this.findTarget(session, item.target),
      createdAtUnixMs: Date.now(),
      ...(item.origin && { origin: item.origin }),
      ...(item.isUnattended && { isUnattended: true }),
      ...(item.isJob && { isJob: true }),
    };
  }

  /** A message that names no model is for the one that is answering; an agent takes it with the model that it has then. */
  private findTarget(session: SessionRecord, named?: ModelTarget): ModelTarget {
    if (named?.groupId || named?.modelId) return named;
    const latest = this.isOfAgent(session)
      ? undefined
      : this.services.chats.latestTurn(session)?.turn.chosen.target;
    return latest ?? { groupId: null, providerInstanceId: null, modelId: null };
  }

  private isOfAgent({ projectId }: SessionRecord): boolean {
    return this.services.agents.has(projectId);
  }

  /** Whether a message for the target would be answered by the model now. */
  private leadsTo(session: SessionRecord, target: ModelTarget, wanted: ModelTarget): boolean {
    try {
      const { model } = chooseSessionModel(this.services, session, target);
      return model.modelId === wanted.modelId && model.providerInstanceId === wanted.providerInstanceId;
    } catch {
      return false;
    }
  }

  cancel(session: SessionRecord, queueItemId: string): object {
    const item = this.requirePending(session, queueItemId);
    this.change(session, ({ items }) => ({ items: items.filter((other) => other !== item) }));
    return { ...item, status: 'canceled' };
  }

  edit(session: SessionRecord, queueItemId: string, content: string): QueueItem {
    const item = this.requirePending(session, queueItemId);
    const { contentParts } = item;
    const edited = {
      ...item,
      content,
      ...(contentParts && { contentParts: replaceText(contentParts, content) }),
    };
    this.change(session, ({ items }) => ({
      items: items.map((other) => (other === item ? edited : other)),
    }));
    return edited;
  }

  /** Holds the next message, in merge mode all of them, for a turn that the caller starts itself. */
  reserve(session: SessionRecord): QueueItem[] {
    const queue = this.state(session);
    const pending = queue.items.filter((item) => item.status === 'pending');
    const next = queue.consumptionMode === 'merge' ? pending : pending.slice(0, 1);
    const reserved = next.map((item) => ({ ...item, status: 'delivering' as const }));
    this.note(session, ({ items }) => ({
      items: items.map(
        (item) => reserved.find(({ queueItemId }) => queueItemId === item.queueItemId) ?? item,
      ),
    }));
    return reserved;
  }

  release(session: SessionRecord, queueItemIds: readonly string[], reason: string): Queue {
    return this.note(session, ({ items }) => ({
      items: items.map((item) =>
        queueItemIds.includes(item.queueItemId) ? { ...item, status: 'pending', holdReason: reason } : item,
      ),
    }));
  }

  /** Takes out the messages that a turn is about to answer. */
  consume(session: SessionRecord, queueItemIds: readonly string[]): void {
    if (queueItemIds.length > 0) this.remove(session, queueItemIds);
  }

  setMode(session: SessionRecord, mode: QueueConsumptionMode): Queue {
    return this.change(session, () => ({ consumptionMode: mode }));
  }

  /** Puts the named messages first, in the order given; the others keep theirs. */
  reorder(session: SessionRecord, orderedIds: readonly string[]): Queue {
    const rank = (item: QueueItem) => {
      const index = orderedIds.indexOf(item.queueItemId);
      return index === -1 ? orderedIds.length : index;
    };
    return this.change(session, ({ items }) => ({
      items: items.toSorted((left, right) => rank(left) - rank(right)),
    }));
  }

  /** `named` is the model that the user has chosen by now, perhaps since the one before had failed. */
  resume(session: SessionRecord, named: ModelTarget): Queue {
    this.services.refuseNewWork(session);
    const targetOf = ({ target }: QueueItem) =>
      named.modelId === null || this.leadsTo(session, target, named) ? target : named;
    const queue = this.note(session, ({ items }) => ({
      frozen: false,
      frozenReason: null,
      items: items.map((item) => ({ ...item, holdReason: null, target: targetOf(item) })),
    }));
    this.deliverSoon(session);
    return queue;
  }

  /** For whoever was told that it can't go on. */
  announceWaiting(session: SessionRecord): void {
    if (this.hasWaiting(session)) this.announce(session);
  }

  /** Messages that wait stay until somebody lets them go on. */
  hold(session: SessionRecord): void {
    if (this.hasWaiting(session)) this.freeze(session, 'turn_stopped');
  }

  drop(session: SessionRecord): void {
    this.note(session, () => ({ items: [] }));
  }

  /** Goes on after a good end; after any other the user has to say so. */
  handleTurnEnd({ session, end, leftSteers }: EndedTurn): void {
    // Those of a daemon that has broken down may have come there before.
    const known = new Set(this.state(session).items.map(({ sourceSteerId }) => sourceSteerId));
    const left = leftSteers
      .filter(({ steerId }) => !known.has(steerId))
      .map(({ message, steerId, target }) =>
        this.createItem(session, {
          ...message,
          target: this.isOfAgent(session) ? undefined : target,
          degradedFromSteer: true,
          sourceSteerId: steerId,
        }),
      );
    if (left.length === 0 && !this.hasWaiting(session)) return;
    try {
      // Fails where they can't be written down: who still has them elsewhere must keep them there.
      if (left.length > 0)
        this.store.note(applyEdit(this.state(session), ({ items }) => ({ items: [...items, ...left] })));
    } finally {
      if (end === 'completed') {
        this.announce(session);
        this.deliverSoon(session);
      } else {
        this.freeze(session, end === 'failed' ? 'turn_failed' : 'turn_stopped');
      }
    }
  }

  private deliverSoon(session: SessionRecord): void {
    const pause = this.state(session).consumptionMode === 'continuous' ? 0 : DELIVERY_PAUSE_MS;
    setTimeout(() => this.deliver(session), pause);
  }

  private deliver(session: SessionRecord): void {
    if (this.services.chats.isBusy(session) || this.state(session).frozen) return;
    const items = this.reserve(session);
    const [first] = items;
    if (!first) return;
    const ids = items.map((item) => item.queueItemId);
    try {
      this.startTurn(session, items, first.target);
    } catch (error) {
      console.error(error);
      this.release(session, ids, 'dispatch_failed');
      this.freeze(session, 'dispatch_failed');
      return;
    }
    this.remove(session, ids);
  }

  private startTurn(session: SessionRecord, items: readonly QueueItem[], target: QueueItem['target']): void {
    const { chats, attachments } = this.services;
    const messages = items.map(({ content, attachmentIds, contentParts }) =>
      readMessage({ attachmentIds, content: contentParts }, content, session.sessionId, attachments),
    );
    const message = {
      ...joinMessages(messages),
      origin: items.find(({ origin }) => origin)?.origin,
      isUnattended: items.every(({ origin, isUnattended }) => origin ?? isUnattended),
      isJob: items.every(({ isJob }) => isJob),
    };
    const chosen = chooseSessionModel(this.services, session, target);
    const requestId = newId('req');
    chats.start({ requestId, session, message, chosen, inputMode: 'queue' }, null);
  }

  private freeze(session: SessionRecord, reason: string): void {
    this.note(session, () => ({ frozen: true, frozenReason: reason }));
  }

  private requirePending(session: SessionRecord, queueItemId: string): QueueItem {
    const item = this.state(session).items.find((candidate) => candidate.queueItemId === queueItemId);
    if (!item) throw notFound({ zh: '排队的消息', en: 'Queued message' }, queueItemId);
    if (item.status === 'delivering') {
      throw new Refusal('failed_precondition', {
        zh: '消息正在发送，无法再修改。',
        en: 'The message is being sent and can no longer be changed.',
      });
    }
    return item;
  }

  private remove(session: SessionRecord, queueItemIds: readonly string[]): void {
    this.note(session, ({ items }) => ({
      items: items.filter((item) => !queueItemIds.includes(item.queueItemId)),
    }));
  }

  /** For the user's decisions: one that can't be written down doesn't happen. */
  private change(session: SessionRecord, edit: QueueEdit): Queue {
    this.store.decide(applyEdit(this.state(session), edit));
    return this.announce(session);
  }

  /** For the course of the turns, which holds also when it can't be written down yet. */
  private note(session: SessionRecord, edit: QueueEdit): Queue {
    followUp(() => this.store.note(applyEdit(this.state(session), edit)));
    return this.announce(session);
  }

  private announce(session: SessionRecord): Queue {
    const queue = this.state(session);
    this.services.events.publish('queue_updated', queue);
    return queue;
  }
}

type QueueEdit = (queue: Queue) => Partial<Queue>;

function applyEdit(queue: Queue, edit: QueueEdit): Queue {
  const edited = { ...queue, ...edit(queue) };
  // Without a message there is nothing that the user could let go on.
  return edited.items.length > 0 ? edited : { ...edited, frozen: false, frozenReason: null };
}
