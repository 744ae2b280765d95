/*
 * Draws an agent's message from its parts. `expandTaskRoutingParts` makes the visible parts,
 * `readMessageItems` gathers these into items, and `placeOfItem` decides for each item whether and
 * where it appears. The visible parts also feed the copy menu and the browser card. Around the
 * items come a header for a member in the drawer, a line about work elsewhere, a sign of waiting,
 * an error and the mark of a summary, each under its own condition. The steps are memoized one
 * upon the other, so that a growing answer doesn't have its earlier items drawn again.
 */
import { CircleCheck } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { expandTaskRoutingParts } from '../../messages/history/task_routing';
import type { ChatMessage } from '../../messages/records/chat_message';
import { useMessages } from '../../texts/message_formatter';
import { KineticWorkIcon } from '../activity/kinetic_work_icon';
import { TurnPendingIndicator } from '../activity/turn_pending_indicator';
import { useQuiet } from '../activity/use_quiet';
import { AssistantItem, type ItemSurroundings } from './assistant_item';
import { deriveBrowserHandoff } from './browser_handoff';
import { BrowserHandoffCard } from './browser_handoff_card';
import { MemberHeader } from './member_header';
import {
  copyTextOf,
  hasWords,
  isPureToolMessage,
  keyOfItem,
  placeOfItem,
  readMessageItems,
} from './message_items';
import { MessageContextMenu } from './message_menu';
import { memberLabelOf, readableNarrative, speakerOf } from './message_names';
import type { MessageViewProps } from './message_props';
import { MessageErrorCard } from './turn_error_card';

/** An agent's message: all that it did and said. */
export function AssistantMessage(props: MessageViewProps) {
  const { message, sessionId, display, run, handlers, readableChannelTurns } = props;
  const { id, role, parts, status, verdict, memberId, error } = message;
  const { inDrawer = false, hideMemberPrefix = false, providerDisplayNames } = display;
  const { onApprovalDecision, onOpenAddProject } = handlers;
  // Kept by message id and open at first. It takes effect only for a member's message in the
  // drawer.
  const [isCollapsed, setCollapsed] = useKeptFlag(`collapsed:${id}`, false);
  const isLive = status === 'streaming';
  const isOfMember = Boolean(memberId);
  // Undefined for a message of no member and where the display hides it. The drawer's header and
  // the tool cards share this one value.
  const memberPrefix = isOfMember && !hideMemberPrefix ? memberLabelOf(message) : undefined;
  // False only for a member's message outside the drawer; `placeOfItem` weighs it when it gives
  // out places.
  const showsWords = !isOfMember || inDrawer;
  const hasError = Boolean(error);

  // Depends on single fields and not on `message`: a new message object with the same parts, id,
  // role and liveness keeps the old list.
  const visibleParts = useMemo(
    () => expandTaskRoutingParts(parts, { messageId: id, role, streaming: isLive }),
    [parts, id, role, isLive],
  );
  // Relies on the list above staying the same object. Were that built at each render, the items
  // would be too.
  const items = useMemo(
    () => readMessageItems(visibleParts, { isLive, showsChannelTurns: readableChannelTurns }),
    [visibleParts, isLive, readableChannelTurns],
  );
  // Stays the same while an answer is written, so that only its last item is drawn anew.
  const surroundings = useMemo<ItemSurroundings>(
    () => ({
      status,
      verdict,
      sessionId,
      memberPrefix,
      providerDisplayNames,
      onApprovalDecision,
      onOpenAddProject,
    }),
    [status, verdict, sessionId, memberPrefix, providerDisplayNames, onApprovalDecision, onOpenAddProject],
  );
  const isQuiet = useQuiet(message);
  // Neighbouring messages move together only if this one is purely tools and `run` says the same
  // of the neighbour. The attributes below use `|| undefined` because React would write `false`
  // out as the text "false", which a selector for the bare attribute still matches.
  const isPureTool = isPureToolMessage(message, visibleParts, inDrawer);
  // Outside the drawer there is no header to unfold a message with, so a fold kept from the drawer
  // is ignored there.
  const isMemberInDrawer = isOfMember && inDrawer;
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no form. Of an article, screen readers don't say the name.
    <div
      role="group"
      className="message"
      aria-label={speakerOf(message, display.speakerName)}
      data-slot="message-item"
      data-message-id={id}
      data-message-role={role}
      data-close-above={(isPureTool && run.isPrevTool) || undefined}
      data-close-below={(isPureTool && run.isNextTool) || undefined}
      data-member={isMemberInDrawer || undefined}
    >
      {isMemberInDrawer && (
        <MemberHeader
          memberId={memberId ?? ''}
          label={memberPrefix}
          isCollapsed={isCollapsed}
          onCollapsedChange={setCollapsed}
        />
      )}
      {!(isMemberInDrawer && isCollapsed) && (
        <MessageContextMenu readText={hasWords(visibleParts) ? () => copyTextOf(visibleParts) : null}>
          {(menuHandlers) => (
            <div
              className="message-body"
              data-testid={isLive ? 'assistant-streaming-body' : undefined}
              {...menuHandlers}
            >
              <Narrative message={message} isLive={isLive} />
              {items.map((item, index) => {
                // An item without a place is skipped but still counts in `items`. Of three items
                // with the third skipped, the second has index 1, not 2, and so isn't the last.
                const place = placeOfItem(item, { showsWords, hasError });
                return (
                  place && (
                    <AssistantItem
                      key={keyOfItem(item, index)}
                      item={item}
                      place={place}
                      isLast={index === items.length - 1}
                      surroundings={surroundings}
                    />
                  )
                );
              })}
              {isLive &&
                (items.length === 0 || isQuiet) &&
                !message.liveNarrative?.trim() &&
                !run.suppressStreamingIndicator && <GeneratingPlaceholder message={message} />}
              <Handoff parts={visibleParts} />
              {error && (
                <MessageErrorCard error={error} hasCalls={parts.some(({ type }) => type === 'tool-call')} />
              )}
              {display.isCanonicalSummary && <SummaryMark />}
            </div>
          )}
        </MessageContextMenu>
      )}
    </div>
  );
}

