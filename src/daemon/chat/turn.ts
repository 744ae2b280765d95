import type { ConnectStream } from '../server/connect_stream';
import type { EventHub } from '../server/event_hub';
import type { Refusal } from '../server/refusal';
import type { OrderedPart, SessionRecord } from '../sessions/session_records';
import { newId } from '../state/new_id';

/** Which model answers; null means the session's default. */
export interface ModelTarget {
  provider: string;
  modelId: string;
}

/** One turn of the agent: numbers its events, sends them out and keeps what history will show. */
export class Turn {
  readonly id = newId('turn');
  readonly startedAtUnixMs = Date.now();
  readonly parts: OrderedPart[] = [];
  private readonly abortion = new AbortController();
  private nextSeq = 0;
  private step = 0;

  constructor(
    readonly session: SessionRecord,
    readonly requestId: string,
    readonly model: ModelTarget,
    private readonly stream: ConnectStream | null,
    private readonly events: EventHub,
  ) {}

  get signal(): AbortSignal {
    return this.abortion.signal;
  }

  stop(): void {
    this.abortion.abort();
  }

  startStep(): Promise<void> | undefined {
    this.step += 1;
    return this.emit('step_started');
  }

  /** Sends an event to the caller of the turn and to the event stream; waits for a slow caller only. */
  emit(eventType: string, fields: object = {}): Promise<void> | undefined {
    const seq = this.nextSeq;
    this.nextSeq += 1;
    const event = {
      eventType,
      sessionId: this.session.sessionId,
      turnId: this.id,
      seq,
      ordinal: seq,
      stepIndex: this.step,
      timestampUnixMs: Date.now(),
      servingProvider: this.model.provider,
      servingModelId: this.model.modelId,
      ...fields,
    };
    this.events.publish(eventType, event);
    return this.stream?.send(event);
  }

  endStream(refusal?: Refusal): void {
    this.stream?.end(refusal);
  }

  addText(type: 'text' | 'reasoning', text: string): void {
    const last = this.parts.at(-1);
    if (last?.type === type) last.text += text;
    else this.parts.push({ type, text });
  }
}
