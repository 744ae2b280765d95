import { atom } from 'nanostores';
import { failureDetails } from '../../shared/api/failure';
import type { PendingApproval } from '../../shared/api/sessions/types';
import { mergePendingApprovals } from '../conversation/approvals/approval_decisions';
import { changeEach } from '../messages/records/message_parts';
import { isApproval, isRunning, isToolCall, type Messages } from '../messages/records/message_reading';
import { changerOf } from '../stores/change_state';
import { consumeTurnSteers, getPendingSteers, resumePendingSteers } from '../stores/pending_steer_store';
import { createReadRepeats } from '../stores/read_repeats';
import { createSingleRuns } from '../stores/single_runs';
import { inLocale } from '../texts/bilingual_text';
import { type ChatState, changeMessages } from './chat_state';
import type { ChatStream } from './chat_stream';
import { withoutOffer, withoutOldOffers } from './messages/failed_turns';
import { joinEarlierPage, joinNewestPage } from './messages/join_history';

const REFRESH_PAUSE_MS = 400;
const NEWEST_PAGE = 16;
const EARLIER_PAGE = 40;

interface HistoryPage {
  messages: Messages;
  hasMore?: boolean;
  nextCursor?: string | null;
}

export interface HistorySource {
  readPage(request: { sessionId: string; limit: number; beforeCursor?: string }): Promise<HistoryPage>;
  getPendingApprovals(sessionId: string): Promise<PendingApproval[]>;
  /** Failed reads of the end of the conversation are repeated, which needs no more words. */
  onHistoryFailure(error: unknown, isRepeated: boolean): void;
  /** A reading has succeeded: what was told of a failed one holds no more. */
  onHistoryRead?(sessionId: string): void;
}

/** How far back a conversation has been read. */
interface ReadPages {
  /** The end of the conversation was read. Until then an empty screen doesn't mean an empty conversation. */
  isRead: boolean;
  hasMore: boolean;
  beforeCursor?: string;
  isLoadingEarlier: boolean;
}

const UNREAD: ReadPages = { isRead: false, hasMore: false, isLoadingEarlier: false };

/** Refuses a page that announces more without leading on. */
function cursorOf({ hasMore, nextCursor }: HistoryPage, usedCursor?: string): Partial<ReadPages> {
  if (!hasMore) return { hasMore: false, beforeCursor: undefined };
  if (nextCursor && nextCursor !== usedCursor) return { hasMore: true, beforeCursor: nextCursor };
  throw new Error(
    inLocale({ zh: '会话历史分页游标无效', en: 'The earlier messages can’t be read on from here.' }),
  );
}

/** Calls of which only the approvals tell whether they run or wait for the user: those don't show as running. */
const withUnsureCalls = (messages: Messages): Messages =>
  changeEach(messages, (message) => {
    if (!isRunning(message)) return message;
    const parts = changeEach(message.parts, (part) =>
      isToolCall(part) && part.state === 'running' ? { ...part, state: 'pending_approval' as const } : part,
    );
    return parts === message.parts ? message : { ...message, parts };
  });

/** The turn may have heard them, or ended without, while nobody followed it. */
function dropEndedSteers(sessionId: string, { messages, isTurnRunning }: ChatState): void {
  const heardIds = new Set(messages.get().map(({ steerId }) => steerId));
  const steerIds = getPendingSteers(sessionId).flatMap(({ steerId, clientPendingId }) => {
    const isTold = steerId !== clientPendingId;
    return isTold && (heardIds.has(steerId) || !isTurnRunning.get()) ? steerId : [];
  });
  if (steerIds.length > 0) consumeTurnSteers({ sessionId, steerIds });
}

/** Some daemons ask for no approvals. */
const isUnknownCall = (error: unknown): boolean => [404, 501].includes(failureDetails(error).status ?? 0);