/** One line about somebody at work elsewhere, or about what came of it; leads there. */
function Narrative({ message, isLive }: { message: ChatMessage; isLive: boolean }) {
  // A message that has ended yields '' here, and so does a live one whose narrative is blank; both
  // fall back to the collapsed trace. With neither text there is no line.
  const live = isLive ? message.liveNarrative?.trim() : '';
  const line = live ? readableNarrative(live) : message.collapsedTrace?.trim();
  if (!line) return null;
  // Only tells the window which message is meant; opening its session is left to a listener.
  const inspect = () =>
    window.dispatchEvent(
      new CustomEvent('tessarin:inspect-principal-session', { detail: { messageId: message.id } }),
    );
  return (
    <button
      type="button"
      className="activity-trigger"
      data-item="activity"
      data-testid={live ? 'chat-live-narrative' : 'chat-collapsed-trace'}
      onClick={inspect}
    >
      {live && <KineticWorkIcon hint={line} />}
      <span className={live ? 'truncate stream-text-shimmer' : 'truncate'}>{line}</span>
      <span aria-hidden>↗</span>
    </button>
  );
}

/**
 * Stands in a live message that has no items yet or has gone quiet. A live narrative already shows
 * that work goes on, so the two don't appear together.
 */
function GeneratingPlaceholder({ message }: { message: ChatMessage }) {
  const translate = useMessages();
  const { parts, pendingToolName, pendingStartedAtUnixMs, createdAt } = message;
  // A phase given by the message wins. Otherwise a message without parts is still 'connecting',
  // and one with parts is 'generating'.
  const phase = message.pendingPhase ?? (parts.length > 0 ? 'generating' : 'connecting');
  // React calls `Date.now` for the first render only, so the waiting time doesn't start over at
  // each one. It is the last resort: an empty `createdAt` parses to NaN, which `||` passes over.
  const [firstSeenAt] = useState(Date.now);
  return (
    <div role="status" data-testid="generating-placeholder" aria-label={translate('chat.generating')}>
      <TurnPendingIndicator
        phase={phase}
        toolName={pendingToolName}
        startedAtUnixMs={pendingStartedAtUnixMs ?? (Date.parse(createdAt) || firstSeenAt)}
      />
    </div>
  );
}

function Handoff({ parts }: Pick<ChatMessage, 'parts'>) {
  // A handoff without a driver gets its card too; only 'relay' is left out.
  const handoff = useMemo(() => deriveBrowserHandoff(parts), [parts]);
  return handoff && handoff.driver !== 'relay' ? <BrowserHandoffCard handoff={handoff} /> : null;
}

function SummaryMark() {
  const translate = useMessages();
  return (
    <span className="message-mark" data-testid="canonical-summary-badge">
      <CircleCheck aria-hidden />
      {translate('chat.canonicalSummary')}
    </span>
  );
}
