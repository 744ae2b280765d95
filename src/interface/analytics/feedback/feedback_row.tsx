/*
 * Shows one feedback item as a line that expands into its details, with buttons to copy the
 * report, look at its tool or resolve it. Whether the line is expanded is local to the row;
 * drafts, errors, the open form and the copied note come from the desk's state under the row key.
 * The components read from the `state` they are given and make changes through `desk`, whose new
 * state comes back down as props. The form appears only inside expanded details, and only for an
 * item that is unresolved.
 */
import { useId, useState } from 'react';
import { Badge, type BadgeProps } from '../../design/badge';
import { Button } from '../../design/button';
import { Textarea } from '../../design/textarea';
import { useFormats } from '../../texts/formats';
import { describeTool } from '../tools/tool_identity';
import { type FeedbackDesk, type FeedbackDeskState, rowKeyOf } from './feedback_desk';
import {
  type FeedbackItem,
  type FeedbackStatus,
  feedbackStatusKey,
  isFeedbackResolved,
} from './feedback_items';
import { buildFeedbackDiagnosticMarkdown } from './feedback_report';
import { feedbackErrorCodes, splitNumberedItems, stripToolPrefixFromTitle } from './feedback_text';
import { feedbackStatusLabel, useFeedbackTexts } from './feedback_texts';

/**
 * The record type demands an entry for each status, so a status added to `FeedbackStatus` does not
 * compile until it has a variant here.
 */
const statusVariants: Readonly<Record<FeedbackStatus, BadgeProps['variant']>> = {
  resolved: 'success',
  failed: 'destructive',
  submitted: 'warning',
  proposed: 'secondary',
  other: 'secondary',
};

/**
 * `state` is a snapshot of the desk's atom, handed down by the parent. Reading `desk.state`
 * directly in a row would not make it render again after a change.
 */
interface RowProps {
  item: FeedbackItem;
  desk: FeedbackDesk;
  state: FeedbackDeskState;
  onResolved(): void;
}

/**
 * Numbers the items as the copied report does: an item's own ordinal first, otherwise its position
 * from 1. A text without items shows a dash, so the heading never stands above nothing.
 */
function NumberedText({ title, text }: { title: string; text: string | undefined }) {
  const items = splitNumberedItems(text);
  return (
    <section>
      <h4 className="mb-stack font-medium text-muted-foreground text-xs">{title}</h4>
      {items.length === 0 && <p>—</p>}
      {items.map(({ ordinal, text: line }, index) => (
        <p key={`${index}:${line}`} className="select-text whitespace-pre-wrap break-words">
          {ordinal || index + 1}. {line}
        </p>
      ))}
    </section>
  );
}

/**
 * Renders nothing for a missing or empty message, so the alert element enters the page together
 * with its text.
 */
function ErrorLine({ testid, message }: { testid: string; message: string | undefined }) {
  if (!message) return null;
  return (
    <p role="alert" data-testid={testid} className="text-destructive-text text-xs">
      {message}
    </p>
  );
}

/**
 * The text field is controlled by the desk's draft and not by local state, so the text outlives
 * collapsing the row or leaving the tab. Cancelling discards it, since `closeForm` removes the
 * draft.
 */
function ResolveForm({ item, desk, state, onResolved }: RowProps) {
  const texts = useFeedbackTexts();
  const row = rowKeyOf(item);
  // Only the row that is being sent has its confirm button disabled; its cancel button and the
  // forms of other rows stay usable.
  const isSubmitting = state.submittingRow === row;
  return (
    <form
      data-testid="data-feedback-resolve-form"
      className="flex flex-col items-start gap-item-gap"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Nothing waits for the promise: a failed request is caught in `resolve` and comes back
        // through `state.resolveErrors`.
        void desk.resolve(item, onResolved);
      }}
    >
      <Textarea
        size="xs"
        testid="data-feedback-resolve-input"
        aria-label={texts.resolutionLabel}
        placeholder={texts.resolutionPlaceholder}
        value={state.drafts[row] ?? ''}
        onValueChange={(text) => desk.setDraft(row, text)}
      />
      <div className="flex gap-item-gap">
        <Button type="submit" size="sm" testid="data-feedback-resolve-confirm" disabled={isSubmitting}>
          {isSubmitting ? texts.submitting : texts.confirm}
        </Button>
        <Button
          size="sm"
          variant="outline"
          testid="data-feedback-resolve-cancel"
          onClick={() => desk.closeForm(row)}
        >
          {texts.cancel}
        </Button>
      </div>
      <ErrorLine testid="data-feedback-resolve-error" message={state.resolveErrors[row]} />
    </form>
  );
}

/**
 * Lays out the texts, the actions and, below them, the error of the last copy and the form.
 * Problem and suggestion are always shown, with a dash if empty, whereas the resolution appears
 * only when it has more than spaces.
 */
