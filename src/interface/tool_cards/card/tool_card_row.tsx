/*
 * Draws the line that stands for a tool call and toggles its card. The part goes to
 * describeToolCall and getToolCallFacts, and readRowLabel makes a label from their answers, whose
 * kind decides the layout. LabelText writes the words inside the toggle button, and LabelChip adds
 * a chip beside it for labels about an agent or a task. Both read the same label, so a new kind
 * has to be considered in both.
 */
import { Bot, ChevronDown, ClipboardCheck } from 'lucide-react';
import { CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { mergeClasses } from '../../design/merge_classes';
import { toolIconSvg } from '../../messages/names/tool_icons';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { useMessages } from '../../texts/message_formatter';
import { describeToolCall } from '../description/tool_call_description';
import { CallDuration } from './call_duration';
import { JumpChip } from './jump_chip';
import { type ProviderDisplayNames, RowBadges } from './row_badges';
import { type RowLabel, readRowLabel } from './row_label';
import { getToolCallFacts } from './tool_call_facts';

interface ToolCardRowProps {
  part: ToolUiPart;
  memberPrefix?: string;
  providerNames?: ProviderDisplayNames;
}

/** The one line of a tool call. */
export function ToolCardRow({ part, memberPrefix, providerNames }: ToolCardRowProps) {
  const translate = useMessages();
  const description = describeToolCall(part, translate);
  const { category, status } = getToolCallFacts(part);
  const label = readRowLabel(part, category, description, translate);
  const { summary, displayIcon, isFailed, isBusy, statusClass } = description;
  // Kept apart from isBusy: this is true only while the input is still streaming in and drives the
  // shimmer, whereas isBusy just keeps the label from being muted.
  const isRunning = part.state === 'input-streaming';
  const Icon = toolIconSvg(displayIcon);
  // The trigger's onClick goes on the whole line and the rest of its props on the button. A click
  // or key press on the button reaches the handler by bubbling, once; with the handler on both
  // elements it would run twice. Clicks on other controls in the line bubble up too, so one that
  // mustn't toggle the card has to stop its own.
  return (
    <CollapsibleTrigger
      child={({ props: { onClick, ...triggerProps } }) => (
        // The line holds other buttons, so only its summary is one; a click anywhere does the same.
        // biome-ignore lint/a11y/noStaticElementInteractions: see above.
        // biome-ignore lint/a11y/useKeyWithClickEvents: the button inside takes the keys.
        <div
          className="group flex min-h-control-sm cursor-pointer select-none items-center gap-control-tight rounded-md px-control-tight text-xs transition-colors hover:bg-muted/half has-[[data-slot=collapsible-trigger]:focus-visible]:ring-2 has-[[data-slot=collapsible-trigger]:focus-visible]:ring-ring"
          data-testid={`tool-row-${part.type}`}
          data-tool-status={status}
          onClick={onClick}
        >
          {memberPrefix && (
            <span
              className="max-w-preset shrink-0 truncate rounded-full bg-muted px-card-pad-sm text-2xs text-muted-foreground"
              data-testid="tool-member-prefix"
            >
              {memberPrefix}
            </span>
          )}
          <button
            {...triggerProps}
            type="button"
            aria-label={summary}
            className="flex min-w-none cursor-pointer items-center gap-control-tight outline-none"
          >
            <Icon
              aria-hidden
              className={mergeClasses('size-icon-xs shrink-0', statusClass)}
              data-testid={`tool-status-icon-${displayIcon}`}
            />
            <LabelText label={label} isFailed={isFailed} isBusy={isBusy} isRunning={isRunning} />
          </button>
          <LabelChip label={label} />
          <RowBadges part={part} providerNames={providerNames} />
          <span className="flex-1" />
          <CallDuration part={part} />
          <ChevronDown
            aria-hidden
            className="size-icon-2xs shrink-0 text-muted-foreground opacity-half transition group-hover:opacity-opaque group-has-[[data-state=open]]:rotate-180"
          />
        </div>
      )}
    />
  );
}

interface LabelTextProps {
  label: RowLabel;
  isFailed: boolean;
  isBusy: boolean;
  isRunning: boolean;
}

function LabelText({ label, isFailed, isBusy, isRunning }: LabelTextProps) {
  const colour = isFailed ? 'text-destructive-text' : undefined;
  const shimmer = isRunning ? 'stream-text-shimmer' : undefined;
  // Mutes the target of a settled call that went well. For a failed call it stays undefined, so
  // that the span inherits the destructive colour from its parent.
  const quiet = isFailed || isBusy ? undefined : 'text-muted-foreground';
  switch (label.kind) {
    // The words before and after the name may be missing. The first piece keeps its width, and the
    // other two are cut when the line is narrow.
    case 'text':
      return (
        <span className={mergeClasses('flex min-w-none items-baseline gap-stack', colour)}>
          {label.before && <span className={mergeClasses('shrink-0', shimmer)}>{label.before}</span>}
          <span
            className={mergeClasses('truncate rounded-sm bg-muted px-stack font-mono text-2xs', colour)}
            data-testid="tool-name-chip"
          >
            <span className={shimmer}>{label.name}</span>
          </span>
          {label.after && <span className={mergeClasses('truncate', quiet, shimmer)}>{label.after}</span>}
        </span>
      );
    // Verb and target are joined without a space, so any gap between them has to be part of the
    // strings.
    case 'summary':
      return (
        <span className={mergeClasses('truncate', colour, shimmer)}>
          {label.verb}
          <span className={quiet}>{label.target}</span>
        </span>
      );
    // The kinds agent and task end here: the verb and a dot lead on to the title, which LabelChip
    // draws after the button.
    default:
      return (
        <span className={mergeClasses('truncate', colour)}>
          {label.verb} <span aria-hidden>·</span>
        </span>
      );
  }
}

/** Opens what the call is about. */
function LabelChip({ label }: { label: RowLabel }) {
  // Other kinds have their whole wording in LabelText. The check also narrows the label to the
  // kinds that carry an id and a title.
  if (label.kind !== 'agent' && label.kind !== 'task') return null;
  const { kind, id, title, comment } = label;
  const Icon = kind === 'agent' ? Bot : ClipboardCheck;
  return (
    <>
      <JumpChip kind={kind} entityId={id} data-testid={`tool-${kind}-jump-chip`}>
        <Icon aria-hidden />
        <span className="truncate">{title}</span>
      </JumpChip>
      {comment && <span className="truncate text-muted-foreground">· {comment}</span>}
    </>
  );
}