/** Reads the session's stored messages whenever they may tell more than the window knows. */
export function createChatHistory(state: ChatState, stream: ChatStream, source: HistorySource) {
  const pages = atom(UNREAD);
  let refresh: ReturnType<typeof setTimeout> | undefined;
  let readAt = Number.NEGATIVE_INFINITY;

  /** Nobody shows the conversation any more. */
  let isStopped = false;

  let lastApprovals: readonly PendingApproval[] = [];
  const isAsked = ({ callId }: PendingApproval) =>
    state.messages
      .get()
      .some(({ parts }) =>
        parts.some((part) => isApproval(part) && part.callId === callId && part.state === 'pending_approval'),
      );

  const notePages = changerOf(pages);
  const repeats = createReadRepeats(pages, load);

  /** Takes what a reading answers, unless the conversation was cleared or left meanwhile. */
  async function attempt<Answer>(
    read: (sessionId: string) => Promise<Answer>,
    take: (answer: Answer, sessionId: string) => void,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId) return;
    const revision = state.contextRevision.get();
    const isCurrent = () => sessionId === state.sessionId.get() && revision === state.contextRevision.get();
    try {
      const answer = await read(sessionId);
      if (isCurrent()) take(answer, sessionId);
    } catch (error) {
      if (isCurrent()) onFailure(error);
    }
  }

  const readApprovals = (sessionId: string) =>
    source
      .getPendingApprovals(sessionId)
      .catch(() => source.getPendingApprovals(sessionId))
      .catch((error: unknown) => {
        if (isUnknownCall(error)) return [];
        throw error;
      });

  /** Null stands for approvals that can't be had. */
  async function readPageAndApprovals(sessionId: string) {
    const [page, approvals] = await Promise.allSettled([
      source.readPage({ sessionId, limit: NEWEST_PAGE }),
      readApprovals(sessionId),
    ]);
    if (page.status === 'rejected') throw page.reason;
    if (approvals.status === 'fulfilled') return [page.value, approvals.value] as const;
    return [{ ...page.value, messages: withUnsureCalls(page.value.messages) }, null] as const;
  }

  const reads = createSingleRuns(() =>
    attempt(
      readPageAndApprovals,
      ([page, approvals], sessionId) => {
        lastApprovals = approvals ?? lastApprovals.filter(isAsked);
        const { messages, keepsEarlier } = joinNewestPage(
          { messages: page.messages, hasMore: page.hasMore === true },
          state.messages.get(),
          stream.isBroken,
        );
        state.messages.set(mergePendingApprovals(withoutOldOffers(messages), lastApprovals, sessionId));
        readAt = performance.now();
        source.onHistoryRead?.(sessionId);
        const turnId = state.messages.get().findLast(isRunning)?.turnId;
        if (turnId && !pages.get().isRead) resumePendingSteers(sessionId, turnId);
        dropEndedSteers(sessionId, state);
        notePages({ isRead: true });
        if (!keepsEarlier) notePages(cursorOf(page));
        if (approvals) repeats.end();
        else repeats.noteFailure();
      },
      (error) => {
        if (!isStopped) source.onHistoryFailure(error, !repeats.noteFailure());
      },
    ),
  );

  function load(): Promise<void> {
    clearTimeout(refresh);
    refresh = undefined;
    isStopped = false;
    return reads.start();
  }

  return {
    pages,
    load,
    isReading: () => reads.running() !== null,
    /** How long ago the end of the conversation was read; infinitely, when something may have been missed since. */
    age: () => performance.now() - readAt,
    outdate(): void {
      readAt = Number.NEGATIVE_INFINITY;
    },

    /** For changes that come in quick succession. */
    loadSoon(): void {
      refresh ??= setTimeout(load, REFRESH_PAUSE_MS);
    },

    /** Reads the page before the oldest message. */
    async loadEarlier(): Promise<void> {
      const { beforeCursor, hasMore, isLoadingEarlier } = pages.get();
      if (!hasMore || !beforeCursor || isLoadingEarlier) return;
      notePages({ isLoadingEarlier: true });
      await attempt(
        (sessionId) => source.readPage({ sessionId, limit: EARLIER_PAGE, beforeCursor }),
        (page, sessionId) => {
          source.onHistoryRead?.(sessionId);
          // The end was read anew meanwhile, and this page no longer joins it.
          if (pages.get().beforeCursor !== beforeCursor) return;
          // Only the latest question can be asked again, and that of a page isn't.
          changeMessages(state, (shown) => joinEarlierPage(withoutOffer(page.messages), shown));
          notePages(cursorOf(page, beforeCursor));
        },
        (error) => source.onHistoryFailure(error, false),
      );
      notePages({ isLoadingEarlier: false });
    },

    /** None of what was said before now is left. */
    forgetEarlier: () => notePages({ hasMore: false, beforeCursor: undefined }),

    /** Another session shows. */
    forget(): void {
      repeats.end();
      pages.set(UNREAD);
    },

    stop(): void {
      isStopped = true;
      clearTimeout(refresh);
      repeats.end();
    },
  };
}

export type ChatHistory = ReturnType<typeof createChatHistory>;
