import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import type { QueueConsumptionMode } from '../../shared/api/sessions/queue_records';
import type { MessageOrigin } from '../chat/chat_message';
import type { ModelTarget } from '../models/choose_model';
import { JsonFile } from '../state/json_file';
import type { Unwritten } from '../state/unwritten';

export interface QueueItem {
  readonly queueItemId: string;
  readonly status: 'pending' | 'delivering';
  readonly position: number;
  readonly content: string;
  readonly attachmentIds: string[];
  /** The message's parts in order, where it has more than text. */
  readonly contentParts?: object[];
  /** Why the message is back in the queue. */
  readonly holdReason: string | null;
  readonly degradedFromSteer: boolean;
  readonly sourceSteerId: string | null;
  /** The model that was chosen for the message. */
  readonly target: ModelTarget;
  readonly createdAtUnixMs: number;
  readonly origin?: MessageOrigin;
  readonly isUnattended?: boolean;
  readonly isJob?: boolean;
}

export interface Queue {
  readonly sessionId: string;
  readonly projectId: string;
  readonly items: readonly QueueItem[];
  readonly consumptionMode: QueueConsumptionMode;
  /** Nothing is sent until the user says so. */
  readonly frozen: boolean;
  readonly frozenReason: string | null;
}

interface QueueDocument {
  readonly queues: readonly Queue[];
}

const isDocument = (value: unknown): value is QueueDocument => isRecord(value) && Array.isArray(value.queues);

/** A default one is not worth keeping. */
const isKept = (queue: Queue) => queue.items.length > 0 || queue.consumptionMode !== 'one_by_one';

/** The turn that was to take these messages ended with the daemon, unless they had been held before. */
function recover(queue: Queue): Queue {
  const frozen = queue.items.length > 0;
  return {
    ...queue,
    items: queue.items.map((item) => ({
      ...item,
      status: 'pending',
      holdReason: item.status === 'delivering' ? 'reservation_lost' : item.holdReason,
    })),
    frozen,
    frozenReason: frozen ? (queue.frozenReason ?? 'turn_stopped') : null,
  };
}

/** The queues that hold messages or another mode than the usual one. */
export class QueueStore {
  private readonly file: JsonFile<QueueDocument>;
  private queues: readonly Queue[];

  constructor(
    folder: string,
    private readonly unwritten: Unwritten,
  ) {
    this.file = new JsonFile(join(folder, 'queues.json'), isDocument, () => ({ queues: [] }));
    this.queues = this.file.value.queues.map(recover);
  }

  of({ sessionId, projectId }: { sessionId: string; projectId: string }): Queue {
    const known = this.queues.find((queue) => queue.sessionId === sessionId);
    return (
      known ?? {
        sessionId,
        projectId,
        items: [],
        consumptionMode: 'one_by_one',
        frozen: false,
        frozenReason: null,
      }
    );
  }

  held(): readonly Queue[] {
    return this.queues.filter(({ frozen }) => frozen);
  }

  /** Keeps what the user has decided; what can't be written down doesn't happen. */
  decide(queue: Queue): void {
    const queues = this.with(queue);
    this.file.replace({ queues });
    this.queues = queues;
  }

  /** Keeps what has come about. It holds also when it can't be written down yet, which the caller learns. */
  note(queue: Queue): void {
    this.queues = this.with(queue);
    this.unwritten.write('queues', () => this.save());
  }

  save(): void {
    if (this.file.value.queues !== this.queues) this.file.replace({ queues: this.queues });
  }

  /** All of them, with this one as it is now and its items numbered anew. */
  private with(changed: Queue): Queue[] {
    const items = changed.items.map((item, index) => ({ ...item, position: index + 1 }));
    const others = this.queues.filter(({ sessionId }) => sessionId !== changed.sessionId);
    return [...others, { ...changed, items }].filter(isKept);
  }
}