function Details(props: RowProps & { id: string; onInspectTool(toolName: string): void }) {
  const { item, desk, state, id, onResolved, onInspectTool } = props;
  const texts = useFeedbackTexts();
  const formats = useFormats();
  const row = rowKeyOf(item);
  const isOpen = !isFeedbackResolved(item);
  // The desk may still name this row as the open form after the item has come back resolved;
  // `isOpen` keeps the form hidden then. While the form is shown, the button that opens it is left
  // out.
  const hasForm = isOpen && state.openForm === row;
  return (
    <div
      id={id}
      data-testid="data-feedback-details"
      className="flex flex-col gap-card-gap border-border-subtle border-t bg-muted/subtle px-panel py-card-gap text-sm"
    >
      <NumberedText title={texts.problem} text={item.problem} />
      <NumberedText title={texts.suggestion} text={item.suggestion} />
      {item.resolution?.trim() && (
        <p className="select-text break-words text-success-foreground-aa">
          {texts.resolution(item.resolution.trim())}
        </p>
      )}
      <div className="flex flex-wrap items-center gap-item-gap">
        <Button
          size="xs"
          variant="outline"
          testid="data-feedback-copy"
          onClick={() => desk.copy(item, buildFeedbackDiagnosticMarkdown(item, texts, formats))}
        >
          {texts.copy}
        </Button>
        {state.copiedRow === row && (
          <span
            role="status"
            data-testid="data-feedback-copied"
            className="text-success-foreground-aa text-xs"
          >
            {texts.copied}
          </span>
        )}
        {item.toolName && (
          <Button
            size="xs"
            variant="outline"
            testid="data-feedback-inspect-tool"
            onClick={() => onInspectTool(item.toolName)}
          >
            {texts.inspect}
          </Button>
        )}
        {isOpen && !hasForm && (
          <Button
            size="xs"
            variant="outline"
            testid="data-feedback-resolve-toggle"
            onClick={() => desk.openForm(row)}
          >
            {texts.resolve}
          </Button>
        )}
      </div>
      <ErrorLine testid="data-feedback-copy-error" message={state.copyErrors[row]} />
      {hasForm && <ResolveForm item={item} desk={desk} state={state} onResolved={onResolved} />}
    </div>
  );
}

/**
 * The whole line is one button that toggles the details. They are mounted only while expanded, so
 * what must survive a collapse has to live in the desk.
 */
export function FeedbackRow(props: RowProps & { onInspectTool(toolName: string): void }) {
  const { item, state } = props;
  const texts = useFeedbackTexts();
  const { formatCallTime } = useFormats();
  // The desk is consulted only on mounting: a row whose form was left open starts expanded when
  // the tab is shown again, and can be collapsed by hand afterwards.
  const [isExpanded, setExpanded] = useState(state.openForm === rowKeyOf(item));
  // Ties the button to its details for assistive technology. The button refers to the id only
  // while expanded, as no element bears it otherwise.
  const detailsId = useId();
  const { canonical, shortName } = describeTool(item.toolName);
  // Explains the badge of an item listed apart from its namesakes; the wording depends on whether
  // this item itself is resolved.
  const sameTitleHint = isFeedbackResolved(item) ? texts.sameTitleResolved : texts.sameTitleOther;
  return (
    <li data-testid="data-feedback-row" data-feedback-expanded={isExpanded}>
      <button
        type="button"
        data-testid="data-feedback-row-toggle"
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? detailsId : undefined}
        onClick={() => setExpanded(!isExpanded)}
        className="flex w-full flex-wrap items-center gap-x-card-gap gap-y-stack px-panel py-badge-inset text-left text-xs outline-none transition-colors hover:bg-muted/subtle focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
      >
        <span className="text-muted-foreground tabular-nums">{formatCallTime(item.createdAtUnixMs)}</span>
        <code title={canonical} className="font-mono text-muted-foreground">
          {shortName}
        </code>
        <span className="min-w-preset flex-1 truncate font-medium text-sm">
          {stripToolPrefixFromTitle(item.title, item.toolName) || '—'}
        </span>
        {item.sameTitleHistory && (
          <Badge size="2xs" variant="outline" title={sameTitleHint}>
            {texts.sameTitle}
          </Badge>
        )}
        {feedbackErrorCodes(item).map((code) => (
          <Badge
            key={code}
            size="2xs"
            variant="destructive"
            testid="data-feedback-error-code"
            className="font-mono"
          >
            {code}
          </Badge>
        ))}
        <Badge size="2xs" variant={statusVariants[feedbackStatusKey(item.status)]}>
          {feedbackStatusLabel(texts, item.status)}
        </Badge>
        <span className="text-muted-foreground">{isExpanded ? texts.collapse : texts.details}</span>
      </button>
      {isExpanded && <Details {...props} id={detailsId} />}
    </li>
  );
}
