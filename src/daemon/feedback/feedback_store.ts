import { join } from 'node:path';
import type { ToolFeedback } from '../../shared/api/task_records';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';

type StoredFeedback = ToolFeedback & { feedbackId: string };

/** What agents have reported of their tools. */
export class FeedbackStore {
  private readonly entries: JsonList<StoredFeedback>;

  constructor(folder: string) {
    this.entries = new JsonList(join(folder, 'feedback.json'), {
      noun: 'Feedback',
      idOf: ({ feedbackId }) => feedbackId,
    });
  }

  /** The newest first. */
  list(): StoredFeedback[] {
    return this.entries.items.toReversed();
  }

  add(report: Pick<ToolFeedback, 'toolName' | 'title' | 'problem' | 'suggestion'>): StoredFeedback {
    const state = { feedbackId: newId('fbk'), status: 'proposed', createdAtUnixMs: Date.now() };
    return this.entries.put({ ...report, ...state });
  }

  resolve(feedbackId: string, resolution: string): StoredFeedback {
    return this.entries.put({ ...this.entries.require(feedbackId), status: 'resolved', resolution });
  }
}
