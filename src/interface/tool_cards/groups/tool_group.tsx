/*
 * Draws a run of tool calls as one line that opens into a card for each call. The text, icon and
 * state come from summarizeToolGroup, but the state passes through shownState before it reaches
 * the icon and the data attributes, so that a few failures don't colour the whole group. Whether
 * the group is open is kept under the key of its first call, and the cards are rendered only while
 * it is.
 */
import { ChevronDown, CircleAlert, LoaderCircle } from 'lucide-react';
import { useRef } from 'react';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { mergeClasses } from '../../design/merge_classes';
import { toolIconSvg } from '../../messages/names/tool_icons';
import type { ToolUiPart, ToolUiState } from '../../messages/tools/tool_ui_part';
import { useMessages } from '../../texts/message_formatter';
import type { ToolCallCardProps } from '../card/card_frame';
import { ToolCallCard } from '../card/tool_call_card';
import { summarizeToolGroup, type ToolGroupState, type ToolGroupSummary } from './tool_group_summary';

/** Names a call in a list, where its result may stand beside it. */
const toolPartKey = ({ toolCallId, id, partKind }: ToolUiPart): string =>
  `${toolCallId || id}:${partKind === 'tool-result' ? 'result' : 'call'}`;

/**
 * What is left of the card's props goes to every member unchanged. Only toolPart is taken out,
 * because each card gets its own.
 */
interface ToolGroupProps extends Omit<ToolCallCardProps, 'toolPart'> {
  toolParts: readonly ToolUiPart[];
}

/**
 * The words of data-tool-status. Note that a finished group is `success` while a finished call
 * below it is `complete`.
 */
const statusOfGroup = { failed: 'error', canceled: 'canceled', running: 'running', done: 'success' } as const;
/**
 * States that aren't named here, such as input-streaming, are written as `active` where a member
 * is drawn.
 */
const statusOfCall: Readonly<Partial<Record<ToolUiState, string>>> = {
  'output-error': 'error',
  canceled: 'canceled',
  'output-available': 'complete',
};

/** A run of routine calls under one line. Single failures don't make the whole run a failed one. */
export function ToolGroup({
  toolParts,
  defaultOpen = false,
  memberPrefix,
  className,
  ...card
}: ToolGroupProps) {
  const translate = useMessages();
  // The outer element, handed to toggleWithScrollAnchor together with the change of state, so
  // opening goes through it and not straight to setOpen.
  const group = useRef<HTMLDivElement>(null);
  // The first call names the flag, so the name stays the same while further calls join the end of
  // the run.
  const [isOpen, setOpen] = useKeptFlag(`group:${toolParts[0] && toolPartKey(toolParts[0])}`, defaultOpen);
  const summary = summarizeToolGroup(toolParts, translate);
  // Text and state may differ on purpose: with three calls done and two failed the line still
  // tells of the failures, while the icon and the status are those of a finished group.
  const state = shownState(summary);
  // Set on the outer element and on the button alike, so either one tells status and size.
  const marks = { 'data-tool-status': statusOfGroup[state], 'data-count': toolParts.length };
  // The button is labelled with the summary, which is why its icons are hidden from screen
  // readers. The member prefix appears on the line and is also passed to each card.
  return (
    <div ref={group} className={mergeClasses('flex min-w-none flex-col', className)} {...marks}>
      <Collapsible
        open={isOpen}
        onOpenChange={(open) => toggleWithScrollAnchor(group.current, () => setOpen(open))}
      >
        <CollapsibleTrigger
          child={({ props }) => (
            <button
              {...props}
              {...marks}
              type="button"
              aria-label={summary.summary}
              className="group flex min-h-control-sm cursor-pointer items-center gap-control-tight rounded-md px-control-tight text-left text-xs outline-none transition-colors hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring"
              data-testid="tool-group-trigger"
            >
              {memberPrefix && (
                <span
                  className="max-w-preset shrink-0 truncate rounded-full bg-muted px-card-pad-sm text-2xs text-muted-foreground"
                  data-testid="tool-group-member-prefix"
                >
                  {memberPrefix}
                </span>
              )}
              <StateIcon state={state} iconName={summary.iconName} />
              <span className={mergeClasses('truncate', state === 'running' && 'stream-text-shimmer')}>
                {summary.summary}
              </span>
              <span className="flex-1" />
              <ChevronDown
                aria-hidden
                className="size-icon-2xs shrink-0 text-muted-foreground opacity-half transition group-hover:opacity-opaque group-data-[state=open]:rotate-180"
              />
            </button>
          )}
        />
        <CollapsibleContent instant>
          {isOpen && (
            <div className="ml-control-inline flex flex-col border-border-subtle border-l pl-control-tight">
              {withKeys(toolParts).map(({ key, part }) => (
                <div key={key} data-status={statusOfCall[part.state] ?? 'active'}>
                  <ToolCallCard toolPart={part} memberPrefix={memberPrefix} {...card} />
                </div>
              ))}
            </div>
          )}
        </CollapsibleContent>
      </Collapsible>
    </div>
  );
}

/**
 * Softens the strict state of the summary, in which a single failure is enough for `failed`.
 */
function shownState({ state, counts }: ToolGroupSummary): ToolGroupState {
  // Without failures the state holds as it is, and when all calls failed the group really is a
  // failed one. A run of two with two failures stays `failed`.
  if (counts.failed === 0 || counts.failed === counts.total) return state;
  // From here on the failures are set aside and the rest decides. One failed, one running and one
  // done call show as `running`, though the summary's state is `failed`.
  if (counts.running > 0) return 'running';
  return counts.canceled > 0 ? 'canceled' : 'done';
}

function StateIcon({ state, iconName }: Pick<ToolGroupSummary, 'state' | 'iconName'>) {
  // Running replaces the icon of the tool family with a spinner, which stands still for users who
  // ask for reduced motion.
  if (state === 'running') {
    return (
      <LoaderCircle
        aria-hidden
        className="size-icon-xs shrink-0 animate-spin text-muted-foreground motion-reduce:animate-none"
        data-testid="tool-group-status-icon-running"
      />
    );
  }
  // Only a failure replaces the family's icon here; canceled and done groups both keep it and
  // differ in their text.
  const Icon = state === 'failed' ? CircleAlert : toolIconSvg(iconName);
  const colour = state === 'failed' ? 'text-destructive-text' : 'text-muted-foreground';
  return (
    <Icon
      aria-hidden
      className={`size-icon-xs shrink-0 ${colour}`}
      data-testid={`tool-group-status-icon-${state === 'failed' ? 'failed' : iconName}`}
    />
  );
}

/** The same call may stand in a run twice. */
function withKeys(parts: readonly ToolUiPart[]): { key: string; part: ToolUiPart }[] {
  // How often each key has come up so far. React needs distinct keys among siblings.
  const seen = new Map<string, number>();
  return parts.map((part) => {
    const key = toolPartKey(part);
    // Read before it is raised, so the first call keeps its plain key and repeats become
    // `c1:call#1`, `c1:call#2`. Calls added at the end leave the earlier keys as they were.
    const count = seen.get(key) ?? 0;
    seen.set(key, count + 1);
    return { key: count > 0 ? `${key}#${count}` : key, part };
  });
}
