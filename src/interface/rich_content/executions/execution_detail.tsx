/*
 * Draws the full record of one execution, from its id and state line down to its output and
 * artifacts. The wording comes from the label helpers, which answer with an empty string when they
 * have nothing to say, and the markup leaves those parts out. The component holds no state: the
 * caller passes the current time in `nowMs`, so a running duration moves on when the caller
 * renders again.
 */
import { withoutCode } from '../../../shared/api/failure';
import type { ExecutionTaskItem } from '../../../shared/api/task_records';
import { readTerminalText } from '../../messages/terminal_text';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { useInLocale } from '../../texts/bilingual_text';
import { ResourceBlock } from '../resources/resource_block';
import {
  commandText,
  detailsText,
  durationText,
  modeLabel,
  statusLabel,
  validationLabel,
} from './execution_labels';
import { executionKey } from './execution_task_panel';

function Section({ title, testId, text }: { title: string; testId: string; text?: string }) {
  // Missing and empty text both drop the whole section, heading included, so callers can pass
  // optional output without checking it first.
  if (!text) return null;
  return (
    <section>
      <h3>{title}</h3>
      <pre data-testid={testId}>{readTerminalText(text)}</pre>
    </section>
  );
}

/** One execution: what was run, what came of it and what went wrong. */
export function ExecutionDetail({ task, nowMs }: { task: ExecutionTaskItem; nowMs: number }) {
  const inLocale = useInLocale();
  const { result, error, validation } = task;
  // Removing empty labels first keeps the separator from standing alone: a task without a known
  // mode reads as status and duration with one dot between them.
  const state = [statusLabel(task), modeLabel(task), durationText(task, nowMs)].filter(Boolean);
  const artifacts = (result?.artifacts ?? []).filter(({ uri = '' }) =>
    /^(?:task|exec|execution):\/\//i.test(uri),
  );
  return (
    <div className="execution-detail" data-testid="execution-task-detail">
      <code data-testid="execution-task-exec-id">{executionKey(task)}</code>
      <p>{state.join(' · ')}</p>
      {validationLabel(task) && (
        <p data-testid="execution-task-validation" title={validation?.message}>
          {validationLabel(task)}
        </p>
      )}
      {error?.message && (
        <div role="alert" className="execution-error">
          <p data-testid="execution-task-error">{withoutCode(error.message)}</p>
          {error.details !== undefined && error.details !== null && (
            <pre data-testid="execution-task-error-details">{detailsText(error.details)}</pre>
          )}
        </div>
      )}
      <Section
        title={inLocale({ zh: '命令', en: 'Command' })}
        testId="execution-task-command"
        text={commandText(task)}
      />
      <Section
        title={inLocale({ zh: '执行预览', en: 'Preview' })}
        testId="execution-task-preview-text"
        text={result?.preview}
      />
      <Section title="stdout" testId="execution-task-stdout" text={result?.value?.stdout} />
      <Section title="stderr" testId="execution-task-stderr" text={result?.value?.stderr} />
      {artifacts.length > 0 && (
        <section data-testid="execution-task-artifacts">
          <ImagePreviewDialog>
            {artifacts.map(({ uri, name, mimeType }) => (
              <ResourceBlock key={uri} href={uri} caption={name} mimeType={mimeType} intent="inline" />
            ))}
          </ImagePreviewDialog>
        </section>
      )}
    </div>
  );
}
