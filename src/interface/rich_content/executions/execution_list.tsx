/*
 * Shows executions as rows that open the detail view on a click, with a separate button to unfold
 * an error. The order is that of `items`, and the parent supplies the current time and handles
 * opening through `onOpen`. What is unfolded lives in this component alone, as a set of execution
 * keys, so it follows an execution when the list is sorted anew and is lost when the component
 * unmounts.
 */
import { useState } from 'react';
import { withoutCode } from '../../../shared/api/failure';
import type { ExecutionTaskItem } from '../../../shared/api/task_records';
import { Badge } from '../../design/badge';
import { useInLocale } from '../../texts/bilingual_text';
import { detailsText, durationText, modeLabel, statusLabel, toolLabel } from './execution_labels';
import { executionKey } from './execution_task_panel';

interface ExecutionListProps {
  items: readonly ExecutionTaskItem[];
  nowMs: number;
  onOpen(executionId: string): void;
}

export function ExecutionList({ items, nowMs, onOpen }: ExecutionListProps) {
  const inLocale = useInLocale();
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  // Builds a new set instead of changing the old one, because React compares state by reference
  // and would skip the render otherwise. The updater form works from the latest set even when
  // several clicks are handled together.
  const toggle = (key: string) =>
    setExpanded((keys) =>
      keys.has(key) ? new Set([...keys].filter((other) => other !== key)) : new Set([...keys, key]),
    );

  return (
    <ul className="execution-list" data-testid="execution-task-list">
      {items.map((task) => {
        const key = executionKey(task);
        // A task without an error gives an empty object here, so both fields are undefined and the
        // row shows neither message nor toggle.
        const { message: told, details } = task.error ?? {};
        const message = told && withoutCode(told);
        const isExpanded = expanded.has(key);
        // The toggle stands beside the row's button, not within it, so unfolding an error doesn't
        // also call `onOpen`. The message in the row gives way to the full one below while
        // unfolded, so that it isn't shown twice.
        return (
          <li key={key}>
            <button
              type="button"
              className="execution-row"
              data-testid="execution-task-row"
              data-exec-id={key}
              data-task-id={task.taskId}
              data-task-status={task.status}
              onClick={() => onOpen(key)}
            >
              <span>
                <b>{toolLabel(task)}</b>
                {modeLabel(task) && (
                  <Badge size="2xs" variant="secondary">
                    {modeLabel(task)}
                  </Badge>
                )}
                <i>{statusLabel(task)}</i>
              </span>
              <span>
                <code>{key}</code>
                <small>{durationText(task, nowMs)}</small>
              </span>
              {message && !isExpanded && <span className="execution-message">{message}</span>}
            </button>
            {message && (
              <div className="execution-error">
                {isExpanded && <p data-testid="execution-task-error-full">{message}</p>}
                {isExpanded && detailsText(details) && (
                  <pre data-testid="execution-task-error-full-details">{detailsText(details)}</pre>
                )}
                <button
                  type="button"
                  data-testid="execution-task-error-toggle"
                  aria-expanded={isExpanded}
                  onClick={() => toggle(key)}
                >
                  {isExpanded
                    ? inLocale({ zh: '收起详情', en: 'Show less' })
                    : inLocale({ zh: '展开详情', en: 'Show details' })}
                </button>
              </div>
            )}
          </li>
        );
      })}
    </ul>
  );
}
