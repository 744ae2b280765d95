import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import type { QueueConsumptionMode } from '../../shared/api/sessions/queue_records';
import type { MessageOrigin } from '../chat/chat_message';
import type { ModelTarget } from '../models/choose_model';
import { JsonFile } from '../state/json_file';

export interface QueueItem {
  queueItemId: string;
  status: 'pending' | 'delivering';
  position: number;
  content: string;
  attachmentIds: string[];
  /** Why the message is back in the queue. */
  holdReason: string | null;
  degradedFromSteer: boolean;
  sourceSteerId: string | null;
  /** The model that was chosen for the message. */
  target: ModelTarget;
  createdAtUnixMs: number;
  origin?: MessageOrigin;
}

export interface Queue {
  sessionId: string;
  projectId: string;
  items: QueueItem[];
  consumptionMode: QueueConsumptionMode;
  /** Nothing is sent until the user says so. */
  frozen: boolean;
  frozenReason: string | null;
}

interface QueueDocument {
  queues: Queue[];
}

const isDocument = (value: unknown): value is QueueDocument => isRecord(value) && Array.isArray(value.queues);

/** The queues that hold messages or another mode than the usual one. */
export class QueueStore {
  private readonly file: JsonFile<QueueDocument>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'queues.json'), isDocument, () => ({ queues: [] }));
    for (const queue of this.file.value.queues) this.recover(queue);
  }

  of({ sessionId, projectId }: { sessionId: string; projectId: string }): Queue {
    const known = this.file.value.queues.find((queue) => queue.sessionId === sessionId);
    if (known) return known;
    const queue: Queue = {
      sessionId,
      projectId,
      items: [],
      consumptionMode: 'one_by_one',
      frozen: false,
      frozenReason: null,
    };
    this.file.value.queues.push(queue);
    return queue;
  }

  /** Numbers the items anew and writes the queues down. */
  save(): void {
    const { queues } = this.file.value;
    for (const queue of queues) {
      queue.items.forEach((item, index) => {
        item.position = index + 1;
      });
    }
    const kept = queues.filter((queue) => queue.items.length > 0 || queue.consumptionMode !== 'one_by_one');
    this.file.value = { queues: kept };
    this.file.save();
  }

  /** The turn that was to take these messages ended with the daemon. */
  private recover(queue: Queue): void {
    for (const item of queue.items) {
      if (item.status === 'delivering') item.holdReason = 'reservation_lost';
      item.status = 'pending';
    }
    queue.frozen = queue.items.length > 0;
    queue.frozenReason = queue.frozen ? 'turn_stopped' : null;
  }
}
