import { join } from 'node:path';
import type { ExecutionTaskItem } from '../../shared/api/task_records';
import { inSystemLanguage } from '../common/language';
import { followUp } from '../state/follow_up';
import type { OnDamaged } from '../state/json_file';
import { JsonList } from '../state/json_list';

const KEPT_TASKS = 200;

/** The call that started the run, and the turn that it ends with. */
type TaskState = ExecutionTaskItem & { sessionId?: string; turnId?: string; callId?: string };
export type StoredTask = TaskState & { execId: string; updatedAtUnixMs: number };

/** The runs of tools that went on after their call had returned. */
export class TaskStore {
  private readonly tasks: JsonList<StoredTask>;

  constructor(folder: string, onDamaged: OnDamaged) {
    this.tasks = new JsonList(join(folder, 'tasks.json'), {
      noun: { zh: '任务', en: 'Task' },
      idOf: ({ execId }) => execId,
      onDamaged,
    });
  }

  /** Ends the runs that can no longer go on, and answers them. */
  abandon(isOver: (task: StoredTask) => boolean): StoredTask[] {
    const error = {
      message: inSystemLanguage({ zh: '运行已随回合结束。', en: 'The run ended with its turn.' }),
    };
    return this.tasks.items
      .filter((task) => task.status === 'running' && isOver(task))
      .map(({ execId }) => this.update(execId, { status: 'failed', error }));
  }

  /** The latest first. */
  list(): StoredTask[] {
    return this.tasks.items.toSorted((left, right) => right.updatedAtUnixMs - left.updatedAtUnixMs);
  }

  require(execId: string): StoredTask {
    return this.tasks.require(execId);
  }

  update(execId: string, changes: TaskState): StoredTask {
    const now = Date.now();
    const started = { execId, taskId: execId, createdAtUnixMs: now, startedAtUnixMs: now };
    const task = this.tasks.put({
      ...(this.tasks.find(execId) ?? started),
      ...changes,
      ...(changes.status !== 'running' && { finishedAtUnixMs: now }),
      updatedAtUnixMs: now,
    });
    const outdated = new Set(this.list().slice(KEPT_TASKS));
    followUp(() => this.tasks.removeWhere((other) => outdated.has(other)));
    return task;
  }
}
