import type { Refusal } from '../common/refusal';
import type { FunctionOffer, ServiceTokens } from '../model_client/model_request';
import type { ChosenModel, ModelTarget } from '../models/choose_model';
import type { CatalogModel } from '../providers/scripted_models';
import type { OrderedPart, SessionRecord } from '../sessions/session_records';
import { newId } from '../state/new_id';
import type { StoredTask } from '../tasks/task_store';
import type { ConnectStream } from '../wire/connect_stream';
import type { EventHub } from '../wire/event_hub';
import type { ChatMessage, MessageOrigin } from './chat_message';

export type TurnEnd = 'completed' | 'failed' | 'canceled';

/** A message that the user sent into the running turn. */
export interface Steer {
  steerId: string;
  message: ChatMessage;
  source: string;
  /** The model of the turn, which answers it later when the turn doesn't. */
  target: ModelTarget;
  createdAtUnixMs: number;
}

/** One question to a model's service, and what became of it. */
export interface ServiceCall {
  model: CatalogModel;
  startedAtUnixMs: number;
  /** As long as the service worked on it, without what the turn has waited for besides. */
  durationMs: number;
  isAnswered: boolean;
  /** The service has turned it down, or wasn't there: it has cost nothing. */
  isRefused?: boolean;
  /** Null where the service has counted nothing. */
  tokens: ServiceTokens | null;
}

interface SentContext {
  instructions: string;
  /** As texts: pictures would stay in memory with the turn. */
  messages: readonly object[];
  functions: readonly FunctionOffer[];
  /** Messages that were left out, as the model's service had refused them; absent where others had no room. */
  without?: readonly string[];
}

/** One turn of the agent: numbers its events, sends them out and keeps what history will show. */
export class Turn {
  readonly id = newId('turn');
  readonly startedAtUnixMs = Date.now();
  readonly waitingSteers: Steer[] = [];
  /** The agent's output since its last stored message. */
  parts: OrderedPart[] = [];
  /** The ends of its background tasks, which history keeps behind the calls that started them. */
  endedTasks: StoredTask[] = [];
  /** The id that the agent's next stored message gets. */
  answerId = newId('msg');
  /** Every question to a model's service; scripts have none. */
  readonly calls: ServiceCall[] = [];
  /** Answers of other agents who had heard only the user. */
  readonly ownAnswers = new Set<string>();
  /** The context that the model was given last; scripts are given none. */
  sent: SentContext | null = null;
  /** Why no model can answer: none is asked. */
  refusal?: unknown;
  /** Why it has failed, if it has. */
  failure?: string;
  /** Settles with the way in which the turn ended, once everybody has been told. */
  done: Promise<TurnEnd> = Promise.resolve('completed');
  private readonly abortion = new AbortController();
  private servingModel: CatalogModel;
  /** Whoever asked for the turn; a turn of the queue has nobody there. */
  private caller: ConnectStream | null = null;
  private nextSeq = 0;
  private step = 0;
  /** Of the clock that nobody sets. */
  private readonly startedAt = performance.now();
  private lastPartSince = 0;

  constructor(
    readonly session: SessionRecord,
    readonly requestId: string,
    private wanted: ChosenModel,
    private readonly events: EventHub,
    readonly origin?: MessageOrigin,
    /** An event or a job has begun the turn, and nobody is there to be asked until the user says something to it. */
    public isUnattended = false,
    /** A job or a trigger has begun the turn, perhaps by hand. */
    public isJob = false,
  ) {
    this.servingModel = wanted.model;
  }

  /** The model that was asked for. */
  get chosen(): ChosenModel {
    return this.wanted;
  }

  /** Before the turn begins. */
  choose(chosen: ChosenModel): void {
    this.wanted = chosen;
    this.servingModel = chosen.model;
  }

  get model(): CatalogModel {
    return this.servingModel;
  }

  get signal(): AbortSignal {
    return this.abortion.signal;
  }

  /** How long it has been running. */
  get ageMs(): number {
    return Math.round(performance.now() - this.startedAt);
  }

  /** How many events it has sent. */
  get eventCount(): number {
    return this.nextSeq;
  }

  get stepIndex(): number {
    return this.step;
  }

  stop(): void {
    this.abortion.abort();
  }

  startStep(): Promise<void> | undefined {
    this.step += 1;
    return this.emit('step_started');
  }

  /** Another model goes on in the place of one that has failed. */
  changeModel(next: CatalogModel): Promise<void> | undefined {
    const failed = this.servingModel;
    this.servingModel = next;
    return this.emit('model_fallback', {
      fallbackFromProvider: failed.providerInstanceId,
      fallbackFromModel: failed.modelId,
      fallbackToProvider: next.providerInstanceId,
      fallbackToModel: next.modelId,
    });
  }

  /** Sends an event to the caller and to the event stream; waits only for a caller that lags behind. */
  emit(eventType: string, fields: object = {}): Promise<void> | undefined {
    const event = this.describe(eventType, fields);
    this.events.publish(eventType, event);
    return this.caller?.send(event);
  }

  /** Sends an event to the event stream alone. */
  announce(eventType: string, fields: object): void {
    this.events.publish(eventType, this.describe(eventType, fields));
  }

  /** Says that it was stopped: the caller may be another window than the one where the user has stopped it. */
  announceStop(fields: object): void {
    const event = this.describe('turn_completed', fields);
    this.events.publish('turn_completed', event);
    void this.caller?.send({ ...event, eventType: 'cancelled' });
  }

  private describe(eventType: string, fields: object): object {
    const seq = this.nextSeq;
    this.nextSeq += 1;
    return {
      eventType,
      sessionId: this.session.sessionId,
      turnId: this.id,
      seq,
      ordinal: seq,
      stepIndex: this.step,
      timestampUnixMs: Date.now(),
      servingProvider: this.model.providerInstanceId,
      servingModelId: this.model.modelId,
      ...this.origin,
      ...fields,
    };
  }

  openStream(caller: ConnectStream): void {
    this.caller = caller;
  }

  endStream(refusal?: Refusal): void {
    this.caller?.end(refusal);
    this.caller = null;
  }

  /** For what comes after the stored ones. */
  beginAnswer(): void {
    this.parts = [];
    this.endedTasks = [];
    this.answerId = newId('msg');
  }

  addText(type: 'text' | 'reasoning', text: string, saidAtMs: number): void {
    const last = this.parts.at(-1);
    if (last?.type !== type) {
      this.parts.push({ type, text });
      this.lastPartSince = saidAtMs;
      return;
    }
    last.text += text;
    // As windows count it that have heard the events.
    if (last.type === 'reasoning') last.durationMs = saidAtMs - this.lastPartSince;
  }

  /**
   * Takes thoughts out of the latest words, which began with them. Windows find a number missing, and take it from
   * the history, which knows.
   */
  noteThoughts(thoughts: string): void {
    const index = this.parts.findLastIndex((part) => part.type === 'text' && part.text.startsWith(thoughts));
    const said = this.parts[index];
    if (said?.type !== 'text') return;
    const text = said.text.slice(thoughts.length);
    this.parts.splice(index, 1, { type: 'reasoning', text: thoughts }, ...(text ? [{ ...said, text }] : []));
    this.nextSeq += 1;
  }
}
