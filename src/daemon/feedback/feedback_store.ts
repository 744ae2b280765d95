import { basename, join } from 'node:path';
import type { ToolFeedback } from '../../shared/api/task_records';
import { inSystemLanguage } from '../common/language';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';

type StoredFeedback = ToolFeedback & { feedbackId: string };

/** Agents' reports on their tools. */
export class FeedbackStore {
  private readonly entries: JsonList<StoredFeedback>;

  constructor(folder: string) {
    const lost: string[] = [];
    this.entries = new JsonList(join(folder, 'feedback.json'), {
      noun: { zh: '反馈', en: 'Feedback' },
      idOf: ({ feedbackId }) => feedbackId,
      onDamaged: (keptAs) => lost.push(keptAs),
    });
    lost.forEach(this.reportDamage);
  }

  /** Tells the user that records are missing, where those that agents report of stand, too. */
  readonly reportDamage = (keptAs: string): void => {
    console.error(`Damaged records are kept as ${keptAs}`);
    const [name = ''] = basename(keptAs).split('.damaged-');
    followUp(() =>
      this.add({
        toolName: name,
        title: inSystemLanguage({
          zh: '有一份记录已损坏，已从头开始记录',
          en: 'Some records were damaged and begin afresh',
        }),
        problem: inSystemLanguage({
          zh: `无法读取 ${name}，因此其中较早的记录不再显示。损坏的文件保存在 ${keptAs}。`,
          en: `${name} couldn’t be read, so the earlier records in it no longer show. The damaged file is kept as ${keptAs}.`,
        }),
      }),
    );
  };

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
