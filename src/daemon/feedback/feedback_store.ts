/*
 * Keeps reports on tools in `feedback.json`, where each starts as `proposed` and may become
 * `resolved`. The daemon's own notices about damaged or replaced documents go into the same list.
 * They come in through callbacks and are added by way of `followUp`, while the console gets its
 * line directly.
 */
import { basename, join } from 'node:path';
import type { ToolFeedback } from '../../shared/api/task_records';
import { inSystemLanguage } from '../common/language';
import { followUp } from '../state/follow_up';
import { onReplacement } from '../state/json_file';
import { JsonList } from '../state/json_list';
import { SET_ASIDE_ENDING } from '../state/known_file';
import { newId } from '../state/new_id';

type StoredFeedback = ToolFeedback & { feedbackId: string };

/** Agents' reports on their tools. */
export class FeedbackStore {
  private readonly entries: JsonList<StoredFeedback>;

  constructor(folder: string) {
    // The list can find its own file damaged while it is still being constructed, when
    // `this.entries` isn't set and nothing can be added. The names are gathered here and reported
    // once it is.
    const lost: string[] = [];
    this.entries = new JsonList(join(folder, 'feedback.json'), {
      noun: { zh: '反馈', en: 'Feedback' },
      idOf: ({ feedbackId }) => feedbackId,
      onDamaged: (keptAs) => lost.push(keptAs),
    });
    // `reportDamage` is an arrow function in a field, so it keeps its `this` when it is handed
    // over bare like this.
    lost.forEach(this.reportDamage);
    onReplacement((keptAs) => this.reportReplacement(keptAs));
  }

  /** Tells the user that records are missing, where those that agents report of stand, too. */
  readonly reportDamage = (keptAs: string): void => {
    console.error(`Damaged records are kept as ${keptAs}`);
    // `/data/feedback.json.damaged-1` gives `feedback.json`. The default only satisfies the type,
    // as `split` with this separator returns at least one piece.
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

  /** Whoever copies data in replaces many documents at once, and is told of the first. */
  private reportReplacement(keptAs: string): void {
    console.error(`What has replaced a document is kept as ${keptAs}`);
    const title = inSystemLanguage({
      zh: '应用运行时复制进来的数据没有被采用',
      en: 'Data that were copied in while the application was running are not in use',
    });
    // The title names no document, so one open notice holds back those for other documents, which
    // then show only on the console. Once it is resolved, the next replacement is reported again.
    if (this.entries.items.some((entry) => entry.title === title && entry.status === 'proposed')) return;
    const name = basename(keptAs, SET_ASIDE_ENDING);
    followUp(() =>
      this.add({
        toolName: name,
        title,
        problem: inSystemLanguage({
          zh: `${name} 在应用运行时被替换，而应用继续使用自己的数据。复制进来的文件保存在 ${keptAs}；其他被替换的文件也以同样的结尾保存在原处旁边。`,
          en: `${name} was replaced while the application was running, which goes on with its own data. What was copied in is kept as ${keptAs}, and other files that were replaced are kept beside theirs with the same ending.`,
        }),
        suggestion: inSystemLanguage({
          zh: '复制数据之前必须先退出应用；仅关闭窗口是不够的。请退出应用，重新复制数据，然后再启动。',
          en: 'The application has to be ended before data are copied in; closing its window isn’t enough. Quit it, copy the data in once more, then start it again.',
        }),
      }),
    );
  }

  /** The newest first. */
  list(): StoredFeedback[] {
    return this.entries.items.toReversed();
  }

  add(report: Pick<ToolFeedback, 'toolName' | 'title' | 'problem' | 'suggestion'>): StoredFeedback {
    // Spread after the report below, so that a report can't bring an id, status or time of its
    // own.
    const state = { feedbackId: newId('fbk'), status: 'proposed', createdAtUnixMs: Date.now() };
    return this.entries.put({ ...report, ...state });
  }

  resolve(feedbackId: string, resolution: string): StoredFeedback {
    // The present status isn't looked at, so resolving an entry again gives it the newer
    // resolution.
    return this.entries.put({ ...this.entries.require(feedbackId), status: 'resolved', resolution });
  }
}
