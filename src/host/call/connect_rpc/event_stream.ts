import { messageOf } from '../../../shared/api/failure';
import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { type ConnectFrame, END_STREAM_FLAG } from './connect_envelope';

const FIRST_RETRY_DELAY_MS = 300;
const MAX_RETRY_DELAY_MS = 5000;

export interface EventStreamOptions {
  /** Opens the daemon's event stream; the answer cancels it. */
  open(handlers: {
    onFrame(frame: ConnectFrame): void;
    onEnd(): void;
    onError(error: Error): void;
  }): () => void;
  /** Completes when the daemon answers. */
  probe(): Promise<unknown>;
  onEvent(event: JsonRecord): void;
  onReconnecting(reason: { message: string }): void;
  onReconnected(): void;
}

/** Keeps the daemon's own events flowing: opens their stream again whenever it ends, until it is closed. */
export class EventStream {
  private cancelStream: (() => void) | undefined;
  /** Set from the moment a reopening is scheduled until the daemon has answered its probe. */
  private reopening: NodeJS.Timeout | undefined;
  private retryCount = 0;

  constructor(private readonly options: EventStreamOptions) {}

  open(): void {
    this.cancelStream ??= this.options.open({
      onFrame: (frame) => this.readFrame(frame),
      onEnd: () => this.handleFailure('StreamEvents ended.'),
      onError: (error) => this.handleFailure(error.message),
    });
  }

  close(): void {
    clearTimeout(this.reopening);
    this.reopening = undefined;
    this.cancelStream?.();
    this.cancelStream = undefined;
  }

  private readFrame({ flags, text }: ConnectFrame): void {
    const value = parseRecord(text);
    if (flags & END_STREAM_FLAG) {
      const error = isRecord(value?.error) ? value.error : {};
      this.cancelStream?.();
      this.handleFailure(typeof error.message === 'string' ? error.message : 'StreamEvents ended.');
    } else if (value) {
      this.options.onEvent(value);
    }
  }

  private handleFailure(message: string): void {
    this.cancelStream = undefined;
    if (this.reopening) return;
    const delay = Math.min(MAX_RETRY_DELAY_MS, FIRST_RETRY_DELAY_MS * 2 ** this.retryCount);
    this.retryCount += 1;
    const reopening = setTimeout(() => void this.reopen(reopening), delay);
    this.reopening = reopening;
    this.options.onReconnecting({ message });
  }

  private async reopen(reopening: NodeJS.Timeout): Promise<void> {
    let failure: string | undefined;
    try {
      await this.options.probe();
    } catch (error) {
      failure = messageOf(error);
    }
    if (this.reopening !== reopening) return;
    if (failure === undefined) {
      this.options.onReconnected();
      if (this.reopening !== reopening) return; // The report made its receiver close the stream.
    }
    this.reopening = undefined;
    if (failure === undefined) this.open();
    else this.handleFailure(failure);
  }
}
