import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import { ChunkOrder } from '../../domainservice/stream/joined_chunks';
import { createPush, isImmediateFlush, type QueuedPush, tryCoalesce } from './push_folding';

const DEFAULT_FLUSH_INTERVAL_MS = 20;
const DEFAULT_MAX_QUEUE_SIZE = 128;

/** Gathers a window's pushes for a moment, so that a busy turn costs its page few messages. */
export class HubIpcBatcher {
  /** Of the turns that the window is told of. */
  readonly order = new ChunkOrder();
  private queue: QueuedPush[] = [];
  private timer: NodeJS.Timeout | undefined;
  private isDisposed = false;

  constructor(
    private readonly send: (entry: ListenerEntry<unknown>, payload: unknown) => void,
    /** Completes when the page has taken what it was sent. */
    private readonly whenTaken: () => Promise<void>,
  ) {}

  enqueue<Value>(entry: ListenerEntry<Value>, payload: Value): void {
    if (this.isDisposed) return;
    const push = createPush(entry, payload);
    if (!tryCoalesce(this.queue, push)) this.queue.push(push);
    if (isImmediateFlush(push) || this.queue.length >= DEFAULT_MAX_QUEUE_SIZE) this.flush();
    else this.timer ??= setTimeout(() => this.flushAtPace(), DEFAULT_FLUSH_INTERVAL_MS).unref();
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const pushes = this.queue;
    this.queue = [];
    for (const { entry, payload } of pushes) this.send(entry, payload);
  }

  /** A page that is still busy gets the next batch later, and text joined. */
  private async flushAtPace(): Promise<void> {
    await this.whenTaken();
    this.flush();
  }

  /** Drops what still waits: its window is going away. */
  dispose(): void {
    this.isDisposed = true;
    clearTimeout(this.timer);
    this.queue = [];
  }
}
