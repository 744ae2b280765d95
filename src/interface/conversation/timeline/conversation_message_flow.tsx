/*
 * Turns the records of a conversation into a scrolling list. The records pass one way: member
 * messages are filtered out, the user's decisions are laid over the rest, notes on unread files
 * move to those files, and a list that isn't virtualized cuts off its folded beginning. All but
 * the last of what remains goes to the virtualizer, which says what rows to draw and where; the
 * last row is always drawn, in normal flow below them. The virtualizer and the button share one
 * function for earlier messages, which unfolds first and asks the screen afterwards.
 */
import { LoaderCircle } from 'lucide-react';
import {
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { createKeptState, KeptState } from '../../design/collapsible/kept_state';
import type { ChatMessage } from '../../messages/records/chat_message';
import { inLocale } from '../../texts/bilingual_text';
import { counted } from '../../texts/counted';
import { useMessages } from '../../texts/message_formatter';
import type { ProviderDisplayNames } from '../../tool_cards/card/row_badges';
import { isToolOnlyAssistantMessage } from '../../tool_cards/groups/part_groups';
import { TurnPendingIndicator } from '../activity/turn_pending_indicator';
import { useQuiet } from '../activity/use_quiet';
import type { MessageHandlers } from '../messages/message_props';
import { AnswerAnnouncement } from './answer_announcement';
import type { ChatVirtualizer } from './chat_virtualizer';
import { moveFileNotes } from './file_notes';
import { useApprovalDecisions, useScrollContainer, useStableHandlers } from './flow_hooks';
import {
  applyDecisions,
  estimateMessageHeight,
  findOvertakenAnswer,
  isNewUserMessage,
  isTurnStart,
} from './flow_rules';
import { useHistoryWindow } from './history_window';
import { useLongCopies } from './long_copies';
import { MessageRow } from './message_row';
import { useChatVirtualizer } from './use_chat_virtualizer';
import './message_flow.css';

/** The part of its list that a screen can call. */
export type MessageFlowHandle = Pick<
  ChatVirtualizer<ChatMessage>,
  'isAtBottom' | 'leaveWayToEnd' | 'scrollToBottom' | 'scrollToIndex' | 'scrollToKey' | 'selectAll'
>;

export interface ConversationMessageFlowProps extends MessageHandlers {
  messages: readonly ChatMessage[];
  /** Another session opens at its end. */
  sessionId?: string;
  userSenderLabel?: string;
  /** Who answers. */
  speakerName?: string;
  /** Leaves out what the members of a group say among themselves. */
  filterMemberMessages?: boolean;
  /** For screens that say already whose messages these are. */
  hideMemberPrefix?: boolean;
  /** Shows what was read from and sent to channels as such, not as calls of tools. */
  readableChannelTurns?: boolean;
  /**
   * Messages with these ids are drawn with `isCanonicalSummary` set in their display.
   */
  canonicalMessageIds?: ReadonlySet<string>;
  providerDisplayNames?: ProviderDisplayNames;
  hasMoreHistory?: boolean;
  loadingEarlier?: boolean;
  /** Asked with every step near the beginning, also while it is loading. */
  onLoadEarlier?(): unknown;
  /** The element in which the list scrolls; by itself it finds the nearest one that does. */
  scrollElement?: HTMLElement | null;
  /** Room below the last message, in pixels. */
  bottomPadding?: number;
  /** Without it the list shows the latest messages and folds the earlier ones away, as beside other lists. */
  virtualized?: boolean;
  /** The screen itself tells why a message has failed that was sent here. */
  tellsOwnFailures?: boolean;
  /**
   * Called once after mounting, then whenever the value or the function itself changes. A function
   * made anew with each drawing is therefore called after each drawing.
   */
  onAtBottomChange?(isAtBottom: boolean): void;
  /** Shown in place of a conversation without messages. */
  empty?: ReactNode;
  ref?: Ref<MessageFlowHandle>;
}

const NO_IDS: ReadonlySet<string> = new Set();

/** The messages of a conversation. */
export function ConversationMessageFlow(props: ConversationMessageFlowProps) {
  // While `empty` stands here no list is mounted, so the handle is null, and local decisions, kept
  // state and the history window begin anew with the first message. Without `empty`, the list is
  // mounted even with no messages.
  return props.messages.length === 0 && props.empty ? props.empty : <MessageList {...props} />;
}

function MessageList({
  messages,
  sessionId,
  userSenderLabel,
  speakerName,
  filterMemberMessages = true,
  hideMemberPrefix = false,
  readableChannelTurns = false,
  canonicalMessageIds = NO_IDS,
  providerDisplayNames,
  hasMoreHistory = false,
  loadingEarlier = false,
  onLoadEarlier,
  scrollElement,
  bottomPadding = 0,
  virtualized = true,
  tellsOwnFailures = false,
  onAtBottomChange,
  ref,
  onApprovalDecision,
  ...otherHandlers
}: ConversationMessageFlowProps) {
  const translate = useMessages();
  // Without a named element the container is null in the first drawing; attaching `list` finds it
  // and causes a second one.
  const [container, list] = useScrollContainer(scrollElement);
  const [decisions, decide] = useApprovalDecisions();
  const [keptState] = useState(createKeptState);
  // `decide` stands in only where the screen brings no function of its own. With its own,
  // `decisions` stays empty and the screen must show the decision through `messages`.
  const handlers = useStableHandlers({ ...otherHandlers, onApprovalDecision: onApprovalDecision ?? decide });

  const conversation = useMemo(() => {
    // Filtering has to come first: `moveFileNotes` looks for the answer directly behind the
    // question, and a member's message between them would keep the two apart.
    const listed = filterMemberMessages ? messages.filter(({ memberId }) => !memberId) : messages;
    return moveFileNotes(applyDecisions(listed, decisions));
  }, [messages, filterMemberMessages, decisions]);
  // Counted after filtering, so that `hidden` is an index into `conversation`. With 40 messages at
  // opening, 24 are folded away and 16 shown.
  const [folded, reveal] = useHistoryWindow(sessionId, conversation.length);
  const hidden = virtualized ? 0 : folded;
  const shown = useMemo(
    () => (hidden > 0 ? conversation.slice(hidden) : conversation),
    [conversation, hidden],
  );
  // The virtualizer gets all but the last message. Both arrays start at the same message, so an
  // index from the virtualizer is valid in `shown` too.
  const history = useMemo(() => shown.slice(0, -1), [shown]);

  const loadEarlier = () => {
    // Folded messages are already here and come first, 24 at a time. The screen is asked only when
    // none is folded, and not again while it is loading.
    if (hidden > 0) reveal();
    else if (hasMoreHistory && !loadingEarlier) onLoadEarlier?.();
  };
  // A folded list reports no further history, so neither filling the screen nor copying makes it
  // load any by itself.
  const hasMore = virtualized && hasMoreHistory;
  const virtualizer = useChatVirtualizer(history, container, {
    estimateSize: estimateMessageHeight,
    onLoadEarlier: loadEarlier,
    onUnfilled: hasMore && !loadingEarlier ? onLoadEarlier : undefined,
    hasMore,
  });
  const { isAtBottom, measureElement, virtualItems, totalSize } = virtualizer;
  // The screen receives the virtualizer itself; the type of the handle limits what it may call.
  useImperativeHandle(ref, () => virtualizer, [virtualizer]);
  useLongCopies({ container, virtualizer, messages: shown, hasMore });
  useEffect(() => onAtBottomChange?.(isAtBottom), [isAtBottom, onAtBottomChange]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: begins anew with each session.
  useLayoutEffect(() => virtualizer.resetForSession(), [virtualizer, sessionId]);

  const latestUserId = shown.findLast(({ role }) => role === 'user')?.id;
  // Starts with the message that is there at mounting, so that opening a conversation doesn't
  // count as the user having just spoken.
  const seenUserId = useRef(latestUserId);
  // Runs after the reset above, since effects run in the order they are written. The seen id must
  // be replaced after the comparison; replaced before it, no message would ever be new.
  useLayoutEffect(() => {
    if (isNewUserMessage(shown, seenUserId.current, latestUserId)) virtualizer.scrollToBottom();
    seenUserId.current = latestUserId;
  }, [virtualizer, shown, latestUserId]);

  const inDrawer = !filterMemberMessages;
  // Two objects made once and shared by the rows, so that an answer growing word by word doesn't
  // hand each row a new `display`.
  const displays = useMemo(() => {
    const display = { userSenderLabel, speakerName, providerDisplayNames, inDrawer, hideMemberPrefix };
    return { message: display, summary: { ...display, isCanonicalSummary: true } };
  }, [userSenderLabel, speakerName, providerDisplayNames, inDrawer, hideMemberPrefix]);

  const overtaken = findOvertakenAnswer(shown);
  // `index` counts within `shown`, while the row is told its place in the whole conversation: with
  // 24 folded away, the first row shown gets 24 and keeps that number when more unfold. `start` is
  // given for the virtualizer's rows and missing for the last one.
  const drawRow = (index: number, start?: number, below?: ReactNode) => {
    const message = shown[index];
    // An empty list asks for row -1, which doesn't exist.
    if (!message) return null;
    // Undefined for the first row shown, which therefore never has a line above it, even when
    // folded messages precede it.
    const previous = shown[index - 1];
    return (
      <MessageRow
        key={message.id}
        index={hidden + index}
        start={start}
        hasSeparator={isTurnStart(message, previous)}
        measure={measureElement}
        message={message}
        sessionId={sessionId}
        display={canonicalMessageIds.has(message.id) ? displays.summary : displays.message}
        handlers={handlers}
        readableChannelTurns={readableChannelTurns}
        isPrevTool={isToolOnlyAssistantMessage(previous)}
        isNextTool={isToolOnlyAssistantMessage(shown[index + 1])}
        suppressStreamingIndicator={message === overtaken}
      >
        {below}
      </MessageRow>
    );
  };
  // The larger of the two, not their sum: a padding of 80 and a spacer of 300 give 300.
  const spacerHeight = Math.max(bottomPadding, virtualizer.bottomSpacerHeight);
  // The padding above the rows holds the full height of the history, so the last row begins below
  // it however few of the others are drawn. The announcement gets `conversation` rather than
  // `shown`, so folding doesn't change what it sees.
  return (
    <div
      ref={list}
      className="message-list"
      data-slot="chat-message-list-root"
      data-testid="virtualized-message-container"
    >
      {loadingEarlier && (
        <div className="message-list-loading" role="status">
          <span>
            <LoaderCircle aria-hidden className="animate-spin motion-reduce:animate-none" />
            {translate('common.loading')}
          </span>
        </div>
      )}
      {!virtualized && (hidden > 0 || hasMoreHistory) && (
        <button
          type="button"
          className="message-list-earlier"
          data-testid="expand-earlier-messages"
          onClick={loadEarlier}
        >
          {describeEarlier(hidden, hasMoreHistory)}
        </button>
      )}
      <KeptState value={keptState}>
        <div
          className="message-rows"
          data-testid={virtualized ? 'virtualized-message-history' : undefined}
          style={{ paddingTop: totalSize }}
        >
          {[
            ...virtualItems.map(({ index, start }) => drawRow(index, start)),
            drawRow(shown.length - 1, undefined, overtaken && <PendingTurn turn={overtaken} />),
          ]}
        </div>
      </KeptState>
      <AnswerAnnouncement
        messages={conversation}
        sessionId={sessionId}
        speakerName={speakerName}
        tellsOwnFailures={tellsOwnFailures}
      />
      {spacerHeight > 0 && (
        <div aria-hidden data-testid="conversation-bottom-spacer" style={{ height: spacerHeight }} />
      )}
    </div>
  );
}

function describeEarlier(hidden: number, hasMore: boolean): string {
  // With nothing folded, the button is there only because the screen has more history, so
  // `hasMore` needs no check.
  if (hidden === 0) {
    return inLocale({
      zh: '还有更早消息未加载，向上滚动或点击加载',
      en: 'There are earlier messages. Scroll up or click to load them',
    });
  }
  return hasMore
    ? inLocale({
        zh: `已折叠更早的 ${hidden} 条，还有更早消息未加载`,
        en: `${counted(hidden, 'earlier message is', 'earlier messages are')} folded away, and more can be loaded`,
      })
    : inLocale({
        zh: `已折叠更早的 ${hidden} 条消息 · 向上滚动或点击展开`,
        en: `${counted(hidden, 'earlier message')} · Scroll up or click to show more`,
      });
}

/** Below the user's newest message: the turn before it is still running. */
function PendingTurn({ turn }: { turn: ChatMessage }) {
  const { pendingPhase = 'generating', pendingToolName, pendingStartedAtUnixMs } = turn;
  // The ref keeps the time of the first drawing, so a turn without a known start doesn't begin
  // counting again with each update.
  const firstSeenAt = useRef(Date.now());
  const isQuiet = useQuiet(turn);
  // A turn without any parts shows the sign at once; one that has parts shows it only while
  // `useQuiet` reports it as quiet.
  if (turn.parts.length > 0 && !isQuiet) return null;
  return (
    <div className="message-pending" role="status">
      <TurnPendingIndicator
        phase={pendingPhase}
        toolName={pendingToolName}
        startedAtUnixMs={pendingStartedAtUnixMs ?? firstSeenAt.current}
      />
    </div>
  );
}
